/*
 * Tests how the platform bears input that is too large, too deep, too frequent or sent from the
 * wrong place. Most tests call a running platform and check the status, often on both sides of a
 * limit. Others measure processor time, or write raw HTTP to a socket to send what an ordinary
 * client wouldn't. The server runs in the same process as the tests, which the time measurements
 * and the changed network addresses depend on.
 */
import { subscribe, unsubscribe } from 'node:diagnostics_channel'
import { readFileSync } from 'node:fs'
import { get } from 'node:http'
import { connect, type Socket } from 'node:net'
import { join } from 'node:path'
import { describe, expect, it } from 'vitest'
import { mergeSpellings } from '../ground/storage/spellings'
import { startLiveTest } from '../live/startLiveTest'
import { PASSWORD } from '../startTestPlatform'
import { nestedText } from './junk'

const test = startLiveTest()

describe('what is too large or too deep', () => {
  it('is refused by routes before it is saved', async () => {
    const token = await test.platform.signIn()
    const statusOf = async (method: string, path: string, body: string, caller?: string) =>
      (await test.platform.call(method, `/api${path}`, { token: caller, body })).status
    // About 200 KB: too much for a login without a token, but accepted below for an element of a
    // signed-in user.
    const large = JSON.stringify({ name: 'x'.repeat(200_000) })
    // The two objects around the lists count as well: 63 + 2 = 65 levels are refused, while 62 + 2
    // = 64 pass.
    expect(
      await statusOf('PATCH', '/auth/profile', `{"studioSettings":{"all":${nestedText(63)}}}`, token),
    ).toBe(400)
    expect(
      await statusOf('PATCH', '/auth/profile', `{"studioSettings":{"all":${nestedText(62)}}}`, token),
    ).toBe(200)
    expect(await statusOf('POST', '/auth/login', large)).toBe(413)
    expect(await statusOf('POST', '/entities/element', large, token)).toBe(201)
    // This body is small, but blocks get both spellings, so it doubles at each level.
    const doubling = `${'{"a_b":0,"aB":'.repeat(60)}1${'}'.repeat(60)}`
    // The text has only 901 characters and 60 levels, which is within the allowed depth, so the
    // refusal is about the size that it would grow to.
    expect(await statusOf('POST', '/entities/element', doubling, token)).toBe(413)
    const names = Array.from({ length: 90_000 }, (_, index) => `k${index}`)
    const record = (fields: number) => Object.fromEntries(names.slice(0, fields).map((name) => [name, 1]))
    const save = (content: object) => statusOf('POST', '/entities/element', JSON.stringify(content), token)
    // The limit lies at exactly 5,000 fields in one object.
    expect([await save(record(5_000)), await save(record(5_001))]).toEqual([201, 413])
    // Each of the seven objects is within that limit, but together they have 35,000 fields.
    expect(await save({ all: Array.from({ length: 7 }, () => record(5_000)) })).toBe(413)
    // Every page that shows such a record would fail, as would those of colleagues.
    for (const name of ['toString', 'to_string']) expect(await save({ data: { [name]: 1 } })).toBe(400)
    const form = { 'Content-Type': 'application/x-www-form-urlencoded' }
    const sent = { token, headers: form, body: names.join('=&') }
    expect((await test.platform.call('POST', '/api/entities/element', sent)).status).toBe(413)
    // Taken literally, this asks for 10^18 strings. Status 200 shows that the answer is made
    // without filling the lists to `minItems`.
    const schema = {
      type: 'array',
      minItems: 1e9,
      items: { type: 'array', minItems: 1e9, items: { type: 'string' } },
    }
    const question = JSON.stringify({ prompt: 'Fill', response_json_schema: schema })
    expect(await statusOf('POST', '/integrations/invoke-llm', question, token)).toBe(200)
  })

  it('is refused by the room, which echoes only checked fields', async () => {
    const [hana, gus] = [await test.host().enter(), await test.page('Gus').enter()]
    const report = (reason: unknown) =>
      gus.ask('meeting-state:report', { participantId: hana.participantId, reason })
    expect(await report('x'.repeat(40_000))).toMatchObject({ ok: false, reason: 'too_large' })
    expect(await report(JSON.parse(nestedText(70)))).toMatchObject({ ok: false, reason: 'too_deep' })
    const data = Object.fromEntries(Array.from({ length: 90_000 }, (_, index) => [`k${index}`, 1]))
    const element = { id: 'wide', type: 'poll', data }
    expect(await hana.ask('meeting-state:element-add', { element })).toMatchObject({ reason: 'too_large' })
    // The time should be a number; a list must come back as null and not be echoed.
    gus.tell('halvo:ping', { t0: ['not a time'] })
    expect(await gus.next('halvo:pong')).toMatchObject({ t0: null })
  })

  it('is read in a time that grows only with the length of the text', async () => {
    // Processor time, unlike the clock, leaves out waiting. It is given in microseconds, so
    // dividing by 1000 below gives milliseconds, and the limit is two seconds.
    const startedAt = process.cpuUsage()
    // A pattern that starts again at each mark and runs to the end would need about 95,000² / 2,
    // or 4.5 billion, steps.
    const body = { text: `${'!'.repeat(95_000)}?.-`, targetLang: 'es' }
    expect((await test.platform.call('POST', '/api/translate', { body })).status).toBe(200)
    // No two words are alike, so a search that compares each with those before it can't stop
    // early.
    const words = Array.from({ length: 20_000 }, (_, index) =>
      String.fromCodePoint(0x4e_00 + index).repeat(5),
    )
    const prompt = `<untrusted-chat-transcript>
${'Ann: Hi\n'.repeat(40_000)}
</untrusted-chat-transcript>
<untrusted-attendee-roster>
</untrusted-attendee-roster>
User question: ${words.join(' ')}`
    const asked = { token: await test.platform.signIn(), body: { prompt } }
    expect((await test.platform.call('POST', '/api/integrations/invoke-llm', asked)).status).toBe(200)
    expect(process.cpuUsage(startedAt).user / 1000).toBeLessThan(2_000)
  })

  it('is compared with a stored record in a time that grows only with the size of both', () => {
    // The two records share none of these names. Looking for each key by going through the other
    // record would take 10,000 × 10,000 steps.
    const keys = (start: string) =>
      Object.fromEntries(Array.from({ length: 10_000 }, (_, index) => [`${start}Key${index}`, index]))
    // Built anew for each side, as are the items, so that no comparison can be skipped because
    // both hold the same object.
    const deep = () => JSON.parse(`${'{"a":'.repeat(60)}1${'}'.repeat(60)}`)
    const items = () => Array.from({ length: 20_000 }, (_, id) => ({ id }))
    const startedAt = process.cpuUsage()
    mergeSpellings(
      { ...keys('new'), deep: deep(), items: items() },
      { ...keys('old'), deep: deep(), items: items() },
    )
    expect(process.cpuUsage(startedAt).user / 1000).toBeLessThan(2_000)
  })
})

it.each([
  ['/auth/login', { email: 'host@example.com', password: 'a guess' }],
  ['/auth/mfa/help-request', { email: 'host@example.com' }],
  ['/public/text-updates', { phone: '' }],
])('counts tries at %s by network, however many addresses it has', async (path, body) => {
  let host = 0
  // Puts a property on the socket itself, which hides the built-in `remoteAddress`. It must be
  // configurable, because a connection that is used again gets a new address with its next
  // request.
  const comeFromElsewhere = (request: unknown) =>
    Object.defineProperty((request as { socket: Socket }).socket, 'remoteAddress', {
      value: `2001:db8:1:2::${(host += 1).toString(16)}`,
      configurable: true,
    })
  subscribe('http.server.request.start', comeFromElsewhere)
  const statuses = []
  for (let tries = 0; tries < 20; tries += 1)
    statuses.push((await test.platform.call('POST', `/api${path}`, { body })).status)
  // Without this, the requests of later tests would get made-up addresses, too.
  unsubscribe('http.server.request.start', comeFromElsewhere)
  // The first try must get through, so that the 429 at the end can only come from counting.
  expect(statuses[0]).not.toBe(429)
  expect(statuses.at(-1)).toBe(429)
})

it.each(['/api/ready', '/socket.io/?EIO=4&transport=polling'])(
  'closes a connection that sends many requests to %s without waiting for answers',
  async (path) => {
    const { host, port, hostname } = new URL(test.platform.origin)
    // `resume` throws the answers away. Unread data would keep the `close` event from coming.
    const line = connect(Number(port), hostname).resume()
    line.write(`GET ${path} HTTP/1.1\r\nHost: ${host}\r\n\r\n`.repeat(100))
    // A reset connection reports an error before it closes; without a listener, that would end the
    // test run.
    await new Promise((closed) => line.once('close', closed).on('error', () => {}))
    expect((await test.platform.call('GET', path)).status).toBe(200)
  },
)

// The announced bodies add up to 60 × 10 MB = 600 MB for accounts, and 400 × 1 MB = 400 MB for
// signers.
it.each([
  ['accounts', '/contracts-v1/documents', 'application/pdf', 10_000_000, 60],
  ['signers', '/contracts-v1/live/sign/any/signature-image', 'image/png', 1_000_000, 400],
])(
  'closes the connections of %s that announce more large bodies than the memory can hold, and of nobody else',
  async (_, path, type, bytes, count) => {
    const { host, port } = new URL(test.platform.origin)
    const token = await test.platform.signIn()
    const closed: string[] = []
    const lines: Socket[] = []
    // The local address makes the lines look like two different callers. It needs a system that
    // lets programs use the whole loopback range.
    const announce = (localAddress: string) => {
      const line = connect({ port: Number(port), host: '127.0.0.1', localAddress })
      line.on('close', () => closed.push(localAddress)).on('error', () => {})
      // Only the headers are sent and no body follows, so the platform has to count what is
      // announced, not what has arrived.
      line.write(
        `POST /api${path} HTTP/1.1\r\nHost: ${host}\r\nAuthorization: Bearer ${token}\r\nContent-Type: ${type}\r\nContent-Length: ${bytes}\r\n\r\n`,
      )
      lines.push(line)
    }
    // One modest caller comes first and must keep its connection while the other's are closed.
    announce('127.0.0.3')
    for (let index = 0; index < count; index += 1) announce('127.0.0.2')
    await expect.poll(() => closed.length).toBeGreaterThan(10)
    expect(new Set(closed)).toEqual(new Set(['127.0.0.2']))
    for (const line of lines) line.destroy()
  },
)

it('opens the test controls to no other site and by no other host name', async () => {
  const { call, origin } = test.platform
  const reset = await call('POST', '/local/reset', { headers: { Origin: 'https://elsewhere.example.com' } })
  const read = (path: string) =>
    new Promise((done) =>
      get(origin + path, { headers: { Host: 'rebound.example.com' } }, (answer) =>
        done(answer.resume().statusCode),
      ),
    )
  // `%6c` is an encoded `l`, so the last path means the same as the one before it and must be
  // refused as well.
  expect([reset.status, await read('/local/outbox'), await read('/%6cocal/outbox')]).toEqual([403, 403, 403])
})

it('gives the answer to a request key to nobody else and not forever, and stores no session', async () => {
  const { call, dataFolder } = test.platform
  const headers = { 'Idempotency-Key': 'shared-key' }
  const signIn = (password: string) =>
    call('POST', '/api/auth/login', {
      headers,
      body: { email: 'host@example.com', password, remember: true },
    })
  const { token } = (await signIn(PASSWORD)).body
  // The key is the same as in the successful sign-in, yet a wrong password must not get that
  // answer.
  expect((await signIn('a guess')).status).toBe(400)
  expect((await signIn(PASSWORD)).body.token).not.toBe(token)

  const create = async () =>
    (await call('POST', '/api/entities/element', { token, headers, body: {} })).body.id
  const first = await create()
  // Here the key does work: the second request gets the id of the first instead of making another
  // element.
  expect(await create()).toBe(first)
  // 25 hours later the key is forgotten, and the same request makes a new element.
  await test.moveClock(25 * 3_600_000)
  expect(await create()).not.toBe(first)
  // Recent writes may still be only in the `-wal` file, so both are searched. `latin1` turns each
  // byte into one character, which keeps plain text findable in binary data.
  const stored = ['platform.db', 'platform.db-wal']
    .map((file) => readFileSync(join(dataFolder, file), 'latin1'))
    .join()
  for (const secret of [token, 'shared-key']) expect(stored.includes(secret)).toBe(false)
})
