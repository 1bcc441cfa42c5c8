/*
 * Runs the second-factor calls against a faked API and a frozen clock, and checks what callers get
 * back. Most cases make a call fail on purpose, catch the `MfaLoginError` with `failureOf` and
 * compare its code, status and times. The recovery cases also try the limits on codes, times and
 * waiting. The last table checks the sentence shown after too many passwords.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { DAY_MS } from '@protocol/durations'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { sendMfaCode, verifyMfaCode } from './codes'
import { isMfaRateLimited, MfaLoginError } from './MfaLoginError'
import { getMfaRecoveryStatus, requestMfaRecovery } from './recovery'
import { formatSignInRateLimit } from './signInRateLimit'

const NOW = Date.UTC(2026, 4, 1)
/**
 * Has exactly the 43 characters that `isMfaRecoveryCode` asks for; the case with 42 below is one
 * short.
 */
const CODE = 'x'.repeat(43)

// With the clock held at `NOW`, end times can be compared to the millisecond, and the 15 s limit
// passes without real waiting.
beforeEach(() => {
  vi.useFakeTimers({ now: NOW })
})
afterEach(() => {
  vi.useRealTimers()
})

/**
 * Both handlers go to one `then`, so the `expect.fail` of a call that succeeded is not caught by
 * the second handler and taken for the expected failure.
 */
const failureOf = (call: Promise<unknown>): Promise<MfaLoginError> =>
  call.then(
    () => expect.fail('The call should have failed'),
    (error: unknown) => error as MfaLoginError,
  )

// A wait counts only with its own pair of code and status, and only within its limit: 60,000 ms
// gives `NOW + 60_000`, while one millisecond over the hour, or status 503, gives 0. An unknown
// code turns into `MFA_UNAVAILABLE` but keeps its status.
it.each([
  ['one minute to wait', 429, 'MFA_RATE_LIMITED', { retryAfterMs: 60_000 }, { retryAfter: NOW + 60_000 }],
  ['more than an hour to wait', 429, 'MFA_RATE_LIMITED', { retryAfterMs: 3_600_001 }, { retryAfter: 0 }],
  ['a wait with another status', 503, 'MFA_RATE_LIMITED', { retryAfterMs: 60_000 }, { retryAfter: 0 }],
  ['a next text', 429, 'MFA_RESEND_NOT_READY', { resendAfter: NOW + 9 }, { resendAfter: NOW + 9 }],
  [
    'a next text in two days',
    429,
    'MFA_RESEND_NOT_READY',
    { resendAfter: NOW + 2 * DAY_MS },
    { resendAfter: 0 },
  ],
  ['an unknown code', 418, 'TEAPOT', {}, { code: 'MFA_UNAVAILABLE', status: 418 }],
])('a failure tells %s', (_, status, code, times, told) => {
  expect(new MfaLoginError(code, status, times)).toMatchObject(told)
})

describe('codes by text message', () => {
  it('takes a bare 429 as a limit where something is sent, not where something is checked', async () => {
    // The body is no JSON, so it reads as an empty record without a code. That is what makes the
    // 429 bare.
    const limited = () => new Response('slow down', { status: 429 })
    fakeApi({ 'POST /auth/mfa/send': limited, 'POST /auth/mfa/verify': limited })
    expect(isMfaRateLimited(await failureOf(sendMfaCode({ challenge: 'c' })))).toBe(true)
    expect(await failureOf(verifyMfaCode({ challenge: 'c', code: '123456' }))).toMatchObject({
      code: 'MFA_UNAVAILABLE',
      status: 429,
    })
  })

  it('says nothing about phone and device unless asked, and never signs in without a token', async () => {
    // The answer claims success and names a user but has no token, so `readSignIn` must throw. The
    // exact body below also shows that the defaults of `phone` and `rememberDevice` are left out.
    const sent = fakeApi({ 'POST /auth/mfa/verify': () => ({ success: true, user: { id: '1' } }) })
    await failureOf(verifyMfaCode({ challenge: 'c', code: '123456' }))
    expect(sent[0]?.body).toEqual({ challenge: 'c', code: '123456' })
  })
})

describe('recovery', () => {
  const request = (change: object = {}) => ({
    success: true,
    requestToken: CODE,
    confirmWithinMs: DAY_MS,
    recovery: { state: 'requested' },
    ...change,
  })

  // Each change breaks one limit by itself: 43 characters, seven days (by one millisecond), and 30
  // days from now for an open request.
  it.each([
    ['a code of 42 characters', { requestToken: 'x'.repeat(42) }],
    ['a link for more than seven days', { confirmWithinMs: 7 * DAY_MS + 1 }],
    ['an end in forty days', { expiresAt: NOW + 40 * DAY_MS }],
  ])('refuses %s', async (_, change) => {
    fakeApi({ 'POST /auth/mfa/recovery/request': () => request(change) })
    expect(await failureOf(requestMfaRecovery({ challenge: 'c' }))).toMatchObject({ status: 200 })
  })

  it('counts the end from now when the answer names none', async () => {
    fakeApi({ 'POST /auth/mfa/recovery/request': () => request() })
    await expect(requestMfaRecovery({ challenge: 'c' })).resolves.toMatchObject({ expiresAt: NOW + DAY_MS })
  })

  it('believes an old time only of a request that is over', async () => {
    // The fake route reads this variable at each call, so one route answers first with a final
    // state and then with an open one.
    let state = 'expired'
    fakeApi({
      'POST /auth/mfa/recovery/status': () => ({
        success: true,
        recovery: { state, waitUntil: null, expiresAt: NOW - 365 * DAY_MS },
      }),
    })
    await expect(getMfaRecoveryStatus({ requestToken: CODE })).resolves.toMatchObject({ state })
    state = 'waiting'
    await failureOf(getMfaRecoveryStatus({ requestToken: CODE }))
  })

  it('gives up on a silent server after 15 s, and at once when called off', async () => {
    fakeApi({ 'POST /auth/mfa/recovery/status': () => new Promise<never>(() => {}) })
    // The failure handler is attached before the clock moves, so the rejection never goes
    // unhandled. Awaiting the call first would hang, because only the next line lets the 15 s
    // pass.
    const silent = failureOf(getMfaRecoveryStatus({ requestToken: CODE }))
    await vi.advanceTimersByTimeAsync(15_000)
    expect(await silent).toMatchObject({ code: 'MFA_UNAVAILABLE', status: 0 })
    // This signal is aborted before the call and will send no further event, so the call has to
    // look at `aborted` itself. No time needs to pass here.
    const signal = AbortSignal.abort()
    expect(await failureOf(getMfaRecoveryStatus({ requestToken: CODE, signal }))).toMatchObject({ status: 0 })
  })

  it('hands a refused attempt to the human check in full', async () => {
    fakeApi({ 'POST /auth/mfa/recovery/request': () => refusal(403, { code: 'turnstile_expired' }) })
    const seen: unknown[] = []
    await failureOf(
      requestMfaRecovery({
        challenge: 'c',
        fetchImpl: async (url, init, attempt = fetch) => {
          // `attempt` is the timed fetch of `postMfaGuarded`, which reads a 403 in full and builds
          // a new response from it. The clone leaves the body unread for the caller, since a body
          // can be read only once.
          const response = await attempt(url, init)
          seen.push(await response.clone().json())
          return response
        },
      }),
    )
    expect(seen).toEqual([{ code: 'turnstile_expired' }])
  })
})

// Minutes are rounded up, so 61 s reads as 2 minutes and nobody is told to come back too early.
// Zero seconds gives no sentence at all.
it.each([
  [60, 'Try again in 1 minute.'],
  [61, 'Try again in 2 minutes.'],
  [0, null],
])('after too many passwords, %i seconds read as %s', (retryAfterSeconds, wait) => {
  const t = (sentence: string, values: object = {}) =>
    sentence.replace(/\{(\w+)\}/, (_, name: string) => String((values as Record<string, unknown>)[name]))
  const told = formatSignInRateLimit({ code: 'SIGN_IN_RATE_LIMITED', retryAfterSeconds }, t)
  expect(told).toBe(wait && `Too many incorrect sign-in attempts from this connection. ${wait}`)
})
