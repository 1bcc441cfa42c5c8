/*
 * Runs the laser pointer and the drawings on a stage, keeping the local stage and the server in
 * step. Pointer moves and drawn points show here at once and are emitted without waiting. Claims,
 * releases and the start, end and removal of strokes go through ask, which always resolves with an
 * outcome when the wait simply runs out. Changes apply to the stage of the current scope, read at
 * the time of the call.
 */
import { idText } from '@protocol/fields'
import type { RoomPayload } from '@protocol/room/events'
import { sendWithAnswer } from '../../delivery/sendWithAnswer'
import {
  DEFAULT_LASER_COLOR_ID,
  normalizeLaserColorId,
  normalizeLaserPointerState,
} from '../../records/stage/laserPointer'
import { getServerNow } from '../../socket/serverClock'
import { Timer } from '../connection/Timer'
import type { RoomCore } from '../RoomCore'
import { currentScope, setStage, stageIn } from '../state/stages'
import type { LaserAim, RequestOutcome, SurfaceActions } from './RoomActions'

const ANSWER_WAIT_MS = 5_000
/** A pointer that stands still is told once more, so that nobody misses where it came to rest. */
const REST_MS = 400
/**
 * Limits how long steady movement can put off the rest message. Moves 100 ms apart keep restarting
 * the 400 ms timer, so this second one sends the position after 3 seconds.
 */
const LONGEST_BURST_MS = 3_000

type PointerRequest =
  | 'meeting-state:laser-pointer-claim'
  | 'meeting-state:laser-pointer-release'
  | 'meeting-state:laser-pointer-force-release'
  | 'meeting-state:laser-pointer-disable'
  | 'meeting-state:annotation-start'
  | 'meeting-state:annotation-end'
  | 'meeting-state:annotation-erase'
  | 'meeting-state:annotation-clear'

type Rest = RoomPayload<'meeting-state:laser-pointer-rest'>

/** Moves the pointer here at once and in the room one small message at a time. */
function createLaserMoves(room: RoomCore): (aim: LaserAim) => boolean {
  const { socket, store, inputs, self, stay } = room
  const { meetingId, participantId: ownId } = inputs
  const rest = new Timer(stay)
  const longest = new Timer(stay)
  // Starts as a value that no target has, so the first move always announces its target. After
  // that, the aim is sent again only when the target changes.
  let lastTarget = ''
  // Goes up by one per move and does not restart when the target changes. The rest message repeats
  // the number of the move it stands for.
  let seq = 0
  let resting: Rest | null = null

  // Either timer can lead here, so both are stopped to keep the other from firing for the same
  // burst. Without a connection the position is dropped and not kept for later.
  const tellRest = () => {
    rest.stop()
    longest.stop()
    if (resting && socket.connected) socket.emit('meeting-state:laser-pointer-rest', resting)
    resting = null
  }

  return (aim) => {
    if (!meetingId || !room.isLive() || !socket.connected) return false
    const { targetShareId = null, page = null, x, y, visible = true, seed } = aim
    // A share id such as 'contract:12' aims at the contract; other ids, and none at all, aim at
    // the screen.
    const target = targetShareId?.startsWith('contract:') ? 'contract' : 'screen'
    const scope = currentScope(room)
    const held = stageIn(store.get().stages, scope).laserPointer
    // A seed only supplies a first position. If the pointer is active on this target with x still
    // null, the seed is used; if x is already 0.4, or the pointer is on the other target, it is
    // refused. An inactive pointer accepts it.
    const isTaken = held.isActive && (held.target !== target || held.x !== null)
    if (seed && isTaken) return false

    const participantId = aim.participantId ?? ownId
    const agoraUid = aim.agoraUid ?? self.agoraUid
    if (target !== lastTarget) {
      lastTarget = target
      socket.emit('meeting-state:laser-pointer-aim', { meetingId, participantId, agoraUid, target })
    }
    // A move without a colour keeps the one held on the stage, and the default is used only if
    // there is none.
    const color = aim.color ? normalizeLaserColorId(aim.color) : held.color || DEFAULT_LASER_COLOR_ID
    const spot = { targetShareId, page, x, y, visible, color }
    const laserPointer = { ...held, isActive: true, target, ...spot, updatedAt: getServerNow() }
    setStage(room, scope, { laserPointer: normalizeLaserPointerState(laserPointer) })

    seq += 1
    const move = { meetingId, seq, participantId, agoraUid, ...spot }
    socket.emit('laser-pointer:move', { ...move, ...(seed ? { seed } : {}) })
    // The move is kept without its seed flag, so the rest message gives the position as an
    // ordinary one.
    resting = move
    rest.start(REST_MS, tellRest)
    // Not restarted while running, so it counts from the first move of a burst and not from the
    // latest.
    if (!longest.isRunning) longest.start(LONGEST_BURST_MS, tellRest)
    return true
  }
}

export function createPointerActions(
  room: RoomCore,
): Omit<SurfaceActions, 'emitScreenShareStart' | 'emitScreenShareStop' | 'emitScreenSharePause'> {
  const { socket, store, inputs } = room
  const { meetingId } = inputs

  const ask = async <Name extends PointerRequest>(
    event: Name,
    payload: Omit<RoomPayload<Name>, 'meetingId' | 'stageScope'>,
  ): Promise<RequestOutcome> => {
    // Both flags are false because callers check different ones: starting a stroke looks at
    // allowed, erasing and clearing look at success. The reason tells a question that was not sent
    // from one that got no answer.
    const refused = { allowed: false, success: false }
    if (!meetingId || !room.isLive() || !socket.connected) return { ...refused, reason: 'not_connected' }
    const question = { ...payload, meetingId, stageScope: currentScope(room) } as unknown as RoomPayload<Name>
    const answer: RequestOutcome | null = await sendWithAnswer(socket, event, question, ANSWER_WAIT_MS)
    return answer ?? { ...refused, reason: 'socket_error' }
  }

  /** The room tells others of a drawing, not the one who draws. */
  const draw = (change: (strokes: Stroke[]) => Stroke[], shareId?: string | null) => {
    const scope = currentScope(room)
    const { annotation } = stageIn(store.getConfirmed().stages, scope)
    // Drawing on another share starts from an empty list: with two strokes on share 'a', a stroke
    // for 'b' leaves only the new one. Callers that pass no shareId stay on the current share.
    const isOtherShare = shareId !== undefined && shareId !== annotation.shareId
    const strokes = change(isOtherShare ? [] : annotation.strokes)
    setStage(room, scope, { annotation: { shareId: shareId ?? annotation.shareId, strokes } })
  }

  return {
    emitLaserPointerClaim: (claim = {}) => ask('meeting-state:laser-pointer-claim', claim),
    emitLaserPointerRelease: () => ask('meeting-state:laser-pointer-release', {}),
    emitLaserPointerForceRelease: () => ask('meeting-state:laser-pointer-force-release', {}),
    emitLaserPointerDisable: (disabled = true) => ask('meeting-state:laser-pointer-disable', { disabled }),
    emitLaserPointerMove: createLaserMoves(room),
    async emitAnnotationStrokeStart({ shareId = null, ...stroke }) {
      const own = { points: [], ...stroke, id: idText(stroke.id), participantId: inputs.participantId }
      // Shown before the server is asked, so the line appears without delay. Filtering by id first
      // keeps a repeated start from adding the stroke twice.
      draw((strokes) => [...strokes.filter(({ id }) => id !== own.id), own], shareId)
      const answer = await ask('meeting-state:annotation-start', { stroke, shareId })
      // Takes the stroke back on any answer that does not allow it, including the ones ask makes
      // up when there is no connection or no reply.
      if (!answer.allowed) draw((strokes) => strokes.filter(({ id }) => id !== own.id))
      return answer
    },
    emitAnnotationPoint(strokeId, point) {
      // The matching stroke and its points are copied and not changed in place. An unknown id
      // changes no stroke here, but the point is still emitted.
      draw((strokes) =>
        strokes.map((stroke) =>
          stroke.id === strokeId ? { ...stroke, points: [...stroke.points, point] } : stroke,
        ),
      )
      const stageScope = currentScope(room)
      socket.emit('meeting-state:annotation-point', { meetingId, strokeId, point, stageScope })
    },
    emitAnnotationStrokeEnd: (strokeId) => ask('meeting-state:annotation-end', { strokeId }),
    async emitAnnotationErase(strokeId) {
      const answer = await ask('meeting-state:annotation-erase', { strokeId })
      // Erasing waits for the server, unlike starting a stroke, so a refused erase needs no
      // undoing. Clearing works in the same way.
      if (answer.success) draw((strokes) => strokes.filter(({ id }) => id !== strokeId))
      return answer
    },
    async emitAnnotationClear() {
      const answer = await ask('meeting-state:annotation-clear', {})
      if (answer.success) draw(() => [])
      return answer
    },
  }
}

/**
 * Taken from what stageIn returns, so the type follows the stage record when its strokes change.
 */
type Stroke = ReturnType<typeof stageIn>['annotation']['strokes'][number]
