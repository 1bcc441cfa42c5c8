import { idText, trimmedTextOf } from '@protocol/fields'
import { isServiceUid } from '@protocol/mediaUids'
import type {
  MeetingParticipant,
  ParticipantMap,
} from '@/realtime/room/records/participants/MeetingParticipant'

/** What the lists of people read of a media tile. */
export interface PersonTile {
  id?: string | number
  rawUid?: string | number
  participantId?: string | null
  name?: string
  avatar?: string | null
  kind?: string
  isLocal?: boolean
  isHost?: boolean
  isScreenShare?: boolean
}

/** Who looks at the list. The name counts only while neither id is known. */
export interface LocalPerson {
  localParticipantId?: string | null
  localAgoraUid?: string | number | null
  localDisplayName?: string | null
}

/** One person as one source knows them: the room's record, with their tile where they have one. */
export interface Sighting {
  id: string
  uid: string
  record: MeetingParticipant
  tile: PersonTile | null
}

const CONTROL_LABEL =
  /^(share screen|shared screen|stop share|leave( and)?( assign host)?|assign host|(leave|end) meeting|mute all|(raise|lower) hand|(start|stop) recording)$/i

/** Whether a name is the label of a control, which some clients leave behind as a name. */
export const isControlLabel = (name: string): boolean => CONTROL_LABEL.test(name.trim())

/** The first of the names that is not blank, trimmed. */
export const firstName = (...names: unknown[]): string => names.map(trimmedTextOf).find(Boolean) ?? ''

/** The tiles, each with the room's record under its uid. */
export function sightingsOfTiles(tiles: readonly PersonTile[], people: ParticipantMap): Sighting[] {
  return tiles.map((tile) => {
    const uid = idText(tile.rawUid ?? tile.id)
    const record = people[uid] ?? {}
    return { id: idText(record.participantId) || idText(tile.participantId) || uid, uid, record, tile }
  })
}

/** The room's records. */
export const sightingsOfRoom = (people: ParticipantMap): Sighting[] =>
  Object.entries(people).map(([uid, record]) => ({
    id: idText(record.participantId) || uid,
    uid,
    record,
    tile: null,
  }))

/** Whether it is a person: no screen share and no service. */
export function isPerson({ uid, record, tile }: Sighting): boolean {
  const { kind, isScreenShare }: Pick<PersonTile, 'kind' | 'isScreenShare'> = tile ?? (record as object)
  return kind !== 'screen-share' && !isScreenShare && !isServiceUid(uid)
}

/** Whether this is the person who looks at the list. */
export function isLocalPerson({ id, uid }: Sighting, name: string, local: LocalPerson): boolean {
  const ownId = idText(local.localParticipantId)
  const ownUid = idText(local.localAgoraUid)
  if (ownId || ownUid) return id === ownId || uid === ownUid
  return name !== '' && name.toLowerCase() === firstName(local.localDisplayName).toLowerCase()
}
