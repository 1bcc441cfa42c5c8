/*
 * Draws the shared laser dot on one page and, while enabled, turns mouse or pen movement over that
 * page's sheet into `onMove` reports. Both halves hang on one layer element: it is the box that
 * the dot is placed in, and the effect climbs from it to the enclosing sheet to listen there.
 */
import { useEffect, useEffectEvent, useRef } from 'react'
import type { LaserPointerState } from '@protocol/room/records'
import { createLaserReporter } from '@/stage/sharing/pointing/createLaserReporter'
import { laserColorById } from '@/stage/sharing/pointing/palettes'
import { pointOn } from '../viewPosition'
import type { ContractLaserMove } from './ContractShareMarksContext'

interface ContractLaserDotProps {
  shareId: string
  page: number
  pointer?: LaserPointerState | null
  /** This person holds the laser. */
  enabled?: boolean
  onMove?: (move: ContractLaserMove) => void
}

/** Shows the room's laser on one page, and reports its holder's pointer. It listens on the page, which stays usable. */
export function ContractLaserDot({ shareId, page, pointer, enabled, onMove }: ContractLaserDotProps) {
  const layer = useRef<HTMLDivElement>(null)
  // Reads the latest `onMove`, share and page at each report, so the effect below depends on
  // `enabled` alone and a new callback doesn't tear down the listeners.
  const send = useEffectEvent((report: Omit<ContractLaserMove, 'targetShareId' | 'page'>) =>
    onMove?.({ targetShareId: shareId, page, ...report }),
  )
  useEffect(() => {
    const sheet = layer.current?.closest<HTMLElement>('.hv-contract-sheet')
    if (!enabled || !sheet) return undefined
    const life = new AbortController()
    const reporter = createLaserReporter((report) => send(report))
    // True again after each leave, so the first point after entering is passed with true and those
    // that follow with false.
    let hasLeft = true
    const follow = (event: PointerEvent) => {
      const isLeaving = event.type === 'pointerleave'
      // A leave counts even from a pointer that isn't primary; touch is ignored throughout.
      if (event.pointerType === 'touch' || !(event.isPrimary || isLeaving)) return
      if (isLeaving) reporter.hide()
      else reporter.point(pointOn(sheet, event), hasLeft)
      hasLeft = isLeaving
    }
    sheet.addEventListener('pointermove', follow, { signal: life.signal })
    sheet.addEventListener('pointerleave', follow, { signal: life.signal })
    return () => {
      life.abort()
      reporter.cancel()
    }
  }, [enabled])

  const isHere =
    pointer?.isActive && pointer.visible && pointer.targetShareId === shareId && pointer.page === page
  const { gradient, glow } = laserColorById(pointer?.color)
  // The dot needs both coordinates: x 0.25 and y 0.5 center it at 25% and 50% of the layer.
  return (
    <div ref={layer} aria-hidden className="absolute inset-0">
      {isHere && pointer.x !== null && pointer.y !== null && (
        <span
          data-laser-dot=""
          className="absolute size-3.5 -translate-1/2 rounded-full transition-[left,top] duration-75 ease-linear"
          style={{
            left: `${pointer.x * 100}%`,
            top: `${pointer.y * 100}%`,
            background: gradient,
            boxShadow: glow,
          }}
        />
      )}
    </div>
  )
}
