import { useLive } from '@/lib/live/useLive'
import { AnnotationToolbar } from '@/stage/sharing/pointing/AnnotationToolbar'
import { useStudioLayoutKind } from '../../../page/studioLayout'
import { useStudio } from '../../../state/useStudio'
import { pointingOf, reportFailure } from './Pointing'

/** The drawing tools under the stage, while the pen is in hand. A phone on its side has room only over it. */
export default function PenTools() {
  const studio = useStudio()
  const { pen, facts, togglePen } = pointingOf(studio)
  const { isOn, tool, color } = useLive(pen)
  const { canClear } = useLive(facts)
  const hasRoom = useStudioLayoutKind() !== 'sideways'
  if (!isOn) return null
  return (
    <div className="@container relative isolate">
      <AnnotationToolbar
        isInFlow={hasRoom}
        tool={tool}
        color={color}
        canClear={canClear}
        onToolChange={(next) => pen.patch({ tool: next })}
        onColorChange={(next) => pen.patch({ color: next, tool: tool === 'eraser' ? 'pen' : tool })}
        onClear={() => void reportFailure(studio.room.get().emitAnnotationClear())}
        onExit={togglePen}
      />
    </div>
  )
}
