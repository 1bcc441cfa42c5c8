/*
 * Renders the notice, the ask form and the meeting card with small stub props, drives them by
 * clicks, key presses and faked time, and ends with the plain rule for who is offered her tab.
 * Each test mounts its own tree. Queries of the `getBy` kind throw when nothing matches, so a bare
 * one is an assertion too.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import AiFeaturesNotice from './notice/AiFeaturesNotice'
import { canCommandOxa } from './session/oxaPresence'
import { OxaAskForm } from './tab/OxaAskForm'
import { OxaMeetCard } from './tab/OxaMeetCard'

beforeEach(() => void vi.useFakeTimers())
// The tree is unmounted while the timers are still faked, so that effects clear their timers on
// the clock that set them.
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

/**
 * `act` lets React apply what the timers changed before the next assertion reads the page.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole('button', { name })))

it('hides the notice by itself unless it is expanded, and shows each new status', async () => {
  const { rerender } = render(<AiFeaturesNotice status="active" onRequestOff={() => {}} />)
  // Its words are shown a moment later, so that screen readers notice them.
  await pass(100)
  await press('Show details')
  // A minute passes while the details are open, and the button inside them must still be there.
  await pass(60_000)
  screen.getByRole('button', { name: 'Request host to disable AI Notetaker' })
  await press('Hide details')
  // React renders when the first `act` ends, so a timer that this render sets can run in the
  // second.
  await pass(6_000)
  await pass(250)
  expect(screen.queryByRole('status')).toBeNull()
  rerender(<AiFeaturesNotice status="oxa-paused" />)
  screen.getByText('Oxa is paused')
})

it('keeps a typed request until she has taken it', async () => {
  const command = vi
    .fn()
    .mockResolvedValueOnce({ ok: false, code: 'disabled_by_host' })
    .mockResolvedValue({ ok: true })
  render(<OxaAskForm oxa={{ ask: null, command }} />)
  const box = screen.getByRole<HTMLTextAreaElement>('textbox')
  fireEvent.change(box, { target: { value: 'mute Gus' } })
  // Enter during composition picks a word in an input method, so it must not send.
  fireEvent.keyDown(box, { key: 'Enter', isComposing: true })
  expect(command).not.toHaveBeenCalled()
  await press('Send to Oxa')
  screen.getByText("Chat is off in this room, so Oxa can't take typed requests.")
  await press('Turn this into a plan')
  expect(box.value).toBe('mute Gus')
  await press('Send to Oxa')
  expect(box.value).toBe('')
})

it('says why she could not join', async () => {
  const invite = async () => ({ ok: false, code: 'not_allowed' })
  render(<OxaMeetCard oxa={{ isManager: true, leftReason: null, invite }} />)
  await press('Invite Oxa')
  expect(screen.getByRole('alert').textContent).toBe('Only hosts and co-hosts can invite Oxa.')
})

it.each([
  [{}, true],
  [{ canCommand: false }, false],
  [{ known: false }, false],
  [{ isManager: false }, false],
  [{ isManager: false, active: true }, true],
])('offers her tab to a host who is %o: %s', (differences, isOffered) => {
  const host = {
    enabled: true,
    known: true,
    available: true,
    canCommand: true,
    active: false,
    isManager: true,
  }
  // With `isManager: false` and `active: true` the invite half fails, but being active is enough
  // for somebody who can command.
  expect(canCommandOxa({ ...host, ...differences })).toBe(isOffered)
})
