import Database from 'libsql'
import { expect, it } from 'vitest'
import { isRecord } from '@protocol/fields'
import { TEAM_MEMBERS } from '../accounts/users/users'
import type { ListedRoute } from '../ground/controls/listRoutes'
import { startLiveTest } from '../live/startLiveTest'
import { ROOMS } from '../workspace/rooms/roomRecord'
import { askEveryRoute } from './askEverything'

/**
 * A colleague works in one room of a workspace. All that belongs to its other rooms has a word in it, and then the colleague
 * asks each route for it, and tries to change it. New routes and kinds of record are walked by themselves.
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
const NAMES = /^(name|title|text|question|description)$/

const withWord = (value: unknown, field = ''): unknown => {
  if (typeof value === 'string') return NAMES.test(field) ? `${value} ${WORD}` : value
  if (Array.isArray(value)) return value.map((entry) => withWord(entry, field))
  if (!isRecord(value)) return value
  return Object.fromEntries(Object.entries(value).map(([name, inner]) => [name, withWord(inner, name)]))
}

/** Reads what the workspace has in its other rooms, and hands it to `work`. */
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

/** The routes by which somebody changes something of the other rooms. */
async function listChanging(token: string): Promise<string[]> {
  const { platform } = test
  const routes = ((await platform.call('GET', '/local/routes')).body as ListedRoute[]).filter(
    ({ method, url, isOpenToVisitors }) =>
      /^(POST|PUT|PATCH|DELETE)$/.test(method) &&
      /^\/api\/(?!auth\/|\*)/.test(url) &&
      !isOpenToVisitors &&
      url.includes(':'),
  )
  const known = new Set(inOtherRooms((_, rows) => rows.map(({ id }) => id)))
  // What they make themselves belongs to rooms of their own.
  const read = () => inOtherRooms((_, rows) => rows.filter(({ id }) => known.has(id)))
  const body = {
    name: 'Taken',
    title: 'Taken',
    status: 'completed',
    action: 'approve',
    isActive: false,
    isPublic: true,
  }
  const changing: string[] = []
  let before = read()
  for (const { method, url } of routes) {
    const paths = samplesOf(before).map(({ kind, id }) =>
      url.replace(/:(\w+)\??/g, (_, name: string) =>
        name === 'name' && url.includes('/entities/') ? kind.replace('entity:', '') : id,
      ),
    )
    await Promise.all(paths.map((path) => platform.call(method, path, { token, body })))
    const after = read()
    if (JSON.stringify(after) !== JSON.stringify(before)) changing.push(`${method} ${url}`)
    before = after
  }
  return changing
}

it('an admin of one room has nothing to do with what belongs to others', { timeout: 300_000 }, async () => {
  const { platform } = test
  const { id: roomId, ownerId } = platform.records.of(ROOMS).find({ roomPermalink: ROOM })!
  const members = platform.records.of(TEAM_MEMBERS)
  members.update(members.find({ email: 'rosa@example.com', ownerId })!.id, { roomIds: [roomId] })
  const [colleague, owner] = [await platform.signIn('rosa@example.com'), await platform.signIn()]
  inOtherRooms((database, rows) => {
    const update = database.prepare('UPDATE records SET body = ? WHERE kind = ? AND id = ?')
    for (const { kind, id, body } of rows) update.run(JSON.stringify(withWord(JSON.parse(body))), kind, id)
  })
  const listTelling = (token?: string) =>
    askEveryRoute(platform, WORD, { room: ROOM, sessionId: roomId }, { token })
  const open = await listTelling()
  expect((await listTelling(colleague)).filter((url) => !open.includes(url))).toEqual([])
  expect((await listTelling(owner)).length, 'the walk finds what there is').toBeGreaterThan(15)
  expect(await listChanging(colleague)).toEqual([])
  expect((await listChanging(owner)).length, 'and changes it').toBeGreaterThan(10)
})
