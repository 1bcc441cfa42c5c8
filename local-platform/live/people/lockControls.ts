/*
 * Holds a locked person's camera and microphone off if they are not on air at this moment: the
 * media network is asked, the hold is kept with the participant, and their page is told.
 */
import { mediaNetworkOf } from '../media/mediaNetwork'
import type { Participant } from '../rooms/participant'
import { areControlsLocked } from '../rooms/rights'
import type { RoomCaller } from '../socket/roomCaller'
import { muteReason, muteUntilLifted } from './forceMutes'

/**
 * With locked controls, people may switch off what they send, and nothing on. What is off now stays
 * off.
 */
export function holdWhatIsOff({ live, room, state }: RoomCaller, participant: Participant) {
  if (!areControlsLocked(state, participant)) return
  const { participantId: targetParticipantId, agoraUid: targetAgoraUid } = participant.person
  const named = { targetParticipantId, targetAgoraUid }
  const isOnAir = (media: 'audio' | 'video') =>
    mediaNetworkOf(live.platform).isOnAir(room.id, targetParticipantId, media)

  participant.isCameraHeld = !isOnAir('video')
  if (participant.isCameraHeld)
    room.tellOne(participant, 'meeting-state:camera-control', { ...named, action: 'force-off' })
  // Somebody who is muted already keeps their mute version. A new one is made only when none is
  // set and no sound is on air.
  if (participant.forceMuteVersion === null && !isOnAir('audio')) {
    const forceMuteVersion = muteUntilLifted(state, [participant])
    room.tellOne(participant, 'meeting-state:force-muted', {
      ...named,
      forceMuteVersion,
      ...muteReason(state, participant),
    })
  }
  room.changed()
}
