import { mediaNetworkOf } from '../media/mediaNetwork'
import type { Place } from '../rooms/place'
import { areControlsLocked } from '../rooms/rights'
import type { Seat } from '../socket/seat'
import { muteReason, muteUntilLifted } from './forceMutes'

/** Whoever's controls are locked may switch off what they send, and nothing on: what is off now stays off. */
export function holdWhatIsOff({ live, room, state }: Seat, place: Place) {
  if (!areControlsLocked(state, place)) return
  const { participantId: targetParticipantId, agoraUid: targetAgoraUid } = place.person
  const named = { targetParticipantId, targetAgoraUid }
  const isOnAir = (media: 'audio' | 'video') =>
    mediaNetworkOf(live.platform).isOnAir(room.id, targetParticipantId, media)

  place.isCameraHeld = !isOnAir('video')
  if (place.isCameraHeld)
    room.tellOne(place, 'meeting-state:camera-control', { ...named, action: 'force-off' })
  if (place.forceMuteVersion === null && !isOnAir('audio')) {
    const forceMuteVersion = muteUntilLifted(state, [place])
    room.tellOne(place, 'meeting-state:force-muted', {
      ...named,
      forceMuteVersion,
      ...muteReason(state, place),
    })
  }
  room.changed()
}
