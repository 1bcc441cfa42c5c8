/*
 * Renders the date, time and timezone pickers, works them by clicks and keys as a person would,
 * and checks what they report through onChange. Controls are found by their accessible names, so
 * the tests also pin down what a screen reader is told. Where a picker depends on the browser,
 * such as its pointer type or its list of zones, the test puts a fixed answer in place before
 * rendering.
 */
import { cleanup, fireEvent, render, screen, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import { LocaleScope } from '@/lib/language/LocaleScope'
import { DateTimeField, type DateTimeFieldProps } from './DateTimeField'
import { TimePicker } from './TimePicker'
import { TimezonePicker } from './TimezonePicker'

// Without this, buttons of an earlier test would still be on the page and a query for one name
// could find two.
afterEach(cleanup)

/** A field that keeps its value, as a form does. */
function Field({ value: first, onChange, ...props }: DateTimeFieldProps) {
  const [value, setValue] = useState(first)
  // The new value is stored as well as reported, so a second choice in one test starts from the
  // result of the first.
  const change = (next: string) => {
    setValue(next)
    onChange(next)
  }
  return <DateTimeField {...props} value={value} onChange={change} aria-label="Start" />
}

const open = (name: RegExp) => userEvent.click(screen.getByRole('button', { name }))
/**
 * Throws unless exactly one button matches, so each pattern must name a single day.
 */
const day = (name: RegExp) => screen.getByRole<HTMLButtonElement>('button', { name })

it('keeps day and time together within their bounds', async () => {
  const onChange = vi.fn()
  render(<Field value="2025-05-03T08:00" min="2025-05-01T10:00" onChange={onChange} />)
  await open(/^Start date, Sat, May 3, 2025$/)
  // The day before the lower bound is shown in the calendar but can't be chosen.
  expect(day(/April 30th, 2025/).disabled).toBe(true)
  await userEvent.click(day(/May 2nd, 2025/))
  // 08:00 is earlier than the bound's 10:00, yet it stays: the bound's time counts only on its own
  // day, May 1.
  expect(onChange).toHaveBeenLastCalledWith('2025-05-02T08:00')
  await open(/^Start date/)
  await userEvent.click(day(/May 1st, 2025/))
  // On the day of the bound the kept 08:00 is too early and is raised to 10:00.
  expect(onChange).toHaveBeenLastCalledWith('2025-05-01T10:00')
  await open(/^Start date/)
  await userEvent.click(day(/May 1st, 2025/))
  // Choosing the day that is already chosen reports nothing, so the count stays at two, and the
  // dialog stays open.
  expect(onChange).toHaveBeenCalledTimes(2)
  expect(screen.getByRole('dialog')).toBeTruthy()
})

it('starts a new value with the first possible day, or with nine o’clock', async () => {
  const onChange = vi.fn()
  const { unmount } = render(<Field min="2025-05-01T10:00" onChange={onChange} />)
  await open(/^Start time, Pick a time$/)
  await userEvent.click(
    within(screen.getByRole('group', { name: 'Hour' })).getByRole('button', { name: '8' }),
  )
  // With no day yet, the hour gets the day of `min`, where 8:00 is then raised to 10:00.
  expect(onChange).toHaveBeenLastCalledWith('2025-05-01T10:00')
  // The second field has triggers of the same names, so the first must go before it is rendered.
  unmount()

  render(<Field max="2025-05-20T10:00" onChange={onChange} />)
  await open(/^Start date/)
  // ArrowUp goes back one week. The focus starts on the last possible day, May 20, and so lands on
  // May 13.
  await userEvent.keyboard('{ArrowUp}{Enter}')
  expect(onChange).toHaveBeenLastCalledWith('2025-05-13T09:00')
})

// From 09:00 to 11:30 only 9, 10 and 11 are enabled. Starting at 10, the keys go to 11, wrap to 9,
// wrap back to 11, then jump to the first and the last.
it('moves through a column of hours by keys, past what cannot be chosen', async () => {
  render(<TimePicker value="10:00" min="09:00" max="11:30" onChange={vi.fn()} />)
  await open(/10:00 AM/)
  const hours = screen.getByRole('group', { name: 'Hour' })
  within(hours).getByRole('button', { name: '10' }).focus()
  const focused: (string | null | undefined)[] = []
  for (const key of ['ArrowDown', 'ArrowDown', 'ArrowUp', 'Home', 'End']) {
    await userEvent.keyboard(`{${key}}`)
    focused.push(document.activeElement?.textContent)
  }
  expect(focused).toEqual(['11', '9', '11', '9', '11'])
})

it('counts to 24 wherever the chosen time is shown so, and to 12 in English', async () => {
  const onChange = vi.fn()
  render(
    <LocaleScope locale="es">
      <TimePicker value="10:30" min="09:00" max="17:00" onChange={onChange} />
    </LocaleScope>,
  )
  await open(/10:30/)
  // Taken by its place, as the first group, because its name depends on the language.
  const [hours] = screen.getAllByRole('group')
  const hour = (name: string) => within(hours!).getByRole<HTMLButtonElement>('button', { name })
  // Both bounds are inclusive: 17 stays enabled since 17:00 itself is allowed, while 18 starts
  // after it.
  expect([hour('8').disabled, hour('17').disabled, hour('18').disabled]).toEqual([true, false, true])
  await userEvent.click(hour('15'))
  // Only the hour changes; the 30 minutes of the old value stay.
  expect(onChange).toHaveBeenCalledWith('15:30')
  expect(screen.queryByRole('button', { name: /PM|p\. m\./ })).toBeNull()
})

it('uses the system’s time input on touch devices, and ignores its cleared field', () => {
  // Only queries that mention a coarse pointer match, which makes the picker believe it is on a
  // touch device.
  vi.spyOn(window, 'matchMedia').mockImplementation(
    (query) =>
      ({ matches: query.includes('coarse'), addEventListener() {}, removeEventListener() {} }) as never,
  )
  const onChange = vi.fn()
  render(<TimePicker value="10:00" min="09:15" max="17:00" minuteStep={15} onChange={onChange} />)
  const input = screen.getByLabelText<HTMLInputElement>('Time')
  // The input takes its step in seconds: 15 × 60 = 900.
  expect([input.min, input.max, input.step]).toEqual(['09:15', '17:00', '900'])
  fireEvent.change(input, { target: { value: '' } })
  expect(onChange).not.toHaveBeenCalled()
  expect(input.value).toBe('10:00')
  fireEvent.change(input, { target: { value: '12:22' } })
  // 12:22 is minute 742; the nearest multiple of 15 is 735, which is 12:15.
  expect(onChange).toHaveBeenCalledWith('12:15')
})

it('finds a zone by what people call it, and says nothing when it was the chosen one', async () => {
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      unobserve() {}
      disconnect() {}
    },
  )
  // Filled in only where the test's DOM has no such method.
  Element.prototype.scrollIntoView ??= () => {}
  // A fixed list keeps the result independent of the zones that the runtime knows. It holds the
  // older name Asia/Calcutta, which the picker shows as Kolkata.
  vi.spyOn(Intl, 'supportedValuesOf').mockReturnValue(['Asia/Calcutta', 'America/New_York', 'Asia/Tokyo'])
  const onChange = vi.fn()
  render(<TimezonePicker value="Asia/Calcutta" onChange={onChange} />)
  const trigger = /^Timezone: Kolkata, GMT\+5:30$/
  await open(trigger)
  // The search field may appear some time after the click, so the test waits for it before typing.
  await screen.findByRole('combobox', {}, { timeout: 5_000 })
  await userEvent.keyboard('mumbai{Enter}')
  expect(onChange).not.toHaveBeenCalled()
  await open(trigger)
  await userEvent.keyboard('nowhere at all')
  expect(screen.getByText(/No timezone matches "nowhere at all"/)).toBeTruthy()
  await userEvent.clear(screen.getByRole('combobox'))
  await userEvent.keyboard('nyc{Enter}')
  expect(onChange).toHaveBeenCalledWith('America/New_York')
})
