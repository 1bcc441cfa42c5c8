import { join } from 'node:path'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import Database from 'libsql'
import { expect, it, vi } from 'vitest'
import type { AnyRecord } from '@protocol/fields'
import { EVENT_SIZES, USUAL_EVENT_SIZE } from '@protocol/room/limits'
import { USERS } from '../accounts/users/users'
import { sessionsIn } from '../events/eventRecords'
import type { ListedRoute } from '../ground/controls/listRoutes'
import { USUAL_BODY_BYTES } from '../ground/http/bodyLimits'
import { startLiveTest } from '../live/startLiveTest'
import type { TestPage } from '../live/TestPage'
import { ENTITY_RULES, entityKind } from '../workspace/entities/entityRules'
import { writeNotes } from '../workspace/recordings/words/writeNotes'
import { filledWith, protocolEvents, routeFields } from './junk'

const test = startLiveTest()

/**
 * The most processor time for one event or request of the largest size. It includes the page that
 * sends it.
 */
const MAX_WORK_MS = 1_000
/**
 * The most that one event of a guest sends to each other person: the longest message or drawing,
 * with its details.
 */
const MAX_SAID_CHARACTERS = 25_000
const MAX_NOTICES = 4
/** The most that all events together leave in storage and memory. Far more was sent. */
const MAX_STORED_CHARACTERS = 4_000_000
const MAX_KEPT_BYTES = 100_000_000

/** How often each event and request is sent at the same time. */
const TIMES = 3

function memoryInUse(): number {
  setFlagsFromString('--expose-gc')
  ;(runInNewContext('gc') as () => void)()
  const { heapUsed, external } = process.memoryUsage()
  return heapUsed + external
}

function storedCharacters(): number {
  const database = new Database(join(test.platform.dataFolder, 'platform.db'))
  const sizes = ['records', 'session_parts'].map(
    (table) => database.prepare(`SELECT total(length(body)) AS size FROM ${table}`).get() as { size: number },
  )
  database.close()
  return sizes.reduce((sum, { size }) => sum + size, 0)
}

/** Returns a sentence about `what` if the work takes too long, otherwise nothing. */
async function weigh(what: string, work: () => Promise<unknown>, times = TIMES): Promise<string[]> {
  const before = process.cpuUsage()
  await work()
  const { user, system } = process.cpuUsage(before)
  const workMs = (user + system) / 1_000 / times
  return workMs > MAX_WORK_MS ? [`${what} keeps the processor busy for ${Math.round(workMs)} ms`] : []
}

/** Runs `attack`, which says what was wrong, and looks at what it leaves behind. */
async function expectLittleCost(attack: () => Promise<string[]>) {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const [stored, inUse] = [storedCharacters(), memoryInUse()]
  const faults = await attack()
  expect(faults, `\n${faults.join('\n')}\n`).toEqual([])
  expect(storedCharacters() - stored).toBeLessThan(MAX_STORED_CHARACTERS)
  expect(memoryInUse() - inUse).toBeLessThan(MAX_KEPT_BYTES)
}

type ProtocolEvent = ReturnType<typeof protocolEvents>[number]

/** Payloads that take all the room there is: with long texts, with many small items, and with records of both. */
function largestPayloads({ name, fields }: ProtocolEvent, { room, participantId }: TestPage) {
  const useful = fields.filter(
    (field) => !/^(answer|payload|delivery|actionDelivery|stageScope|.*sessionId)$/i.test(field),
  )
  const each = ((EVENT_SIZES[name] ?? USUAL_EVENT_SIZE) * 0.9) / Math.max(1, useful.length)
  const text = (share: number) => 'x'.repeat(Math.max(0, each * share - 20))
  const points = (share: number) => Array.from({ length: (each * share) / 30 }, () => ({ x: 0.5, y: 0.5 }))
  const shapes = [
    () => text(1),
    () => points(1),
    (id: string) => ({ id, text: text(0.3), message: text(0.3), points: points(0.3) }),
  ]
  return shapes.flatMap((shape, kind) =>
    Array.from({ length: TIMES }, (_, time) => {
      const id = `${name} ${kind} ${time}`
      return { ...filledWith(useful, shape(id)), id, meetingId: room, participantId }
    }),
  )
}

it('no event of a guest costs much, however large it is', { timeout: 300_000 }, async () => {
  const hana = await test.host().enter()
  const rights = ['Whiteboard', 'Annotate', 'LaserPointer', 'Chat', 'Reactions', 'ScreenShare']
  const controls = Object.fromEntries(rights.map((right) => [`allowGuest${right}`, true]))
  await hana.ask('meeting-state:host-controls-update', { controls })
  const pia = await test.page('Pia').enter()
  const heard: string[] = []
  pia.socket.io.engine.on('data', (notice: string) => heard.push(notice))

  await expectLittleCost(async () => {
    const faults: string[] = []
    for (const event of protocolEvents()) {
      let gus = await test.page('Gus').enter()
      const payloads = largestPayloads(event, gus)
      while (payloads.length > 0) {
        if (!gus.socket.connected) gus = await test.page('Gus').enter()
        await pia.all('')
        heard.splice(0)
        const busy = await weigh(`"${event.name}"`, async () => {
          for (const payload of payloads.splice(0, TIMES)) gus.socket.emit(event.name, payload, () => {})
          // Meanwhile another person still gets an answer.
          await pia.all('')
          const isDone = gus.socket.timeout(20_000).emitWithAck('last')
          await isDone.catch(() => {})
        })
        await pia.all('')
        const characters = heard.reduce((sum, { length }) => sum + length, 0) / TIMES
        faults.push(...busy)
        if (characters > MAX_SAID_CHARACTERS)
          faults.push(`"${event.name}" sends ${Math.round(characters)} characters to each of the others`)
        if (heard.length / TIMES > MAX_NOTICES)
          faults.push(`"${event.name}" sends ${heard.length / TIMES} notices to each of the others`)
      }
      gus.close()
    }
    return faults
  })
  const message = { id: 'honest', message: 'Is anybody there?' }
  expect(await pia.ask('meeting-state:chat-message', { message })).toMatchObject({ ok: true })
  await hana.next('meeting-state:chat-message-broadcast', (notice) => notice.message.id === 'honest')
})

it('no request of a guest costs much or stores much', { timeout: 300_000 }, async () => {
  const hana = await test.host().enter()
  const { grant } = await test.page('Gus').enter()
  const { call } = test.platform
  const routes = ((await call('GET', '/local/routes')).body as ListedRoute[]).filter(
    ({ method, url }) => method !== 'HEAD' && /^\/api\/[^*]/.test(url),
  )
  const fields = routeFields()
  const value = 'x'.repeat((USUAL_BODY_BYTES * 0.9) / fields.length - 20)
  const body = { ...filledWith(fields, value), email: 'gus@example.com', meetingId: 'demo' }

  await expectLittleCost(async () => {
    const faults: string[] = []
    for (const { method, url } of routes) {
      const ask = () =>
        call(method, url.replace(/:\w+|\*/g, 'demo'), {
          headers: { 'X-Halvo-Admission': grant ?? '' },
          ...(method !== 'GET' && { body }),
        })
      faults.push(...(await weigh(`${method} ${url}`, () => Promise.all(Array.from({ length: TIMES }, ask)))))
    }
    return faults
  })
  expect((await hana.snapshot()).status).toBe(200)
})

/** Some patterns and loops start again at each of these characters. */
const CRAFTED = [' ', '\n', 'a, ', 'a@', '1.', '$1 ', '<a ', 'a-'].map(
  (piece) => `a${piece.repeat(90_000 / piece.length)}!`,
)

/** Records with a long text in one field each, in two variants. */
const withLongTexts = (record: AnyRecord): AnyRecord[] =>
  Object.keys(record)
    .filter((name) => typeof record[name] === 'string' && !/id$/i.test(name))
    .flatMap((name, index) =>
      [index, index + CRAFTED.length / 2].map((way) => ({
        ...record,
        [name]: CRAFTED[way % CRAFTED.length],
      })),
    )

const SMALL_RECORD = { name: 'New', title: 'New', type: 'text', status: 'draft' }

it('no text of a host costs much when it is saved or read later', { timeout: 300_000 }, async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { call, records, signIn } = test.platform
  const token = await signIn()
  const { id: ownerId } = records.of(USERS).find({ email: 'host@example.com' })!
  const faults: string[] = []
  let saved = 0
  for (const name of ENTITY_RULES.keys()) {
    const url = `/api/entities/${name}`
    for (const body of withLongTexts(records.of(entityKind(name)).find({ ownerId }) ?? SMALL_RECORD)) {
      const save = async () => {
        if ((await call('POST', url, { token, body })).status === 201) saved += 1
      }
      faults.push(...(await weigh(`POST ${url}`, save, 1)))
    }
  }
  expect(saved).toBeGreaterThan(100)
  for (const { method, url } of (await call('GET', '/local/routes')).body as ListedRoute[])
    if (method === 'GET' && /^\/api\/[^*:]*$/.test(url))
      faults.push(...(await weigh(`GET ${url}`, () => call('GET', url, { token }), 1)))
  expect(faults, `\n${faults.join('\n')}\n`).toEqual([])
})

/** Each of these once caused the same data to be read or written many times. */
const CRAFTED_REQUESTS: [method: string, url: string, body: AnyRecord][] = [
  [
    'POST',
    '/api/integrations/send-email',
    { to: Array(50).fill('host@example.com').join(), subject: 'Hello', text: 'a\n\n'.repeat(30_000) },
  ],
  [
    'POST',
    '/api/integrations/send-email',
    { to: Array(50).fill('host@example.com').join(), subject: 'Hello', text: '"'.repeat(90_000) },
  ],
  [
    'POST',
    '/api/integrations/invoke-llm',
    {
      prompt: `<untrusted-attendee-roster></untrusted-attendee-roster>
User question: ${'aaaab aaaac '.repeat(160)}
<untrusted-chat-transcript>
x: ${'a'.repeat(900_000)}`,
    },
  ],
]

it.each(CRAFTED_REQUESTS)('no crafted request of a host costs much: %s %s', async (method, url, body) => {
  const { call, signIn } = test.platform
  const token = await signIn()
  const send = async () => expect((await call(method, url, { token, body })).status).toBe(200)
  expect(await weigh(`${method} ${url}`, send, 1)).toEqual([])
})

const manyNamed = (mark: string) => Array.from({ length: 10_000 }, (_, index) => `${mark}${index}`)

/** When these were edited, each item was once compared with all others. */
const LONG_ELEMENTS: [type: string, dataOf: (mark: string) => AnyRecord][] = [
  ['poll', (mark) => ({ question: mark, options: manyNamed(mark) })],
  ['stream_overlays', (mark) => ({ overlays: manyNamed(mark).map((id) => ({ id })) })],
]

it.each(LONG_ELEMENTS)('no edited element of a host costs much: %s', async (type, dataOf) => {
  const hana = await test.host().enter()
  const show = async () => {
    for (const mark of ['a', 'b']) {
      const element = { id: 'long', type, name: 'Long', data: dataOf(mark) }
      expect(await hana.ask('meeting-state:element-add', { element })).toMatchObject({ ok: true })
    }
  }
  expect(await weigh(type, show, 2)).toEqual([])
})

it('no planned event of a host costs much: with thousands of fields, or beside other large ones', async () => {
  const { call, signIn } = test.platform
  const token = await signIn()
  const path = '/api/entities/scheduled-meeting'
  const start = { title: 'Sync', room_id: 'demo', scheduled_start: new Date().toISOString() }
  const { id } = (await call('POST', path, { token, body: start })).body
  // Earlier versions took so many.
  sessionsIn(test.platform).update(id, Object.fromEntries(manyNamed('k').map((name) => [name, 1])))
  const rename = async () =>
    expect((await call('PUT', `${path}/${id}`, { token, body: { title: 'Call' } })).status).toBe(200)
  expect(await weigh('A change of a wide event', rename, 1)).toEqual([])

  for (const plan of [start, { ...start, recurringEvent: true, frequency: 'daily' }]) {
    const body = { ...plan, notes: 'x'.repeat(900_000) }
    const statuses: number[] = []
    for (let count = 0; count < 8; count += 1)
      statuses.push((await call('POST', path, { token, body })).status)
    expect(statuses[0]).toBe(201)
    expect(statuses.at(-1)).toBe(413)
  }
  const enter = () => test.host().enter()
  expect(await weigh('Entering the room', enter, 1)).toEqual([])
})

it('the notes of a meeting cost little, whatever its guests send as their words', async () => {
  const lines = Array.from({ length: 100 }, () => ({ text: `a${','.repeat(9_999)}`, speakerName: 'Gus' }))
  expect(await weigh('Writing notes', async () => writeNotes(lines), 1)).toEqual([])
})
