/*
 * Merges the media tiles and the room's records into one sorted list of people with their roles.
 * Tiles are walked first, so somebody found in both sources keeps the row made from their tile,
 * and the later record is dropped by id or uid. The role of each row comes from roleOf and then
 * decides its place through rankOfRole.
 */
import { idText } from '@protocol/fields'
import { translate } from '@/lib/language/translate'
import type { RoomSnapshot } from '@/realtime/room/client/state/RoomState'
import { cleanDisplayName } from '@/realtime/room/records/participants/displayNames'
import {
  firstName,
  isControlLabel,
  isLocalPerson,
  isPerson,
  sightingsOfRoom,
  sightingsOfTiles,
  type LocalPerson,
  type PersonTile,
  type Sighting,
} from './peopleSources'

/** A person of the room with their role. */
export interface ChatRosterEntry {
  name: string
  displayName: string
  participantId: string
  agoraUid: string
  role: string
  isLocal: boolean
}

/** The order of roles in the roster; any other role stands with the attendees. */
const CHAT_ROLE_RANK: ReadonlyMap<string, number> = new Map(
  [
    'owner host',
    'co-host admin moderator',
    'presenter speaker panelist',
    'attendee participant',
    'viewer audience',
  ].flatMap((roles, rank) => roles.split(' ').map((role) => [role, rank] as const)),
)

/** Where a role stands: 0 for the host, 4 for those who only watch. */
export const rankOfRole = (role: string): number => CHAT_ROLE_RANK.get(role) ?? 3

type RoomPeople = Partial<
  Pick<RoomSnapshot, 'participants' | 'hostId' | 'hostAgoraUid' | 'cohostIds' | 'roleAssignments'>
>

interface RosterSources extends LocalPerson {
  tiles: readonly PersonTile[]
  snapshot: RoomPeople | null
  /**
   * Makes the local person's row "owner", whatever the snapshot says about their role.
   */
  isOwner?: boolean
}

/**
 * The first match wins: host, then co-host, then an assigned role by participant id, by uid, then
 * the record's own role. A host who also stands in cohostIds therefore stays "owner". An empty
 * role string falls through to the next source.
 */
function roleOf({ id, uid, record, tile }: Sighting, room: RoomPeople): string {
  if (uid === idText(room.hostAgoraUid) || id === room.hostId || tile?.isHost || record.isHost) return 'owner'
  if (room.cohostIds?.some((cohost) => cohost === id || cohost === uid)) return 'co-host'
  return room.roleAssignments?.[id] || room.roleAssignments?.[uid] || record.role || 'attendee'
}

/** The people of the room, by role and then by name. */
export function buildChatRoster(sources: RosterSources): ChatRosterEntry[] {
  const room = sources.snapshot ?? {}
  const people = room.participants ?? {}
  const rows: ChatRosterEntry[] = []
  const seen = new Set<string>()
  for (const sighting of [...sightingsOfTiles(sources.tiles, people), ...sightingsOfRoom(people)]) {
    const { id, uid, record, tile } = sighting
    // Names are cleaned before one is picked, so a name that cleaning leaves blank gives way to
    // the next.
    const given = firstName(
      ...[tile?.name, record.name, record.displayName].map((name) => cleanDisplayName(name)),
    )
    // This check comes before seen.add, so a skipped screen share does not claim ids that a
    // person's row may need.
    if (!isPerson(sighting) || seen.has(id) || seen.has(uid)) continue
    // Without a tile, a record needs a usable name to be listed. Somebody on a tile stays in the
    // list even if nameless and gets a placeholder below.
    if (!tile && (!given || isControlLabel(given))) continue
    seen.add(id).add(uid)
    // Compares the given name, not the placeholder, so a nameless row cannot match the local
    // person by name.
    const isLocal = !!tile?.isLocal || isLocalPerson(sighting, given, sources)
    const name = given || (isLocal ? translate('You') : translate('Participant'))
    const role = isLocal && sources.isOwner ? 'owner' : roleOf(sighting, room)
    rows.push({
      name,
      displayName: cleanDisplayName(record.displayName) || name,
      participantId: id,
      agoraUid: uid,
      role,
      isLocal,
    })
  }
  // Equal ranks subtract to 0, which hands the decision to the names: a moderator and a co-host
  // (both 1) sort by name, and both stand before a presenter (2).
  return rows.toSorted(
    (one, other) => rankOfRole(one.role) - rankOfRole(other.role) || one.name.localeCompare(other.name),
  )
}
