import { numberOf } from '@protocol/fields'
import { normalizeLaserPointerState } from '@/realtime/room/records/stage/laserPointer'
import type { LaserPointerState } from '@protocol/room/records'
import { mayShowAsGuest } from '../rooms/rights'
import { emptySurface, type Stage, stageOf } from '../rooms/roomState'
import { Denied } from '../socket/denied'
import { shortText, type Handlers, needManager, type Seat } from '../socket/seat'
import { breakoutOf } from '../breakouts/breakoutPlaces'
import { needStage } from './needStage'

interface OnStage {
  scope: string
  stage: Stage
}

/** The highest number of a move by claim: the network may deliver an older one late. */
const lastMoves = new WeakMap<Stage, { startedAt: number | null; seq: number }>()

function setPointer({ room }: Seat, { scope, stage }: OnStage, pointer: Partial<LaserPointerState>) {
  stage.laserPointer = normalizeLaserPointerState(pointer)
  room.tell('meeting-state:laser-pointer-changed', { laserPointer: stage.laserPointer, _stageScope: scope })
  room.changed()
}

const freePointer = (stage: Stage) => ({
  ...emptySurface().laserPointer,
  disabled: stage.laserPointer.disabled,
})

/** Moves name no stage: they belong to the one that the sender is at. */
function ownStage({ state, place }: Seat): OnStage {
  const scope = breakoutOf(state, place)?.roomId ?? ''
  return { scope, stage: stageOf(state, scope) }
}

function move(seat: Seat, payload: Record<string, unknown>, isResting: boolean) {
  const { id, live, room, state, place } = seat
  const { scope, stage } = ownStage(seat)
  const { laserPointer } = stage
  if (!laserPointer.isActive || laserPointer.ownerParticipantId !== id) return
  // The host has taken that from guests meanwhile.
  if (!mayShowAsGuest(state, id, 'allowGuestLaserPointer')) return
  const { startedAt } = laserPointer
  const seq = numberOf(payload.seq)
  const last = lastMoves.get(stage)
  if (last && last.startedAt === startedAt && (isResting ? seq < last.seq : seq <= last.seq)) return
  lastMoves.set(stage, { startedAt, seq })
  const targetShareId = shortText(payload.targetShareId, 128) || null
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
  if (isResting) return setPointer(seat, { scope, stage }, stage.laserPointer)
  const { page, x, y, visible, color } = stage.laserPointer
  const { agoraUid } = place.person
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
  room.tell('laser-pointer:move', notice, { except: place })
}

/** The laser pointer: one person at a time holds that of a stage. */
export const pointerHandlers: Handlers = {
  'meeting-state:laser-pointer-claim': (payload, seat) => {
    const { state, id, place, live } = seat
    const on = needStage(seat, payload)
    const { laserPointer } = on.stage
    if (laserPointer.disabled || !mayShowAsGuest(state, id, 'allowGuestLaserPointer')) {
      throw new Denied('disabled_by_host')
    }
    if (laserPointer.isActive && laserPointer.ownerParticipantId !== id) {
      throw new Denied('in_use', '', { ownerName: laserPointer.ownerName })
    }
    const now = live.platform.clock.now()
    setPointer(seat, on, {
      isActive: true,
      ownerParticipantId: id,
      ownerAgoraUid: place.person.agoraUid,
      ownerName: place.person.name,
      target: payload.target ?? null,
      targetShareId: shortText(payload.targetShareId, 128) || null,
      color: payload.color ?? laserPointer.color,
      startedAt: now,
      updatedAt: now,
    })
    return { allowed: true }
  },

  'meeting-state:laser-pointer-release': (payload, seat) => {
    const on = needStage(seat, payload)
    if (on.stage.laserPointer.ownerParticipantId === seat.id) setPointer(seat, on, freePointer(on.stage))
    return { success: true }
  },

  'meeting-state:laser-pointer-force-release': (payload, seat) => {
    needManager(seat)
    const on = needStage(seat, payload)
    setPointer(seat, on, freePointer(on.stage))
    return { success: true }
  },

  'meeting-state:laser-pointer-disable': ({ disabled, ...payload }, seat) => {
    needManager(seat)
    setPointer(seat, needStage(seat, payload), {
      ...emptySurface().laserPointer,
      disabled: disabled !== false,
    })
    return { success: true }
  },

  'meeting-state:laser-pointer-aim': ({ target }, seat) => {
    const { stage } = ownStage(seat)
    const isOwn = stage.laserPointer.ownerParticipantId === seat.id
    if (isOwn) stage.laserPointer = normalizeLaserPointerState({ ...stage.laserPointer, target })
  },

  'laser-pointer:move': (payload, seat) => move(seat, { ...payload }, false),
  'meeting-state:laser-pointer-rest': (payload, seat) => move(seat, { ...payload }, true),
}
