/*
 * Hands out the one screen share of a stage in two steps. First reserve holds the slot for a while
 * and answers with an id and a start time; then confirm turns that reservation into the live share
 * and tells the room. Reservations are kept in the room's state by scope, apart from the stage's
 * own share. Pages send the start time back as expectedStartedAt, so that a late request does not
 * end a newer share.
 */
import { screenShareUidFor } from '@protocol/mediaUids'
import type { ShareAnswer } from '@protocol/room/events'
import { areControlsLocked, shareRefusal } from '../rooms/rights'
import { runsRoom } from '../rooms/roles'
import { emptySurface, type ShareReservation } from '../rooms/roomState'
import { Denied, notAllowed } from '../socket/denied'
import { shortText, type Handlers, type RoomCaller } from '../socket/roomCaller'
import { needStage } from './needStage'
import { endShare, type OnStage, setShare } from './screenShares'

const RESERVED_FOR_MS = 30_000

/** A reservation that its page forgot runs out by itself. */
function reservationOf(caller: RoomCaller, scope: string): ShareReservation | null {
  // An expired entry counts as none but is not removed here; the next reservation for the scope
  // overwrites it.
  const held = caller.state.shareReservations[scope]
  return held && held.until > caller.live.platform.clock.now() ? held : null
}

/** Locked controls also keep somebody from sharing who was about to. */
const refusalFor = ({ state, participant, id }: RoomCaller): string | null =>
  shareRefusal(state, id) ?? (areControlsLocked(state, participant) ? 'disabled_by_host' : null)

function reserve(
  caller: RoomCaller,
  on: OnStage,
  { takeOver, audioOnly }: Record<string, unknown>,
): ShareAnswer {
  const { live, room, state, participant, id } = caller
  const { stage, scope } = on
  const refusal = refusalFor(caller)
  if (refusal) throw new Denied(refusal)
  const held = reservationOf(caller, scope)
  // A live share counts before a reservation. Whoever holds the slot already may reserve again,
  // which replaces their earlier reservation.
  const holderId = stage.screenShare.isSharing ? stage.screenShare.presenterId : held?.presenterId
  if (holderId && holderId !== id) {
    const presenterName = room.participantOf(holderId)?.person.name ?? null
    if (takeOver !== true || !runsRoom(state, participant)) {
      throw new Denied('already_sharing', '', { screenShare: { ...stage.screenShare, presenterName } })
    }
    // Another person's mere reservation needs no ending: the new one overwrites it below, and
    // their confirmation then fails with reservation_missing.
    if (stage.screenShare.isSharing) endShare(caller.room, on)
  }
  const startedAt = live.platform.clock.now()
  const reservationId = live.platform.records.nextId()
  state.shareReservations[scope] = {
    id: reservationId,
    startedAt,
    presenterId: id,
    until: startedAt + RESERVED_FOR_MS,
    audioOnly: audioOnly === true,
  }
  // Only the person who asked gets this share in the answer. The stage keeps its own state until
  // confirm.
  const screenShare = {
    ...emptySurface().screenShare,
    presenterId: id,
    presenterName: participant.person.name,
    startedAt,
    reservationId,
  }
  return { allowed: true, reservationId, stageScope: scope, sessionId: state.sessionId, screenShare }
}

function confirm(caller: RoomCaller, on: OnStage, payload: Record<string, unknown>): ShareAnswer {
  const { state, participant, id } = caller
  const { stage, scope } = on
  const { screenShare: live } = stage
  const answer = { allowed: true, stageScope: scope, sessionId: state.sessionId }
  // The confirmation arrived before, and only its answer was lost.
  if (live.isSharing && live.presenterId === id && live.startedAt === payload.expectedStartedAt) {
    return { ...answer, screenShare: live }
  }
  const held = reservationOf(caller, scope)
  // A reservation that was taken over has another id. The test of the presenter also catches an
  // expired one when the payload has no id, as both ids are undefined then.
  if (held?.id !== payload.reservationId || held?.presenterId !== id) throw new Denied('reservation_missing')
  // Rights are checked again, because a host may have changed them since the reservation.
  const refusal = refusalFor(caller)
  if (refusal) throw new Denied(refusal)
  const { agoraUid, name } = participant.person
  const shareUid = String(screenShareUidFor(agoraUid))
  // The uid follows from the participant's own, so nobody can announce another person's stream as
  // theirs. A wrong one leaves the reservation in place for another try.
  if (shortText(payload.screenShareAgoraUid, 20) !== shareUid) throw new Denied('invalid_share_uid')
  // From here on the slot is held by the live share. It takes its startedAt from the reservation,
  // not from the clock, so that it equals the time that the page was given.
  delete state.shareReservations[scope]
  setShare(caller.room, on, {
    isSharing: true,
    audioOnly: held.audioOnly,
    isPaused: false,
    presenterId: id,
    presenterAgoraUid: agoraUid,
    screenShareAgoraUid: shareUid,
    presenterName: name,
    startedAt: held.startedAt,
  })
  return { ...answer, screenShare: stage.screenShare }
}

/**
 * False means that there is nothing to end, and the handlers still answer with success; it throws
 * only for somebody else's running share. Without expectedStartedAt, whichever share is live is
 * meant. If the share began at 500, a stop that expects 400 returns false before any rights are
 * looked at.
 */
function mayEndShare(caller: RoomCaller, { stage }: OnStage, payload: Record<string, unknown>) {
  const { screenShare } = stage
  const { expectedStartedAt } = payload
  if (!screenShare.isSharing) return false
  if (expectedStartedAt && expectedStartedAt !== screenShare.startedAt) return false
  if (screenShare.presenterId !== caller.id && !runsRoom(caller.state, caller.participant)) throw notAllowed()
  return true
}

/** One share for each stage: reserved first, live once its capture is published. */
export const shareHandlers: Handlers = {
  'meeting-state:screen-share-start': (payload, caller) => {
    const on = needStage(caller, payload)
    return payload.reservationId ? confirm(caller, on, payload) : reserve(caller, on, payload)
  },

  'meeting-state:screen-share-recover': (payload, caller) => {
    const { stageScope } = payload
    // Recovering never reserves: it finds the share live, confirms a reservation that is still
    // held, or throws.
    return confirm(caller, needStage(caller, { stageScope }), payload)
  },

  'meeting-state:screen-share-stop': (payload, caller) => {
    const on = needStage(caller, payload)
    if (mayEndShare(caller, on, { ...payload })) endShare(caller.room, on)
    return { success: true, screenShare: on.stage.screenShare, _stageScope: on.scope }
  },

  'meeting-state:screen-share-release': (payload, caller) => {
    const on = needStage(caller, payload)
    const held = caller.state.shareReservations[on.scope]
    // A reservation that somebody else has made meanwhile has another id or presenter, and stays.
    if (held && held.id === payload.reservationId && held.presenterId === caller.id)
      delete caller.state.shareReservations[on.scope]
    // The share may have gone live without the page knowing.
    else if (payload.expectedStartedAt && mayEndShare(caller, on, { ...payload })) endShare(caller.room, on)
    return { success: true, screenShare: on.stage.screenShare, _stageScope: on.scope }
  },

  'meeting-state:screen-share-pause': ({ isPaused, ...payload }, caller) => {
    const on = needStage(caller, payload)
    const { screenShare } = on.stage
    if (!screenShare.isSharing || screenShare.presenterId !== caller.id) throw new Denied('share_ended')
    // The share is replaced here and not through setShare, which would wipe the drawings on the
    // picture at each pause.
    on.stage.screenShare = { ...screenShare, isPaused: isPaused === true }
    const notice = { screenShare: on.stage.screenShare, _stageScope: on.scope }
    caller.room.tell('meeting-state:screen-share-changed', notice)
    caller.room.changed()
    return { success: true }
  },
}
