import { useEffect, useEffectEvent, useRef, type PointerEvent, type ReactNode } from 'react'
import type { LaserPointerState } from '@protocol/room/records'
import { createLaserReporter, MIDDLE } from './createLaserReporter'
import { LaserPointerOverlay } from './LaserPointerOverlay'
import { pointOnPicture, type AnnotationPoint } from './strokes'

export interface LaserReport extends AnnotationPoint {
  targetShareId: string
  visible: boolean
  /** Set in the first report on a share, before the pointer has moved. */
  seed?: boolean
}

function LaserPad({ shareId, onMove }: { shareId: string; onMove?: (report: LaserReport) => void }) {
  const reporter = useRef<ReturnType<typeof createLaserReporter>>(null)
  const send = useEffectEvent((report: Omit<LaserReport, 'targetShareId'>) =>
    onMove?.({ targetShareId: shareId, ...report }),
  )
  useEffect(() => {
    send({ ...MIDDLE, visible: true, seed: true })
    reporter.current = createLaserReporter((report) => send(report))
    return reporter.current.cancel
  }, [])

  const point = (event: PointerEvent) => {
    if (!event.isPrimary) return
    const at = pointOnPicture(event)
    if (at) reporter.current?.point(at, event.type === 'pointerdown')
    else reporter.current?.hide()
  }
  // Lifting a finger or a pen hides the laser. A mouse keeps pointing while it hovers.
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
