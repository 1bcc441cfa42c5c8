import Database from 'libsql'
import { expect, it } from 'vitest'
import { isRecord } from '@protocol/fields'
import { TEAM_MEMBERS } from '../accounts/users/users'
import { startLiveTest } from '../live/startLiveTest'
import { ROOMS } from '../workspace/rooms/roomRecord'
import { askEveryEvent, askEveryRoute, isWordIn, listChangingRoutes, sendChange } from './askEverything'

/**
 * A colleague works in only one room of a workspace. Everything that belongs to other rooms
 * contains a word. The colleague then asks each route for it and tries to change it. New routes and
 * kinds of records are tested automatically.
 */
const WORD = 'quandahl'
const ROOM = 'demo'
const test = startLiveTest()

interface Row {
  kind: string
  id: string
  body: string
}

/** The fields by which a record names a room, or something that does. */
const PLACES = ['roomId', 'ownRoomId', 'meetingId', 'webinarId', 'linkedMeetingId', 'recordingId', 'clipId']
const NAMES = /^(name|title|text|question|description)$|Name$/

const withWord = (value: unknown, field = ''): unknown => {
  if (typeof value === 'string') return NAMES.test(field) ? `${value} ${WORD}` : value
  if (Array.isArray(value)) return value.map((entry) => withWord(entry, field))
  if (!isRecord(value)) return value
  return Object.fromEntries(Object.entries(value).map(([name, inner]) => [name, withWord(inner, name)]))
}

/** Reads the records of the workspace's other rooms and passes them to `work`. */
function inOtherRooms<Result>(work: (database: Database.Database, rows: Row[]) => Result): Result {
  const { records, dataFolder } = test.platform
  const { id: ownId, ownerId } = records.of(ROOMS).find({ roomPermalink: ROOM })!
  const database = new Database(`${dataFolder}/platform.db`)
  const rows = database.prepare('SELECT kind, id, body FROM records WHERE owner_id = ?').all(ownerId) as Row[]
  const known = new Map(rows.map((row) => [row.id, JSON.parse(row.body) as Record<string, unknown>]))
  const rooms = new Map(
    records
      .of(ROOMS)
      .list({ ownerId })
      .flatMap((room) => [
        [room.id, room.id],
        [room.roomPermalink, room.id],
      ]),
  )
  const roomOf = (id: string, steps = 4): string | undefined =>
    rooms.get(id) ??
    (steps > 0
      ? PLACES.map((field) => known.get(id)?.[field]).flatMap((named) =>
          typeof named === 'string' && named !== id ? (roomOf(named, steps - 1) ?? []) : [],
        )[0]
      : undefined)
  const others = rows.filter(({ id }) => (roomOf(id) ?? ownId) !== ownId)
  try {
    return work(database, others)
  } finally {
    database.close()
  }
}

/** Of each kind, the last one. */
const samplesOf = (rows: readonly Row[]) => [...new Map(rows.map((row) => [row.kind, row])).values()]

/**
 * The routes that show the colleague something of other rooms, and those that change something
 * there.
 */
async function sendChanges(token: string, roomId: string, { most = Infinity } = {}) {
  const { platform } = test
  // Rooms that the colleague creates meanwhile are their own.
  const known = new Set(inOtherRooms((_, rows) => rows.map(({ id }) => id)))
  const database = new Database(`${platform.dataFolder}/platform.db`, { readonly: true })
  const all = database.prepare('SELECT kind, id, body FROM records')
  const read = () => (all.all() as Row[]).filter(({ id }) => known.has(id))
  const telling: string[] = []
  const changing: string[] = []
  let before = read()
  for (const route of await listChangingRoutes(platform)) {
    if (telling.length >= most && changing.length >= most) break
    const answers = await sendChange(platform, route, samplesOf(before), { token, roomId })
    if (isWordIn(WORD, answers)) telling.push(`${route.method} ${route.url}`)
    const after = read()
    if (JSON.stringify(after) !== JSON.stringify(before)) changing.push(`${route.method} ${route.url}`)
    before = after
  }
  database.close()
  return { telling, changing }
}

/** The seeds have them for all rooms, or for the colleague's. */
const MOVED = ['entity:element', 'entity:contract', 'order', 'lead', 'contract-copy']

/**
 * Puts the word into everything that belongs to other rooms. Returns a colleague who works in one
 * room, and the owner.
 */
async function fillOtherRooms() {
  const { platform } = test
  const rooms = platform.records.of(ROOMS)
  const { id: roomId, ownerId } = rooms.find({ roomPermalink: ROOM })!
  const members = platform.records.of(TEAM_MEMBERS)
  members.update(members.find({ email: 'rosa@example.com', ownerId })!.id, { roomIds: [roomId] })
  const { id: otherId } = rooms.find({ roomPermalink: 'team-standup' })!
  const moved = `json_set(body, '$.roomId', ?, '$.folderId', null)`
  inOtherRooms((database) => {
    const move = database.prepare(`UPDATE records SET body = ${moved} WHERE owner_id = ? AND kind = ?`)
    for (const kind of MOVED) move.run(otherId, ownerId, kind)
  })
  inOtherRooms((database, rows) => {
    const update = database.prepare('UPDATE records SET body = ? WHERE kind = ? AND id = ?')
    for (const { kind, id, body } of rows) update.run(JSON.stringify(withWord(JSON.parse(body))), kind, id)
  })
  return { roomId, colleague: await platform.signIn('rosa@example.com'), owner: await platform.signIn() }
}

it('an admin of one room reads nothing that belongs to other rooms', { timeout: 600_000 }, async () => {
  const { roomId, colleague, owner } = await fillOtherRooms()
  const listTelling = (token?: string) =>
    askEveryRoute(test.platform, WORD, { room: ROOM, sessionId: roomId }, { token })
  const open = await listTelling()
  expect((await listTelling(colleague)).filter((url) => !open.includes(url))).toEqual([])
  expect((await listTelling(owner)).length, 'the walk finds what there is').toBeGreaterThan(15)
})

it('no changing request of theirs reads or changes anything there', { timeout: 600_000 }, async () => {
  const { roomId, colleague, owner } = await fillOtherRooms()
  expect(await sendChanges(colleague, roomId)).toEqual({ telling: [], changing: [] })
  const byOwner = await sendChanges(owner, roomId, { most: 10 })
  const counts = [byOwner.telling.length, byOwner.changing.length]
  expect(Math.min(...counts), 'the same requests do much for the owner').toBeGreaterThanOrEqual(10)
})

it('no event in their own room does either', { timeout: 600_000 }, async () => {
  const { colleague } = await fillOtherRooms()
  const before = inOtherRooms((_, rows) => rows)
  const sendAbout = async ({ kind, id }: Row) => {
    const page = await test.page(kind, { token: colleague }).enter()
    const telling = await askEveryEvent(WORD, page, id)
    return { telling, heard: page.everHeard.filter(({ notice }) => isWordIn(WORD, notice)) }
  }
  for (const told of await Promise.all(samplesOf(before).map(sendAbout)))
    expect(told).toEqual({ telling: [], heard: [] })
  expect(inOtherRooms((_, rows) => rows)).toEqual(before)
})
