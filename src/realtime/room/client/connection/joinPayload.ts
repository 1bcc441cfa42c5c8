/*
 * Builds the payload with which this page joins the room. `makeJoinPayload` takes the identity and
 * credentials from `describeOwnParticipant` and adds what belongs to this session and attempt.
 * `describeJoin` turns a finished payload into a form for the log, where tokens and grants shrink
 * to yes or no. Everything is gathered anew on each call, so a repeated join carries the token,
 * grant and seen removals of that moment and not those of the first try.
 */
import type { JoinPayload } from '@protocol/room/events'
import { isMobileRuntime } from '@/lib/platform/device'
import { getRoomSplit } from '@/lib/rooms/roomLookup'
import { visitAdmissionGrant } from '../../credentials/admissionGrants'
import { takeVisitInviteToken } from '../../credentials/clinic/visitInvite'
import { getWarmHandoffCredentials } from '../../credentials/clinic/warmHandoffClaim'
import { registrationDeviceFields } from '../../credentials/registration/registrationDevice'
import type { RoomCore } from '../RoomCore'
import { isCallInterrupted } from './callInterruptions'
import { launchOf } from './launches'
import { listSeenRemovals } from './seenRemovals'

/** Who this page is and what lets it in, as it stands at this moment. */
export function describeOwnParticipant({ inputs, self, authSource, gateway }: RoomCore) {
  // The default turns a missing registration token into null, and the same value then goes to
  // `registrationDeviceFields`, so both always speak of one token.
  const { meetingId, recorderReadyToken, registrationToken = null } = inputs
  return {
    meetingId,
    participantId: inputs.participantId,
    accountUserId: inputs.accountUserId ?? null,
    participantEmail: inputs.participantEmail ?? null,
    participantName: self.name,
    agoraUid: self.agoraUid,
    authToken: authSource.current(),
    registrationToken,
    ...registrationDeviceFields(registrationToken),
    admissionGrant: gateway.getGrant(meetingId, self.agoraUid),
    ...(recorderReadyToken ? { recorderReadyToken } : {}),
    visitAdmissionGrant: visitAdmissionGrant(meetingId),
    warmHandoff: getWarmHandoffCredentials(meetingId),
    seenRemovalIds: listSeenRemovals(meetingId),
    isHost: !!inputs.isHost,
    sessionName: inputs.sessionName ?? '',
    sessionType: inputs.sessionType ?? '',
    scheduledMeetingId: inputs.scheduledMeetingId ?? null,
  }
}

/** What the log may say of a join: no credentials. */
export const describeJoin = (payload: JoinPayload) => ({
  meetingId: payload.meetingId,
  participantId: payload.participantId,
  accountUserId: payload.accountUserId,
  participantEmail: payload.participantEmail,
  hasRegistrationToken: !!payload.registrationToken,
  participantName: payload.participantName,
  agoraUid: payload.agoraUid,
  isHost: payload.isHost,
  hasAuthToken: !!payload.authToken,
  hasAdmissionGrant: !!payload.admissionGrant,
  sessionName: payload.sessionName,
  sessionType: payload.sessionType,
  scheduledMeetingId: payload.scheduledMeetingId,
  clientSessionId: payload.clientSessionId,
  attempt: payload.joinAttemptId,
})

/**
 * The caller chooses `joinAttemptId`, and the room's answer carries it back. That is how a move to
 * another server recognises the answer to its own join, so two attempts must not share a number.
 */
export function makeJoinPayload(room: RoomCore, joinAttemptId: number): JoinPayload {
  const { meetingId } = room.inputs
  const launchScheduledMeetingId = launchOf(room)
  const resumeSessionId = room.getSessionId()
  // The launch and the session to resume are left out entirely when there is none, instead of
  // being sent empty. A page that no longer has a session id thus joins without asking to resume
  // anything.
  return {
    ...describeOwnParticipant(room),
    roomSplit: getRoomSplit(meetingId),
    visitInvite: takeVisitInviteToken(meetingId),
    ...(launchScheduledMeetingId ? { launchScheduledMeetingId } : {}),
    clientSessionId: room.self.clientSessionId,
    ...(resumeSessionId ? { resumeSessionId } : {}),
    clientKind: isMobileRuntime() ? 'mobile' : 'desktop',
    callInterrupted: isCallInterrupted(meetingId),
    joinAttemptId,
    confirmAfterSave: true,
  }
}
