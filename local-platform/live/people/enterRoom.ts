import type { JoinPayload } from '@protocol/room/events'
import { cleanDisplayName } from '@/realtime/room/records/participants/displayNames'
import { changeBreakoutSeat } from '../breakouts/breakoutAssignments'
import { requestFor } from '../clinic/handoffs'
import type { LivePlatform } from '../live'
import type { Participant } from '../rooms/participant'
import type { RoomState } from '../rooms/roomState'
import { eventOf } from '../session/openRoom'
import { shortText } from '../socket/roomCaller'
import type { Entrant } from './identifyEntrant'
import { leaveRoom } from './leaveRoom'
import { ownAccountOf } from './ownAccount'
import { personKeysOf } from './personKey'
import { pictureOf } from './pictureOf'
import { provedEmailOf } from './provedEmail'
import { attendanceOf } from './recognise'
import { hostLimitsOf } from './standingOfAccount'
import { type Comer, isAfterPatient, noteGuest } from './talks'

/** The event for which a host has come, if the room holds another one. */
function awaitedEventOf(live: LivePlatform, entrant: Entrant, payload: JoinPayload): string | undefined {
  const id = eventOf(live, entrant, payload)
  return id !== entrant.room.state?.eventId ? id : undefined
}

/**
 * How somebody is called who comes in. A name that they have changed in the room stays, though a page that
 * is reloaded still sends the first one.
 */
export function nameOnEntry(
  state: RoomState,
  { participantName }: JoinPayload,
  { participantId, before }: { participantId: string; before: Participant | null },
): string {
  const changed = before?.person.nameUpdatedAt ? before.person.name : ''
  return (
    changed ||
    cleanDisplayName(participantName) ||
    attendanceOf(state, participantId)?.names.at(-1) ||
    'Guest'
  )
}

/** Seats a person, or seats them again with all that the room knew of them. */
export function enterRoom(
  live: LivePlatform,
  entrant: Entrant,
  payload: JoinPayload,
  { before, ...comer }: Comer & { before: Participant | null },
): Participant {
  const { room, grant, caller, standing } = entrant
  const { name, link } = comer
  const { participantId, agoraUid } = grant
  if (before && before.person.agoraUid !== agoraUid) {
    leaveRoom(live, room, before, 'account_uid_rekey')
    changeBreakoutSeat(room, before.person.agoraUid, { odId: agoraUid })
  }
  const known = before?.person
  const record = live.rooms.find(room.id)?.record
  const limits = record && hostLimitsOf(live, record, caller)
  // A colleague who may not see patients finds nothing that a doctor has shown to the one who has left.
  const isLikeNextGuest = limits?.isKeptFromVisits && isAfterPatient(room)
  // Patients follow each other by rules of their own: see `noteVisitor`.
  if (isLikeNextGuest || !room.isForPatients())
    noteGuest(live, { room, standing: isLikeNextGuest ? null : standing }, comer)
  before?.cancelDeparture?.()
  const userId = caller?.user.id ?? grant.accountUserId
  // A colleague may be the specialist whom a doctor has called.
  const isPatient = !standing && room.isForPatients() && !requestFor(live.platform, room, participantId)
  const account = ownAccountOf(live.platform, room, { isPatient, userId })
  const now = live.platform.clock.now()
  const participant: Participant = {
    person: {
      participantId,
      agoraUid,
      name,
      displayName: name,
      nameUpdatedAt: known?.nameUpdatedAt ?? 0,
      isHost: false,
      role: null,
      accountUserId: account?.id ?? null,
      avatar: pictureOf(live.platform, caller && account),
      joinedAt: known?.joinedAt ?? now,
      micMuted: known?.micMuted ?? false,
      callInterrupted: payload.callInterrupted === true,
      connectionState: 'connected',
      disconnectedAt: null,
    },
    cameAt: before ? before.cameAt : now,
    cameFor: payload.launchScheduledMeetingId ? awaitedEventOf(live, entrant, payload) : before?.cameFor,
    ...(!standing && { link }),
    personKey: personKeysOf(grant)[0],
    email: provedEmailOf(live, caller && account, grant.registrationId) ?? before?.email ?? null,
    signInId: caller?.signIn.id ?? grant.signInId,
    standing,
    ...limits,
    clientSessionId: shortText(payload.clientSessionId, 128),
    joinAttemptId: Number.isSafeInteger(payload.joinAttemptId) ? payload.joinAttemptId : 0,
    presenterKey: before?.presenterKey ?? live.platform.records.nextId(),
    forceMuteVersion: before?.forceMuteVersion ?? null,
    mayUnmute: before?.mayUnmute,
    mayShowCamera: before?.mayShowCamera,
    isCameraHeld: before?.isCameraHeld,
    socket: before?.socket ?? null,
    cancelDeparture: null,
  }
  room.participants.set(agoraUid, participant)
  return participant
}
