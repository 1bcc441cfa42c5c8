/*
 * Puts a `SignatureCanvas` behind a React canvas element and feeds it pointer and keyboard events.
 * Finished drawings leave through `onChange`, and the parent hands them back as `png`, which the
 * pad recognises as its own or else paints. The pad exists only after the first layout effect, so
 * handlers, keyboard marker and notes that need it come with the render after that. Disabling
 * takes the handlers away and interrupts a stroke.
 */
import {
  type KeyboardEvent,
  type PointerEvent,
  useEffect,
  useEffectEvent,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { DRAWING_IS_HIDDEN } from './canReadDrawings'
import { SignatureCanvas } from './SignatureCanvas'
import { PAD } from './trimDrawing'

const ARROWS = new Map([
  ['ArrowLeft', { x: -1, y: 0 }],
  ['ArrowRight', { x: 1, y: 0 }],
  ['ArrowUp', { x: 0, y: -1 }],
  ['ArrowDown', { x: 0, y: 1 }],
])

/**
 * The canvas may be shown smaller than its own pixels. On a pad 640 wide that is shown 320 wide, a
 * pointer 80 from the left edge gives x = 160.
 */
function padPointOf({ currentTarget, clientX, clientY }: PointerEvent) {
  const { left, top, width, height } = currentTarget.getBoundingClientRect()
  return { x: ((clientX - left) * PAD.width) / width, y: ((clientY - top) * PAD.height) / height }
}

function handlersOf(pad: SignatureCanvas) {
  // One lift can arrive here twice, as pointer up and as lost capture. The second does nothing,
  // because the pad no longer has a stroke for that pointer.
  const release = ({ pointerId }: PointerEvent) => pad.release(pointerId)
  return {
    onPointerDown(event: PointerEvent) {
      // Capture is taken only if a stroke began. It keeps the moves coming when the pointer leaves
      // the canvas, so the stroke's end isn't missed.
      if (event.button === 0 && pad.press(event.pointerId, padPointOf(event)))
        event.currentTarget.setPointerCapture(event.pointerId)
    },
    onPointerMove: (event: PointerEvent) => pad.drag(event.pointerId, padPointOf(event)),
    onPointerUp: release,
    onPointerCancel: release,
    onLostPointerCapture: release,
    // Without this a stroke would still be on when the focus returns, and the next arrow key would
    // draw.
    onBlur: () => pad.endKeyboardStroke(),
    onKeyDown(event: KeyboardEvent) {
      const direction = ARROWS.get(event.key)
      // Other keys keep their usual effect; Tab, for instance, must still leave the pad.
      if (!direction && event.key !== ' ' && event.key !== 'Enter') return
      // Arrows and Space would otherwise scroll the page.
      event.preventDefault()
      // A held arrow key may repeat and so keeps moving. A held Space must not, or it would start
      // and end strokes in turn.
      if (direction) pad.moveKeyboardPoint(direction, event.shiftKey)
      else if (!event.repeat) pad.toggleKeyboardStroke()
    },
  }
}

function KeyboardPoint({ pad }: { pad: SignatureCanvas }) {
  // Turned into percentages, the point stays in place at whatever size the canvas is shown: x 320
  // on a pad 640 wide is 50%.
  const { x, y } = useLive(pad.keyboardPoint)
  return (
    <span
      className="pointer-events-none absolute hidden size-2 -translate-1/2 border border-brand-purple peer-focus-visible:block"
      style={{ left: `${(x / PAD.width) * 100}%`, top: `${(y / PAD.height) * 100}%` }}
    />
  )
}

function HiddenNote({ pad }: { pad: SignatureCanvas }) {
  const t = useTranslation()
  if (!useLive(pad.isHidden)) return null
  return (
    <p role="alert" className="text-xs font-medium text-destructive">
      {t(DRAWING_IS_HIDDEN)}
    </p>
  )
}

interface DrawingAreaProps {
  label: string
  /** Takes the place of the general help under the pad. */
  help?: string
  /** Said while there is a drawing. */
  readyNote: string
  png: Blob | null
  onChange: (png: Blob | null) => void
  disabled: boolean
  invalid: boolean
}

/** The pad on which a signature is drawn, by pointer or by keyboard. A new `key` clears it. */
export function DrawingArea({ label, help, readyNote, png, onChange, disabled, invalid }: DrawingAreaProps) {
  const t = useTranslation()
  const helpId = useId()
  const canvas = useRef<HTMLCanvasElement>(null)
  const [pad, setPad] = useState<SignatureCanvas>()
  // Lets the pad, which is made once, call the `onChange` of the latest render.
  const report = useEffectEvent(onChange)
  // A layout effect, so that the pad listens before it is shown: keyboard users may draw at once.
  useLayoutEffect(() => {
    if (!canvas.current) return undefined
    const made = new SignatureCanvas(canvas.current, (drawing) => report(drawing))
    setPad(made)
    // Stops a running export, so that an unmounted pad reports nothing more.
    return () => made.interrupt()
  }, [])
  useEffect(() => {
    // This effect has to stand before the next one: an interrupt ends a running restore too, and
    // would cancel one begun in the same commit.
    if (disabled) pad?.interrupt()
  }, [pad, disabled])
  useEffect(() => {
    // Runs again when `disabled` changes, because the interrupt may just have cleared an
    // unfinished stroke. The drawing that the parent still holds is then painted again; if the
    // canvas still shows it, `restore` returns at once.
    if (png) void pad?.restore(png)
  }, [pad, png, disabled])

  return (
    <div className="grid gap-2">
      <div className="relative max-w-160 rounded-xl bg-white ring ring-slate-300">
        <span className="pointer-events-none absolute inset-x-[6%] bottom-1/4 border-b border-dashed border-slate-300" />
        <canvas
          ref={canvas}
          {...PAD}
          {...(pad && !disabled && handlersOf(pad))}
          data-signature-entry=""
          // oxlint-disable-next-line jsx-a11y/no-interactive-element-to-noninteractive-role -- screen readers then pass the arrow keys on
          role="application"
          tabIndex={disabled ? -1 : 0}
          aria-label={label}
          aria-describedby={helpId}
          aria-disabled={disabled}
          aria-invalid={invalid}
          className="focus-ring peer relative block w-full cursor-crosshair touch-none rounded-xl aria-disabled:cursor-not-allowed aria-disabled:opacity-60 aria-invalid:ring aria-invalid:ring-destructive"
        />
        {pad && <KeyboardPoint pad={pad} />}
      </div>
      <p id={helpId} className="text-xs text-muted-foreground">
        {help ??
          t(
            'Draw with a mouse, pen or finger. Keyboard: arrow keys move, Space or Enter starts or ends a stroke. Hold Shift for larger steps.',
          )}
      </p>
      {/* Its room is kept, so that the pad does not move under a pen. */}
      <p aria-live="polite" className="text-xs font-medium text-success">
        <span className={png ? undefined : 'invisible'}>{readyNote}</span>
      </p>
      {pad && <HiddenNote pad={pad} />}
    </div>
  )
}
