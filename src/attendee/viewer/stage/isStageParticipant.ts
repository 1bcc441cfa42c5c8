import { canPresentRole } from '@protocol/roles'
import type { ParticipantTile } from '@/realtime/engine/session/ParticipantTile'

/** Whether attendees see this participant: without a role on stage, only while they send media. */
export function isStageParticipant(tile: ParticipantTile): boolean {
  if (tile.isLocal) return false
  return canPresentRole(tile.role) || !!tile.videoTrack || !!tile.audioTrack || !!tile.isCameraOn
}
