import { canPresentRole } from '@protocol/roles'
import type { ParticipantTile } from '@/realtime/engine/session/ParticipantTile'

/** Whether attendees see somebody: those with a part on stage always, everybody else while they send anything. */
export function isStageParticipant(tile: ParticipantTile): boolean {
  if (tile.isLocal) return false
  return canPresentRole(tile.role) || !!tile.videoTrack || !!tile.audioTrack || !!tile.isCameraOn
}
