/*
 * Runs `EmbeddedPage` against a fake API and fake timers, and reads its live state after moving
 * the clock by exact amounts. `open` builds the page for a guest with a room token or for a
 * signed-in user, and the clean-up closes the page last opened.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { setAuthToken } from '@/lib/session/tokenStore'
import { fakeApi, refusal, type SentRequest, tokenOf } from '@/lib/testing/fakeApi'
import { EmbeddedPage } from './EmbeddedPage'

const SHOP = 'https://shop.example.com/'
const OPEN = { status: 200, finalUrl: SHOP }
const CLOSED = { ...OPEN, xFrameOptions: 'DENY' }
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)
/**
 * The token expires 600 seconds after the current time. Its name comes last, so a request path
 * shows which token was used.
 */
const roomToken = (name: string) => `e30.${btoa(JSON.stringify({ exp: Date.now() / 1000 + 600 }))}.${name}`
/**
 * A request that gets no answer and ends only when the caller aborts it.
 */
const silence = ({ signal }: SentRequest) =>
  new Promise<never>((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason)))

let page: EmbeddedPage
beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  page.close()
  page.roomToken.drop()
  vi.useRealTimers()
})

async function open({ isPreview = false, isGuest = true } = {}) {
  page = new EmbeddedPage({ url: SHOP, mode: 'static', isPreview, mayAskServer: () => true })
  if (isGuest) page.roomToken.hold(roomToken('shared'), () => Promise.resolve(roomToken('fresh')))
  else setAuthToken(tokenOf('hana'))
  page.open()
  // Moves no time, but lets the pending promises of the check and the load settle.
  await pass(0)
  return page.state.get
}

it('a guest whose token is refused gets a fresh one, and sees a closed page through the proxy', async () => {
  fakeApi({ 'GET /proxy/check-embed': ({ path }) => (path.endsWith('fresh') ? CLOSED : refusal(401)) })
  const state = await open()
  expect(state().frame).toMatchObject({
    isProxied: true,
    source: expect.stringMatching(/proxy\/page\?.*fresh$/),
  })
})

it('a proxy that is busy is tried again by itself, without a word to the host', async () => {
  fakeApi({ 'GET /proxy/check-embed': () => CLOSED })
  const state = await open()
  // No `retryAfter` is given, so the usual wait applies: still failed at 14,999 ms, loading in a
  // second frame at 15,000.
  page.hear({ type: 'halvo-web-proxy-error', status: 429 })
  page.loaded()
  await pass(14_999)
  expect(state().load).toEqual({ at: 'failed', retriesByItself: true })
  await pass(1)
  expect(state()).toMatchObject({ load: { at: 'loading' }, frame: { key: 2 }, isAutomatic: true })
  // A site can send the proxy's message, too.
  page.hear({ type: 'halvo-web-proxy-error', status: 429, retryAfter: 0.001 })
  // The wait of 0.001 seconds is raised to one second, so at 999 ms the second frame is still
  // there.
  await pass(999)
  expect(state().frame?.key).toBe(2)
})

it('too many checks leave the page on stage, and a later check does not load it again', async () => {
  // The refused check still frames the page. The second check finds the same strategy, so the key
  // stays 1.
  const answers = [refusal(429, {}, { 'Retry-After': '0' }), OPEN]
  const sent = fakeApi({ 'GET /proxy/check-embed': () => answers.shift() ?? null })
  const state = await open()
  expect(state().frame).toMatchObject({ key: 1, source: SHOP })
  await pass(1000)
  expect([sent.length, state().check?.verified, state().frame?.key]).toEqual([2, true, 1])
})

it('a slow page is said to be slow, and may still arrive', async () => {
  fakeApi({ 'GET /proxy/check-embed': () => OPEN })
  const state = await open()
  await pass(15_000)
  expect(state().load.at).toBe('slow')
  page.loaded()
  expect(state().load.at).toBe('loaded')
})

it('a silent check fails a preview, while the stage tries the page', async () => {
  fakeApi({ 'GET /proxy/check-embed': silence })
  const preview = await open({ isPreview: true })
  // The preview first waits 500 ms for the address to settle, then 8,000 ms for the check. The
  // stage below skips the first wait.
  await pass(8500)
  expect([preview().check?.error?.message, preview().frame]).toEqual([
    expect.stringContaining('too long'),
    null,
  ])
  const stage = await open()
  await pass(8000)
  expect(stage().frame?.source).toBe(SHOP)
})

it('a silent token request ends in a failure after eight seconds', async () => {
  // The check succeeds here, so the eight seconds are spent on the token that the proxied address
  // needs.
  fakeApi({ 'GET /proxy/check-embed': () => CLOSED, 'GET /proxy/token': silence })
  const state = await open({ isGuest: false })
  await pass(8000)
  expect(state().load).toEqual({ at: 'failed', retriesByItself: false })
})
