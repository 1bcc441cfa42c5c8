/*
 * Checks the recovery panel on a fake clock: how often it asks for the status of a request, when
 * it forgets the code, and how it treats refusals and late answers. `open` mounts the panel with a
 * full code by default, so the first status check happens at once and has settled when the test
 * continues. Timers are advanced inside `act`, so that React has applied the updates before
 * anything is read.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { MfaRecoveryPanel, type MfaRecoveryPanelProps } from './MfaRecoveryPanel'

/**
 * The tests treat 43 characters as a whole code; one fewer is not sent.
 */
const CODE = 'k'.repeat(43)
const STATUS = 'POST /auth/mfa/recovery/status'
const COMPLETE = 'POST /auth/mfa/recovery/complete'
/**
 * `expiresAt` is worked out when the route answers, so on the fake clock the request still has a
 * minute left at each check.
 */
const statusOf = (state: string) => ({
  success: true,
  recovery: { state, waitUntil: null, expiresAt: Date.now() + 60_000 },
})
/**
 * With 0 ms it moves no clock but lets pending promises and the renders they cause finish.
 */
const pass = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms))
const press = async (name: string) => {
  fireEvent.click(screen.getByRole('button', { name }))
  await pass()
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

type Routes = Parameters<typeof fakeApi>[0]

async function open(routes: Routes, props: Partial<MfaRecoveryPanelProps> = {}) {
  const sent = fakeApi({ 'GET /auth/turnstile': () => ({ success: true }), ...routes })
  const ways = { onCodeChange: vi.fn(), onEnroll: vi.fn(), onExpired: vi.fn(), onBack: vi.fn() }
  const given = { challenge: 'c', initialCode: CODE, authSessionOptions: {}, ...ways, ...props }
  render(<MfaRecoveryPanel {...given} />)
  await pass()
  // Counts the status requests at the moment it is called, so one test can read it again and
  // again.
  const checks = () => sent.filter(({ path }) => path.endsWith('/status')).length
  return { ...ways, sent, checks }
}

it('follows an open request, never more often than every ten seconds', async () => {
  const { checks } = await open({ [STATUS]: () => statusOf('waiting') })
  expect(checks()).toBe(1)
  // Five returns to the window right after the first check add no request, because ten seconds
  // have not passed.
  for (let times = 0; times < 5; times += 1) fireEvent.focus(window)
  await pass(9_000)
  expect(checks()).toBe(1)
  await pass(1_000)
  // 9,000 and 1,000 ms make up the ten seconds, so this return to the window may check again.
  fireEvent.focus(window)
  await pass()
  expect(checks()).toBe(2)
  // Without further focus events, two whole minutes bring just one more check: coming back to the
  // window is what makes checks frequent.
  await pass(120_000)
  expect(checks()).toBe(3)
})

it('stops following after a failure until somebody checks by hand', async () => {
  let isDown = true
  const { checks } = await open({ [STATUS]: () => (isDown ? refusal(500) : statusOf('approved')) })
  expect(screen.getByRole('alert')).toBe(document.activeElement)
  // Ten minutes pass without a request, so a failure ends the automatic checks and is not merely a
  // longer pause.
  await pass(600_000)
  expect(checks()).toBe(1)
  isDown = false
  await press('Check status')
  expect(screen.getByRole('button', { name: 'Continue' })).toBeTruthy()
})

it('finds a request by a pasted code, and sends nothing for half a one', async () => {
  const { checks, onCodeChange } = await open({ [STATUS]: () => statusOf('waiting') }, { initialCode: 'k' })
  await press('I already have a recovery code')
  const field = screen.getByLabelText('Recovery code')
  // 42 characters: the press sends nothing and puts the focus back in the field.
  fireEvent.change(field, { target: { value: CODE.slice(1) } })
  await press('Check status')
  expect(checks()).toBe(0)
  expect(field).toBe(document.activeElement)
  // Blanks and tabs around a pasted code are dropped before it is sent and reported.
  fireEvent.change(field, { target: { value: `  ${CODE}\t` } })
  await press('Check status')
  expect(onCodeChange).toHaveBeenLastCalledWith(CODE)
})

it.each([
  ['an expired request', () => refusal(400, { code: 'MFA_CHALLENGE_EXPIRED' }), 'Email me a recovery link'],
  ['a refused one', () => statusOf('denied'), 'Start a new request'],
])('forgets the code of %s and offers a new start', async (_, answer, next) => {
  const { onCodeChange } = await open({ [STATUS]: answer })
  // An empty string tells the owner of the code to drop it. Both cases do so, but they differ in
  // the button that leads on.
  expect(onCodeChange).toHaveBeenLastCalledWith('')
  expect(screen.getByRole('button', { name: next })).toBeTruthy()
})

// An approval seen earlier is no promise: the platform decides again on completion, and after a
// 409 the button must go so that nobody keeps pressing it.
it('takes "Continue" away when the approval no longer holds', async () => {
  await open({
    [STATUS]: () => statusOf('approved'),
    [COMPLETE]: () => refusal(409, { code: 'MFA_RECOVERY_UNAVAILABLE' }),
  })
  await press('Continue')
  expect(screen.queryByRole('button', { name: 'Continue' })).toBeNull()
  expect(screen.getByRole('alert')).toBe(document.activeElement)
})

it('forgets an answer that comes after going back', async () => {
  let answer: (body: object) => void = () => {}
  const { onBack, onEnroll } = await open({
    [STATUS]: () => statusOf('approved'),
    [COMPLETE]: () => new Promise<object>((resolve) => (answer = resolve)),
  })
  await press('Continue')
  // Escape is pressed while the completion is still open, so the panel has gone back before the
  // answer arrives.
  fireEvent.keyDown(screen.getByRole('button', { name: 'Back' }), { key: 'Escape' })
  answer({ success: true, mfa: { required: true, mode: 'enroll', challenge: 'new' } })
  await pass()
  expect(onBack).toHaveBeenCalledOnce()
  // The late success carries a new challenge, which must not pull somebody into enrollment who has
  // already left.
  expect(onEnroll).not.toHaveBeenCalled()
})
