import type { JoinPayload } from '@protocol/room/events'
import type { MeetingType } from '@protocol/room/records'
import type { Socket } from 'socket.io'
import type { Caller } from '../../accounts/callers'
import { type AdmissionGrant, readGrant } from '../doors/admissionGrants'
import { describeDoor, describeEntrant } from '../doors/describeEntrant'
import { entryRefusal } from '../doors/entryRefusal'
import type { Live } from '../live'
import { type LiveRoom, textOf } from '../rooms/liveRoom'
import type { Place } from '../rooms/place'
import { applyRole } from '../rooms/roles'
import { callerOfToken, standingOf } from '../rooms/roomRecords'
import type { RoomState } from '../rooms/roomState'
import { startSession } from '../session/runSession'
import { Denied } from '../socket/denied'
import { asText } from '../socket/seat'
import { arrived } from '../waiting-room/reviewWaitingRoom'
import { changeHost } from './changeHost'
import { cleanDisplayName } from '@/realtime/room/records/participants/displayNames'
import { leaveRoom } from './leaveRoom'
import { welcome } from './welcome'

/** Who a join turns out to be, once everything that can be checked has been. */
interface Entrant {
  room: LiveRoom
  grant: AdmissionGrant
  caller: Caller | null
  standing: ReturnType<typeof standingOf>
}

/** Lets a page into the room that its grant is for. Throws `Denied` with the reason for the page. */
export function joinRoom(live: Live, socket: Socket, payload: JoinPayload): { room: LiveRoom; place: Place } {
  const entrant = identify(live, socket, payload)
  const { room, grant, standing } = entrant
  const isNewSession = room.state === null
  const state = room.state ?? openRoom(live, entrant, payload)
  removeOtherPages(live, entrant, payload)

  const before = room.placeOf(grant.participantId)
  const place = takePlace(live, entrant, payload, before)
  const isMove = payload.retainRoomState === true && before !== null
  if (before?.socket && before.socket !== socket) retire(room, before.socket, isMove)
  place.socket = socket
  state.identities[grant.participantId] = grant.accountUserId
  if (!state.admittedIds.includes(grant.participantId)) state.admittedIds.push(grant.participantId)

  if (
    standing &&
    !state.cohostIds.includes(grant.participantId) &&
    !(grant.participantId in state.shareBlocks)
  )
    state.cohostIds.push(grant.participantId)
  const host = room.placeOf(state.hostId)
  const isOwnerBack = standing === 'owner' && !state.isHostChosen && host?.standing !== 'owner'
  applyRole(state, place)
  room.listen(place)
  if (standing && (!host || isOwnerBack)) changeHost(room, place)

  arrived(room, grant.participantId)
  welcome(live, room, place, { isMove, isNew: before === null, isNewSession })
  room.changed()
  return { room, place }
}

function identify(live: Live, socket: Socket, payload: JoinPayload): Entrant {
  if (live.isPaused) throw new Denied('state_unavailable')
  const found = live.rooms.find(payload.meetingId)
  const grant = readGrant(live.platform, payload.admissionGrant)
  if (!found || !grant || grant.roomId !== found.room.id) throw new Denied('admission_grant_required')
  const { room, record } = found
  if (!payload.participantId) throw new Denied('admission_identity_required')
  const isOther = payload.participantId !== grant.participantId || textOf(payload.agoraUid) !== grant.agoraUid
  if (isOther) throw new Denied('admission_identity_mismatch')

  const caller = callerOfToken(live.platform, payload.authToken)
  const socketUserId: unknown = socket.data.userId
  if (caller && socketUserId && socketUserId !== caller.user.id)
    throw new Denied('socket_session_identity_mismatch')
  if (caller && grant.accountUserId && grant.accountUserId !== caller.user.id)
    throw new Denied('admission_identity_mismatch')

  const standing = standingOf(caller, record)
  needOpenDoor(live, room, grant, standing)
  const { state } = room
  const resumed = payload.resumeSessionId
  if (resumed && resumed !== state?.sessionId && !state?.formerSessionIds.includes(resumed))
    throw new Denied('session_expired')
  needFreeIdentity(room, grant, payload, caller)
  return { room, grant, caller, standing }
}

/** The door may have changed since the grant was given. */
function needOpenDoor(live: Live, room: LiveRoom, grant: AdmissionGrant, standing: Entrant['standing']) {
  if (grant.sittingId !== room.sittingId) throw new Denied('door_changed')
  const refusal = entryRefusal(
    {
      ...describeEntrant(live, room, { ...grant, standing }),
      isIdentityInUse: false,
      knowsPassword: true,
    },
    describeDoor(room),
  )
  if (refusal) throw new Denied(refusal === 'MEETING_LOCKED' ? 'meeting_locked' : 'door_changed')
}

/** A copied tab has the grant of the first one, but only one of them can be in the room. */
function needFreeIdentity(
  room: LiveRoom,
  grant: AdmissionGrant,
  payload: JoinPayload,
  caller: Caller | null,
) {
  const place = room.placeOf(grant.participantId)
  if (!place?.socket?.connected || place.clientSessionId === asText(payload.clientSessionId, 128)) return
  if (!caller) throw new Denied('active_identity_in_use')
}

function openRoom(live: Live, { room, standing }: Entrant, payload: JoinPayload): RoomState {
  const record = live.rooms.find(room.id)?.record
  if (!standing || !record) throw new Denied('door_changed')
  return startSession(live, room, {
    sessionName: asText(payload.sessionName, 200) || record.name,
    sessionType: meetingTypeOf(record.sessionType) ?? meetingTypeOf(payload.sessionType) ?? 'meeting',
    hostControls: {
      waitingRoomEnabled: Boolean(record.waitingRoomEnabled),
      autoAdmitRegistered: Boolean(record.autoAdmitRegistered),
    },
  })
}

const MEETING_TYPES: readonly string[] = ['meeting', 'webinar', 'livestream'] satisfies MeetingType[]

export const meetingTypeOf = (value: unknown) =>
  typeof value === 'string' && MEETING_TYPES.includes(value) ? (value as MeetingType) : null

/** A person with an account is in the room on one page: the newest one. */
function removeOtherPages(live: Live, { room, caller }: Entrant, { clientSessionId }: JoinPayload) {
  if (!caller) return
  const newPage = asText(clientSessionId, 128)
  for (const place of room.places.values()) {
    if (place.person.accountUserId !== caller.user.id || place.clientSessionId === newPage) continue
    room.tellOne(place, 'meeting-state:force-disconnect', {
      reason: 'joined-from-another-device',
      userId: caller.user.id,
      clientSessionId: newPage,
    })
    leaveRoom(live, room, place, 'joined_elsewhere')
  }
}

function takePlace(
  live: Live,
  { room, grant, caller, standing }: Entrant,
  payload: JoinPayload,
  before: Place | null,
): Place {
  const { participantId, agoraUid } = grant
  if (before && before.person.agoraUid !== agoraUid) leaveRoom(live, room, before, 'account_uid_rekey')
  const known = before?.person
  const name = known?.nameUpdatedAt
    ? known.name
    : cleanDisplayName(payload.participantName) || known?.name || 'Guest'
  const avatar = caller?.user.avatarUrl
  before?.stay?.()
  const place: Place = {
    person: {
      participantId,
      agoraUid,
      name,
      displayName: name,
      nameUpdatedAt: known?.nameUpdatedAt ?? 0,
      isHost: false,
      role: null,
      accountUserId: caller?.user.id ?? null,
      avatar: typeof avatar === 'string' ? avatar : null,
      micMuted: known?.micMuted ?? false,
      callInterrupted: payload.callInterrupted === true,
      connectionState: 'connected',
      disconnectedAt: null,
    },
    email: caller?.user.email ?? (asText(payload.participantEmail, 320) || null),
    standing,
    clientSessionId: asText(payload.clientSessionId, 128),
    joinAttemptId: Number.isSafeInteger(payload.joinAttemptId) ? payload.joinAttemptId : 0,
    presenterKey: before?.presenterKey ?? live.platform.records.nextId(),
    forceMuteVersion: before?.forceMuteVersion ?? null,
    socket: before?.socket ?? null,
    stay: null,
  }
  room.places.set(agoraUid, place)
  return place
}

/** The connection before this one of the same page. On a move it serves until the page is done with it. */
function retire(room: LiveRoom, socket: Socket, isMove: boolean) {
  if (isMove) return
  room.deafen(socket)
  socket.disconnect()
}
