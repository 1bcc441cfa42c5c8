/*
 * Checks what becomes of the page and its token when the API answers 401, by way of `apiRequest`
 * and of the fetch hook. A fake API refuses the rooms request and tells the state of the account;
 * that state, the page's path and whether a live session runs decide the outcome. The tests read
 * it from the stored token, the mocked redirect and the session events gathered in `events`, which
 * are reset before each test.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { markLiveSession } from '@/lib/live/liveSession'
import { SESSION_ENDED_EVENT, SIGNED_OUT_EVENT } from '@/lib/session/endSession'
import { leaveForSignIn } from '@/lib/session/leaveForSignIn'
import { readSignInNotice } from '@/lib/session/signInNotice'
import { getAuthToken, setAuthToken } from '@/lib/session/tokenStore'
import { fakeApi, refusal, tokenOf } from '@/lib/testing/fakeApi'
import { apiRequest, installSessionRejectionFetchHook } from './apiRequest'

// Vitest lifts this call above the imports, so the code under test gets the mock too.
vi.mock('@/lib/session/leaveForSignIn', () => ({ leaveForSignIn: vi.fn() }))

const TOKEN = tokenOf('ada')
const STATUS = 'GET /auth/account-deletion-status'

/** The API refuses every session; `status` is what became of the account. */
function refuseSessions(status: object = {}) {
  return fakeApi({
    'GET /rooms': () => refusal(401),
    [STATUS]: () => status,
    'POST /auth/clear-token': () => ({}),
  })
}

/**
 * The tests look at token and events right after this, so the request may reject only once the
 * flow has ended.
 */
const askAsSignedInUser = () => expect(apiRequest('GET', '/rooms')).rejects.toMatchObject({ status: 401 })

const events: string[] = []
for (const name of [SESSION_ENDED_EVENT, SIGNED_OUT_EVENT]) {
  window.addEventListener(name, (event) => {
    // An event without detail is noted with `""` after its name, one with an empty object with
    // `{}`, so the two stay apart.
    events.push(name + JSON.stringify((event as CustomEvent<unknown>).detail ?? ''))
  })
}

beforeEach(() => {
  vi.mocked(leaveForSignIn).mockClear()
  localStorage.clear()
  sessionStorage.clear()
  events.length = 0
  history.replaceState(null, '', '/Dashboard')
  setAuthToken(TOKEN)
})

test('a refused session ends, and the sign-in page says why and leads back', async () => {
  refuseSessions()
  await askAsSignedInUser()
  expect(getAuthToken()).toBe('')
  expect(leaveForSignIn).toHaveBeenCalledExactlyOnceWith({ comesBack: true })
  expect(readSignInNotice()).not.toBe('')
  expect(events).toEqual([`${SESSION_ENDED_EVENT}{"sessionRejected":true}`])
})

test('a page that works without a session drops the dead token and stays', async () => {
  history.replaceState(null, '', '/my-room')
  // `signedOut` leads to a sign-out only on a live page or one that needs a session. Here
  // `endDeadSession` runs instead and passes no `sessionRejected`.
  refuseSessions({ signedOut: true })
  await askAsSignedInUser()
  expect(getAuthToken()).toBe('')
  expect(leaveForSignIn).not.toHaveBeenCalled()
  expect(events).toEqual([`${SESSION_ENDED_EVENT}{}`])
})

describe('on a page with a live session', () => {
  test.each([
    ['a dead token ends nothing', {}, TOKEN, []],
    ['a sign-out elsewhere ends the session here', { signedOut: true }, '', [`${SIGNED_OUT_EVENT}""`]],
    [
      'a running deletion shows how far it is',
      { pending: true },
      '',
      [`${SESSION_ENDED_EVENT}{"deletionStatus":{"pending":true}}`],
    ],
  ])('%s', async (_case, status, token, told) => {
    const endLive = markLiveSession()
    refuseSessions(status)
    await askAsSignedInUser()
    // Comes before the expectations, so that a failed one doesn't leave the page marked as live
    // for the next test.
    endLive()
    expect(getAuthToken()).toBe(token)
    expect(events).toEqual(told)
    expect(leaveForSignIn).not.toHaveBeenCalled()
  })
})

test('a deleted account is remembered and leads to the sign-in page', async () => {
  const sent = refuseSessions({ completed: true })
  await askAsSignedInUser()
  expect(leaveForSignIn).toHaveBeenCalledOnce()
  // A token of that account that turns up again needs no further question.
  setAuthToken(TOKEN)
  // The deletion is known locally by now, so `endRejectedSession` takes `{ completed: true }`
  // without asking: two refusals, one status request.
  await askAsSignedInUser()
  expect(sent.filter(({ path }) => path === '/auth/account-deletion-status')).toHaveLength(1)
})

test('refusals of the same moment run one flow, also with the watch over all requests', async () => {
  const sent = refuseSessions()
  const uninstall = installSessionRejectionFetchHook()
  await Promise.all([askAsSignedInUser(), askAsSignedInUser(), fetch('/api/rooms')])
  uninstall()
  expect(sent.filter(({ path }) => path === '/auth/account-deletion-status')).toHaveLength(1)
  expect(leaveForSignIn).toHaveBeenCalledOnce()
})

test.each([
  ['an older token', '/api/rooms', tokenOf('ada', 'old'), false],
  ['no token', '/api/rooms', '', false],
  ['another server', 'https://other.example.org/api/rooms', TOKEN, false],
  ['the current token', '/api/rooms', TOKEN, true],
])("a refused request of anybody's with %s", async (_case, url, token, endsSession) => {
  refuseSessions()
  const uninstall = installSessionRejectionFetchHook()
  const response = await fetch(url, { headers: { Authorization: `bearer ${token}` } })
  uninstall()
  expect(response.status).toBe(401)
  // The hook doesn't wait for the flow it starts, so the response can arrive while the token is
  // still stored.
  await vi.waitFor(() => expect(getAuthToken()).toBe(endsSession ? '' : TOKEN))
})

test('a sign-in during the flow wins', async () => {
  const next = tokenOf('ada', '2')
  fakeApi({
    'GET /rooms': () => refusal(401),
    [STATUS]: () => {
      // The token changes while the status is being fetched; `endRejectedSession` compares it
      // afterwards and leaves the new session alone.
      setAuthToken(next)
      return {}
    },
  })
  await askAsSignedInUser()
  expect(getAuthToken()).toBe(next)
  expect(leaveForSignIn).not.toHaveBeenCalled()
})
