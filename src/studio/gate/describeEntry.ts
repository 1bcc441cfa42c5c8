/*
 * Merges the address, the room record, the registration, the account and the choices made before
 * joining into one entry object. It is computed anew from the current entry way, so fields fill in
 * as the steps progress. Most fields have an order of sources, and the first usable one wins.
 */
import { recordOf, textOf } from '@protocol/fields'
import { buildLoaderBrand } from '@/components/loading/loaderBrand'
import { resolveOwnerBranding } from '@/lib/branding/ownerBrand'
import { roomTypeOfRecord } from '@/lib/rooms/roomTypes'
import { getUserId, type User } from '@/lib/session/user'
import { getStudioMediaUid } from '@/realtime/media/getStudioMediaUid'
import { getWarmHandoffCredentials } from '@/realtime/room/credentials/clinic/warmHandoffClaim'
import { meetingTypeOf } from '@/realtime/room/records/session/meetingTypes'
import type { StudioEntry } from '../state/StudioEntry'
import { getMeetingParticipantId } from './participantId'
import type { EntryWay } from './useEntryWay'

/**
 * What is known so far of the person's entry. The screens before the room and the Studio read it.
 */
export function describeEntry(way: EntryWay, user: User | null): StudioEntry {
  const { address, room, choices, registration } = way
  const { recorder } = address
  const userId = getUserId(user)
  // The route gate builds the Studio's key from this id and the media uid, so a change of either
  // mounts the Studio afresh.
  const participantId = getMeetingParticipantId(room.key, userId)
  const brandKit = recordOf(room.record.brandKit)
  const ownerBrand = resolveOwnerBranding({ ownerBrand: recordOf(room.record.ownerBrand) })
  // Holding handoff credentials for this room is enough to be a specialist, and a specialist's
  // room always counts as a visit room.
  const isSpecialist = getWarmHandoffCredentials(room.key) !== null
  // Until the choices are made, the name is empty and camera and microphone are off; afterwards a
  // microphone left undecided follows isMicOnByRule. A given media uid wins, even 0. Next comes
  // the recorder's: "42" gives 42, while a missing or non-numeric uid becomes NaN and falls
  // through to getStudioMediaUid, then to 0. The session name uses || instead of ??, so an empty
  // event name also gives way to the record's name and then the room's.
  return {
    room,
    requestedRoom: address.requestedRoom || address.webinarId,
    search: address.search,
    sessionType:
      meetingTypeOf(address.sessionType) ?? meetingTypeOf(roomTypeOfRecord(room.record)) ?? 'meeting',
    sessionName: address.eventName || textOf(room.record.sessionName) || room.name,
    webinarId: registration?.meeting?.id || address.webinarId,
    invitedTo: address.eventId,
    planned: way.lookup?.to === 'room' ? way.lookup.planned : null,
    registrationToken: address.registrationToken,
    isSpeaker: registration?.isSpeaker === true || room.record.willCoHost === true,
    isVisitRoom: way.isVisitRoom || isSpecialist,
    isSpecialist,
    ownerBrand,
    loaderBrand: buildLoaderBrand({ ownerBrand, brandKit }),
    participantId,
    mediaUid:
      way.givenMediaUid ??
      (Number(recorder?.uid) || (getStudioMediaUid(room.key, userId, participantId) ?? 0)),
    name: choices?.name ?? '',
    email: user?.email || address.email || textOf(recordOf(registration?.registrant).email),
    user,
    identityEpoch: way.identityEpoch,
    isCameraOn: choices?.isCameraOn ?? false,
    isMicOn: choices ? (choices.isMicOn ?? way.isMicOnByRule) : false,
    isExplicit: way.isExplicit,
    returnsAfterHostEnd: way.returnsAfterHostEnd,
    recorder,
  }
}
