import type {
  OxaCommand,
  OxaCommandOutcome,
  OxaRecap,
  OxaRecapDigest,
  OxaSessionRecap,
} from '@protocol/oxa/records'
import type { OxaWorkspace } from '@protocol/oxa/workspace'
import { mayMailAccount } from '../accounts/invites/mailLimits'
import { USERS } from '../accounts/users/users'
import { letter } from '../ground/letters'
import { oneOf } from '../ground/storage/conditions'
import { recordKind, type Stored } from '../ground/storage/records'
import { isWithin, type Stay } from '../live/people/stays'
import { standingOf } from '../live/rooms/roomRecords'
import { homeOf } from '../partners/agency/agencies'
import type { Platform } from '../platform'
import { ROOMS } from '../workspace/rooms/roomRecord'
import { type EarlierTimes, earlierStaysOf } from './earlierStays'
import { pickItems } from './pickItems'
import { writeRecap } from './writeRecap'

interface LoggedCommand extends OxaCommand {
  id?: string
  askerUserId?: string | null
  /** The participant who asked. */
  askerId?: string
  /** Their chat message with the request. */
  messageId?: string
}

/** The assistant's record of one meeting, as the live room sends it. */
export interface OxaMeeting {
  id: string
  ownerId: string
  meetingId: string
  sessionId: string
  roomName: string
  /** What the meeting was called from which time on: hosts may call it after each guest. */
  names?: readonly { at: number; name: string }[]
  startedAt: string
  invitedByName: string
  /** The signed-in people who were there. They and the owner may read the recap. */
  participantUserIds: readonly string[]
  /**
   * When people were there, by account. They may read what is from that time. In earlier versions,
   * null stands for hosts.
   */
  stays?: Readonly<Record<string, readonly Stay[] | null>>
  /**
   * People whose account lets them run the room. They may read everything, as long as that is so.
   */
  hostUserIds?: readonly string[]
  workspace: OxaWorkspace
  commands: readonly LoggedCommand[]
}

interface OxaSession extends Omit<OxaMeeting, 'id' | 'ownerId'>, EarlierTimes {
  /** The id that the room gave to this record. Pages only know this one. */
  visitId: string
  endedAt: string | null
  recap: OxaRecap | null
}

export type StoredOxaSession = Stored<OxaSession>

const OXA_SESSIONS = recordKind<OxaSession>('oxa-session', ['visitId', ['meetingId', 'startedAt']])

/** Who may read which recap, so that a person's list is one search. */
const RECAP_READERS = recordKind<{ userId: string; visitId: string }>('oxa-recap-reader', ['userId'])

const AUTO_JOINS = recordKind<{ roomId: string }>('oxa-auto-join', ['roomId'])

const MAX_LISTED = 100

type Store = Pick<Platform, 'records'>
type Ground = Pick<Platform, 'records' | 'callers'>

/** Whether a user has the assistant. Everybody has, until it is switched off for them. */
export function hasOxa({ records }: Store, userId: string): boolean {
  const user = records.of(USERS).get(userId)
  return user !== null && user.oxa !== false
}

/** Whether the assistant joins this room by herself. */
export const isAutoJoinOn = ({ records }: Store, roomId: string): boolean =>
  records.of(AUTO_JOINS).count({ roomId }) > 0

export function setAutoJoin({ records }: Store, room: { id: string; ownerId: string | null }, isOn: boolean) {
  records.transaction(() => {
    records.of(AUTO_JOINS).removeWhere({ roomId: room.id })
    if (isOn) records.of(AUTO_JOINS).create({ roomId: room.id, ownerId: room.ownerId })
  })
}

/** Stores the record of a meeting when the assistant joins, and after each change. */
export function saveOxaSession({ records }: Store, { id: visitId, ...visit }: OxaMeeting): void {
  const sessions = records.of(OXA_SESSIONS)
  const known = sessions.find({ visitId })
  if (known) sessions.update(known.id, visit)
  else sessions.create({ ...visit, visitId, endedAt: null, recap: null })
}

const readersOf = ({ ownerId, participantUserIds }: StoredOxaSession) =>
  new Set([ownerId ?? '', ...participantUserIds])

/** Ends the record of a meeting and writes its recap, once. */
export function closeOxaSession(
  { records }: Store,
  visitId: string,
  endedAt: string,
): StoredOxaSession | null {
  const session = records.of(OXA_SESSIONS).find({ visitId })
  return session && !session.endedAt ? writeDown(records, { ...session, endedAt }) : null
}

/** Stores an ended record with its recap, which everybody who may read it then has in their list. */
function writeDown(records: Store['records'], session: StoredOxaSession): StoredOxaSession {
  const { id, visitId, ownerId, endedAt, workspace } = session
  const recap = writeRecap(session.roomName, workspace)
  return records.transaction(() => {
    if (recap && !session.recap)
      for (const userId of readersOf(session)) records.of(RECAP_READERS).create({ userId, visitId, ownerId })
    return records.of(OXA_SESSIONS).update(id, { endedAt, workspace, recap })
  })
}

/** Stores what a host was still writing when a visit ended. Returns false if no visit of this session has ended. */
export function changeEndedVisit(
  { records }: Store,
  { sessionId, visitId }: { sessionId: string; visitId: string },
  change: (workspace: OxaWorkspace) => OxaWorkspace,
): boolean {
  const session = records.of(OXA_SESSIONS).find({ visitId })
  if (!session?.endedAt || session.sessionId !== sessionId) return false
  writeDown(records, { ...session, workspace: change(session.workspace) })
  return true
}

/** The path of the page that shows a visit's recap. */
const recapPathOf = ({ visitId }: StoredOxaSession) => `/MeetingNotes?oxa=${encodeURIComponent(visitId)}`

const MAX_NAMED = 5

/**
 * Called when the assistant has left. Writes her recap and mails it to the room's owner. Owners who see
 * one guest after the other get several in a day, and know by the names whose each one is.
 */
export function endOxaSession(platform: Platform, visitId: string, guestNames: readonly string[]): void {
  const session = closeOxaSession(platform, visitId, platform.clock.isoNow())
  const owner = platform.records.of(USERS).get(session?.ownerId ?? '')
  if (!session?.recap || !owner || owner.oxaRecaps === false || !mayMailAccount(platform, owner.id)) return
  const { name: fromName, origin } = homeOf(platform, owner.email)
  const { title, summary = '', decisions = [], actionItems = [] } = session.recap
  const listed = (heading: string, items: readonly string[]) =>
    items.length > 0 ? [[heading, ...items.map((item) => `• ${item}`)].join('\n')] : []
  const tasks = actionItems.map(({ text, owner: name }) => (name ? `${text} (${name})` : text))
  const names = guestNames.length <= MAX_NAMED ? guestNames.join(', ') : ''
  platform.outbox.send(
    letter({
      to: owner.email,
      fromName,
      subject: `Recap from Oxa: ${title}`,
      lines: [summary, ...listed('Decisions', decisions), ...listed('Action items', tasks)],
      ...(names && { facts: [['With', names]] }),
      links: [{ label: 'Open meeting notes', address: origin + recapPathOf(session) }],
    }),
  )
}

/**
 * Whether somebody can run the meeting's room today. If the room is deleted, members who work in
 * all rooms still can.
 */
function runsRoom(
  { records, callers }: Ground,
  userId: string,
  { meetingId: id, ownerId }: StoredOxaSession,
) {
  const user = records.of(USERS).get(userId)
  const room = { ...records.of(ROOMS).get(id), id, ownerId, sessionCoHosts: [] }
  return user !== null && standingOf(callers.describeUser(user), room) !== null
}

/**
 * The record as this person may read it. Empty if they weren't in the meeting and don't run its
 * room.
 */
function readAs(ground: Ground, userId: string, whole: StoredOxaSession): StoredOxaSession[] {
  if (!readersOf(whole).has(userId)) return []
  const { [userId]: own = [] } = whole.stays ?? {}
  const wasHost = own === null || whole.hostUserIds?.includes(userId)
  const stays = whole.stays ? (own ?? []) : earlierStaysOf(whole, userId)
  if (!stays || userId === whole.ownerId || (wasHost && runsRoom(ground, userId, whole))) return [whole]
  const lastThere = stays.at(-1)?.to?.at ?? Infinity
  const { name: roomName = whole.roomName } = whole.names?.findLast(({ at }) => at <= lastThere) ?? {}
  const workspace = pickItems(whole.workspace, stays)
  const commands = whole.commands.filter(({ at }) => isWithin(stays, 'at', new Date(at).getTime()))
  return [{ ...whole, roomName, workspace, commands, recap: whole.recap && writeRecap(roomName, workspace) }]
}

/** The record of a meeting, for people who were there or run its room. */
export function findOxaSession(ground: Ground, userId: string, visitId: string): StoredOxaSession | null {
  const session = ground.records.of(OXA_SESSIONS).find({ visitId })
  return (session && readAs(ground, userId, session)[0]) ?? null
}

/** The assistant's records of a session that the user may read, newest first. */
export const listOxaSessions = (ground: Ground, userId: string, meetingId: string, sessionId: string) =>
  ground.records
    .of(OXA_SESSIONS)
    .list(
      { meetingId, ...(sessionId && { sessionId }) },
      { orderBy: 'startedAt', descending: true, limit: MAX_LISTED },
    )
    .flatMap((session) => readAs(ground, userId, session))

/** The user's latest recaps in a line each, newest first. */
export function listRecapDigests(ground: Ground, userId: string): OxaRecapDigest[] {
  const { records } = ground
  const readable = records.of(RECAP_READERS).list({ userId }, { descending: true, limit: MAX_LISTED })
  return records
    .of(OXA_SESSIONS)
    .list(
      { visitId: oneOf(readable.map(({ visitId }) => visitId)) },
      { orderBy: 'startedAt', descending: true },
    )
    .flatMap((session) => readAs(ground, userId, session))
    .filter(({ recap }) => recap !== null)
    .map(({ visitId, meetingId, sessionId, roomName, startedAt, recap }) => ({
      id: visitId,
      meetingKey: `${meetingId}:${sessionId}`,
      title: recap?.title ?? '',
      roomName,
      startedAt,
      summary: recap?.summary ?? '',
      decisions: recap?.decisions?.length ?? 0,
      actionItems: recap?.actionItems?.length ?? 0,
    }))
}

/** A request that the end of the visit, or a restart of the platform, has cut off gets no other outcome. */
const LAST_OUTCOMES: Partial<Record<OxaCommandOutcome, OxaCommandOutcome>> = {
  waiting: 'unanswered',
  running: 'unconfirmed',
}

/**
 * The record as one reader gets it. Of other people's private requests it only shows who asked, and
 * when.
 */
export function showOxaSession(session: StoredOxaSession, userId: string): OxaSessionRecap {
  const { visitId, meetingId, sessionId, roomName, startedAt, endedAt, invitedByName, workspace, recap } =
    session
  const commands = session.commands.map(({ askerUserId, source, askerName, at, outcome, ...words }) => {
    const { text, steps, result, resultLine } = words
    const isPrivate = source === 'dm' && askerUserId !== userId
    return {
      source,
      askerName,
      at,
      outcome: (endedAt && LAST_OUTCOMES[outcome]) || outcome,
      ...(isPrivate ? { text: '' } : { text, steps, result, resultLine }),
    }
  })
  const status = endedAt ? 'ended' : 'active'
  return {
    id: visitId,
    meetingId,
    sessionId,
    roomName,
    startedAt,
    endedAt,
    status,
    invitedByName,
    workspace,
    recap,
    commands,
  }
}
