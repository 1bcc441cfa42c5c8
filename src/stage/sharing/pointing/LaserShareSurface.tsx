import type { LaserPointerState } from '@protocol/room/records'
import { useEffect, useEffectEvent, useRef, type PointerEvent, type ReactNode } from 'react'
import { LaserPointerOverlay } from './LaserPointerOverlay'
import { pointOnPicture, type AnnotationPoint } from './strokes'

const REPORT_GAP_MS = 32
const MIDDLE = { x: 0.5, y: 0.5 }

export interface LaserReport extends AnnotationPoint {
  targetShareId: string
  visible: boolean
  /** The first report on a share, before anything has moved. */
  seed?: boolean
}

/** Passes on at most one position in `REPORT_GAP_MS`, and always the last of a burst. */
function createReporter(send: (report: Omit<LaserReport, 'targetShareId'>) => void) {
  let last = MIDDLE
  let sentAt = Number.NEGATIVE_INFINITY
  let delayed: ReturnType<typeof setTimeout> | undefined
  const cancel = () => {
    clearTimeout(delayed)
    delayed = undefined
  }
  const report = (visible: boolean) => {
    cancel()
    sentAt = performance.now()
    send({ ...last, visible })
  }
  return {
    cancel,
    hide: () => report(false),
    point(at: AnnotationPoint, isUrgent: boolean) {
      last = at
      const restMs = sentAt + REPORT_GAP_MS - performance.now()
      if (isUrgent || restMs <= 0) report(true)
      else delayed ??= setTimeout(() => report(true), restMs)
    },
  }
}

function LaserPad({ shareId, onMove }: { shareId: string; onMove?: (report: LaserReport) => void }) {
  const reporter = useRef<ReturnType<typeof createReporter>>(null)
  const send = useEffectEvent((report: Omit<LaserReport, 'targetShareId'>) =>
    onMove?.({ targetShareId: shareId, ...report }),
  )
  useEffect(() => {
    send({ ...MIDDLE, visible: true, seed: true })
    reporter.current = createReporter((report) => send(report))
    return reporter.current.cancel
  }, [])

  const point = (event: PointerEvent) => {
    if (!event.isPrimary) return
    const at = pointOnPicture(event)
    if (at) reporter.current?.point(at, event.type === 'pointerdown')
    else reporter.current?.hide()
  }
  // A finger or a pen that is lifted has left, too; a mouse goes on pointing while it hovers.
  const leave = (event: PointerEvent) => event.isPrimary && reporter.current?.hide()
  return (
    <div
      data-laser-pad=""
      className="pointer-events-auto absolute inset-0 cursor-crosshair touch-none select-none"
      onPointerDown={point}
      onPointerMove={point}
      onPointerUp={(event) => event.pointerType !== 'mouse' && leave(event)}
      onPointerLeave={leave}
      onPointerCancel={leave}
    />
  )
}

interface LaserShareSurfaceProps {
  children?: ReactNode
  shareId: string | null
  laserPointerState?: LaserPointerState | null
  /** This person holds the pointer. */
  laserPointerEnabled?: boolean
  onLaserPointerMove?: (report: LaserReport) => void
}

const isFraction = (value: number | null | undefined): value is number =>
  typeof value === 'number' && value >= 0 && value <= 1

/** Shows the room's laser on a shared picture, and lets its holder point. Its box must be the picture itself. */
export function LaserShareSurface({
  children,
  shareId,
  laserPointerState: laser,
  laserPointerEnabled,
  onLaserPointerMove,
}: LaserShareSurfaceProps) {
  return (
    <div data-laser-share-id={shareId} className="absolute inset-0">
      {children}
      {laser?.isActive && laser.targetShareId === shareId && isFraction(laser.x) && isFraction(laser.y) && (
        <LaserPointerOverlay x={laser.x} y={laser.y} visible={laser.visible} color={laser.color} />
      )}
      {laserPointerEnabled && shareId && (
        <LaserPad key={shareId} shareId={shareId} onMove={onLaserPointerMove} />
      )}
    </div>
  )
}
