/*
 * Keeps the laser pointer of each stage. A claim takes it, moves and aims change it, and a
 * release, a forced release or a disable puts it back to the empty state. Claims, releases and the
 * disable act on the stage that the payload names, while moves and aims act on the one that the
 * sender is at. Changes of holder and resting positions go through setPointer, which tells the
 * room the whole state and marks it as changed; ordinary moves are stored on the stage and relayed
 * as a small notice.
 */
import { numberOf } from '@protocol/fields'
import type { LaserPointerState } from '@protocol/room/records'
import { normalizeLaserPointerState } from '@/realtime/room/records/stage/laserPointer'
import { breakoutOf } from '../breakouts/breakoutAssignments'
import { mayShowAsGuest } from '../rooms/rights'
import { emptySurface, type Stage, stageOf } from '../rooms/roomState'
import { Denied } from '../socket/denied'
import { shortText, type Handlers, needManager, type RoomCaller } from '../socket/roomCaller'
import { needStage } from './needStage'

interface OnStage {
  scope: string
  stage: Stage
}

/** The highest number of a move by claim: the network may deliver an older one late. */
const lastMoves = new WeakMap<Stage, { startedAt: number | null; seq: number }>()

/**
 * The state is normalized before it is stored, so the stage and the notice hold the same thing,
 * whatever a payload brought in.
 */
function setPointer({ room }: RoomCaller, { scope, stage }: OnStage, pointer: Partial<LaserPointerState>) {
  stage.laserPointer = normalizeLaserPointerState(pointer)
  room.tell('meeting-state:laser-pointer-changed', { laserPointer: stage.laserPointer, _stageScope: scope })
  room.changed()
}

/**
 * Letting go of the pointer must not lift a host's ban, so disabled is taken over from the stage
 * while the rest is emptied.
 */
const freePointer = (stage: Stage) => ({
  ...emptySurface().laserPointer,
  disabled: stage.laserPointer.disabled,
})

/** Moves name no stage: they belong to the one that the sender is at. */
function ownStage({ state, participant }: RoomCaller): OnStage {
  const scope = breakoutOf(state, participant)?.roomId ?? ''
  return { scope, stage: stageOf(state, scope) }
}

function move(caller: RoomCaller, payload: Record<string, unknown>, isResting: boolean) {
  const { id, live, room, state, participant } = caller
  const { scope, stage } = ownStage(caller)
  const { laserPointer } = stage
  // Moves from anybody but the present holder are dropped without an error, since some may still
  // be on their way after a release.
  if (!laserPointer.isActive || laserPointer.ownerParticipantId !== id) return
  // The host has taken that from guests meanwhile.
  if (!mayShowAsGuest(state, id, 'allowGuestLaserPointer')) return
  const { startedAt } = laserPointer
  const seq = numberOf(payload.seq)
  const last = lastMoves.get(stage)
  // Numbers are only compared within one claim, which startedAt identifies, so the next holder may
  // begin again at 1. If 3 was the last number, a move with 2 or 3 is dropped, but a rest with 3
  // passes: it settles the place that this move reached.
  if (last && last.startedAt === startedAt && (isResting ? seq < last.seq : seq <= last.seq)) return
  lastMoves.set(stage, { startedAt, seq })
  const targetShareId = shortText(payload.targetShareId, 128) || null
  // The holder and startedAt come from the stored state, so a move cannot hand the pointer to
  // somebody else. A move without a color keeps the one of the claim.
  stage.laserPointer = normalizeLaserPointerState({
    ...laserPointer,
    targetShareId,
    target: targetShareId?.startsWith('contract:') ? 'contract' : 'screen',
    page: payload.page,
    x: payload.x,
    y: payload.y,
    visible: payload.visible !== false,
    color: payload.color ?? laserPointer.color,
    updatedAt: live.platform.clock.now(),
  })
  // A rest is told to everybody as the full state. A move goes out below with only what changes,
  // and not to its sender.
  if (isResting) return setPointer(caller, { scope, stage }, stage.laserPointer)
  const { page, x, y, visible, color } = stage.laserPointer
  const { agoraUid } = participant.person
  const notice = {
    seq,
    participantId: id,
    agoraUid,
    targetShareId,
    page,
    x,
    y,
    visible,
    color,
    _stageScope: scope,
  }
  room.tell('laser-pointer:move', notice, { except: participant })
}

/** The laser pointer: one person at a time holds that of a stage. */
export const pointerHandlers: Handlers = {
  'meeting-state:laser-pointer-claim': (payload, caller) => {
    const { state, id, participant, live } = caller
    const on = needStage(caller, payload)
    const { laserPointer } = on.stage
    if (laserPointer.disabled || !mayShowAsGuest(state, id, 'allowGuestLaserPointer')) {
      throw new Denied('disabled_by_host')
    }
    // The holder may claim again, which sets a new startedAt.
    if (laserPointer.isActive && laserPointer.ownerParticipantId !== id) {
      throw new Denied('in_use', '', { ownerName: laserPointer.ownerName })
    }
    const now = live.platform.clock.now()
    setPointer(caller, on, {
      isActive: true,
      ownerParticipantId: id,
      ownerAgoraUid: participant.person.agoraUid,
      ownerName: participant.person.name,
      target: payload.target ?? null,
      targetShareId: shortText(payload.targetShareId, 128) || null,
      color: payload.color ?? laserPointer.color,
      startedAt: now,
      updatedAt: now,
    })
    return { allowed: true }
  },

  'meeting-state:laser-pointer-release': (payload, caller) => {
    const on = needStage(caller, payload)
    // Somebody who no longer holds the pointer also gets a success, but the pointer of the person
    // who has it now stays.
    if (on.stage.laserPointer.ownerParticipantId === caller.id) setPointer(caller, on, freePointer(on.stage))
    return { success: true }
  },

  'meeting-state:laser-pointer-force-release': (payload, caller) => {
    needManager(caller)
    const on = needStage(caller, payload)
    setPointer(caller, on, freePointer(on.stage))
    return { success: true }
  },

  'meeting-state:laser-pointer-disable': ({ disabled, ...payload }, caller) => {
    needManager(caller)
    // This also takes the pointer from its holder, as the state starts out empty. Without the
    // field, the pointer is disabled; only an explicit false allows it again.
    setPointer(caller, needStage(caller, payload), {
      ...emptySurface().laserPointer,
      disabled: disabled !== false,
    })
    return { success: true }
  },

  'meeting-state:laser-pointer-aim': ({ target }, caller) => {
    const { stage } = ownStage(caller)
    // An aim from somebody who does not hold the pointer of their own stage changes nothing and
    // gives no error.
    const isOwn = stage.laserPointer.ownerParticipantId === caller.id
    if (isOwn) stage.laserPointer = normalizeLaserPointerState({ ...stage.laserPointer, target })
  },

  'laser-pointer:move': (payload, caller) => move(caller, { ...payload }, false),
  'meeting-state:laser-pointer-rest': (payload, caller) => move(caller, { ...payload }, true),
}
