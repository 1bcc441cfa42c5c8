/*
 * Collects an agency's members, their recordings and their rooms, and shapes them into the member
 * list and the usage report. `readHoldings` does the shared reading in a fixed order: the client
 * members, then the user accounts they point to, then the recordings of those accounts.
 * `readHoldingsWithRooms` builds on that result, and the counting functions work on the finished
 * lists without reading again. File sizes are in bytes and are shown in gigabytes of 1024 ** 3
 * bytes. Nothing here writes a record.
 */
import {
  type AgencyMember,
  type AgencyMembers,
  type AgencyRoom,
  type AgencyUsageReport,
  FLAGGED_STORAGE_GB,
} from '@protocol/partners/agency'
import { text } from '@/lib/language/text'
import { type User, USERS } from '../../accounts/users/users'
import { listInPieces } from '../../ground/inPieces'
import { oneOf } from '../../ground/storage/conditions'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { CLIENT_MEMBERS, type ClientMember } from '../../workspace/members/clientMembers'
import { countedNameOf } from '../../workspace/recordings/recordingAccess'
import { RECORDINGS, type StoredRecording } from '../../workspace/recordings/recordingRecords'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import type { StoredAgency } from './agencies'

const GB = 1024 ** 3
const MONTHS_OF_HISTORY = 6
const RECENT_RECORDINGS = 10

/**
 * A recording without a file counts as 0 gigabytes, and below as 0 seconds, so the sums need no
 * check of their own.
 */
const gigabytesOf = ({ file }: StoredRecording) => (file?.size ?? 0) / GB
const secondsOf = ({ file }: StoredRecording) => file?.duration ?? 0
/**
 * Whole percents without a cap: 120 GB of a limit of 100 give 120.
 */
const percentOf = (part: number, whole: number) => Math.round((part / whole) * 100)

/** The storage that some recordings take, in gigabytes. */
export const storageOf = (recordings: readonly StoredRecording[]) =>
  recordings.reduce((sum, recording) => sum + gigabytesOf(recording), 0)

/**
 * Sums in one pass, so that no member or room has to search all recordings again. Sizes 2 and 3 of
 * one owner and 1 of another give two entries, 5 and 1. An owner or room without recordings has no
 * entry, so callers fall back to 0.
 */
function storageBy(recordings: readonly StoredRecording[], field: 'ownerId' | 'roomId') {
  const sums = new Map<string | null, number>()
  for (const recording of recordings)
    sums.set(recording[field], (sums.get(recording[field]) ?? 0) + gigabytesOf(recording))
  return sums
}

/** `place` is missing for the agency's owner, who isn't one of its members. */
function showMember(
  user: Stored<User>,
  place: Stored<ClientMember> | undefined,
  storageUsedGb = 0,
): AgencyMember {
  // A block on the user account wins over the membership: somebody suspended whose account is
  // `paused` shows as `paused`. The storage flag starts exactly at the mark, not above it.
  return {
    id: place?.id ?? user.id,
    name: user.name,
    email: user.email,
    status: user.staffBlock ?? (place?.status === 'suspended' ? 'suspended' : 'active'),
    isOwner: !place,
    storageFlagged: storageUsedGb >= FLAGGED_STORAGE_GB,
    storageUsedGb,
    lastActiveAt: user.lastActiveAt ?? null,
    joinedAt: (place ?? user).createdAt,
  }
}

/** Somebody who has not accepted their account yet. */
const showInvited = ({ id, name, email, status, createdAt }: Stored<ClientMember>): AgencyMember => ({
  id,
  name,
  email,
  status: status === 'suspended' ? 'suspended' : 'invited',
  isOwner: false,
  storageFlagged: false,
  storageUsedGb: 0,
  lastActiveAt: null,
  joinedAt: createdAt,
})

/**
 * An agency's people with their recordings. Read only once for each answer, because a large agency
 * has tens of thousands of both.
 */
export async function readHoldings({ records }: Platform, { ownerId }: StoredAgency) {
  const everybody = await listInPieces(records.of(CLIENT_MEMBERS), { ownerId })
  // Entries without a `userId` are left out here and come back below through `showInvited`.
  const places = new Map(everybody.flatMap((place) => (place.userId ? [[place.userId, place]] : [])))
  // The owner has no entry in `places`, so the account is added here, and that gap is how
  // `showMember` recognizes the owner.
  const accounts = oneOf([ownerId, ...places.keys()])
  const users = await listInPieces(records.of(USERS), { id: accounts })
  const ofClients = { ownerId: accounts, recordingType: null }
  // `showUsage` takes the first entries as the recent ones, so it depends on this order.
  const newestFirst = { orderBy: 'startedAt', descending: true } as const
  const recordings = await listInPieces(records.of(RECORDINGS), ofClients, newestFirst)
  const ofAccount = storageBy(recordings, 'ownerId')
  const joined = users.map((user) => showMember(user, places.get(user.id), ofAccount.get(user.id)))
  // The sort is stable: the owner moves to the top, and the others keep their order, with joined
  // members before invited ones.
  const members = [...joined, ...everybody.filter(({ userId }) => !userId).map(showInvited)].toSorted(
    (one, other) => Number(other.isOwner) - Number(one.isOwner),
  )
  return { members, joined, users, recordings }
}

/** The same with their rooms, of which all clients together may have tens of thousands. */
export async function readHoldingsWithRooms(platform: Platform, agency: StoredAgency) {
  const { ownerId, storageLimitGb } = agency
  const holdings = await readHoldings(platform, agency)
  const names = new Map<string | null, string>(holdings.users.map(({ id, name }) => [id, name]))
  // Rooms are matched by the recording's `roomId`, whoever owns the recording.
  const ofRoom = storageBy(holdings.recordings, 'roomId')
  const accounts = oneOf([...names.keys()])
  const listed = await listInPieces(platform.records.of(ROOMS), { ownerId: accounts, isStudioRoom: null })
  // A room of the agency's owner has no assigned member. One of a member carries that member's
  // name.
  const rooms = listed.map((room): AgencyRoom => {
    const storageUsedGb = ofRoom.get(room.id) ?? 0
    return {
      id: room.id,
      name: room.name,
      assignedMember: room.ownerId === ownerId ? null : { name: names.get(room.ownerId) ?? '' },
      storageUsedGb,
      storagePercent: percentOf(storageUsedGb, storageLimitGb),
      storageStatus: storageUsedGb >= FLAGGED_STORAGE_GB ? 'flagged' : 'active',
    }
  })
  return { ...holdings, rooms }
}

/**
 * The first two counts needn't add up to the length of the list, because invited and paused
 * members are in neither. The owner is counted like everybody else.
 */
export const countMembers = (members: readonly AgencyMember[]): AgencyMembers['counts'] => ({
  activeMembers: members.filter(({ status }) => status === 'active').length,
  suspendedMembers: members.filter(({ status }) => status === 'suspended').length,
  storageFlagged: members.filter(({ storageFlagged }) => storageFlagged).length,
})

export function countRooms(rooms: readonly AgencyRoom[]) {
  const roomsAssigned = rooms.filter(({ assignedMember }) => assignedMember).length
  return {
    roomsTotal: rooms.length,
    roomsAssigned,
    roomsUnassigned: rooms.length - roomsAssigned,
    roomsFlagged: rooms.filter(({ storageStatus }) => storageStatus === 'flagged').length,
  }
}

export async function showMembers(platform: Platform, agency: StoredAgency): Promise<AgencyMembers> {
  const { members } = await readHoldings(platform, agency)
  return { members, counts: countMembers(members) }
}

/**
 * In the order of `getUTCMonth`, which starts at 0 for January.
 */
const MONTHS = [
  text('Jan'),
  text('Feb'),
  text('Mar'),
  text('Apr'),
  text('May'),
  text('Jun'),
  text('Jul'),
  text('Aug'),
  text('Sep'),
  text('Oct'),
  text('Nov'),
  text('Dec'),
]

/** How much of today's storage was there at the end of each of the last months. */
function storageHistory(recordings: readonly StoredRecording[], now: Date) {
  // `Date.UTC` carries months below 0 into the year before: in January, 2 months back is the first
  // of November.
  const monthStart = (back: number) => new Date(Date.UTC(now.getUTCFullYear(), now.getUTCMonth() - back))
  return Array.from({ length: MONTHS_OF_HISTORY }, (_, index) => {
    // Runs from 5 down to 0, so the oldest month comes first and the current one last.
    const back = MONTHS_OF_HISTORY - 1 - index
    // The start of the following month, which itself no longer counts. In March the first entry is
    // October and ends at 1 November. Both sides are ISO texts, so comparing them as text compares
    // the times.
    const end = monthStart(back - 1).toISOString()
    return {
      label: MONTHS[monthStart(back).getUTCMonth()] ?? '',
      storageGb: storageOf(recordings.filter(({ startedAt }) => startedAt < end)),
    }
  })
}

export async function showUsage(platform: Platform, agency: StoredAgency): Promise<AgencyUsageReport> {
  const { rooms, recordings } = await readHoldingsWithRooms(platform, agency)
  const { storageLimitGb } = agency
  // Summed over recordings and not over rooms, so a recording whose room isn't listed counts too.
  const totalStorageGb = storageOf(recordings)
  // Free storage stops at 0 while the percentage goes on: 120 GB of 100 show 0 GB available and
  // 120 percent.
  return {
    rooms: rooms.toSorted((one, other) => other.storageUsedGb - one.storageUsedGb),
    summary: {
      totalStorageGb,
      storageLimitGb,
      availableStorageGb: Math.max(0, storageLimitGb - totalStorageGb),
      storagePercent: percentOf(totalStorageGb, storageLimitGb),
      roomsFlagged: countRooms(rooms).roomsFlagged,
      recordingCount: recordings.length,
      recordingDurationSeconds: recordings.reduce((sum, recording) => sum + secondsOf(recording), 0),
    },
    history: storageHistory(recordings, new Date(platform.clock.now())),
    recentRecordings: recordings.slice(0, RECENT_RECORDINGS).map((recording) => ({
      id: recording.id,
      name: countedNameOf(platform, recording),
      createdAt: recording.startedAt,
      roomName: recording.roomName,
      storageGb: gigabytesOf(recording),
      durationSeconds: secondsOf(recording),
      status: recording.status,
    })),
  }
}
