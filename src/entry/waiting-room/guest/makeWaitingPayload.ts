/*
 * Gathers what a join sends: the guest's place and details, the move if there is one, and the
 * credentials held for this meeting. Credentials are looked up on each call, so a later join
 * carries what is current then.
 */
import type { WaitingRoomRequests } from '@protocol/room/waitingRoom'
import { getLiveAdmissionGrant } from '@/realtime/room/credentials/admissionGrants'
import { getVisitProof, takeVisitInviteToken } from '@/realtime/room/credentials/clinic/visitInvite'
import { getRegistrationDeviceId } from '@/realtime/room/credentials/registration/registrationDevice'
import type { GuestPerson, GuestTarget, MoveFields } from './GuestConnection'

interface JoinFacts {
  target: GuestTarget
  person: GuestPerson
  /**
   * Set only for joins that belong to a move between servers or cancel one.
   */
  move?: MoveFields
  /** The id of the refusal, when the guest asks again after one. */
  deniedEventId: string | null
  authToken: string | null
}

export function makeWaitingPayload({
  target,
  person,
  move,
  deniedEventId,
  authToken,
}: JoinFacts): WaitingRoomRequests['join-waiting-room']['payload'] {
  const { meetingId, odId, webinarId, registrationToken } = target
  const { odName, odAvatar, odEmail, warmHandoff } = person
  // The conditional spreads leave a key out altogether when its value is null or empty, instead of
  // sending null. A warm handoff goes along only when it has both its id and its secret.
  return {
    meetingId,
    odId,
    odName,
    odAvatar,
    odEmail,
    ...move,
    registrationDevice: getRegistrationDeviceId(),
    admissionGrant: getLiveAdmissionGrant(meetingId),
    visitInvite: takeVisitInviteToken(meetingId),
    visitAdmissionSecret: getVisitProof(meetingId, odId),
    ...(deniedEventId ? { retryDeniedEventId: deniedEventId } : {}),
    ...(webinarId ? { webinarId } : {}),
    ...(registrationToken ? { registrationToken } : {}),
    ...(authToken ? { authToken } : {}),
    ...(warmHandoff?.handoffId && warmHandoff.claimSecret ? { warmHandoff } : {}),
  }
}
