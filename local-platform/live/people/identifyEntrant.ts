import type { Socket } from 'socket.io'
import { idText } from '@protocol/fields'
import type { ForceDisconnect, JoinPayload } from '@protocol/room/events'
import { isViewerId } from '@protocol/room/viewers'
import type { Caller } from '../../accounts/users/callers'
import { endIfDead } from '../../ground/sockets/endIfDead'
import { findCaller } from '../../workspace/recordings/files/videoAddress'
import { type AdmissionGrant, readGrant } from '../doors/admissionGrants'
import { describeEntrant, isInRoomFor, heldForMs, listRemovals } from '../doors/describeEntrant'
import { grantFault } from '../doors/isGrantGood'
import type { LivePlatform } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import { callerOfToken, type Standing, standingOf } from '../rooms/roomRecords'
import type { Removal } from '../rooms/roomState'
import { Denied } from '../socket/denied'
import { shortText } from '../socket/roomCaller'
import { needNewestPage } from './removeOtherPages'

/** Who a join turns out to be. */
export interface Entrant {
  room: LiveRoom
  grant: AdmissionGrant
  caller: Caller | null
  standing: Standing
}

/**
 * The account that a grant names, even if the page leaves out its sign-in. Otherwise it would keep
 * rights that nobody could take back. A grant for a guest names none. Even with a sign-in, such a
 * page stays a guest until it asks the door again, or a ban and a changed password would miss its
 * account.
 */
export function callerOfGrant(
  { platform }: LivePlatform,
  { accountUserId, signInId }: Pick<AdmissionGrant, 'accountUserId' | 'signInId'>,
  signedIn: Caller | null,
): Caller | null {
  if (!accountUserId) return null
  return signedIn?.user.id === accountUserId ? signedIn : findCaller(platform, signInId ?? undefined)
}

/** Checks everything that a page says of itself. Throws `Denied` with the reason for the page. */
export function identifyEntrant(live: LivePlatform, socket: Socket, payload: JoinPayload): Entrant {
  if (live.isPaused) throw new Denied('state_unavailable')
  const found = live.rooms.find(payload.meetingId)
  const grant = readGrant(live.platform, payload.admissionGrant)
  if (!found || !grant || grant.roomId !== found.room.id) throw new Denied('admission_grant_required')
  const { room, record } = found
  if (!payload.participantId) throw new Denied('admission_identity_required')
  const isOther = payload.participantId !== grant.participantId || idText(payload.agoraUid) !== grant.agoraUid
  // An attendee has a seat in the audience. If they had a second place, a host could remove them
  // from only one of the two.
  if (isOther || isViewerId(grant.participantId)) throw new Denied('admission_identity_mismatch')

  const signedIn = callerOfToken(live.platform, payload.authToken)
  const socketUserId: unknown = socket.data.userId
  if (signedIn && socketUserId && socketUserId !== signedIn.user.id)
    throw new Denied('socket_session_identity_mismatch')
  if (signedIn && grant.accountUserId && grant.accountUserId !== signedIn.user.id)
    throw new Denied('admission_identity_mismatch')
  const caller = callerOfGrant(live, grant, signedIn)
  const standing = standingOf(caller, record)
  needOpenDoor(live, { room, grant, caller, standing }, socket, payload.seenRemovalIds)
  const { state } = room
  const resumed = payload.resumeSessionId
  // Hosts who come back, for example on a laptop that wakes up, may join the session that their
  // room has by now.
  const mayJoinNext = state && standing
  if (resumed && resumed !== state?.sessionId && !mayJoinNext) throw new Denied('session_expired')
  needFreeIdentity(live, { room, grant, caller }, payload)
  needNewestPage(socket, { room, caller, grant }, payload)
  return { room, grant, caller, standing }
}

/** The door may have changed since the grant was given. */
function needOpenDoor(
  live: LivePlatform,
  { room, grant, standing }: Entrant,
  socket: Socket,
  seenRemovalIds: unknown,
) {
  const fault = grantFault(live, room, grant, standing)
  const entrant = describeEntrant(live, room, { ...grant, standing })
  if (!fault && isInRoomFor(room, entrant)) return
  const removal = listRemovals(live, room, { ...grant, standing }).at(-1)
  const hasSeen = Array.isArray(seenRemovalIds) && seenRemovalIds.includes(removal?.id)
  if (removal && !hasSeen)
    socket.emit(
      'meeting-state:force-disconnect',
      removalNotice(removal, heldForMs(removal, live.platform.clock.now())),
    )
  throw new Denied(fault === 'MEETING_LOCKED' ? 'meeting_locked' : 'door_changed')
}

/** A copied tab has the grant of the first one, but only one of them can be in the room. */
function needFreeIdentity(
  { platform }: LivePlatform,
  { room, grant, caller }: Pick<Entrant, 'room' | 'grant' | 'caller'>,
  payload: JoinPayload,
) {
  // The uid belongs to somebody else by now. The page gets another uid with a new grant.
  const holder = room.participants.get(grant.agoraUid)
  if (holder && holder.person.participantId !== grant.participantId) throw new Denied('door_changed')
  const participant = room.participantOf(grant.participantId)
  if (
    !participant?.socket?.connected ||
    participant.clientSessionId === shortText(payload.clientSessionId, 128)
  )
    return
  if (caller && caller.user.id === participant.person.accountUserId) return
  // It may be the same tab, reloaded after its connection had died. It asks again in a moment.
  endIfDead(participant.socket, platform.clock)
  throw new Denied('active_identity_in_use')
}

export const removalNotice = ({ id, reason, participantId }: Removal, heldMs: number): ForceDisconnect => ({
  reason,
  targetParticipantId: participantId,
  removalId: id,
  ...(reason === 'removed_by_host' && { rejoinAfterMs: heldMs }),
})
