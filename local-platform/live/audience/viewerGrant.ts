import { idText } from '@protocol/fields'
import type { Fields } from '../../ground/http/fields'
import { Refusal } from '../../ground/refusal'
import type { AdmissionGrant } from '../doors/admissionGrants'
import { giveUid } from '../doors/mediaUidOwners'
import type { LivePlatform } from '../live'
import { deviceIn } from '../people/personKey'
import type { LiveRoom } from '../rooms/liveRoom'
import { readAdmissionToken, viewerIdOf } from './admissionTokens'

/** The grant of an attendee who has a seat: the room's door was passed when it was given. */
export function grantForSeat(live: LivePlatform, room: LiveRoom, body: Fields): AdmissionGrant {
  const { platform } = live
  const seat = room.audience.seats.get(viewerIdOf(platform, body.text('participantId')))
  if (!seat || !readAdmissionToken(platform, room, seat.id, body.text('viewerAdmissionToken'))) {
    // Pages ask again after this status, and their heartbeat may have brought the seat back by then.
    const error = 'You have no seat in this session.'
    throw new Refusal(409, error, { code: 'VIEWER_ADMISSION_REQUIRED', error })
  }
  const { person } = seat.participant
  person.agoraUid = giveUid(room, seat.id, idText(body.all.uid))
  return {
    id: platform.records.nextId(),
    roomId: room.id,
    participantId: seat.id,
    agoraUid: person.agoraUid,
    accountUserId: person.accountUserId ?? null,
    sittingId: room.sittingId,
    // Otherwise each new tab would count as another person.
    device: deviceIn(room.state?.personKeys[seat.id]),
    registrationId:
      Object.entries(room.state?.seats ?? {}).find(([, one]) => one.participantId === seat.id)?.[0] ?? null,
  }
}
