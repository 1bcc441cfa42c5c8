import type { ReactNode } from 'react'
import { cn } from '@/lib/look/classNames'

const INSETS = {
  top: 'max(var(--hv-stage-ui-top, 0px), var(--studio-top-inset, 0px))',
  bottom: 'max(var(--hv-stage-ui-bottom, 0px), var(--studio-canvas-bottom-inset, 0px))',
}

/**
 * The part of the stage that its own controls and captions leave free: one grid cell, in which a child takes a
 * corner with `place-self`. Container units measure it, so what is drawn shrinks with a small stage.
 */
export function StageInsets({ className, children }: { className?: string; children: ReactNode }) {
  return (
    <div
      style={INSETS}
      className={cn(
        'pointer-events-none absolute inset-x-0 grid grid-cols-1 grid-rows-1 p-4 [container-type:size] *:col-start-1 *:row-start-1',
        className,
      )}
    >
      {children}
    </div>
  )
}
