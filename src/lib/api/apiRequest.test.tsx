/*
 * Tests `apiRequest` from the headers it sends to the errors it throws. A fake API answers by
 * method and path and records each request, so a test can look at both ends. The last group covers
 * requests that get no answer: network errors, time limits, aborts and the one repeat of a
 * keepalive request.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { setAuthToken } from '@/lib/session/tokenStore'
import { fakeApi, refusal, tokenOf } from '@/lib/testing/fakeApi'
import type { ApiError } from './ApiError'
import { apiRequest } from './apiRequest'
import { subscribeRoomMoved } from './roomMoved'

const TOKEN = tokenOf('ada')

beforeEach(() => {
  // Clearing comes first, since the token set next may be kept in the same storage.
  localStorage.clear()
  setAuthToken(TOKEN)
})

/**
 * Turns a rejection into a value, for tests that look at the error itself or must attach a handler
 * before they cause the failure. A success fails the test.
 */
const failureOf = (request: Promise<unknown>): Promise<unknown> =>
  request.then(
    () => expect.fail('The request succeeded'),
    (error: unknown) => error,
  )

describe('what is sent', () => {
  // `authToken: null` differs from leaving it out: null sends no token, absence sends the current
  // one. Own headers win over both.
  test.each([
    ['the current token', {}, `Bearer ${TOKEN}`],
    ['no token', { skipAuth: true }, null],
    ['another token', { authToken: 'other' }, 'Bearer other'],
    ['no token by request', { authToken: null }, null],
    ['own headers over the built ones', { headers: { Authorization: 'Own' } }, 'Own'],
  ])('%s', async (_case, options, authorization) => {
    const sent = fakeApi({ 'GET /rooms': () => [] })
    await apiRequest('GET', '/rooms', { ignored: true }, options)
    expect(sent[0]?.headers.get('Authorization')).toBe(authorization)
    // The data given to a GET is dropped.
    expect(sent[0]?.body).toBeUndefined()
  })
})

describe('what comes back', () => {
  // The body decides, not the content type, which is plain text in all four rows. A snake_case
  // field gains a camelCase twin; an empty body or plain text counts as success, while a literal
  // null stays null.
  test.each([
    ['a record', '{ "room_id": 1 }', { room_id: 1, roomId: 1 }],
    ['nothing', '', { success: true }],
    ['null', 'null', null],
    ['a text', 'ready', { success: true, raw: 'ready' }],
  ])('%s', async (_case, body, expected) => {
    fakeApi({ 'POST /x': () => new Response(body, { headers: { 'Content-Type': 'text/plain' } }) })
    await expect(apiRequest('POST', '/x')).resolves.toEqual(expected)
  })

  // A status of 200 alone proves nothing: HTML, such as a fallback page, must not pass for a
  // stored change.
  test('a web page in place of an answer is no success', async () => {
    const headers = { 'Content-Type': 'text/html; charset=utf-8' }
    fakeApi({ 'PUT /x': () => new Response('<!doctype html>', { headers }) })
    await expect(apiRequest('PUT', '/x', { a: 1 })).rejects.toMatchObject({ name: 'ApiError', status: 200 })
  })

  // The order is `message`, `error`, the joined `errors`, then the bare status. An empty text
  // counts as missing, so the second row says "Closed".
  test.each([
    [{ message: 'Full', error: 'x' }, 'Full'],
    [{ message: '', error: 'Closed' }, 'Closed'],
    [{ errors: ['a', { field: 'email', message: 'b' }] }, 'a, b'],
    [{}, 'API Error: 422'],
  ])('the refusal %j says "%s"', async (body, message) => {
    fakeApi({ 'POST /x': () => refusal(422, { ...body, code: 'C' }) })
    await expect(apiRequest('POST', '/x')).rejects.toMatchObject({ message, status: 422, code: 'C' })
  })

  // A date is measured against the answer's own `Date` header: 00:00:30 less 00:00:00 gives 30,
  // whatever the local clock says. Without that header, or with zero or a word, no wait is given.
  test.each([
    [{ 'Retry-After': ' 120 ' }, 120],
    [{ 'Retry-After': '0' }, undefined],
    [{ 'Retry-After': 'soon' }, undefined],
    [{ 'Retry-After': 'Thu, 01 Jan 2015 00:00:30 GMT', Date: 'Thu, 01 Jan 2015 00:00:00 GMT' }, 30],
    [{ 'Retry-After': 'Thu, 01 Jan 2015 00:00:30 GMT' }, undefined],
  ])('the headers %j ask to wait %s seconds', async (headers, retryAfter) => {
    fakeApi({ 'GET /x': () => refusal(503, {}, headers) })
    const failure = (await failureOf(apiRequest('GET', '/x'))) as ApiError
    expect(failure.retryAfter).toBe(retryAfter)
  })

  // Telling the subscribers does not use up the error; the caller still gets the 409.
  test('a moved room is told to those who show it, and to the caller', async () => {
    const onMoved = vi.fn()
    const stop = subscribeRoomMoved(onMoved)
    fakeApi({ 'GET /x': () => refusal(409, { error: 'room_moved' }) })
    await expect(apiRequest('GET', '/x')).rejects.toMatchObject({ status: 409 })
    stop()
    expect(onMoved).toHaveBeenCalledOnce()
  })
})

describe('requests without an answer', () => {
  // Stands in for a server that never answers: the promise settles only when the signal aborts,
  // and rejects with its reason, as `fetch` does.
  const silence = (signal: AbortSignal | null | undefined) =>
    new Promise<never>((_resolve, reject) => {
      signal?.addEventListener('abort', () => reject(signal.reason as Error))
    })

  test('an unreachable server is a network error', async () => {
    // No route is given, so the fake API has no answer for the request.
    fakeApi({})
    await expect(apiRequest('GET', '/x')).rejects.toMatchObject({ isNetworkError: true })
  })

  test('a silent server is one too, after the time limit', async () => {
    fakeApi({ 'GET /x': ({ init }) => silence(init.signal) })
    await expect(apiRequest('GET', '/x', null, { timeoutMs: 5 })).rejects.toMatchObject({
      isNetworkError: true,
    })
  })

  // An explicit limit beats the longer one of its path, 5,000 over 180,000 ms. Uploads and
  // keepalive requests get no limit, so no timeout signal is made.
  test.each([
    ['/rooms', {}, [60_000]],
    ['/integrations/invoke-llm', {}, [180_000]],
    ['/integrations/invoke-llm', { timeoutMs: 5_000 }, [5_000]],
    ['/virtual-backgrounds/upload', {}, []],
    ['/rooms', { keepalive: true }, []],
  ])('%s with %j waits for %j ms', async (path, options, limits) => {
    // The spy still calls the real function, so the requests run as usual.
    const timeout = vi.spyOn(AbortSignal, 'timeout')
    fakeApi({ [`POST ${path}`]: () => ({}) })
    await apiRequest('POST', path, null, options)
    expect(timeout.mock.calls.flat()).toEqual(limits)
  })

  // An abort by the caller must stay distinct from a network error, since the caller wanted it.
  test('an abort of the caller stays an abort', async () => {
    const caller = new AbortController()
    fakeApi({ 'GET /x': ({ init }) => silence(init.signal) })
    // The handler is attached before the abort, so the rejection is never unhandled.
    const failure = failureOf(apiRequest('GET', '/x', null, { signal: caller.signal }))
    caller.abort()
    expect(await failure).toMatchObject({ name: 'AbortError' })
  })

  test('a request that may not outlive the page is sent once more without that wish', async () => {
    const sent = fakeApi({
      'POST /leave': ({ init }) => {
        // Browsers limit the body size of keepalive requests and reject larger ones; the fake API
        // fails in the same way.
        if (init.keepalive) throw new TypeError('Too large')
        return {}
      },
    })
    await apiRequest('POST', '/leave', { a: 1 }, { keepalive: true })
    expect(sent.map(({ init }) => !!init.keepalive)).toEqual([true, false])
  })

  // The token changes while the first try is under way. A repeat would go out after the account
  // had switched, so the failure is reported as a network error and one request remains.
  test('but never with a token that is no longer the current one', async () => {
    const sent = fakeApi({
      'POST /leave': () => {
        setAuthToken(tokenOf('bob'))
        throw new TypeError('Too large')
      },
    })
    await expect(apiRequest('POST', '/leave', null, { keepalive: true })).rejects.toThrow('Network error')
    expect(sent).toHaveLength(1)
  })
})
