/*
 * Renders the translator against a fake translation service and checks what the two text panes
 * show as the languages are swapped. `openTranslator` picks English to Spanish and returns an
 * object that a test changes to slow the service down or make it fail. Fake timers stand in for
 * the typing pause and the service's delay, so `pass` has to move the clock before a translation
 * can appear.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { recordOf } from '@protocol/fields'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import TextTranslatorPanel from './TextTranslatorPanel'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
const textOf = (label: string) => screen.getByLabelText<HTMLTextAreaElement>(label).value
const panes = () => [textOf('Your Text'), textOf('Translation')]
const type = (value: string) => fireEvent.change(screen.getByLabelText('Your Text'), { target: { value } })
const swap = () => fireEvent.click(screen.getByRole('button', { name: 'Swap languages' }))

function openTranslator() {
  const service = { takesMs: 0, isDown: false, asked: 0 }
  fakeApi({
    'POST /translate': async ({ body }) => {
      const { text, targetLang } = recordOf(body)
      service.asked += 1
      if (service.takesMs) await new Promise((resolve) => setTimeout(resolve, service.takesMs))
      // The answer carries its target language, so a pane that shows `es:Hello` also proves which
      // direction was asked for.
      return service.isDown ? refusal(503) : { translation: `${String(targetLang)}:${String(text)}` }
    },
  })
  render(<TextTranslatorPanel isOpen onClose={() => {}} />, { wrapper: WithQueries })
  for (const [label, language] of [
    ['Source Language', /English/],
    ['Target Language', /Spanish/],
  ] as const) {
    fireEvent.click(screen.getByRole('combobox', { name: label }))
    fireEvent.click(screen.getByRole('option', { name: language }))
  }
  return service
}

it('keeps what was typed when the languages are swapped before, during and after its translation', async () => {
  const service = openTranslator()
  service.takesMs = 1_000
  type('Hello')
  swap()
  expect(panes()).toEqual(['Hello', ''])
  swap()
  // At 600 ms the pause of 500 ms is over and the request, which takes 1,000 ms, is still under
  // way when the languages are swapped.
  await pass(600)
  swap()
  expect(panes()).toEqual(['Hello', ''])
  swap()
  await pass(2_000)
  expect(panes()).toEqual(['Hello', 'es:Hello'])

  // From here the swap has a translation to move, and the old input is its known result, so the
  // count of requests must not grow.
  const { asked } = service
  swap()
  await pass(2_000)
  expect([...panes(), service.asked]).toEqual(['es:Hello', 'Hello', asked])
  swap()
  expect(panes()).toEqual(['Hello', 'es:Hello'])
  type('Hello you')
  await pass(2_000)
  expect(panes()).toEqual(['Hello you', 'es:Hello you'])
  // A failed translation leaves the output empty, and swapping must then keep `Bye` instead of
  // replacing it with nothing.
  service.isDown = true
  type('Bye')
  await pass(2_000)
  swap()
  expect(panes()).toEqual(['Bye', ''])
})
