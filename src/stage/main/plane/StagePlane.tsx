import type { ReactNode, WheelEvent } from 'react'
import type { Arrangement } from '../arrangement/Arrangement'
import { SCROLL_STEP_PX } from '../arrangement/tilesInView'

interface StagePlaneProps {
  strip: Arrangement['strip']
  onScrolled: (px: number) => void
  children: ReactNode
}

/** A mouse wheel turns only up and down, and should move a strip that runs sideways too. */
function scrollSideways({ currentTarget, deltaX, deltaY, ctrlKey }: WheelEvent) {
  if (!ctrlKey && Math.abs(deltaY) > Math.abs(deltaX)) currentTarget.scrollBy({ left: deltaY })
}

/** The plane that all slots lie in. It is as long as the strip, so that scrolling it scrolls the strip. */
export const StagePlane = ({ strip, onScrolled, children }: StagePlaneProps) => (
  <div
    className="hv-stage-scroller"
    data-axis={strip?.axis}
    onWheel={strip?.axis === 'x' ? scrollSideways : undefined}
    onScroll={({ currentTarget: { scrollLeft, scrollTop } }) =>
      onScrolled(Math.floor((scrollLeft + scrollTop) / SCROLL_STEP_PX) * SCROLL_STEP_PX)
    }
  >
    <div className="hv-stage-plane" style={strip && { [strip.axis === 'x' ? 'width' : 'height']: strip.end }}>
      {children}
    </div>
  </div>
)
