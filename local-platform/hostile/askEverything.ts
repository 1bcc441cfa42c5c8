import Database from 'libsql'
import type { ListedRoute } from '../ground/controls/listRoutes'
import type { Any, TestPage } from '../live/TestPage'
import type { TestPlatform } from '../startTestPlatform'
import { ROOMS } from '../workspace/rooms/roomRecord'
import { filledWith, protocolEvents, routeFields } from './junk'

/** Whether an answer or a notice holds a word that nothing else on the platform holds. */
export const isWordIn = (word: string, answer: unknown) =>
  (typeof answer === 'string' ? answer : JSON.stringify(answer ?? '')).toLowerCase().includes(word)

/**
 * Events that aren't sent. Most would end the page's part in the room, or a live stream. After
 * renaming, people wouldn't be found.
 */
const NOT_SENT = /leave|end|join|fleet|rename|livestream/
/** Events that only read are sent first, before others change the room. */
const READS = /get|sync|read|signers|recipients|request/

/** Sends every event that pages know, with a value in all fields, and returns those whose answer holds the word. */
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

interface Subject {
  kind: string
  id: string
}

/** The address of a route with a record's id in place of its parameters, and its kind for entities. */
export const pathAbout = (url: string, { kind, id }: Subject): string =>
  url.replace(/:(\w+)\??/g, (_, name: string) =>
    name === 'name' && url.includes('/entities/') ? kind.replace('entity:', '') : id,
  )

/** The newest record of each kind that contains the word. */
function listNamed({ dataFolder }: TestPlatform, word: string): (Subject & { body: string })[] {
  const database = new Database(`${dataFolder}/platform.db`)
  const named = database
    .prepare('SELECT kind, max(id) AS id, body FROM records WHERE body LIKE ? GROUP BY kind')
    .all(`%${word}%`) as Any[]
  database.close()
  return named
}

/** Asks every GET route for the session and whatever record holds the word, and returns those that tell it. */
export async function askEveryRoute(
  platform: TestPlatform,
  word: string,
  { room, sessionId, ids = [] }: Session,
  { token, grant }: Asker,
): Promise<string[]> {
  const { id: roomId } = platform.records.of(ROOMS).find({ roomPermalink: room })!
  const subjects = [
    ...[roomId, room, sessionId, ...ids].map((id) => ({ id, kind: 'room' })),
    ...listNamed(platform, word).flatMap(({ id, kind, body }) => {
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
    const ofSession = url.replace(/:sessionId\b\??/, sessionId)
    const paths = (url.includes(':') ? subjects : subjects.slice(0, 1)).map(({ id, kind }) =>
      pathAbout(ofSession, { kind, id: encodeURIComponent(id) }),
    )
    const asked = [...new Set(paths)].flatMap((path) => [path, `${path}?${query}`])
    const found = await Promise.all(asked.map((path) => tellsOf('GET', path)))
    if (found.includes(true)) telling.push(url)
  }
  for (const [path, body] of QUESTIONS_ASKED) if (await tellsOf('POST', path, body)) telling.push(path)
  return telling
}

/** Fields that say in which room a request works. Other fields name its subject. */
const OWN_PLACES = ['room', 'roomId', 'roomDocId', 'meetingId', 'channelName', 'roomKey']
const ID_FIELDS = [...routeFields().filter((name) => /Ids?$/.test(name)), 'linkedMeetingId', 'templateId']
const PLAUSIBLE = {
  ...filledWith(['name', 'title', 'question', 'text', 'body', 'content', 'prompt'], 'Taken'),
  ...filledWith(['email', 'holderEmail', 'targetEmail'], 'rosa@example.com'),
  message: 'Summarize this',
  status: 'completed',
  action: 'approve',
  isActive: false,
  isPublic: true,
  endTimeSeconds: 1,
}

/**
 * A request about a record. Its id is put into the address, or else into every field that takes an
 * id.
 */
function requestAbout(subject: Subject, url: string, roomId: string) {
  const { kind, id } = subject
  if (url.includes(':')) return { path: pathAbout(url, subject), body: PLAUSIBLE }
  const about = { ...filledWith(ID_FIELDS, id), ids: [id], items: [{ id, quantity: 1 }] }
  const place = filledWith(OWN_PLACES, /room|meeting/.test(kind) ? id : roomId)
  return { path: url, body: { ...PLAUSIBLE, ...about, ...place } }
}

/** The routes by which people change something, other than those that are open to strangers and the ways to sign in. */
export async function listChangingRoutes(platform: TestPlatform): Promise<ListedRoute[]> {
  const { body } = await platform.call('GET', '/local/routes')
  return (body as ListedRoute[]).filter(
    ({ method, url, isOpenToVisitors }) =>
      /^(POST|PUT|PATCH|DELETE)$/.test(method) && /^\/api\/(?!auth\/|\*)/.test(url) && !isOpenToVisitors,
  )
}

/** The answers of a route when somebody who works in a room asks about each of these records. */
export async function sendChange(
  platform: TestPlatform,
  { method, url }: ListedRoute,
  subjects: readonly Subject[],
  { token, roomId }: { token?: string; roomId: string },
): Promise<unknown[]> {
  const isNamed = ({ kind }: Subject) => ID_FIELDS.includes(`${kind.split(/[:-]/).at(-1)}Id`)
  const named = url.includes(':') ? subjects : subjects.filter(isNamed)
  // Staff routes refuse everybody else in any case, so one record is enough.
  const asked = url.includes('/admin/') ? named.slice(0, 1) : named
  const ask = async (subject: Subject) => {
    const { path, body } = requestAbout(subject, url, roomId)
    return (await platform.call(method, path, { token, body })).body
  }
  return Promise.all(asked.map(ask))
}

/** Tries to change each record with the word. Returns the routes whose answer contains it. */
export async function askEveryChange(
  platform: TestPlatform,
  word: string,
  asker: { token?: string; roomId: string },
): Promise<string[]> {
  const telling: string[] = []
  for (const route of await listChangingRoutes(platform)) {
    const answers = await sendChange(platform, route, listNamed(platform, word), asker)
    if (isWordIn(word, answers)) telling.push(`${route.method} ${route.url}`)
  }
  return telling
}
