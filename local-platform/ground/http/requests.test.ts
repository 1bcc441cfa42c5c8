/*
 * Tests how requests are repeated, failed on demand, logged, refused and shared out between
 * people. Most tests talk over HTTP to one platform that starts once, so folders and profile
 * changes stay from one test to the next. The two tests about fairness build small apps of their
 * own, where they can count what the handlers have done.
 */
import { once } from 'node:events'
import { request } from 'node:http'
import { setTimeout as wait } from 'node:timers/promises'
import fastify from 'fastify'
import { afterAll, afterEach, beforeAll, describe, expect, it, onTestFinished, vi } from 'vitest'
import type { Caller } from '../../accounts/users/callers'
import { PASSWORD, startTestPlatform, type TestPlatform } from '../../startTestPlatform'
import { Records } from '../storage/records'
import { answerInTurns } from './answerInTurns'
import { readJson } from './readJson'

let platform: TestPlatform
let token: string
beforeAll(async () => {
  platform = await startTestPlatform()
  token = await platform.signIn()
})
// A fault that its test didn't use up would otherwise strike a request of a later test.
afterEach(() => platform.call('DELETE', '/local/faults'))
afterAll(() => platform.stop())

const ask = (faults: unknown) => platform.call('POST', '/local/faults', { body: faults })
const folders = async () => (await platform.call('GET', '/api/entities/element-folder', { token })).body
/**
 * Without a key the header is left out, and the handler runs for each call.
 */
const createFolder = (name: string, key?: string) =>
  platform.call('POST', '/api/entities/element-folder', {
    token,
    body: { name },
    headers: key ? { 'Idempotency-Key': key } : {},
  })

describe('requests with a key', () => {
  it('run once, also when the first answer was lost or two come at once', async () => {
    // The folder is created before the connection is cut, so the caller sees a failure although
    // the work is done. The fault strikes once, so the repeats get through.
    await ask({ on: 'POST /entities/element-folder', loseAnswer: 'cut', times: 1 })
    await expect(createFolder('Once', 'k1')).rejects.toThrow()
    // A signed-in caller's repeat is recognised by user, method, address and key, not by the body.
    // So “Other text” gets the folder “Once” as its answer.
    const [second, third] = await Promise.all([createFolder('Once', 'k1'), createFolder('Other text', 'k1')])
    expect(second).toMatchObject({ status: 201, body: { name: 'Once' } })
    expect(third.body).toEqual(second.body)
    await Promise.all([createFolder('Twin', 'k2'), createFolder('Twin', 'k2')])
    // The exact list holds only while no earlier test creates folders for this account.
    expect((await folders()).map(({ name }: { name: string }) => name)).toEqual(['Once', 'Twin'])
  })

  it('are answered again, also where the route sends its reply itself and the connection broke before', async () => {
    // This reply never settles once its connection is cut. Unless the broken connection ends the
    // first run, the repeat with the same key would wait for it forever.
    await ask({ on: 'POST /analytics/page-view', loseAnswer: 'cut', times: 1 })
    const view = () =>
      platform.call('POST', '/api/analytics/page-view', { token, headers: { 'Idempotency-Key': 'k0' } })
    await expect(view()).rejects.toThrow()
    expect((await view()).status).toBe(204)
  })

  it('can try again after a refusal, and give nobody the answers of others', async () => {
    // A list has no name field, so this is refused. The refusal must not be kept as the answer for
    // k3, or the corrected request would get it again.
    const refused = await platform.call('POST', '/api/entities/element-folder', {
      token,
      body: [],
      headers: { 'Idempotency-Key': 'k3' },
    })
    expect(refused.status).toBe(400)
    expect((await createFolder('After refusal', 'k3')).status).toBe(201)
    // Without a token, the caller is identified by what they sent instead of a user id, so the
    // same key leads to no stored folder.
    const stranger = await platform.call('POST', '/api/entities/element-folder', {
      body: { name: 'x' },
      headers: { 'Idempotency-Key': 'k3' },
    })
    expect(stranger.status).toBe(401)
  })
})

it('have whole characters, also where a text was cut inside an emoji', async () => {
  // The raw text keeps the escapes for the server: a whole pair (12 characters), an escaped
  // backslash (2) followed by plain letters, and a lone half (6). Only the match of 6 characters
  // is replaced.
  const sent = String.raw`{"name":"\ud83d\ude00 \\ud83d \ud83d"}`
  const { body } = await platform.call('POST', '/api/entities/element-folder', { token, body: sent })
  expect(body.name).toBe('😀 \\ud83d \ufffd')
})

it('are answered only when their changes would survive a power cut', async () => {
  let finishDisk = () => {}
  const disk = new Promise<void>((resolve) => (finishDisk = resolve))
  // The handler has already run when the answer waits for `flush`, so holding this promise open
  // separates the change from its answer.
  const flush = vi.spyOn(Records.prototype, 'flush').mockImplementation(() => disk)
  let answered = false
  const creating = createFolder('On the disk').finally(() => (answered = true))
  // Reading waits for no disk.
  await vi.waitUntil(async () =>
    (await folders()).some(({ name }: { name: string }) => name === 'On the disk'),
  )
  expect(answered).toBe(false)
  finishDisk()
  expect((await creating).status).toBe(201)
  // The prototype is shared by the whole platform, so later writes need the real method back.
  flush.mockRestore()
})

describe('faults on demand', () => {
  it('refuse as often as asked, with code and waiting time', async () => {
    // Faults name requests without the /api prefix.
    await ask([{ on: 'GET /team/*', status: 503, code: 'busy', retryAfter: 5, times: 1 }])
    const refused = await platform.call('GET', '/api/team/me', { token })
    expect(refused).toMatchObject({ status: 503, body: { code: 'busy' } })
    expect(refused.headers.get('retry-after')).toBe('5')
    expect((await platform.call('GET', '/api/team/me', { token })).status).toBe(200)
  })

  it('hold back the answer of a request that was carried out', async () => {
    // The answer is held until the connection closes, so the caller's own limit of 300 ms ends the
    // wait.
    await ask({ on: 'PATCH /auth/profile', loseAnswer: 'hold', times: 1 })
    const request = fetch(`${platform.origin}/api/auth/profile`, {
      method: 'PATCH',
      headers: { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' },
      body: JSON.stringify({ name: 'Held' }),
      signal: AbortSignal.timeout(300),
    })
    await expect(request).rejects.toThrow(/timeout/)
    expect((await platform.call('GET', '/api/auth/profile', { token })).body.user.name).toBe('Held')
  })
})

it('keeps secrets out of the log', async () => {
  // Queries and bodies are handed to the log as they came, so secrets have to be taken out after
  // that. The page number must survive, which shows that the query isn't simply dropped.
  await platform.call('GET', `/api/nowhere?token=my-query-secret&page=2`, { token })
  await platform.call('POST', '/api/auth/login', {
    body: { email: 'host@example.com', password: 'my-password' },
  })
  const log = JSON.stringify((await platform.call('GET', '/local/log')).body)
  expect(log).toContain('POST /auth/login')
  expect(log).toContain('"page":"2"')
  for (const secret of ['my-password', 'my-query-secret', token]) expect(log).not.toContain(secret)
})

it('accepts pages of the desktop shell, and no page of another site', async () => {
  const allowed = async (origin: string) => {
    // The unknown header is asked for to show that it is left out of the answer, whatever the
    // origin.
    const headers = { origin, 'access-control-request-headers': 'authorization, x-evil' }
    const { headers: answer } = await platform.call('OPTIONS', '/api/auth/profile', { headers })
    return [answer.get('access-control-allow-origin'), answer.get('access-control-allow-headers')]
  }
  expect(await allowed('halvo-studio://app')).toEqual(['halvo-studio://app', 'authorization'])
  expect(await allowed('https://elsewhere.example.com')).toEqual([null, 'authorization'])
})

it('refuses a form from a page of another site, which could sign a browser in to somebody else’s account', async () => {
  const signIn = async (origin: string, site: string) => {
    const form = new URLSearchParams({ email: 'host@example.com', password: PASSWORD, remember: 'true' })
    const headers = { Origin: origin, 'Sec-Fetch-Site': site }
    const answer = await fetch(`${platform.origin}/api/auth/login`, { method: 'POST', headers, body: form })
    return [answer.status, answer.headers.has('set-cookie')]
  }
  expect(await signIn('https://elsewhere.example.com', 'cross-site')).toEqual([403, false])
  // An origin of “null” doesn't decide by itself: the same value passes below when the browser
  // reports the same origin.
  expect(await signIn('null', 'cross-site')).toEqual([403, false])
  expect(await signIn('halvo-studio://app', 'cross-site')).toEqual([200, true])
  expect(await signIn('null', 'same-origin')).toEqual([200, true])
})

it('serves others while one person asks for much at once, and drops the work of people who have gone', async () => {
  const app = fastify()
  onTestFinished(() => app.close())
  app.addHook('onRequest', async ({ raw: { socket }, headers }) => {
    // Makes the caller look disconnected before any work starts, although the injected request
    // itself goes on.
    if (headers.from === 'gone') Object.assign(socket, { destroyed: true })
  })
  const signedIn = ['Bearer busy', 'Bearer other']
  answerInTurns(app, {
    callers: {
      find: ({ headers: { authorization: id = '' } }) =>
        signedIn.includes(id) ? ({ user: { id } } as Caller) : null,
    },
  })
  const heard: unknown[] = []
  app.get('/', ({ headers }) => heard.push(headers.authorization))
  const ask = (key: string, more = {}) =>
    app.inject({ url: '/', headers: { authorization: `Bearer ${key}`, ...more } })
  await app.ready()
  void ask('gone', { from: 'gone' })
  // Fifty requests share one account, and fifty each invent a new token and admission. Invented
  // names must not earn a turn each, or the other account would wait behind them.
  const many = Array.from({ length: 100 }, (_, index) =>
    ask(index < 50 ? 'busy' : `made up ${index}`, { 'x-halvo-admission': `made up ${index}` }),
  )
  await ask('other')
  expect(heard.length).toBeLessThan(20)
  await Promise.all(many)
  // The hundred and the one from “other”; the caller who had gone never reaches the handler.
  expect(heard).toHaveLength(101)
})

it('serves others while one person sends many unfinished requests that arrive at once', async () => {
  const app = fastify()
  onTestFinished(() => app.close())
  readJson(app)
  answerInTurns(app, { callers: { find: () => null } })
  let heard = 0
  app.post('/', () => (heard += 1))
  app.get('/', () => heard)
  const origin = await app.listen({ host: '127.0.0.1', port: 0 })
  const body = JSON.stringify(Array.from({ length: 9_000 }, () => ({ a: 1 })))
  // The length in characters is also the length in bytes, because the body is plain ASCII.
  const headers = { 'Content-Type': 'application/json', 'Content-Length': body.length }
  const sent = Array.from({ length: 40 }, () => request(origin, { method: 'POST', headers }))
  const answered = sent.map((one) => once(one, 'response'))
  // All 40 requests open with headers only. After the pause their bodies arrive together, so the
  // server has them all to parse at once.
  for (const one of sent) one.flushHeaders()
  await wait(100)
  for (const one of sent) one.end(body)
  // This request is sent last, yet it must be answered before half of the 40 are handled.
  expect(Number(await (await fetch(origin)).text())).toBeLessThan(20)
  await Promise.all(answered)
  expect(heard).toBe(40)
})
