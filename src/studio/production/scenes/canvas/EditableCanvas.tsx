/*
 * Draws the boxes of a scene as buttons and turns pointer drags and arrow keys into new places and
 * sizes in percent. It stores no boxes itself: the result goes to `onChange` and comes back
 * through `items`. A drag runs from `begin` through `follow` to `end`, which share the `drag` ref,
 * while a key press is handled at once by `nudge`. Snapping applies to drags, and the guides they
 * catch are drawn as lines.
 */
import { Lock } from 'lucide-react'
import { useRef, useState, type KeyboardEvent, type PointerEvent } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { SceneBackground } from '@/stage/main/plane/SceneBackground'
import type { SceneCanvasItem } from '@/stage/rules/scenes/sceneCanvas'
import {
  CANVAS_RESIZE_HANDLES,
  moveBox,
  resizeBox,
  snapBox,
  type CanvasBox,
  type CaughtGuides,
  type ResizeHandle,
} from './canvasGeometry'
import { canvasLookOf, canvasPlaceOf } from './canvasLooks'

interface EditableCanvasProps {
  items: readonly SceneCanvasItem[]
  selected: SceneCanvasItem | undefined
  backgroundUrl: string
  onSelect: (id: string) => void
  onChange: (id: string, box: CanvasBox) => void
}

/**
 * What a drag started from. It is not updated on the way, so `follow` measures from the start each
 * time and neither rounding nor snapping adds up.
 */
interface Drag {
  item: SceneCanvasItem
  /** Missing while the whole box is moved. */
  handle?: ResizeHandle
  /**
   * In viewport pixels, like `canvas`.
   */
  pointer: { x: number; y: number }
  canvas: DOMRect
}

const STEPS: Readonly<Record<string, [dx: number, dy: number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}

const BOX =
  'absolute flex touch-none items-center justify-center gap-1.5 overflow-hidden rounded-md border px-1 text-xs font-medium text-white outline-white focus-visible:outline-2'

/** The boxes of a canvas, to be moved and resized with a pointer or the arrow keys. */
export function EditableCanvas({ items, selected, backgroundUrl, onSelect, onChange }: EditableCanvasProps) {
  const t = useTranslation()
  const canvasRef = useRef<HTMLDivElement>(null)
  // A ref, because the handlers need the start of a drag but nothing on screen shows it.
  const drag = useRef<Drag | null>(null)
  const [guides, setGuides] = useState<CaughtGuides>({})

  function begin(event: PointerEvent, item: SceneCanvasItem, handle?: ResizeHandle) {
    if (item.locked || event.button !== 0 || !canvasRef.current) return
    // Capture keeps the moves coming when the pointer leaves the button or the canvas; they bubble
    // up to `follow`. Losing it, on release or cancel, calls `end`.
    event.currentTarget.setPointerCapture(event.pointerId)
    const canvas = canvasRef.current.getBoundingClientRect()
    drag.current = { item, handle, pointer: { x: event.clientX, y: event.clientY }, canvas }
    onSelect(item.id)
  }

  function follow({ clientX, clientY }: PointerEvent) {
    if (!drag.current) return
    const { item, handle, pointer, canvas } = drag.current
    // From pixels to percent of the stage: 40 pixels to the right on a canvas 800 wide give a `dx`
    // of 5.
    const [dx, dy] = [
      ((clientX - pointer.x) / canvas.width) * 100,
      ((clientY - pointer.y) / canvas.height) * 100,
    ]
    const snapped = snapBox(handle ? resizeBox(item, handle, dx, dy) : moveBox(item, dx, dy))
    // Carries x, y, w and h alone, so the parent can merge it without undoing other edits to the
    // box.
    onChange(item.id, snapped.box)
    setGuides(snapped.guides)
  }

  function end() {
    drag.current = null
    setGuides({})
  }

  /** Keys do not snap: a step of 1 could never leave a guide. */
  function nudge(event: KeyboardEvent, item: SceneCanvasItem, handle?: ResizeHandle) {
    // Other keys, such as Tab and Enter, return before `preventDefault` and keep their usual
    // effect.
    const step = STEPS[event.key]
    if (!step || item.locked) return
    event.preventDefault()
    // With Shift held, ArrowLeft gives -5 and 0 instead of -1 and 0.
    const [dx = 0, dy = 0] = step.map((unit) => unit * (event.shiftKey ? 5 : 1))
    onSelect(item.id)
    onChange(item.id, handle ? resizeBox(item, handle, dx, dy) : moveBox(item, dx, dy))
  }

  // The frame around the selected box lets the pointer through to what lies beneath; just its
  // handles take it back. The handles stand beside the box buttons, not inside them, so an arrow
  // key on a handle resizes without moving the box too. `onClick` on a box also serves activation
  // by keyboard, which sends no pointer event.
  return (
    <div
      ref={canvasRef}
      className="scene-canvas rounded-xl ring ring-border select-none"
      onPointerMove={follow}
      onLostPointerCapture={end}
    >
      <SceneBackground url={backgroundUrl} isStill className="rounded-xl" />
      {items.map((item) => {
        const { Icon, colors } = canvasLookOf(item.type)
        return (
          <button
            key={item.id}
            type="button"
            aria-label={t('Move {name}', { name: item.label })}
            style={canvasPlaceOf(item)}
            className={cn(
              BOX,
              item.type === 'background' ? colors : 'border-purple-400/70 bg-purple-600/35',
              item.locked ? 'cursor-not-allowed opacity-70' : 'cursor-move',
              item === selected && 'ring-2 ring-white',
            )}
            onPointerDown={(event) => begin(event, item)}
            onClick={() => !item.locked && onSelect(item.id)}
            onKeyDown={(event) => nudge(event, item)}
          >
            {item.locked && <Lock aria-hidden className="size-3.5 shrink-0" />}
            {item.type !== 'background' && (
              <>
                <Icon aria-hidden className="size-4 shrink-0" />
                <span className="truncate">{item.text || item.label}</span>
              </>
            )}
          </button>
        )
      })}
      {selected && !selected.locked && (
        <div className="pointer-events-none absolute" style={{ ...canvasPlaceOf(selected), zIndex: 1000 }}>
          {CANVAS_RESIZE_HANDLES.map((handle) => (
            <button
              key={handle}
              type="button"
              data-handle={handle}
              aria-label={t('Resize {name} {handle}', { name: selected.label, handle })}
              className="scene-handle focus-ring pointer-events-auto touch-none"
              onPointerDown={(event) => begin(event, selected, handle)}
              onKeyDown={(event) => nudge(event, selected, handle)}
            />
          ))}
        </div>
      )}
      {guides.x !== undefined && (
        <div className="absolute inset-y-0 z-999 w-px bg-cyan-300" style={{ left: `${guides.x}%` }} />
      )}
      {guides.y !== undefined && (
        <div className="absolute inset-x-0 z-999 h-px bg-cyan-300" style={{ top: `${guides.y}%` }} />
      )}
    </div>
  )
}
