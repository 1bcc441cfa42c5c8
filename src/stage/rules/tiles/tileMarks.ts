import { type AnyRecord, isRecord, numberOrNull } from '@protocol/fields'
import { distinctIds, type TileFacts } from './TileFacts'

/** The room's marks, and what the local person is known by. */
interface TileMarks {
  sharedRaisedHands?: readonly unknown[]
  brbParticipants?: readonly unknown[]
  spotlightedParticipants?: readonly unknown[]
  /** Who has signed the contract on stage. */
  signedParticipantIds?: readonly string[]
  localParticipantIds?: readonly unknown[]
  localAgoraUids?: readonly unknown[]
  meetingParticipantId?: string | null
}

const keys = (kind: 'pid' | 'uid', values: readonly unknown[]) =>
  distinctIds(values).map((value) => `${kind}:${value}`)

/** Finds the record of the first matching key. The latest record with that key counts. */
function indexMarks(records: readonly unknown[] = []) {
  const index = new Map<string, { record: AnyRecord; position: number }>()
  records.forEach((record, position) => {
    if (!isRecord(record)) return
    const people = keys('pid', [record.participantId, record.meetingParticipantId, record.ownerParticipantId])
    const uids = keys('uid', [record.agoraUid, record.uid, record.rawUid, record.id, record.ownerUid])
    for (const key of [...people, ...uids]) index.set(key, { record, position })
  })
  return (searchKeys: string[]) => searchKeys.map((key) => index.get(key)).find(Boolean)
}

function searchKeysOf(tile: TileFacts, { localParticipantIds = [], localAgoraUids = [] }: TileMarks) {
  const people: unknown[] = [tile.participantId, tile.meetingParticipantId, tile.ownerParticipantId]
  const uids: unknown[] = [tile.rawUid, tile.uid, tile.id, tile.ownerUid]
  if (tile.isLocal) {
    people.push(...localParticipantIds)
    uids.push(...localAgoraUids)
  }
  return [...keys('pid', people), ...keys('uid', uids), ...keys('pid', uids)]
}

/**
 * Adds raised hands, away marks, signatures and spotlights to the tiles. Tiles without marks stay
 * the same objects. Always pass the session's own tiles: marks of an earlier result would stay.
 */
export function mergeTileMarks<Tile extends TileFacts>(
  participants: readonly Tile[],
  marks: TileMarks,
): Tile[] {
  const findHand = indexMarks(marks.sharedRaisedHands)
  const findAway = indexMarks(marks.brbParticipants)
  const findSpotlight = indexMarks(marks.spotlightedParticipants)
  const signedKeys = keys('pid', marks.signedParticipantIds ?? [])
  return participants.map((own) => {
    const searchKeys = searchKeysOf(own, marks)
    const tile = signedKeys.some((key) => searchKeys.includes(key)) ? { ...own, contractSigned: true } : own
    const hand = findHand(searchKeys)
    const spotlight = findSpotlight(searchKeys)
    const hasRaisedHand = !!(hand || tile.hasRaisedHand || tile.isHandRaised)
    const isAway = !!(findAway(searchKeys) || tile.isBRB || tile.isAway)
    const isSpotlighted = !!(spotlight || tile.isSpotlighted)
    if (!hasRaisedHand && !isAway && !isSpotlighted && !tile.handRaisedAt) return tile
    return {
      ...tile,
      participantId: tile.participantId ?? (tile.isLocal ? marks.meetingParticipantId : null),
      hasRaisedHand,
      isHandRaised: hasRaisedHand,
      handRaisedAt: tile.handRaisedAt ?? numberOrNull(hand?.record.raisedAt),
      isBRB: isAway,
      isAway,
      isSpotlighted,
      spotlightOrder: spotlight?.position ?? tile.spotlightOrder,
    }
  })
}
