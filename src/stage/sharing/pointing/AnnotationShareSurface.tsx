import { useRef, useState, type PointerEvent, type ReactNode } from 'react'
import { cutText } from '@protocol/fields'
import type { AnnotationState } from '@protocol/room/records'
import { askText } from '@/lib/dialogs/textQuestion'
import { text, translate } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { getDesktopBridge } from '@/lib/platform/desktopBridge'
import { DEFAULT_PEN_COLOR } from './palettes'
import { StrokeLayer } from './StrokeLayer'
import { pointOnPicture, strokesAt, type AnnotationPoint, type AnnotationTool } from './strokes'

const NOTE_QUESTION = text('Annotation text (visible to everyone on this share):')
const LONGEST_NOTE = 280

export interface AnnotationShareSurfaceProps {
  children?: ReactNode
  shareId: string | null
  annotationState?: AnnotationState | null
  enabled?: boolean
  tool?: AnnotationTool
  color?: string
  /** False leaves touches to the page, which scrolls. */
  touchDraws?: boolean
  onStrokeStart?: (
    start: AnnotationPoint & { strokeId: string; tool: AnnotationTool; color: string; text?: string },
  ) => void
  onPoint?: (point: AnnotationPoint & { strokeId: string }) => void
  onStrokeEnd?: (strokeId: string, tool: AnnotationTool) => void
  onErase?: (strokeIds: string[]) => void
}

interface Gesture {
  pointerId: number
  tool: AnnotationTool
  strokeId: string
  from: AnnotationPoint
  to: AnnotationPoint
  erased: Set<string>
}

/** The browser's own prompt does nothing in the desktop shell. */
async function askForNote(): Promise<string> {
  const answer = getDesktopBridge()
    ? await askText({ title: NOTE_QUESTION, maxLength: LONGEST_NOTE })
    : window.prompt(translate(NOTE_QUESTION))
  return cutText(answer?.trim() ?? '', LONGEST_NOTE)
}

/** Takes the pointer's gestures. It is mounted anew for each share, which abandons a gesture that was under way. */
function DrawingPad(props: AnnotationShareSurfaceProps) {
  const {
    annotationState,
    tool = 'pen',
    color = DEFAULT_PEN_COLOR,
    touchDraws = true,
    onStrokeStart,
    onPoint,
    onStrokeEnd,
    onErase,
  } = props
  const running = useRef<Gesture | null>(null)
  const [arrow, setArrow] = useState<AnnotationPoint[] | null>(null)
  const gestureOf = ({ pointerId }: PointerEvent) =>
    running.current?.pointerId === pointerId ? running.current : null

  function erase({ erased }: Gesture, at: AnnotationPoint) {
    const hit = strokesAt(annotationState?.strokes ?? [], at).filter((id) => !erased.has(id))
    for (const id of hit) erased.add(id)
    if (hit.length > 0) onErase?.(hit)
  }

  async function writeNote(strokeId: string, at: AnnotationPoint, pad: Element) {
    const note = await askForNote()
    if (!note || !pad.isConnected) return
    onStrokeStart?.({ strokeId, tool, color, ...at, text: note })
    onStrokeEnd?.(strokeId, tool)
  }

  function begin(event: PointerEvent) {
    const at = pointOnPicture(event)
    const draws = event.isPrimary && event.button === 0 && (touchDraws || event.pointerType !== 'touch')
    if (!draws || !at || running.current) return
    event.stopPropagation()
    const strokeId = crypto.randomUUID()
    if (tool === 'text') {
      // Otherwise the press takes the focus from the dialog that it opens.
      event.preventDefault()
      return void writeNote(strokeId, at, event.currentTarget)
    }
    running.current = { pointerId: event.pointerId, tool, strokeId, from: at, to: at, erased: new Set() }
    event.currentTarget.setPointerCapture(event.pointerId)
    if (tool === 'eraser') erase(running.current, at)
    else onStrokeStart?.({ strokeId, tool, color, ...at })
  }

  function move(event: PointerEvent) {
    const gesture = gestureOf(event)
    const at = gesture && pointOnPicture(event)
    if (!gesture || !at) return
    gesture.to = at
    if (gesture.tool === 'arrow') setArrow([gesture.from, at])
    else if (gesture.tool !== 'eraser') onPoint?.({ strokeId: gesture.strokeId, ...at })
    else if (event.buttons === 1) erase(gesture, at)
  }

  function end(event: PointerEvent) {
    const gesture = gestureOf(event)
    if (!gesture) return
    running.current = null
    setArrow(null)
    const { strokeId } = gesture
    const liftedAt = event.type === 'pointerup' ? pointOnPicture(event) : null
    if (gesture.tool === 'arrow') onPoint?.({ strokeId, ...(liftedAt ?? gesture.to) })
    if (gesture.tool !== 'eraser') onStrokeEnd?.(strokeId, gesture.tool)
  }

  return (
    <div
      data-drawing-pad=""
      className={cn(
        'pointer-events-auto absolute inset-0 select-none',
        tool === 'eraser' ? 'cursor-cell' : 'cursor-crosshair',
        touchDraws && 'touch-none',
      )}
      onPointerDown={begin}
      onPointerMove={move}
      onPointerUp={end}
      onPointerCancel={end}
      onLostPointerCapture={end}
    >
      {arrow && (
        <StrokeLayer
          strokes={[{ id: '__preview__', participantId: '', tool: 'arrow', color, points: arrow }]}
        />
      )}
    </div>
  )
}

/** Shows what is drawn on a shared picture, and lets this person draw. Its box must be the picture itself. */
export function AnnotationShareSurface(props: AnnotationShareSurfaceProps) {
  const { children, shareId, annotationState, enabled } = props
  return (
    <div data-annotation-share-id={shareId} className="absolute inset-0">
      {children}
      <StrokeLayer strokes={annotationState?.strokes ?? []} />
      {enabled && shareId && <DrawingPad key={shareId} {...props} />}
    </div>
  )
}
