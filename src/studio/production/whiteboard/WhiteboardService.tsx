/*
 * Connects the room's whiteboard session to this page. The service copies the room's open state
 * into `openForMe`, and a second watch turns that into the surface the stage shows. Closing the
 * board here goes through `whiteboardOf`.
 */
import { useLive } from '@/lib/live/useLive'
import { isBoardInteractive } from '@/whiteboard/isBoardInteractive'
import { Whiteboard } from '@/whiteboard/Whiteboard'
import { service } from '../../places/service'
import { useStudio, useStudioRole } from '../../state/useStudio'
import { watch, watchAll } from '../../state/watch'
import { whiteboardOf } from './whiteboardOf'

function StudioWhiteboard() {
  const studio = useStudio()
  const { canManage, canPresent, isRecorder } = useStudioRole()
  const isInteractive = useLive(studio.room, isBoardInteractive)
  const cardCount = useLive(studio.room, ({ activeElements }) => activeElements.length)
  // A recorder gets the board without any drawing or closing props.
  if (isRecorder) return <Whiteboard />
  return (
    <Whiteboard
      isHost={canManage}
      canDraw={canPresent || isInteractive}
      onClose={whiteboardOf(studio).close}
      cardCount={cardCount}
    />
  )
}

/** Opens and closes this page's board with the room's, and hands it to the stage. */
export default service((studio, signal) => {
  const { room, stageInputs } = studio
  const { openForMe } = whiteboardOf(studio)
  // `stageScope` goes unused in the callback; it is watched so that a move to another scope
  // applies the room's state again.
  const readBoard = () => ({ stageScope: room.get().stageScope, isOpen: room.get().whiteboardSession.isOpen })
  watchAll([room], readBoard, ({ isOpen }) => openForMe.set(isOpen), signal)
  watch(
    openForMe,
    (isOpen) => isOpen,
    (isOpen) => stageInputs.patch({ whiteboardSurface: isOpen ? <StudioWhiteboard /> : undefined }),
    signal,
  )
})
