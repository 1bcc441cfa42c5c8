import { idText } from '@protocol/fields'
import { isServiceUid } from '@protocol/mediaUids'
import { normalizePermissionRole, type PermissionRole } from '@protocol/roles'
import { translate } from '@/lib/language/translate'
import type { ParticipantTile } from '@/realtime/engine/session/ParticipantTile'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import { isPlaceholderParticipantName } from '@/realtime/room/records/participants/displayNames'
import type {
  MeetingParticipant,
  ParticipantMap,
} from '@/realtime/room/records/participants/MeetingParticipant'
import { findParticipantByIds } from '@/realtime/room/records/participants/participantIdentity'
import { firstName } from '../../directory/peopleSources'

/** One person, whether the media channel or only the room knows them. */
export interface PeopleRosterEntry {
  /** The media uid. */
  id: string
  /** The id by which the room is told of this person. */
  meetingParticipantId: string
  displayName: string
  avatar: string | null
  role: PermissionRole
  isLocal: boolean
  micOn: boolean
  webcamOn: boolean
  /** The room lists the person, and none of their media has arrived. */
  fromSnapshot: boolean
}

export interface RosterFacts extends Pick<
  MeetingStateValue,
  'snapshot' | 'currentHostId' | 'cohostIds' | 'roleAssignments' | 'participantId'
> {
  tiles: readonly ParticipantTile[]
  localRole: PermissionRole
}

/** What a tile or the room's record says of a person's role. The room's lists count more. */
interface Claims {
  key: string
  uid: string
  isHost?: boolean
  role?: string | null
  isLocal?: boolean
}

function resolveRole(facts: RosterFacts, { key, uid, isHost, role, isLocal }: Claims): PermissionRole {
  const { currentHostId, cohostIds, roleAssignments, localRole, snapshot } = facts
  const isOwner = currentHostId ? currentHostId === key : isHost || uid === snapshot?.hostAgoraUid
  if (isOwner) return 'owner'
  if (cohostIds.includes(key)) return 'admin'
  const assigned = roleAssignments[key] ?? roleAssignments[uid]
  if (assigned) return normalizePermissionRole(assigned)
  if (isLocal && localRole !== 'attendee') return localRole
  const claimed = normalizePermissionRole(role)
  // Old records still call somebody the owner who has handed the room over.
  return claimed === 'owner' && currentHostId ? 'admin' : claimed
}

function peopleWithHost({ snapshot, currentHostId }: RosterFacts): ParticipantMap {
  const people: ParticipantMap = snapshot?.participants ?? {}
  if (!snapshot?.hostAgoraUid) return people
  const agoraUid = idText(snapshot.hostAgoraUid)
  const listed = people[agoraUid]
  const host: MeetingParticipant = {
    ...listed,
    displayName: firstName(snapshot.hostName, listed?.displayName, listed?.name),
    isHost: true,
    role: 'owner',
    participantId: currentHostId ?? snapshot.hostId ?? listed?.participantId,
    agoraUid,
  }
  // If the host was renamed, that name is newer than the one with which they opened the room.
  if (listed?.nameUpdatedAt) host.displayName = listed.displayName
  return { ...people, [agoraUid]: host }
}

/**
 * Finds the room's record for a tile. `ownId` is the tile's participant id, unless the room lists
 * that person under another uid.
 */
function identify(tile: ParticipantTile, uid: string, people: ParticipantMap) {
  const { participantId, ownerParticipantId, accountUserId } = tile
  const candidate =
    people[uid] ?? findParticipantByIds(people, participantId, ownerParticipantId, accountUserId)
  const listedUid = idText(candidate?.agoraUid ?? candidate?.uid ?? candidate?.id)
  const hasSameId = !!participantId && participantId === candidate?.participantId
  const isThisTile = listedUid === uid || (listedUid === '' && hasSameId)
  const isOtherTile = hasSameId && !isThisTile
  return {
    record: isThisTile ? candidate : null,
    ownId: isOtherTile && !tile.isLocal ? undefined : participantId,
  }
}

function nameOfTile(tile: ParticipantTile, record: MeetingParticipant | null): string {
  const listed = firstName(record?.displayName, record?.name)
  const isListedBetter = !!record?.nameUpdatedAt || isPlaceholderParticipantName(tile.name)
  return !tile.isLocal && listed && isListedBetter ? listed : tile.name
}

function entryOfTile(tile: ParticipantTile, people: ParticipantMap, facts: RosterFacts): PeopleRosterEntry {
  const uid = tile.rawUid || tile.id
  const { isLocal } = tile
  const { record, ownId } = identify(tile, uid, people)
  const key = record?.participantId || ownId || (isLocal && facts.participantId) || uid
  const claims = { key, uid, isLocal, isHost: tile.isHost || record?.isHost, role: record?.role || tile.role }
  return {
    id: uid,
    meetingParticipantId: key,
    displayName: nameOfTile(tile, record),
    avatar: tile.avatar,
    role: resolveRole(facts, claims),
    isLocal,
    micOn: !tile.isMuted,
    webcamOn: tile.isCameraOn,
    fromSnapshot: tile.isConnecting === true,
  }
}

/** Everybody once, by media uid: those with a tile first, then those whom only the room knows. */
export function buildPeopleRoster(facts: RosterFacts): Map<string, PeopleRosterEntry> {
  const people = peopleWithHost(facts)
  const entries = facts.tiles
    .filter((tile) => tile.kind !== 'screen-share' && !tile.isScreenShare)
    .map((tile) => entryOfTile(tile, people, facts))
    .filter(({ id }) => !isServiceUid(id))
  const roster = new Map(entries.map((entry) => [entry.id, entry]))
  const takenKeys = new Set(entries.map((entry) => entry.meetingParticipantId))
  for (const [uid, record] of Object.entries(facts.snapshot?.participants ?? {})) {
    const key = record.participantId || uid
    if (!uid || isServiceUid(uid) || roster.has(uid) || takenKeys.has(key)) continue
    takenKeys.add(key)
    roster.set(uid, {
      id: uid,
      meetingParticipantId: key,
      displayName: record.displayName || record.name || translate('Participant'),
      avatar: record.avatar,
      role: resolveRole(facts, { key, uid, isHost: record.isHost, role: record.role }),
      // People who only watch have no tile of their own, not even the user of this page.
      isLocal: key === facts.participantId,
      micOn: false,
      webcamOn: false,
      fromSnapshot: true,
    })
  }
  return roster
}
