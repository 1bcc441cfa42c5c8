import { recordOf } from '@protocol/fields'
import { mayAsGuest } from '../rooms/rights'
import { runsRoom } from '../rooms/roles'
import type { Stage } from '../rooms/roomState'
import { Denied, notAllowed } from '../socket/denied'
import { asNumber, asText, type Handlers, needSize, type Seat } from '../socket/seat'
import { needStage } from './needStage'

/** On one shared picture, over all strokes. */
const MOST_POINTS = 100_000
const LARGEST_STROKE = 10_000

/** A spot on the picture; null for anything else. */
function readPoint(point: unknown) {
  const { x, y } = recordOf(point)
  return asNumber(x) === null || asNumber(y) === null ? null : { x, y }
}

function needRoomFor(points: unknown[], { annotation }: Stage) {
  const held = annotation.strokes.reduce((count, stroke) => count + stroke.points.length + 1, 0)
  if (held + points.length >= MOST_POINTS) throw new Denied('too_large')
}

function needStroke(seat: Seat, payload: { strokeId: unknown; stageScope?: unknown }, isOthersToo = false) {
  const on = needStage(seat, payload)
  const stroke = on.stage.annotation.strokes.find(({ id }) => id === asText(payload.strokeId, 128))
  if (!stroke) throw new Denied('not_found')
  const isTheirs = stroke.participantId === seat.id
  if (!isTheirs && !(isOthersToo && runsRoom(seat.state, seat.place))) throw notAllowed()
  return { ...on, stroke }
}

/** Drawings over a shared picture. They belong to that share: a new one starts empty. */
export const annotationHandlers: Handlers = {
  'meeting-state:annotation-start': ({ stroke, shareId, ...payload }, seat) => {
    const { state, id, room, place } = seat
    if (!mayAsGuest(state, id, 'allowGuestAnnotate')) throw new Denied('disabled_by_host')
    const { scope, stage } = needStage(seat, payload)
    const share = asText(shareId, 128) || null
    if (stage.annotation.shareId !== share) stage.annotation = { shareId: share, strokes: [] }
    const { points, ...look } = recordOf(stroke)
    const started = {
      ...needSize(look, LARGEST_STROKE),
      id: asText(look.id, 128),
      participantId: id,
      points: Array.isArray(points) ? points.map(readPoint).filter((point) => point !== null) : [],
    }
    const known = stage.annotation.strokes.find((one) => one.id === started.id)
    // It arrived before, and only its answer was lost.
    if (known?.participantId === id) return { allowed: true }
    if (!started.id || known) throw new Denied('invalid')
    needRoomFor(started.points, stage)
    stage.annotation.strokes.push(started)
    const notice = { stroke: started, shareId: share, _stageScope: scope }
    room.tell('meeting-state:annotation-start', notice, { except: place })
    room.changed()
    return { allowed: true }
  },

  'meeting-state:annotation-point': ({ point, ...payload }, seat) => {
    const { stroke, scope, stage } = needStroke(seat, payload)
    const spot = readPoint(point)
    if (!spot) throw new Denied('invalid')
    needRoomFor([spot], stage)
    stroke.points.push(spot)
    const notice = { strokeId: stroke.id, point: spot, _stageScope: scope }
    seat.room.tell('meeting-state:annotation-point', notice, { except: seat.place })
  },

  'meeting-state:annotation-end': (payload, seat) => {
    const { stroke, scope } = needStroke(seat, payload)
    const notice = { strokeId: stroke.id, _stageScope: scope }
    seat.room.tell('meeting-state:annotation-end', notice, { except: seat.place })
    seat.room.changed()
    return { success: true }
  },

  'meeting-state:annotation-erase': (payload, seat) => {
    const { stroke, scope, stage } = needStroke(seat, payload, true)
    stage.annotation.strokes = stage.annotation.strokes.filter((one) => one !== stroke)
    const notice = { strokeId: stroke.id, _stageScope: scope }
    seat.room.tell('meeting-state:annotation-erase', notice, { except: seat.place })
    seat.room.changed()
    return { success: true }
  },

  'meeting-state:annotation-clear': (payload, seat) => {
    const { scope, stage } = needStage(seat, payload)
    const isPresenter = stage.screenShare.presenterId === seat.id
    if (!isPresenter && !runsRoom(seat.state, seat.place)) throw notAllowed()
    stage.annotation = { ...stage.annotation, strokes: [] }
    seat.room.tell('meeting-state:annotation-clear', { _stageScope: scope }, { except: seat.place })
    seat.room.changed()
    return { success: true }
  },
}
