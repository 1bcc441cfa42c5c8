/*
 * Drives the challenge dialog as a user would, with a fake API behind it, and checks the requests
 * sent and which of the three callbacks ran. `open` renders a challenge with fresh spies, and the
 * shape of that challenge decides whether the text message step or the authenticator step appears.
 * Several tests hold an answer back or queue up refusals to pin down what happens when answers
 * arrive late or leave it unclear whether a text was sent.
 */
import { cleanup, render, screen, waitFor } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { afterEach, expect, it, vi } from 'vitest'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import type { ShownChallenge } from './challenge/MfaChallenge'
import { MfaChallengeDialog, type MfaChallengeDialogProps } from './MfaChallengeDialog'

/**
 * It has no `method`, which is what makes MfaChallengeDialog choose the text message step; APP and
 * ENROL carry 'totp' and get the authenticator step.
 */
const SMS = { id: 1, mode: 'challenge', challenge: 'c', maskedPhone: '••• 0123', resendAfter: 0 } as const
const APP = {
  id: 1,
  method: 'totp',
  mode: 'challenge',
  challenge: 'c',
  setupKey: 'ABCD'.repeat(8),
  setupUri: 'otpauth://totp/Halvo',
  methods: ['sms', 'totp'],
  email: '',
  phoneLast4: '0123',
} as const satisfies ShownChallenge
const ENROL = { ...APP, mode: 'enroll' } as const
const VERIFY = 'POST /auth/mfa/verify'
const SEND = 'POST /auth/mfa/send'
const NO_CHECK = { 'GET /auth/turnstile': () => ({ success: true }) }

afterEach(cleanup)

/**
 * `props` is spread last, so a test can replace a callback, but the returned spies are still the
 * default ones.
 */
function open(challenge: ShownChallenge, props: Partial<MfaChallengeDialogProps> = {}) {
  const ways = { onSignedIn: vi.fn(async () => {}), onExpired: vi.fn(), onDismiss: vi.fn() }
  render(<MfaChallengeDialog challenge={challenge} authSessionOptions={{}} {...ways} {...props} />)
  return { ...ways, user: userEvent.setup() }
}

const button = (name: string | RegExp) => screen.findByRole('button', { name })
const bodiesOf = (sent: ReturnType<typeof fakeApi>, path: string) =>
  sent.filter((request) => request.path === path).map(({ body }) => body)

it('remembers the browser only where somebody ticked it', async () => {
  const sent = fakeApi({
    ...NO_CHECK,
    [SEND]: () => ({ success: true, ok: true, resendAfter: Date.now() + 30_000 }),
    [VERIFY]: () => refusal(400, { code: 'MFA_CODE_INVALID' }),
  })
  const { user } = open(SMS)
  await user.click(await button('Text me a code'))
  // The hyphen is typed on purpose: the body expected below holds only the six digits.
  await user.type(await screen.findByLabelText('6-digit code'), '123-456{Enter}')
  await screen.findByText(/That code didn’t work/)
  await user.click(screen.getByRole('checkbox'))
  // Nothing clears the field between the tries, yet the second body must hold just the new digits,
  // so a refused code may not stay in front of them.
  await user.type(screen.getByLabelText('6-digit code'), '654321{Enter}')
  // The first body has no `rememberDevice` because the box was not ticked yet; the second has it
  // because the tick came before that try.
  await waitFor(() =>
    expect(bodiesOf(sent, '/auth/mfa/verify')).toEqual([
      { challenge: 'c', code: '123456' },
      { challenge: 'c', code: '654321', rememberDevice: true },
    ]),
  )
})

it('signs nobody in who closed the step while the code was checked', async () => {
  // Holds the resolver of the pending verification, so the test can close the step first and let
  // the successful answer arrive afterwards.
  let answer: (body: object) => void = () => {}
  fakeApi({ ...NO_CHECK, [VERIFY]: () => new Promise<object>((resolve) => (answer = resolve)) })
  const { user, onSignedIn, onDismiss } = open(SMS)
  await user.click(await button('I already have a code'))
  await user.type(await screen.findByLabelText('6-digit code'), '123456{Enter}')
  await user.keyboard('{Escape}')
  answer({ success: true, token: 't', user: {} })
  // One turn of the timer queue lets the promise callbacks of the late answer run. Without it, the
  // check that nobody was signed in would pass before anything could have gone wrong.
  await new Promise((resolve) => setTimeout(resolve))
  expect(onDismiss).toHaveBeenCalledOnce()
  expect(onSignedIn).not.toHaveBeenCalled()
})

// The focus is on the checkbox when Escape is pressed, so this covers a key press from outside the
// code field. It must count as one dismissal, not as one for each element that hears it.
it('closes once when Escape is pressed on the box under the panel', async () => {
  fakeApi({ ...NO_CHECK, [SEND]: () => ({ success: true, ok: true, resendAfter: 0 }) })
  const { user, onDismiss } = open(SMS)
  await user.click(await button('Text me a code'))
  await user.click(await screen.findByRole('checkbox'))
  await user.keyboard('{Escape}')
  expect(onDismiss).toHaveBeenCalledOnce()
})

it('counts down the wait of a rate limit, and says what does not help', async () => {
  const limited = { code: 'MFA_RATE_LIMITED', retryAfterMs: 120_000 }
  fakeApi({ ...NO_CHECK, [SEND]: () => refusal(429, limited) })
  const { user } = open(SMS)
  await user.click(await button('Text me a code'))
  // 120,000 ms is 2:00, but this test runs on the real clock, so a second may have passed before
  // the text is found.
  await screen.findByText(/^You can try again in (2:00|1:59)\.$/)
  expect(screen.getByRole('alert').textContent).toContain('changing numbers does not reset this limit')
})

// The step reports the expiry through `onExpired`, so whoever rendered the dialog has to provide
// the new start.
it('leaves an expired challenge to the page', async () => {
  fakeApi({ ...NO_CHECK, [SEND]: () => refusal(400, { code: 'MFA_CHALLENGE_EXPIRED' }) })
  const { user, onExpired } = open(SMS)
  await user.click(await button('Text me a code'))
  await waitFor(() => expect(onExpired).toHaveBeenCalledOnce())
})

// With a single method there is no choice to make: the code field is there on the first render,
// already focused, and no button offers to switch.
it('begins with the app where there is no other way', () => {
  open({ ...APP, methods: ['totp'] as const })
  expect(screen.getByLabelText('Your 6-digit code')).toBe(document.activeElement)
  expect(screen.queryByRole('button', { name: /instead/ })).toBeNull()
})

// A 503 with this code leaves it open whether the text went out. The dialog therefore shows the
// code field as after a success, together with an alert, so that a code which does arrive can be
// used.
it('takes the code of a text that may have gone out, also where an app was offered', async () => {
  fakeApi({ 'POST /auth/mfa/totp/send': () => refusal(503, { code: 'MFA_SEND_UNCONFIRMED' }) })
  const { user } = open(APP)
  await user.click(await button('Text me a code'))
  expect(await screen.findByLabelText('Your 6-digit code')).toBe(document.activeElement)
  expect(screen.getByRole('alert').textContent).toContain('may be on its way')
})

it('goes back to an earlier code when the next number is refused before a text was sent', async () => {
  // One answer for each of the three numbers, in order: a text sent, a number refused before
  // sending, and a failure that does not say whether a text went out.
  const answers = [{ success: true }, refusal(400, { code: 'MFA_PHONE_REJECTED' }), refusal(500)]
  const sent = fakeApi({ 'POST /auth/mfa/totp/send': () => answers.shift()! })
  const { user } = open(ENROL)
  await user.click(await button(/Text me a code/))
  const typeNumber = async (number: string) => {
    await user.clear(screen.getByLabelText('Mobile number'))
    await user.type(screen.getByLabelText('Mobile number'), `${number}{Enter}`)
  }
  await typeNumber('(201) 555-0123')
  await user.click(await button('Use a different number'))
  await typeNumber('1 201 555 0199')
  await screen.findByText(/We can’t text this number/)
  // The refusal came before any text was sent, so the code of the first number can still be
  // entered.
  expect(screen.queryByRole('button', { name: 'Enter my text message code' })).toBeTruthy()
  await typeNumber('2015550198')
  // After the unclear failure the way back to the earlier code has to disappear.
  await waitFor(() => expect(screen.queryByRole('button', { name: 'Enter my text message code' })).toBeNull())
  // Three ways of writing a number give one form: brackets, spaces and hyphens go, and +1 is put
  // before the ten digits unless the leading 1 was typed already.
  expect(bodiesOf(sent, '/auth/mfa/totp/send')).toEqual(
    ['+12015550123', '+12015550199', '+12015550198'].map((phone) => ({ challenge: 'c', phone })),
  )
})
