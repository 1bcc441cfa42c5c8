/*
 * Tests the human check from the outside, by calling a running platform in which the check passes
 * everybody. A token is fetched from the local verification service as the frame would do it, then
 * sent along with a request to a guarded route. The cases cover a token's single use, action, site
 * key and lifetime, the list of guarded routes, and the moods that a test can switch on.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { PASSWORD, startTestPlatform, type TestPlatform } from '../../startTestPlatform'

let platform: TestPlatform
let siteKey: string
beforeAll(async () => {
  platform = await startTestPlatform({ humanCheck: 'pass' })
  siteKey = (await platform.call('GET', '/api/auth/turnstile?hostname=127.0.0.1')).body.siteKey
})
beforeEach(() => platform.call('POST', '/local/reset'))
afterAll(() => platform.stop())

const prove = async (action: string) =>
  (await platform.call('POST', '/api/outside/human-check/start', { body: { siteKey, action } })).body.token
/**
 * Without a token, neither header is sent, which is how a page behaves that never ran the check.
 */
const logIn = (token?: string, key = siteKey) =>
  platform.call('POST', '/api/auth/login', {
    body: { email: 'host@example.com', password: PASSWORD },
    headers: token ? { 'X-Turnstile-Token': token, 'X-Turnstile-Site-Key': key } : {},
  })

it('opens a door once for each proof, and only the door that it was made for', async () => {
  expect(await logIn()).toMatchObject({ status: 403, body: { code: 'turnstile_required' } })
  const token = await prove('login')
  expect((await logIn(token)).status).toBe(200)
  // The first token was used up by the sign-in above, the second was made for another action, and
  // the third was never issued.
  for (const useless of [token, await prove('recovery'), 'made-up']) {
    expect(await logIn(useless)).toMatchObject({ status: 403, body: { code: 'turnstile_invalid' } })
  }
  expect((await logIn(await prove('login'), 'another-site')).body.code).toBe('turnstile_invalid')

  const late = await prove('login')
  // One second more than the five minutes that a token lives. The service still remembers it then,
  // so the answer is "expired" and not "invalid".
  await platform.call('POST', '/local/clock', { body: { aheadMs: 5 * 60_000 + 1000 } })
  expect((await logIn(late)).body.code).toBe('turnstile_expired')
})

it.each([
  ['/auth/register', 'signup'],
  ['/auth/recovery', 'recovery'],
  ['/auth/recoveryWithCode', 'reset'],
  ['/auth/recoveryWithToken', 'reset'],
  ['/invite/0000/accept', 'invite'],
  ['/invite/0000/accept', 'signup'],
  ['/invite/0000/request-new', 'invite'],
  ['/auth/mfa/send', 'mfa_send'],
  ['/auth/mfa/recovery/request', 'mfa_recovery'],
  ['/auth/mfa/help-request', 'mfa_help'],
])('guards %s with the action %s', async (path, action) => {
  const post = (headers = {}) => platform.call('POST', `/api${path}`, { body: {}, headers })
  expect((await post()).body.code).toBe('turnstile_required')
  const headers = { 'X-Turnstile-Token': await prove(action), 'X-Turnstile-Site-Key': siteKey }
  // An empty body may still be refused by the route itself. What counts is that the refusal no
  // longer comes from the human check.
  expect((await post(headers)).body.code ?? '').not.toMatch(/^turnstile/)
})

it('takes on another mood when a test asks for it', async () => {
  const feel = (mood: string) =>
    platform.call('POST', '/local/faults', { body: { switch: 'humanCheck', mood } })
  await feel('unavailable')
  // The service still hands out a token in this mood; only the door refuses, with 503 instead of
  // 403.
  expect(await logIn(await prove('login'))).toMatchObject({
    status: 503,
    body: { code: 'turnstile_unavailable' },
  })
  await platform.call('DELETE', '/local/faults')
  await feel('off')
  expect((await platform.call('GET', '/api/auth/turnstile?hostname=app')).body.siteKey).toBeUndefined()
  expect((await logIn()).status).toBe(200)
})
