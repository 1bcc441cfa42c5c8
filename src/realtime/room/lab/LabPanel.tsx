/*
 * Draws the frame the lab's panels share: a section named by its title, a header line of fixed
 * height and the children below it.
 */
import type { ReactNode } from 'react'
import { cn } from '@/lib/look/classNames'

interface LabPanelProps {
  title: string
  /** What stands at the end of the title's line. */
  aside?: ReactNode
  className?: string
  children: ReactNode
}

/**
 * `min-h-0` lets the panel become smaller than its content, which a list inside needs in order to
 * scroll.
 */
export function LabPanel({ title, aside, className, children }: LabPanelProps) {
  return (
    <section aria-label={title} className={cn('flex min-h-0 flex-col rounded-xl border bg-card', className)}>
      <div className="flex h-12 shrink-0 items-center justify-between gap-2 border-b px-4">
        <h2 className="text-sm font-semibold">{title}</h2>
        {aside}
      </div>
      {children}
    </section>
  )
}
