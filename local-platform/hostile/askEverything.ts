import Database from 'libsql'
import type { ListedRoute } from '../ground/controls/listRoutes'
import type { Any, TestPage } from '../live/TestPage'
import type { TestPlatform } from '../startTestPlatform'
import { ROOMS } from '../workspace/rooms/roomRecord'
import { filledWith, protocolEvents } from './junk'

/** Whether an answer or a notice holds a word that nothing else on the platform holds. */
export const isWordIn = (word: string, answer: unknown) =>
  (typeof answer === 'string' ? answer : JSON.stringify(answer ?? '')).toLowerCase().includes(word)

/** Who leaves or moves hears nothing any more, and by another name people would not be found. */
const NOT_SENT = /leave|end|join|fleet|rename/
/** They are sent before what changes the room. */
const READS = /get|sync|read|signers|recipients|request/

/** Sends every event that pages know, with a value in all fields, and answers those whose answer holds the word. */
export async function askEveryEvent(word: string, page: TestPage, value: string): Promise<string[]> {
  const telling: string[] = []
  const events = protocolEvents().filter(({ name }) => !NOT_SENT.test(name))
  const sorted = events.toSorted(
    (one, other) => Number(READS.test(other.name)) - Number(READS.test(one.name)),
  )
  for (const { name, fields } of sorted) {
    const own = { meetingId: page.room, stageScope: '', authToken: page.settings.token }
    const payload = { ...filledWith(fields, value), ...own }
    page.socket.emit(name, payload, (answer: unknown) => {
      if (isWordIn(word, answer)) telling.push(name)
    })
    await page.all('')
  }
  return telling
}

/** Reads that are sent as POST. */
const QUESTIONS_ASKED: [path: string, body: object][] = [
  ...['Show my leads', 'Show my recordings', 'What meetings do I have today?'].map(
    (message): [string, object] => ['/api/oxa/chat', { message }],
  ),
  ['/api/functions/analytics.getGlobalStats', { range: '30d' }],
]

export interface Asker {
  token?: string
  grant?: string | null
}

interface Session {
  room: string
  sessionId: string
  /** More ids that routes may be asked for. */
  ids?: readonly string[]
}

/** Asks every GET route for the session and whatever record holds the word, and answers those that tell it. */
export async function askEveryRoute(
  platform: TestPlatform,
  word: string,
  { room, sessionId, ids = [] }: Session,
  { token, grant }: Asker,
): Promise<string[]> {
  const database = new Database(`${platform.dataFolder}/platform.db`)
  const named = database
    .prepare('SELECT kind, max(id) AS id, body FROM records WHERE body LIKE ? GROUP BY kind')
    .all(`%${word}%`) as Any[]
  database.close()
  const { id: roomId } = platform.records.of(ROOMS).find({ roomPermalink: room })!
  const subjects = [
    ...[roomId, room, sessionId, ...ids].map((id) => ({ id, kind: 'room' })),
    ...named.flatMap(({ id, kind, body }) => {
      const { shareToken } = JSON.parse(body)
      return [{ id, kind }, ...(shareToken ? [{ id: shareToken, kind }] : [])]
    }),
  ]
  const query = new URLSearchParams({
    ...Object.fromEntries(['room', 'eventId', 'meetingId', 'roomId'].map((name) => [name, roomId])),
    ...Object.fromEntries(['name', 'roomKey', 'folderId'].map((name) => [name, room])),
    sessionId,
    includeNotes: '1',
    revision: '1',
  })
  const routes = ((await platform.call('GET', '/local/routes')).body as ListedRoute[]).filter(
    ({ method, url }) => method === 'GET' && /^\/api\/[^*]/.test(url),
  )
  const headers = {
    ...(grant && { 'X-Halvo-Admission': grant }),
    'X-Contract-Room': room,
    'X-Contract-Live-Session': sessionId,
  }
  const tellsOf = async (method: string, path: string, body?: object) =>
    isWordIn(word, (await platform.call(method, path, { token, headers, body })).body)
  const telling = []
  for (const { url } of routes) {
    const paths = (url.includes(':') ? subjects : subjects.slice(0, 1)).map(({ id, kind }) =>
      url.replace(/:(\w+)\??/g, (_, name: string) => {
        if (name === 'name' && url.includes('/entities/')) return kind.replace('entity:', '')
        return name === 'sessionId' ? sessionId : encodeURIComponent(id)
      }),
    )
    const asked = [...new Set(paths)].flatMap((path) => [path, `${path}?${query}`])
    const found = await Promise.all(asked.map((path) => tellsOf('GET', path)))
    if (found.includes(true)) telling.push(url)
  }
  for (const [path, body] of QUESTIONS_ASKED) if (await tellsOf('POST', path, body)) telling.push(path)
  return telling
}
