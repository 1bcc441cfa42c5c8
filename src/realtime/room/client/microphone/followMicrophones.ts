/*
 * Turns the room's microphone and camera notices into counts, notes for selfUnmute and calls to
 * the Studio. Mutes and single unmute grants go through deliver and can wait for a handler; the
 * other notices are dropped if no handler is there.
 */
import { idText } from '@protocol/fields'
import { canPresentRole, normalizePermissionRole } from '@protocol/roles'
import type { RoomCore } from '../RoomCore'
import type { Microphones } from './Microphones'

/** Whether a mute of the attendees means this person. */
function isMutedAsAttendee({ store, inputs }: RoomCore, presentersToo: boolean): boolean {
  const { hostId, cohostIds, roleAssignments } = store.getConfirmed().snapshot
  const { participantId, agoraUid, isHost } = inputs
  // Cohosts and roles may be listed under either id, so both are looked up.
  const ids = [participantId, idText(agoraUid)]
  if (isHost || hostId === participantId || ids.some((id) => cohostIds.includes(id))) return false
  const role = normalizePermissionRole(ids.map((id) => roleAssignments[id]).find(Boolean))
  // A role that cannot present is muted either way, a presenter only with presentersToo, and other
  // presenting roles not at all.
  return !canPresentRole(role) || (role === 'presenter' && presentersToo)
}

export function followMicrophones(room: RoomCore, microphones: Microphones): void {
  const { socket, handlers, selfUnmute } = room
  const { counts } = microphones

  socket.on('meeting-state:force-muted', (notice) => {
    const { targetParticipantId, targetAgoraUid, forceMuteVersion, replay } = notice
    if (room.isOwn({ participantId: targetParticipantId, agoraUid: targetAgoraUid })) {
      // A replayed mute is not counted again, but its version is still noted.
      if (!replay) counts.individual += 1
      selfUnmute.noteMuted(Number(forceMuteVersion) || 0)
    }
    microphones.deliver('onForceMuted', notice)
  })
  socket.on('meeting-state:force-mute-attendees', (notice) => {
    // Counted whoever is meant; only the note for selfUnmute depends on this person's role.
    counts.attendees += 1
    if (isMutedAsAttendee(room, notice.presentersToo === true))
      selfUnmute.noteAttendeesMuted(Number(notice.forceMuteVersion) || 0)
    // Both group mutes share one handler, and attendeesOnly tells it which one this is.
    microphones.deliver('onForceMuteAll', { ...notice, attendeesOnly: true })
  })
  socket.on('meeting-state:force-mute-all', (notice) => {
    counts.everyone += 1
    microphones.deliver('onForceMuteAll', notice)
  })
  socket.on('meeting-state:unmute-granted', (notice) => microphones.deliver('onUnmuteGranted', notice))
  // The handler is looked up when the notice comes, so one registered later is found as well.
  socket.on('meeting-state:unmute-granted-all', () => handlers.onUnmuteGrantedAll?.())
  socket.on('meeting-state:camera-control', (notice) => handlers.onCameraControl?.(notice))
  socket.on('meeting-state:cameras-off-all', () => handlers.onForceDisableAllCameras?.())
  socket.on('meeting-state:cameras-on-all', () => handlers.onForceEnableAllCameras?.())
}
