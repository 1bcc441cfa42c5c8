import { use } from 'react'
import { AnnotationShareSurface } from '@/stage/sharing/pointing/AnnotationShareSurface'
import { ContractLaserDot } from './ContractLaserDot'
import { ContractShareMarksContext } from './ContractShareMarksContext'

/**
 * The room's marks and laser over one page. The text under them stays readable, because people sign
 * it. Strokes have no shadow: under a white stroke it would look like gray print.
 */
export function ContractMarksLayer({ index }: { index: number }) {
  const marks = use(ContractShareMarksContext)
  const shareId = marks?.shareId
  if (!marks || !shareId) return null
  const strokes = marks.strokes.filter(({ page }) => page === index)
  return (
    <div className="pointer-events-none absolute inset-0 z-2 opacity-65 mix-blend-multiply [&_svg]:filter-none">
      {(strokes.length > 0 || marks.enabled) && (
        <AnnotationShareSurface
          {...marks}
          annotationState={{ shareId, strokes }}
          touchDraws={false}
          onStrokeStart={(start) => marks.onStrokeStart?.({ ...start, shareId, page: index })}
        />
      )}
      <ContractLaserDot
        shareId={shareId}
        page={index}
        pointer={marks.laserPointerState}
        enabled={marks.laserPointerEnabled}
        onMove={marks.onLaserPointerMove}
      />
    </div>
  )
}
