import { screenShareUidFor, toCompanionUid, toUidKey } from '@protocol/mediaUids'
import type { EngineInputs } from '../core/Engine'

type Room = Pick<EngineInputs, 'participants' | 'greenRoomParticipants' | 'runsRoom' | 'uid'>

const NOBODY: ReadonlySet<string> = new Set()

/** The uids that this page neither sees nor hears: people in the green room, with their screens and companions. */
export function findHiddenUids({
  participants,
  greenRoomParticipants,
  runsRoom,
  uid,
}: Room): ReadonlySet<string> {
  if (runsRoom || greenRoomParticipants.length === 0) return NOBODY
  const backstage = Object.entries(participants)
    .filter(([, { participantId }]) => greenRoomParticipants.includes(participantId ?? ''))
    .map(([key, { agoraUid }]) => toUidKey(agoraUid) || key)
  if (backstage.includes(toUidKey(uid))) return NOBODY
  return new Set(
    backstage.flatMap((own) => [own, screenShareUidFor(own), toCompanionUid(own) ?? own].map(toUidKey)),
  )
}
