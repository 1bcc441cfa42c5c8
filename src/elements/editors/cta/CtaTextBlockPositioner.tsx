import { type KeyboardEvent, type PointerEvent, type RefObject, useEffect, useState } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'

const SNAP_WITHIN = 2
const ARROWS: Readonly<Record<string, [number, number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}

interface Place {
  x: number
  y: number
}

/** The area in which the text may move, within the frame, and the size of its block. */
interface Measures {
  area: { left: number; top: number; width: number; height: number }
  block: { width: number; height: number }
}

const bound = (percent: number) => Math.min(100, Math.max(0, Math.round(percent)))

/** The new position on one axis after a drag by `travel` pixels. It snaps to the middle. */
function draggedPercent(start: number, travel: number, range: number): number {
  if (range <= 0) return start
  const percent = start + (travel / range) * 100
  return Math.abs(percent - 50) <= SNAP_WITHIN ? 50 : bound(percent)
}

function measure(frame: HTMLIFrameElement | null | undefined): Measures | null {
  const block = frame?.contentDocument?.querySelector<HTMLElement>('[data-cta-free-text]')
  const area = block?.parentElement
  if (!block || !area) return null
  // Offsets, unlike client rectangles, stand still while the entry animation plays.
  return {
    area: { left: area.offsetLeft, top: area.offsetTop, width: area.offsetWidth, height: area.offsetHeight },
    block: { width: block.offsetWidth, height: block.offsetHeight },
  }
}

/** Measures in every frame: no event tells of all edits, fonts, pictures and resizing. */
function useMeasures(host: RefObject<HTMLElement | null>): Measures | null {
  const [measures, setMeasures] = useState<Measures | null>(null)
  useEffect(() => {
    let last = ''
    let pending = requestAnimationFrame(function follow() {
      const found = measure(host.current?.querySelector('iframe'))
      if (JSON.stringify(found) !== last) setMeasures(found)
      last = JSON.stringify(found)
      pending = requestAnimationFrame(follow)
    })
    return () => cancelAnimationFrame(pending)
  }, [host])
  return measures
}

interface PositionerProps {
  frameHostRef: RefObject<HTMLElement | null>
  layout: Place
  onChange: (place: Place) => void
}

/** Lies over a preview frame, and lets the host move its free text block by pointer or arrow keys. */
export function CtaTextBlockPositioner({ frameHostRef, layout, onChange }: PositionerProps) {
  const t = useTranslation()
  const measures = useMeasures(frameHostRef)
  const [drag, setDrag] = useState<{ pointerId: number; from: Place; start: Place } | null>(null)
  if (!measures) return null
  const { area, block } = measures
  const range = { x: area.width - block.width, y: area.height - block.height }
  const shown = { x: Math.round(layout.x), y: Math.round(layout.y) }

  function press(event: PointerEvent<HTMLElement>) {
    if (event.button !== 0 || drag) return
    event.currentTarget.focus({ preventScroll: true })
    event.currentTarget.setPointerCapture(event.pointerId)
    setDrag({ pointerId: event.pointerId, from: { x: event.clientX, y: event.clientY }, start: layout })
  }
  function move({ pointerId, clientX, clientY }: PointerEvent) {
    if (pointerId !== drag?.pointerId) return
    const { start, from } = drag
    onChange({
      x: draggedPercent(start.x, clientX - from.x, range.x),
      y: draggedPercent(start.y, clientY - from.y, range.y),
    })
  }
  const release = ({ pointerId }: PointerEvent) => pointerId === drag?.pointerId && setDrag(null)
  function nudge(event: KeyboardEvent) {
    const arrow = ARROWS[event.key]
    if (!arrow) return
    event.preventDefault()
    const step = event.shiftKey ? 10 : 1
    onChange({ x: bound(layout.x + arrow[0] * step), y: bound(layout.y + arrow[1] * step) })
  }
  const guide = (percent: number) => cn('absolute', percent === 50 ? 'bg-brand-green' : 'bg-white/30')

  return (
    <div
      style={area}
      className={cn('pointer-events-none absolute', drag && 'outline outline-white/50 outline-dashed')}
    >
      {drag && <span className={cn(guide(layout.x), 'inset-y-0 left-1/2 w-px')} />}
      {drag && <span className={cn(guide(layout.y), 'inset-x-0 top-1/2 h-px')} />}
      {/* oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- no role stands for a handle that moves on two axes */}
      <div
        role="group"
        // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- it is moved with the arrow keys
        tabIndex={0}
        aria-label={t('Text block position: left {x}%, top {y}%. Use arrow keys to move it.', shown)}
        className="group pointer-events-auto absolute cursor-move touch-none rounded-md ring-1 ring-white/40 outline-none hover:ring-white focus:ring-2 focus:ring-highlight"
        style={{
          ...block,
          left: (layout.x / 100) * Math.max(0, range.x),
          top: (layout.y / 100) * Math.max(0, range.y),
        }}
        onPointerDown={press}
        onPointerMove={move}
        onPointerUp={release}
        onPointerCancel={release}
        onKeyDown={nudge}
      >
        <span className="absolute -top-2.5 left-1/2 -translate-x-1/2 rounded-full bg-black/85 px-2 py-0.5 text-[0.625rem] whitespace-nowrap text-white opacity-0 group-hover:opacity-100 group-focus:opacity-100">
          {drag ? t('Left {x}%, Top {y}%', shown) : t('Drag to move')}
        </span>
      </div>
    </div>
  )
}
