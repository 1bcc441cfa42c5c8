import { firstField, idText } from '@protocol/fields'

type Tile = object
type People = Readonly<Record<string, { participantId?: string | null; agoraUid?: string | number | null }>>

const PARTICIPANT_FIELDS = ['participantId', 'meetingParticipantId', 'ownerParticipantId']
const UID_FIELDS = ['rawUid', 'agoraUid', 'uid', 'id']

const textIn = (tile: Tile, ...fields: string[]) => idText(firstField({ ...tile }, ...fields))

/** The media uid of a participant, found among the tiles, else in the room's list; null when nobody knows the id. */
export function mediaUidForParticipant(
  participantId: unknown,
  tiles: readonly Tile[],
  people: People = {},
): string | null {
  const id = idText(participantId)
  if (!id) return null
  const uidBy = (fields: string[]) => {
    const tile = tiles.find((one) => fields.some((field) => textIn(one, field) === id))
    return tile && textIn(tile, ...UID_FIELDS)
  }
  const [key, person] = Object.entries(people).find(([, one]) => one.participantId === id) ?? []
  return (
    uidBy(PARTICIPANT_FIELDS) || idText(person?.agoraUid) || key || uidBy([...UID_FIELDS, 'ownerUid']) || null
  )
}
