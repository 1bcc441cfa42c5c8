import { recordKind, type Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { RECORDINGS } from '../recordings/recordingRecords'
import { ROOMS } from '../rooms/roomRecord'

/** Nobody reads a longer list of names, and it would make every join slower. */
export const MAX_NAMED: number = 300

interface SavedParticipant {
  name: string
  email: string
  uid: string
  /** They wrote, voted or reacted. */
  tookPart?: boolean
}

/** A meeting in its workspace's history. */
export interface SavedSession {
  roomId: string
  sessionId: string
  name: string
  /**
   * What it was called at each of its events, and with each of the guests who came one after the other, in their order.
   * `next` is the name for a guest who is still to come.
   */
  eventNames?: Record<string, string>
  /** Its hosts have seen several guests or patients in it, one after the other. */
  isOfSeveral?: boolean
  roomName: string
  /** The scheduled session that was held, if any. */
  eventId: string | null
  startedAt: number
  /** When its webinar was launched. The time before doesn't count for its length. */
  launchedAt?: number | null
  /** The last moment at which it is known to have run. */
  lastSeenAt: number
  participants: SavedParticipant[]
  /** How many people there were, if more came than are listed. */
  peopleCount?: number
  /** False until a host has left or the meeting has ended. Before, it isn't listed. */
  isSaved: boolean
  /** Its room has ended it, so nothing makes it longer. */
  hasEnded?: boolean
  recordingIds: string[]
  hasReplay: boolean
  hasTranscript: boolean
  hasAINotes: boolean
  /** How its last request for a specialist went, in a clinic. */
  handoffOutcome?: string
}

/** Derived fields, so that the store can sort, search and add up by itself. */
interface SearchFields {
  /** Sorts by start and is unique, so it also serves as a page's cursor. */
  order: string
  searchText: string
  minutes: number
}

export type StoredSession = Stored<SavedSession & SearchFields>

export const SAVED_SESSIONS = recordKind<SavedSession & SearchFields>('saved-session', [
  'sessionId',
  ['ownerId', 'order'],
])

export type SessionKey = Pick<StoredSession, 'ownerId' | 'roomId' | 'sessionId'>

export const findSavedSession = ({ records }: Platform, { ownerId, roomId, sessionId }: SessionKey) =>
  records.of(SAVED_SESSIONS).find({ sessionId, roomId, ownerId })

export const countPeople = ({ participants, peopleCount }: SavedSession): number =>
  peopleCount ?? participants.length

/** Stores new facts about a meeting. Each meeting has one record, wherever the facts come from. */
export function keepSession(platform: Platform, key: SessionKey, changes: Partial<SavedSession>): void {
  const { records, clock } = platform
  const known = findSavedSession(platform, key)
  const roomName = records.of(ROOMS).get(key.roomId)?.name ?? ''
  const session: SavedSession & SessionKey = {
    ownerId: key.ownerId,
    roomId: key.roomId,
    sessionId: key.sessionId,
    name: roomName,
    roomName,
    eventId: null,
    startedAt: clock.now(),
    lastSeenAt: 0,
    participants: [],
    isSaved: false,
    recordingIds: [],
    hasReplay: false,
    hasTranscript: false,
    hasAINotes: false,
    ...known,
    ...changes,
  }
  const fields = { ...session, ...deriveSearchFields(session) }
  if (known) records.of(SAVED_SESSIONS).update(known.id, fields)
  else records.of(SAVED_SESSIONS).create(fields)
}

function deriveSearchFields(session: SavedSession): SearchFields {
  const { name, roomName, sessionId, startedAt, launchedAt, lastSeenAt, participants } = session
  return {
    order: `${String(startedAt).padStart(15, '0')} ${sessionId}`,
    searchText: [name, roomName, ...participants.flatMap((one) => [one.name, one.email])].join('\n'),
    minutes: Math.max(1, Math.round((lastSeenAt - (launchedAt ?? startedAt)) / 60_000)),
  }
}

/** The recordings of a meeting in their order, without those that failed. */
export const recordingsOf = ({ records }: Platform, { ownerId, sessionId }: SessionKey) =>
  records
    .of(RECORDINGS)
    .list({ sessionId })
    .filter((recording) => recording.ownerId === ownerId && recording.status !== 'failed')
    .toSorted((one, other) => one.startedAt.localeCompare(other.startedAt))
