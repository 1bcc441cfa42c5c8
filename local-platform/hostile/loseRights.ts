/*
 * Plays out how a colleague gains access to a workspace and then loses it, and collects what still
 * reaches them afterwards. `meet` signs in the host and the leaver, `gatherEverything` gives the
 * leaver things to hold, and `openPages` leaves two of their pages connected. The caller then
 * takes the rights away, and `findKept` makes news in the workspace and looks for it in notices
 * and in answers of routes. `listChanging` tries instead which routes still alter records. The
 * functions share one live platform, and pages and keys have to exist before the loss.
 */
import { randomUUID } from 'node:crypto'
import Database from 'libsql'
import { expect } from 'vitest'
import { USERS } from '../accounts/users/users'
import {
  readTestSigner,
  saveTestTemplate,
  signByTestLink,
  type TestSigner,
} from '../contracts/testing/sendTestContract'
import { startLiveTest } from '../live/startLiveTest'
import type { Any, TestPage } from '../live/TestPage'
import { readMessages } from '../testMailbox'
import { NOT_SHARED, RECORDINGS } from '../workspace/recordings/recordingRecords'
import { ROOMS } from '../workspace/rooms/roomRecord'
import { type Asker, askEveryRoute, isWordIn, listChangingRoutes, pathAbout } from './askEverything'
import { filledWith, protocolEvents } from './junk'

/**
 * A colleague collects every kind of access to a workspace and then loses their rights. Everything
 * that happens there afterwards contains a word that must not reach them.
 * New routes and events are tested automatically. New things that a colleague can keep must be
 * added to `gatherEverything`.
 */
const NEWS = 'Quandahl'
/**
 * The searches are given this lower-case form, while records and messages carry `NEWS` with its
 * capital.
 */
const WORD = 'quandahl'
export const START = '2037-03-02T14:00:00Z'
export const test = startLiveTest()

/**
 * Opens the platform's database file directly and closes it again even when `work` throws. `work`
 * has to finish synchronously, since a promise returned from it would settle after the connection
 * is closed.
 */
function inDatabase<Found>(work: (database: Database.Database) => Found): Found {
  const database = new Database(`${test.platform.dataFolder}/platform.db`)
  try {
    return work(database)
  } finally {
    database.close()
  }
}

interface Row {
  kind: string
  id: string
  body: string
}

/**
 * Finds the owner's own record by `id` and what belongs to them by `owner_id`. The order matters
 * to `listChanging`, which compares two readings as text.
 */
export const recordsOf = (ownerId: string) =>
  inDatabase(
    (database) =>
      database
        .prepare('SELECT kind, id, body FROM records WHERE owner_id = ? OR id = ? ORDER BY id DESC')
        .all(ownerId, ownerId) as Row[],
  )

export async function meet(hostEmail: string, leaverEmail: string, room: string) {
  const { platform } = test
  const person = async (email: string) => {
    const token = await platform.signIn(email)
    const ask = async (method: string, path: string, body?: object): Promise<Any> => {
      const headers = { 'X-Contract-Request-Key': randomUUID() }
      const answer = await platform.call(method, `/api${path}`, { token, body, headers })
      // Path and body are compared with themselves just so that a failure shows them. The real
      // condition is the status: 201 passes, 403 fails.
      expect([path, answer.status < 300, answer.body]).toEqual([path, true, answer.body])
      return answer.body
    }
    return { email, token, ask, id: platform.records.of(USERS).find({ email })!.id }
  }
  const [host, leaver] = [await person(hostEmail), await person(leaverEmail)]
  // The permalink is matched together with the host's id, so a room of the same name that belongs
  // to somebody else isn't taken.
  const { id: roomId } = platform.records.of(ROOMS).find({ roomPermalink: room, ownerId: host.id })!
  return { host, leaver, room, roomId }
}

export type Meeting = Awaited<ReturnType<typeof meet>>

/**
 * What `findKept` needs from the time before the loss: events to change, a contract to sign and a
 * key to try again. It skips the optional parts if they are missing.
 */
interface Gathered {
  sessions: { id: string }[]
  /** A webinar that is over. */
  held?: { id: string }
  /** The signer of a contract that waits for its client. */
  signer?: TestSigner
  apiKey?: string
}

/** Holds a webinar with them as co-host, and records it. */
export async function holdWebinar({ host, leaver }: Meeting) {
  const plan = { title: 'Opening', session_type: 'webinar', scheduled_start: new Date() }
  const people = { co_host_emails: [leaver.email], invitees: [{ email: leaver.email }] }
  const event = await host.ask('POST', '/entities/scheduled-meeting', { ...plan, ...people })
  const join = { scheduledMeetingId: event.id }
  const page = await test.page('Host', { room: event.roomId, token: host.token, join }).enter()
  await page.ask('meeting-state:session-update', { webinarStarted: true })
  await page.ask('meeting-state:end')
  // The recording is written straight into the records, already completed, and tied to the event
  // that has just ended.
  test.platform.records.of(RECORDINGS).create({
    ownerId: host.id,
    eventId: event.id,
    roomId: event.roomId,
    name: 'Opening',
    roomName: 'Opening',
    sid: 'opening',
    sessionId: 'opening',
    sessionGroupId: 'opening',
    status: 'completed',
    startedAt: new Date().toISOString(),
    participants: [],
    folderId: null,
    share: NOT_SHARED,
    viewCount: 0,
    transcriptStatus: 'none',
  })
  return event
}

/**
 * An admin enters themselves wherever a colleague can be named, and creates everything they can.
 */
export async function gatherEverything(meeting: Meeting): Promise<Gathered> {
  const { host, leaver, room, roomId } = meeting
  const held = await holdWebinar(meeting)
  const { email, ask, token } = leaver
  const people = { invitees: [{ email }], co_host_emails: [email], presenter_emails: [email] }
  const contact = { host_name: 'Ada', host_email: email, emailReplyTo: email }
  const plan = { title: 'Show', session_type: 'webinar', scheduled_start: START, ...contact, ...people }
  // The leaver creates this webinar themselves and names their own address in each role. The
  // meeting below is made by the host, with the leaver as a mere invitee, so both kinds of
  // connection are there to be lost.
  const show = await ask('POST', '/entities/scheduled-meeting', { ...plan, approval_mode: 'manual' })
  const talk = { title: 'Board', session_type: 'meeting', scheduled_start: START, room_id: room }
  const board = await host.ask('POST', '/entities/scheduled-meeting', { ...talk, invitees: [{ email }] })
  await ask('POST', `/webinar-speakers/${show.id}`, { name: 'Ada', email })
  await ask('POST', '/entities/webinar-registration', { webinarId: show.id, email, firstName: 'Ada' })
  await ask('POST', `/rooms/${roomId}/cohost-invites`, { email })
  test.platform.records.of(USERS).update(host.id, { whitelabelEnabled: true })
  const telehealthHandoff = { defaultEmail: email, replyToEmail: email, allowDoctorOverride: true }
  await ask('PATCH', '/agency/settings', { supportEmail: email, telehealthHandoff })
  const { data } = await ask('POST', '/api-keys', { name: 'Key' })
  await ask('POST', '/webhooks', { url: 'https://ada.example/', events: ['recording.completed'] })
  const stream = { name: 'Mine', platform: 'custom', rtmpUrl: 'rtmp://ada.example/x', streamKey: 'abc' }
  await ask('POST', '/streaming/destinations', stream)
  // The contract helpers take an origin and a token instead of `ask`. With this token they act as
  // the leaver, too.
  const sender = { origin: test.platform.origin, token }
  const { template } = await saveTestTemplate(sender, { roles: [{ name: 'Client', kind: 'signer' }] })
  const { templateId, templateRevision } = template
  const client = { name: 'Client', email: 'client@client.example' }
  const sent = { requestKey: randomUUID(), templateId, templateRevision, people: [client] }
  // The leaver sends this contract and also observes it. The client signs it later, in `liveOn`,
  // which makes news about something that the leaver had started.
  const { copyId } = await ask('POST', '/contracts-v1/send', { ...sent, observers: [{ name: 'Ada', email }] })
  const signer = await readTestSigner(sender, { copyId, roleId: template.recipients[0]!.roleId, ...client })
  return { sessions: [show, board], held, signer, apiKey: data.key }
}

/** Sends every event that pages know, except those that end the page's part in the room. */
async function listenEverywhere(page: TestPage) {
  for (const { name, fields } of protocolEvents()) {
    // The pattern isn't anchored, so one of these pieces anywhere in a name is enough: `cohost`
    // also skips `meeting-state:cohost-set`. Without this the page could put itself out of the
    // room, and its silence after the loss would prove nothing.
    if (/leave|end|kick|ban|fleet|rename|meeting-state:join|transfer|cohost|role/.test(name)) continue
    // Spread after the filler, so the real room and token replace whatever the filler has put into
    // these fields.
    const own = { meetingId: page.room, roomId: page.room, authToken: page.settings.token }
    // The empty callback takes any answer, refusals included, because what counts is the notices
    // that follow later.
    page.socket.emit(name, { ...filledWith(fields, page.participantId), ...own }, () => {})
  }
  await page.all('')
}

/** The host holds another meeting and changes planned events. */
async function liveOn({ host, room }: Meeting, { sessions, held, signer }: Gathered) {
  // `findKept` has ended the meeting before, so this page starts another one in the same room.
  const again = await test.page('Host', { room, token: host.token }).enter()
  await again.ask('meeting-state:chat-message', { message: { id: 'n', message: NEWS }, delivery: {} })
  // The guest has the word as their name and doesn't enter, so it also travels in notices about
  // people who wait.
  const guest = await test.page(NEWS, { room }).connect()
  guest.tell('join-waiting-room', { odId: guest.participantId, odName: NEWS })
  await guest.all('')
  await again.all('')
  for (const { id } of sessions) {
    // The start moves by a day, from 2 to 3 March 2037, so the change is one of time as well as of
    // title.
    const changes = { title: NEWS, scheduled_start: '2037-03-03T14:00:00Z' }
    await host.ask('PUT', `/entities/scheduled-meeting/${id}`, changes)
  }
  if (held) await host.ask('PUT', `/entities/scheduled-meeting/${held.id}`, { description: NEWS })
  if (!signer) return
  await signByTestLink(test.platform.origin, signer)
  // The mail comes some time after the signature. Without this wait, `findKept` could read the
  // leaver's mailbox too early.
  await expect
    .poll(async () => (await readMessages(test.platform, signer.email))[0]?.subject, { timeout: 20_000 })
    .toMatch(/^Signed/)
}

/**
 * Compared with the whole field name in any case: `Title` counts, `roomName` doesn't.
 */
const WORDS = /^(name|title|text|content|description|summary|message|subject|question|notes)$/i

/**
 * Appends the word to strings in text fields and leaves ids, numbers, nulls and the structure
 * alone, so the record stays usable. Entries of an array go by the array's field name: `{ notes:
 * ['a'], id: 'b' }` becomes `{ notes: ['a Quandahl'], id: 'b' }`.
 */
function withNews(value: unknown, field = ''): unknown {
  if (typeof value === 'string') return WORDS.test(field) ? `${value} ${NEWS}` : value
  if (Array.isArray(value)) return value.map((entry) => withNews(entry, field))
  if (value === null || typeof value !== 'object') return value
  return Object.fromEntries(Object.entries(value).map(([name, entry]) => [name, withNews(entry, name)]))
}

/** Puts the word into all that the workspace has, but for its public pages. */
function changeAllRecords(ownerId: string) {
  const rows = recordsOf(ownerId).filter(({ kind }) => !['team-member', 'entity:event'].includes(kind))
  inDatabase((database) => {
    const update = database.prepare('UPDATE records SET body = ? WHERE kind = ? AND id = ?')
    for (const { kind, id, body } of rows) update.run(JSON.stringify(withNews(JSON.parse(body))), kind, id)
  })
}

/** The routes that show this person the news. */
export const listTelling = ({ room, roomId }: Meeting, asker: Asker) =>
  askEveryRoute(test.platform, WORD, { room, sessionId: roomId }, asker)

/**
 * Names under which a route may expect the room, and below them those for a text. One body carries
 * them all, so it can be sent to any of the routes.
 */
const PLACES = ['roomId', 'eventId', 'meetingId', 'webinarId', 'channelName', 'room', 'roomName']
const TEXTS = ['name', 'title', 'message', 'content', 'question']

/** The routes that let this person change the workspace's records. */
export async function listChanging({ host, leaver, room }: Meeting, token: string, text = 'Taken') {
  const { platform } = test
  const body = {
    ...filledWith(PLACES, room),
    ...filledWith(TEXTS, text),
    email: leaver.email,
    isActive: false,
  }
  const changing: string[] = []
  // Each round is compared with the state after the round before, so a change is put down to the
  // route that made it and not to those that follow.
  let before = recordsOf(host.id)
  for (const { method, url } of await listChangingRoutes(platform)) {
    // Rows come by descending id and the last entry wins in a `Map`, so the lowest id stands for
    // its kind. A route without a parameter is called once, with the room.
    const samples = url.includes(':') ? new Map(before.map(({ kind, id }) => [kind, id])) : []
    await Promise.all(
      [['room', room] as const, ...samples].map(([kind, id]) =>
        platform.call(method, pathAbout(url, { kind, id }), { token, body }),
      ),
    )
    // The answers themselves are ignored. A route that reports success but changes nothing isn't
    // listed, and one that fails after a change is.
    const after = recordsOf(host.id)
    if (JSON.stringify(after) !== JSON.stringify(before)) changing.push(`${method} ${url}`)
    before = after
  }
  return changing
}

/** Opens their pages: in the meeting, in its waiting room, and for all notices. */
export async function openPages({ leaver, room }: Meeting) {
  const inside = await test.page('Leaver', { room, token: leaver.token }).enter()
  const outside = await test.page('Leaver', { room, token: leaver.token }).connect()
  // The second page stays outside the room. It presents itself as a host under the first page's
  // id, so that notices about waiting guests can reach it as well.
  outside.tell('host-join', { hostId: inside.participantId, authToken: leaver.token })
  for (const page of [inside, outside]) await listenEverywhere(page)
  return [inside, outside]
}

/**
 * Ends the meeting and lets the workspace continue. Returns what has reached the leaver, without
 * what reaches everybody, or a colleague who never had more rights than the leaver has now.
 */
export async function findKept(
  meeting: Meeting,
  pages: TestPage[],
  gathered: Gathered,
  colleague: Asker = {},
) {
  const { host, leaver, room } = meeting
  const hana = await test.page('Host', { room, token: host.token }).enter()
  hana.tell('meeting-state:end')
  // Waits for the notice that the meeting is over, so that `liveOn` really begins a new one.
  await hana.next('meeting-state:ended')
  await liveOn(meeting, gathered)
  // `everHeard` also holds notices from before the loss. That makes no difference, because the
  // word first appears in `liveOn`.
  const heard = pages.flatMap((page) => page.everHeard.filter(({ notice }) => isWordIn(WORD, notice)))
  const mails = (await readMessages(test.platform, leaver.email)).map(({ subject }) => subject)
  // The records get the word after notices and mails have been collected, as from here on the
  // routes are asked.
  changeAllRecords(host.id)
  const known = await listTelling(meeting, colleague)
  // Guards the basis of comparison: if visitors without a token were shown records here, this
  // route would be struck from `read` below and the leaver's access would go unnoticed.
  if (!colleague.token) expect(known).not.toContain('/api/entities/:name/:id')
  // The leaver is tried twice, with their old token and the first page's grant, and with the API
  // key from before the loss.
  const read = [
    ...(await listTelling(meeting, { token: leaver.token, grant: pages[0]?.grant })),
    ...(gathered.apiKey ? await listTelling(meeting, { token: gathered.apiKey }) : []),
  ]
  return { heard, mails, read: read.filter((url) => !known.includes(url)) }
}
