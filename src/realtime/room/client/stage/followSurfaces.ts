/*
 * Turns the room's socket notices about the stage into changes of the client's confirmed state.
 * Scene, layout, brand kit and prompter notices change members of the store directly, while screen
 * share, whiteboard, laser pointer and annotation notices carry a `_stageScope` and go through
 * `setStage` to that one stage. Where a new value builds on the held one, it starts from the
 * confirmed state and not the shown one, so that a change still waiting for the room is not
 * written back as if the room had said it.
 */
import { idText, recordOf } from '@protocol/fields'
import type { RoomNotices, Scoped } from '@protocol/room/events'
import type { AnnotationState } from '@protocol/room/records'
import { readTransitionStyle } from '@protocol/room/sceneTransitions'
import { isSameContent } from '../../records/fields'
import { readActiveScene } from '../../records/session/activeScene'
import { normalizeWhiteboardSession } from '../../records/stage/drawingSurfaces'
import { mergeLaserPointerState, normalizeLaserPointerState } from '../../records/stage/laserPointer'
import { normalizeScreenShareState } from '../../records/stage/screenShare'
import { mergeSharedStageLayout } from '../../records/stage/sharedStageLayout'
import { getServerNow } from '../../socket/serverClock'
import type { RoomCore } from '../RoomCore'
import { setStage, stageIn } from '../state/stages'

/** As much of a room client as surfaces need; an attendee's has no more. */
export interface SurfaceRoom extends Pick<RoomCore, 'socket' | 'store' | 'handlers' | 'isOwn'> {
  readonly inputs: Pick<RoomCore['inputs'], 'sessionType'>
}

/** Layout and scene, the shared screen, and what people point at and draw on it. */
export function followSurfaces(room: SurfaceRoom): void {
  const { socket, store, inputs, handlers } = room
  const stageOf = ({ _stageScope }: Scoped) => stageIn(store.getConfirmed().stages, idText(_stageScope))

  socket.on('meeting-state:scene-changed', (scene) => {
    // The snapshot's type comes first. Before one is known it is null, and `||` then takes the
    // type that the page was opened with, as it also does for an empty string.
    const sessionType = store.getConfirmed().snapshot.sessionType || inputs.sessionType
    store.set({
      ...readActiveScene(scene, sessionType),
      activeSceneSince: scene.activeSceneSince,
      sceneTransition: readTransitionStyle(scene.sceneTransition),
    })
  })
  socket.on('meeting-state:stage-layout-changed', ({ stageLayout }) =>
    store.change('stageLayout', (held) => mergeSharedStageLayout(held, stageLayout)),
  )
  socket.on('meeting-state:brand-kit-changed', ({ brandKit }) => {
    store.set({ liveBrandKit: brandKit })
    handlers.onBrandKitUpdated?.(brandKit)
  })
  // One that is merely repeated stays closed for people who have closed it.
  socket.on('meeting-state:prompter-changed', ({ prompter }) =>
    store.change('sharedPrompter', (held) => (isSameContent(held, prompter) ? held : prompter)),
  )
  // A counter and not a flag: the store tells nobody of an equal value, so a second request could
  // not be noticed if this merely set true again.
  socket.on('meeting-state:prompter-request', () =>
    store.change('prompterRequestNonce', (nonce) => nonce + 1),
  )

  socket.on('meeting-state:screen-share-changed', (notice) =>
    setStage(room, notice._stageScope, { screenShare: normalizeScreenShareState(notice.screenShare) }),
  )
  socket.on('meeting-state:whiteboard-session-changed', (notice) => {
    const whiteboardSession = normalizeWhiteboardSession(notice.whiteboardSession)
    setStage(room, notice._stageScope, { whiteboardSession })
  })

  socket.on('meeting-state:laser-pointer-changed', (notice) => {
    const incoming = normalizeLaserPointerState(notice.laserPointer)
    const laserPointer = mergeLaserPointerState(stageOf(notice).laserPointer, incoming)
    setStage(room, notice._stageScope, { laserPointer })
  })
  const onMove = followLaserMoves(room)
  socket.on('laser-pointer:move', onMove)

  const draw = (notice: Scoped, change: (held: AnnotationState) => AnnotationState) =>
    setStage(room, notice._stageScope, { annotation: change(stageOf(notice).annotation) })
  // A stroke whose id is already held is replaced and moved to the end, so a repeated start does
  // not draw it twice: with strokes a and b held, a new a gives b, a.
  socket.on('meeting-state:annotation-start', (notice) =>
    draw(notice, ({ shareId, strokes }) => ({
      shareId: notice.shareId,
      // Strokes on another shared picture are dropped.
      strokes: [
        ...(shareId === notice.shareId ? strokes : []).filter(({ id }) => id !== notice.stroke.id),
        notice.stroke,
      ],
    })),
  )
  // Points are added only to the stroke with the same id; a point for a stroke that is not held
  // changes no stroke.
  socket.on('meeting-state:annotation-point', (notice) =>
    draw(notice, (held) => ({
      ...held,
      strokes: held.strokes.map((stroke) =>
        stroke.id === notice.strokeId ? { ...stroke, points: [...stroke.points, notice.point] } : stroke,
      ),
    })),
  )
  socket.on('meeting-state:annotation-erase', (notice) =>
    draw(notice, (held) => ({ ...held, strokes: held.strokes.filter(({ id }) => id !== notice.strokeId) })),
  )
  socket.on('meeting-state:annotation-clear', (notice) => draw(notice, (held) => ({ ...held, strokes: [] })))
}

/** Moves may overtake each other on their way; an older one would make the pointer jump back. */
function followLaserMoves(room: SurfaceRoom) {
  // Kept between calls and shared by all stages, so one listener must serve for as long as order
  // matters.
  let last = { claim: '', seq: 0 }
  return (move: RoomNotices['laser-pointer:move']) => {
    const { seq, participantId, agoraUid, targetShareId, page, x, y, visible, color } = move
    const owner = idText(participantId)
    const held = stageIn(room.store.getConfirmed().stages, idText(move._stageScope)).laserPointer
    // Sequence numbers are compared only within one owner and one start of the pointer. After move
    // 12 of "ana 100", move 11 is dropped, but move 1 of "ana 200" is taken.
    const claim = `${owner} ${held.startedAt}`
    // The page's own moves are ignored when they come back. A `seq` that is not a number passes,
    // because comparing NaN gives false, and is then remembered as 0.
    if (room.isOwn({ participantId }) || (claim === last.claim && Number(seq) <= last.seq)) return
    last = { claim, seq: Number(seq) || 0 }
    // An active pointer with an owner follows that owner alone. One that is inactive or has no
    // owner is taken over by whoever moves it.
    if (held.isActive && held.ownerParticipantId && held.ownerParticipantId !== owner) return
    const laserPointer = normalizeLaserPointerState({
      ...recordOf(held),
      isActive: true,
      ownerParticipantId: owner,
      ownerAgoraUid: held.ownerAgoraUid ?? agoraUid,
      targetShareId,
      page,
      x,
      y,
      visible,
      color: color ?? held.color,
      updatedAt: getServerNow(),
    })
    setStage(room, move._stageScope, { laserPointer })
  }
}
