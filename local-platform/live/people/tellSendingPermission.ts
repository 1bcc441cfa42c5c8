import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { maySend } from '../rooms/rights'

/** Tells somebody, and those who run the room, when a change of role has switched their camera and microphone. */
export function tellSendingPermission(room: LiveRoom, participant: Participant, couldSend: boolean) {
  const { participantId, agoraUid, name } = participant.person
  if (!room.state || maySend(room.state, participantId) === couldSend) return
  const status = couldSend ? 'blocked' : 'allowed'
  room.tellOne(participant, 'meeting-state:sending-permission', { agoraUid, status })
  room.tell('meeting-state:sending-permission-status', { agoraUid, name, status }, { to: 'managers' })
}
