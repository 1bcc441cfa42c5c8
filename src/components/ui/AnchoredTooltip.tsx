/*
 * Lays an invisible, unpressable span exactly over a given element and hangs an open tooltip on
 * it, so the element itself needs no trigger around it.
 */
import { createPortal } from 'react-dom'
import { Tooltip, TooltipContent, TooltipTrigger } from './Tooltip'

export interface AnchoredTooltipProps {
  anchor: Element
  label: string
  side: 'right' | 'bottom'
  onClose: () => void
}

/** An open tooltip for another component's element, so that a page can load it when needed. */
export default function AnchoredTooltip({ anchor, label, side, onClose }: AnchoredTooltipProps) {
  // Measured against the viewport, which is also what the fixed span is placed by.
  const { top, left, width, height } = anchor.getBoundingClientRect()
  // Always open while mounted: a wish to close only calls onClose, and the parent must then remove
  // it.
  return createPortal(
    <Tooltip open disableHoverableContent onOpenChange={(isOpen) => isOpen || onClose()}>
      <TooltipTrigger asChild>
        <span className="pointer-events-none fixed" style={{ top, left, width, height }} />
      </TooltipTrigger>
      <TooltipContent side={side} sideOffset={8}>
        {label}
      </TooltipContent>
    </Tooltip>,
    document.body,
  )
}
