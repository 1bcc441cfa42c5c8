/*
 * Drives the lead form as a guest would, through its labels and buttons, and checks what it leaves
 * behind in shared state. Timers are fake, so redirects, closing and held thanks are checked at
 * exact moments with pass. Most cases start from fillAndSend, which renders the form, enters an
 * email and submits. The dismissed, held and unfinished forms live in module state that outlasts a
 * render, which is why some cases unmount by hand and look again afterwards.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { dismissedElements, heldElements } from '../../layer/dismissals'
import { loadLeadCaptureRecord } from '../../records/lead-form/leadCapture'
import type { LeadReward } from '../../records/lead-form/leadReward'
import { UnfinishedForms } from '../UnfinishedForms'
import LeadCaptureStageForm from './LeadCaptureStageForm'

/**
 * vi.mock is moved above the imports, so its factory can only use a variable that vi.hoisted has
 * created even earlier. Returning true makes a redirect count as opened, not as blocked.
 */
const opened = vi.hoisted(() => vi.fn(() => true))
vi.mock('@/lib/platform/openLinks', () => ({ openLinkInNewWindow: opened }))

beforeEach(() => {
  vi.useFakeTimers()
  opened.mockClear()
  dismissedElements.set([])
})
afterEach(() => vi.useRealTimers())

/**
 * Advancing asynchronously also lets promises settle between timers, and act applies the state
 * changes that follow. So pass(0) is enough to get from a resolved request to the thanks.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))

const REWARD: LeadReward = { downloadUrl: '', redirectUrl: 'example.com/next' }

function fillAndSend(submitBehavior: object, submitLead: () => Promise<LeadReward>) {
  const element = { id: 'form', type: 'lead_capture', data: { ...loadLeadCaptureRecord({ submitBehavior }) } }
  const stage = { view: 'attendee', isPlaybackAuthority: false, actions: { submitLead } } as const
  const shown = render(<LeadCaptureStageForm element={element} isStaged={false} stage={stage} />)
  fireEvent.change(screen.getByLabelText('Email Address'), { target: { value: 'gus@example.com' } })
  fireEvent.submit(screen.getByRole('button', { name: 'Get Access' }))
  return shown
}

// With a delay of 1 the window opens at 1,000 ms and the close timer fires at 1 * 1,000 + 500 =
// 1,500 ms. Nothing may be dismissed yet at the first of these.
it('redirects after its delay, and closes half a second later', async () => {
  fillAndSend({ redirectDelay: 1, closeFormOnSubmit: true }, async () => REWARD)
  await pass(0)
  screen.getByText('Redirecting in 1 second...')
  await pass(1_000)
  expect([opened.mock.calls, dismissedElements.get()]).toEqual([[['https://example.com/next']], []])
  await pass(500)
  expect(dismissedElements.get()).toEqual(['form'])
})

// The last column is how many elements are still held after 7 seconds. Thanks alone let go after 6
// seconds, while thanks with a link stay held.
it.each([
  ['thanks alone', { downloadUrl: '', redirectUrl: '' }, 0],
  ['thanks with a link', REWARD, 1],
])('keeps %s on the page after the host has taken the form off the stage', async (_, reward, held) => {
  const { unmount } = fillAndSend({}, async () => reward)
  await pass(1_000)
  expect(heldElements.get()).toHaveLength(1)
  await pass(6_000)
  expect(heldElements.get()).toHaveLength(held)
  unmount()
})

// With downloadTrigger set, thanking would call the mock at once, whatever the address. No call at
// all therefore shows that the late answer, after 100 ms, was ignored.
it('does nothing more when it was closed while its request ran', async () => {
  const slowly = () => new Promise<LeadReward>((done) => setTimeout(() => done(REWARD), 100))
  fillAndSend({ downloadTrigger: true }, slowly).unmount()
  await pass(5_000)
  expect(opened).not.toHaveBeenCalled()
})

it('keeps what somebody is filling in while the stage is gone, and for the page after the session', async () => {
  const element = { id: 'late', type: 'lead_capture', data: { ...loadLeadCaptureRecord({}) } }
  const sent = vi.fn(async () => ({ downloadUrl: '', redirectUrl: '' }))
  const actions = { submitLead: sent, submitLeadLater: () => sent }
  const stage = { view: 'attendee', isPlaybackAuthority: false, actions } as const
  const onStage = render(<LeadCaptureStageForm element={element} isStaged={false} stage={stage} />)
  const email = () => screen.getByLabelText<HTMLInputElement>('Email Address')
  fireEvent.change(email(), { target: { value: 'gus@example.com' } })
  // Unmounting must not clear the stored entries: both the next render and the exit page read them
  // from there.
  onStage.unmount()
  const afterPause = render(<LeadCaptureStageForm element={element} isStaged={false} stage={stage} />)
  expect(email().value).toBe('gus@example.com')
  afterPause.unmount()

  const exitPage = render(<UnfinishedForms isOffered />)
  await vi.waitFor(() => expect(email().value).toBe('gus@example.com'))
  fireEvent.submit(screen.getByRole('button', { name: 'Get Access' }))
  await pass(0)
  expect(sent).toHaveBeenCalledWith(element, { email: 'gus@example.com' }, expect.anything())
  fireEvent.click(screen.getByRole('button', { name: 'Close' }))
  expect(exitPage.container.textContent).toBe('')
})

// The tick is stored as the words agreed to, so new words no longer match it and the box shows
// unticked without any reset.
it('takes the tick away when the host changes what it agrees to', () => {
  const formWith = (text: string) => {
    const data = { ...loadLeadCaptureRecord({ consent: { enabled: true, required: true, text } }) }
    const stage = { view: 'attendee', isPlaybackAuthority: false, actions: {} } as const
    const element = { id: 'consent', type: 'lead_capture', data }
    return <LeadCaptureStageForm element={element} isStaged={false} stage={stage} />
  }
  const { rerender, unmount } = render(formWith('Mail me the guide.'))
  fireEvent.click(screen.getByRole('checkbox'))
  screen.getByRole('checkbox', { checked: true })
  rerender(formWith('Sell my address.'))
  screen.getByRole('checkbox', { checked: false })
  unmount()
})

it('keeps the answers when they were not stored', async () => {
  fillAndSend({}, () => Promise.reject(new Error('offline')))
  await pass(0)
  screen.getByText('Submission failed. Please try again.')
  expect(screen.getByLabelText<HTMLInputElement>('Email Address').value).toBe('gus@example.com')
})
