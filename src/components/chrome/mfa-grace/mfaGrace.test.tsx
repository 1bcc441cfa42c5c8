/*
 * Tests the phone verification banner with a fake clock, a mocked session and a small gate that
 * can only be closed. Each test starts one hour before the deadline, then moves the time or
 * presses buttons and looks at the banner, at the page's inert state and at how often the session
 * was checked.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { MfaGraceBanner } from '../MfaGraceBanner'
import { loadMfaEnrollmentGate, type MfaEnrollmentGateProps } from './loadMfaEnrollmentGate'

const NOW = Date.parse('2026-12-26T10:00:00Z')
const session = vi.hoisted(() => ({
  isAuthenticated: true,
  user: { id: '', mfaGraceUntil: 0 },
  checkAppState: vi.fn(async () => {}),
  logout: vi.fn(async () => {}),
}))
vi.mock('@/lib/session/AuthProvider', () => ({ useAuth: () => session }))
vi.mock('./loadMfaEnrollmentGate')

const Gate = ({ onClose }: MfaEnrollmentGateProps) => (
  <button type="button" onClick={onClose}>
    Not now
  </button>
)
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
const press = async (name: string) => {
  fireEvent.click(screen.getByText(name))
  // Moves no time on; it lets the promise of the gate's loading settle and renders the result.
  await pass(0)
}
const isShown = () => screen.queryByText(/^Verify your phone by .*2026/) !== null

let userNumber = 0
beforeEach(() => {
  vi.useFakeTimers({ now: NOW })
  // Checked and postponed keys are kept in the module and consist of user id and deadline. The
  // deadline is the same in every test, so a repeated id would carry "Later" or a finished check
  // into the next one.
  userNumber += 1
  session.user = { id: `user${userNumber}`, mfaGraceUntil: NOW + 60 * 60_000 }
  session.checkAppState.mockClear()
  vi.mocked(loadMfaEnrollmentGate).mockReset().mockResolvedValue(Gate)
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

function open(hidden = false) {
  // Opening the gate makes the element with the id root inert, so the banner has to be rendered
  // inside one.
  document.body.innerHTML = '<div id="root"></div>'
  return render(<MfaGraceBanner hidden={hidden} />, { container: document.getElementById('root')! })
}

it('checks the session once when the time is over', async () => {
  open()
  expect(isShown()).toBe(true)
  await pass(60 * 60_000)
  await pass(300)
  expect(isShown()).toBe(false)
  // A second hour shows that the check isn't repeated for the same deadline.
  await pass(60 * 60_000)
  expect(session.checkAppState).toHaveBeenCalledOnce()
})

it('waits with that check until the banner may show again', async () => {
  const { rerender } = open(true)
  await pass(60 * 60_000)
  expect(session.checkAppState).not.toHaveBeenCalled()
  // The deadline passed while the banner was hidden, which held the check back; showing it again
  // releases the check at once, without a timer.
  rerender(<MfaGraceBanner />)
  expect(session.checkAppState).toHaveBeenCalledOnce()
})

it('keeps the page out of reach while the phone is verified, and checks only afterwards', async () => {
  open()
  await press('Verify now')
  expect(document.getElementById('root')?.hasAttribute('inert')).toBe(true)
  // The deadline passes while the gate is open for the same key, so the check has to wait until
  // the gate closes.
  await pass(60 * 60_000)
  expect(session.checkAppState).not.toHaveBeenCalled()
  await press('Not now')
  expect(document.getElementById('root')?.hasAttribute('inert')).toBe(false)
  expect(session.checkAppState).toHaveBeenCalledOnce()
})

it('gives the focus back to "Verify now"', async () => {
  open()
  await press('Verify now')
  await press('Not now')
  expect(document.activeElement?.textContent).toBe('Verify now')
})

it('can be tried again after the gate did not load', async () => {
  // Rejects the first call only; the second press gets the Gate set in beforeEach.
  vi.mocked(loadMfaEnrollmentGate).mockRejectedValueOnce(new Error('offline'))
  open()
  await press('Verify now')
  expect(screen.getByText("Couldn't open phone verification. Refresh the page to try again.")).toBeTruthy()
  await press('Verify now')
  expect(screen.getByText('Not now')).toBeTruthy()
})

it('stays away for the rest of the page load after "Later"', async () => {
  const { unmount } = open()
  await press('Later')
  // A new mount starts with fresh state, so only the key remembered in the module can keep the
  // banner away.
  unmount()
  open()
  expect(isShown()).toBe(false)
})
