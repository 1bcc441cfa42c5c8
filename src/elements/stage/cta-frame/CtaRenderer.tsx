import { cn } from '@/lib/look/classNames'
import type { ElementRendererProps } from '../../layer/ElementStage'
import { normalizeCtaConfig } from '../../records/cta/cta'
import { CtaIframeOverlay } from './CtaIframeOverlay'

/** A classic call to action on a stage. */
export default function CtaRenderer({ element, isLeaving, onClose }: ElementRendererProps) {
  const data = normalizeCtaConfig(element.data)
  return (
    <div
      className={cn('absolute inset-0 flex overflow-hidden', data.displayMode === 'horizontal' && 'flex-col')}
    >
      {/* The rest of the stage. A side panel or band stands before or after it. */}
      <div className="flex-1" />
      <CtaIframeOverlay
        cta={{ ...data, id: element.id, name: element.name }}
        passthroughBackdrop={!data.backdropBlur}
        isLeaving={isLeaving}
        onClose={onClose}
      />
    </div>
  )
}
