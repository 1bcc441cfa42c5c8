/*
 * Walks through setting up a phone behind the gate: password, start of the enrollment, phone
 * number, code. The session lives in the shared token store, so each test begins with OLD in it
 * and clears it at the end. The tests check which token the requests carry, when it is replaced,
 * and what remains possible after a refusal, an expiry or a sign-out.
 */
import { cleanup, render, screen, waitFor } from '@testing-library/react'
import { userEvent, type UserEvent } from '@testing-library/user-event'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { clearAuthStore, getAuthToken, setAuthToken } from '@/lib/session/tokenStore'
import { fakeApi, refusal, tokenOf } from '@/lib/testing/fakeApi'
import type { EnrollmentWays } from './enrollment/useEnrollment'
import { MfaEnrollmentGate } from './MfaEnrollmentGate'

const START = 'POST /auth/mfa/enroll/start'
const SEND = 'POST /auth/mfa/send'
const VERIFY = 'POST /auth/mfa/verify'
const OLD = tokenOf('1', 'old')
const NEW = tokenOf('1', 'new')
const ENROL = { success: true, mfa: { required: true, mode: 'enroll', challenge: 'c' } }

// `void` drops the return value, because Vitest would take a function returned from this hook as a
// cleanup to run.
beforeEach(() => void setAuthToken(OLD))
afterEach(() => {
  cleanup()
  clearAuthStore()
})

/**
 * The test's routes are spread last, so they can replace the default start answer, which opens an
 * enrollment at once.
 */
function open(routes: Parameters<typeof fakeApi>[0], props: Partial<EnrollmentWays> = {}) {
  const sent = fakeApi({ 'GET /auth/turnstile': () => ({ success: true }), [START]: () => ENROL, ...routes })
  const ways = { onVerified: vi.fn(), onSignOut: vi.fn() }
  render(<MfaEnrollmentGate {...ways} {...props} />)
  return { ...ways, sent, user: userEvent.setup() }
}

const button = (name: string) => screen.findByRole('button', { name })
/**
 * The password comes first in each flow; only after the start request has succeeded does the field
 * for the phone number appear.
 */
async function begin(user: UserEvent) {
  await user.type(await screen.findByLabelText('Password'), 'secret')
  await user.click(await button('Verify my phone'))
}

it('proves a phone with the running session, and goes on with the new one', async () => {
  const { user, sent, onVerified, onSignOut } = open({
    [SEND]: () => ({ success: true, ok: true, resendAfter: 0 }),
    [VERIFY]: () => ({ success: true, token: NEW }),
  })
  await begin(user)
  await user.type(await screen.findByLabelText('Mobile phone number'), '+12015550123{Enter}')
  await user.type(await screen.findByLabelText('6-digit code'), '123456{Enter}')
  await waitFor(() => expect(onVerified).toHaveBeenCalledOnce())
  expect(getAuthToken()).toBe(NEW)
  const calls = sent.filter(({ path }) => path.startsWith('/auth/mfa'))
  // The three calls are start, send and verify. All carry the old token, since the new one arrives
  // only with the answer to the last.
  expect(calls.map(({ headers }) => headers.get('Authorization'))).toEqual(Array(3).fill(`Bearer ${OLD}`))

  // After "Code accepted.", closing must not sign the user out.
  await user.click(await button('Close'))
  expect(onSignOut).not.toHaveBeenCalled()
})

// The last column says whether a retry makes sense. It holds for trouble on the platform and for
// too many tries, but not where the session has ended or a phone is already set up.
it.each([
  ['a session that is gone', () => refusal(401), 'Your session has ended', false],
  ['a phone that is there', () => refusal(409, { code: 'MFA_ALREADY_ENROLLED' }), 'already set up', false],
  ['a platform in trouble', () => refusal(503), 'couldn’t start', true],
  ['too many tries', () => refusal(429, { code: 'MFA_RATE_LIMITED' }), 'a lot of tries', true],
])('says what is wrong at the start: %s', async (_, answer, words, canRetry) => {
  // `onClose` is passed so that "Not now" can appear at all; its absence in the first two cases
  // then comes from the error and not from a missing callback.
  const { user, onVerified } = open({ [START]: answer }, { onClose: vi.fn() })
  await begin(user)
  expect((await screen.findByRole('alert')).textContent).toContain(words)
  // Both buttons must come and go together. Comparing pairs with the name inside makes a failure
  // say which button was wrong.
  for (const name of ['Try again', 'Not now'])
    expect([name, !!screen.queryByRole('button', { name })]).toEqual([name, canRetry])
  // The session may be good if the phone exists already, so the page checks it again.
  expect(onVerified).toHaveBeenCalledTimes(words === 'already set up' ? 1 : 0)
})

it('lets nobody begin without the password of the account', async () => {
  // The first start is refused and the second succeeds; a third would get null.
  const answers = [refusal(400, { code: 'PASSWORD_INCORRECT' }), ENROL]
  const { user, sent } = open({ [START]: () => answers.shift() ?? null })
  await begin(user)
  await screen.findByText('This is not your password. Please try again.')
  // The field keeps the refused password, so typing adds to it: 'secret' becomes 'secret more', as
  // the second body shows.
  await user.type(await screen.findByLabelText('Password'), ' more')
  await user.click(await button('Verify my phone'))
  await screen.findByLabelText('Mobile phone number')
  const starts = sent.filter(({ path }) => path.endsWith('/enroll/start'))
  expect(starts.map(({ body }) => body)).toEqual([{ password: 'secret' }, { password: 'secret more' }])
})

it('begins anew after the verification expired', async () => {
  const { user, sent } = open({ [SEND]: () => refusal(400, { code: 'MFA_CHALLENGE_EXPIRED' }) })
  await begin(user)
  await user.type(await screen.findByLabelText('Mobile phone number'), '+12015550123{Enter}')
  await screen.findByText('Your verification expired. Please start again.')
  // After an expiry the password has to be given again, because a new challenge comes only from a
  // new start request; hence the two starts counted below.
  await begin(user)
  expect(await screen.findByLabelText('Mobile phone number')).toBeTruthy()
  expect(sent.filter(({ path }) => path.endsWith('/enroll/start'))).toHaveLength(2)
})

it('stays on its way out once somebody signs out', async () => {
  // Keeps the start request open so that the sign-out happens first and the successful answer
  // comes too late.
  let answer: (body: object) => void = () => {}
  const { user, onSignOut } = open({ [START]: () => new Promise<object>((resolve) => (answer = resolve)) })
  await begin(user)
  await user.click(await button('Sign out / use another account'))
  answer(ENROL)
  // Lets the late answer be processed before the checks; otherwise the missing phone field would
  // prove nothing.
  await new Promise((resolve) => setTimeout(resolve))
  expect(onSignOut).toHaveBeenCalledOnce()
  expect(screen.queryByLabelText('Mobile phone number')).toBeNull()
})
