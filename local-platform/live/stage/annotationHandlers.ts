import { contractMarksIdOf } from '@protocol/contracts/live'
import { listOf, numberOrNull, recordOf, textOf } from '@protocol/fields'
import type { AnnotationStroke } from '@protocol/room/records'
import { shareIdOf } from '@/realtime/room/records/stage/screenShare'
import { mayShowAsGuest } from '../rooms/rights'
import { runsRoom } from '../rooms/roles'
import type { Stage } from '../rooms/roomState'
import { Denied, notAllowed } from '../socket/denied'
import { shortText, type Handlers, type RoomCaller } from '../socket/roomCaller'
import { needStage } from './needStage'

/** On one shared picture, over all strokes. */
const MAX_POINTS = 100_000
const MAX_STROKES = 2_000
const LONGEST_NOTE = 280

/** A share of the picture's width or height. More digits than these show nowhere, and everybody gets all of them. */
function readPlace(value: unknown): number | null {
  const place = numberOrNull(value)
  return place === null || Math.abs(place) > 10_000 ? null : Math.round(place * 10_000) / 10_000
}

/** A spot on the picture; null for anything else. */
function readPoint(point: unknown) {
  const { x, y } = recordOf(point)
  const spot = { x: readPlace(x), y: readPlace(y) }
  return spot.x === null || spot.y === null ? null : spot
}

function readStroke(sent: unknown, participantId: string): AnnotationStroke {
  const { id, tool, color, width, text, page, points } = recordOf(sent)
  return {
    id: shortText(id, 128),
    participantId,
    tool: shortText(tool, 20) || undefined,
    color: shortText(color, 40) || undefined,
    width: numberOrNull(width) ?? undefined,
    text: shortText(text, LONGEST_NOTE) || undefined,
    page: numberOrNull(page) ?? undefined,
    points: listOf(points)
      .map(readPoint)
      .filter((point) => point !== null),
  }
}

function needRightToDraw({ state, id }: RoomCaller) {
  if (!mayShowAsGuest(state, id, 'allowGuestAnnotate')) throw new Denied('disabled_by_host')
}

const mayClear = ({ id, state, participant }: RoomCaller, stage: Stage) =>
  stage.screenShare.presenterId === id || runsRoom(state, participant)

/** The strokes that a new one joins. Naming another share starts empty, so it takes the right to erase what is there. */
function strokesUnder(caller: RoomCaller, stage: Stage, shareId: string | null): AnnotationStroke[] {
  const { strokes, shareId: drawnOn } = stage.annotation
  const contractId = stage.contractShare && contractMarksIdOf(textOf(stage.contractShare.groupId))
  const shown = [contractId, shareIdOf(stage.screenShare)].filter((id) => id !== null)
  const isShown = (id: string | null) => shown.length === 0 || shown.includes(id ?? '')
  // A stroke under a made-up name would keep everybody else off the picture that is really shared.
  if (!isShown(shareId) && !mayClear(caller, stage)) throw notAllowed()
  if (drawnOn === shareId) return strokes
  const isOwn = strokes.every(({ participantId }) => participantId === caller.id)
  if (isOwn || !isShown(drawnOn) || mayClear(caller, stage)) return []
  throw notAllowed()
}

function needRoomFor(points: unknown[], strokes: AnnotationStroke[]) {
  const held = strokes.reduce((count, stroke) => count + stroke.points.length + 1, 0)
  if (held + points.length >= MAX_POINTS) throw new Denied('too_large')
}

/** Everybody gets each stroke: one that begins with many points counts as several. */
function keepPace({ room, participant: { personKey } }: RoomCaller, { points }: AnnotationStroke) {
  if (!room.reactionLimit.allow(personKey, 1 + Math.floor(points.length / 100))) throw new Denied('throttled')
}

function needStroke(
  caller: RoomCaller,
  payload: { strokeId: unknown; stageScope?: unknown },
  isOthersToo = false,
) {
  const on = needStage(caller, payload)
  const stroke = on.stage.annotation.strokes.find(({ id }) => id === shortText(payload.strokeId, 128))
  if (!stroke) throw new Denied('not_found')
  const isTheirs = stroke.participantId === caller.id
  if (!isTheirs && !(isOthersToo && mayClear(caller, on.stage))) throw notAllowed()
  return { ...on, stroke }
}

/**
 * Whether somebody may add to a stroke. For most people that is their latest one: a change of an
 * earlier one makes everybody's page paint the whole drawing again.
 */
const isUnderWay = (
  { id, state, participant }: RoomCaller,
  { annotation }: Stage,
  stroke: AnnotationStroke,
): boolean =>
  runsRoom(state, participant) ||
  annotation.strokes.findLast(({ participantId }) => participantId === id) === stroke

/** Drawings over a shared picture. They belong to that share: a new one starts empty. */
export const annotationHandlers: Handlers = {
  'meeting-state:annotation-start': ({ stroke, shareId, ...payload }, caller) => {
    const { id, room, participant } = caller
    needRightToDraw(caller)
    const { scope, stage } = needStage(caller, payload)
    const share = shortText(shareId, 128) || null
    const strokes = strokesUnder(caller, stage, share)
    const started = readStroke(stroke, id)
    const known = strokes.find((one) => one.id === started.id)
    // It arrived before, and only its answer was lost.
    if (known?.participantId === id) return { allowed: true }
    if (!started.id || known) throw new Denied('invalid')
    if (strokes.length >= MAX_STROKES) throw new Denied('too_large')
    needRoomFor(started.points, strokes)
    keepPace(caller, started)
    stage.annotation = { shareId: share, strokes: [...strokes, started] }
    const notice = { stroke: started, shareId: share, _stageScope: scope }
    room.tell('meeting-state:annotation-start', notice, { except: participant })
    room.changed()
    return { allowed: true }
  },

  'meeting-state:annotation-point': ({ point, ...payload }, caller) => {
    needRightToDraw(caller)
    const { stroke, scope, stage } = needStroke(caller, payload)
    const spot = readPoint(point)
    if (!spot || !isUnderWay(caller, stage, stroke)) throw new Denied('invalid')
    needRoomFor([spot], stage.annotation.strokes)
    stroke.points.push(spot)
    const notice = { strokeId: stroke.id, point: spot, _stageScope: scope }
    caller.room.tell('meeting-state:annotation-point', notice, { except: caller.participant })
  },

  'meeting-state:annotation-end': (payload, caller) => {
    const { stroke, scope } = needStroke(caller, payload)
    const notice = { strokeId: stroke.id, _stageScope: scope }
    caller.room.tell('meeting-state:annotation-end', notice, { except: caller.participant })
    caller.room.changed()
    return { success: true }
  },

  'meeting-state:annotation-erase': (payload, caller) => {
    const { stroke, scope, stage } = needStroke(caller, payload, true)
    stage.annotation.strokes = stage.annotation.strokes.filter((one) => one !== stroke)
    const notice = { strokeId: stroke.id, _stageScope: scope }
    caller.room.tell('meeting-state:annotation-erase', notice, { except: caller.participant })
    caller.room.changed()
    return { success: true }
  },

  'meeting-state:annotation-clear': (payload, caller) => {
    const { scope, stage } = needStage(caller, payload)
    if (!mayClear(caller, stage)) throw notAllowed()
    stage.annotation = { ...stage.annotation, strokes: [] }
    // Also tells the one who clears: drawings of others may arrive there after the answer.
    caller.room.tell('meeting-state:annotation-clear', { _stageScope: scope })
    caller.room.changed()
    return { success: true }
  },
}
