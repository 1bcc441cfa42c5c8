/*
 * Draws a list item with its number in a circle beside the title and content. The circle is hidden
 * from screen readers, so the number passed in has to agree with the item's place in the ordered
 * list.
 */
import type { ReactNode } from 'react'
import { cn } from '@/lib/look/classNames'

export interface SetupStepProps {
  number: number
  title: string
  className?: string
  children: ReactNode
}

/** One step of a numbered list; the list itself tells screen readers the number. */
export const SetupStep = ({ number, title, className, children }: SetupStepProps) => (
  <li className={cn('flex gap-3', className)}>
    <span
      aria-hidden
      className="grid size-6 shrink-0 place-items-center rounded-full bg-primary text-xs font-semibold text-primary-foreground tabular-nums"
    >
      {number}
    </span>
    <div className="flex min-w-0 flex-1 flex-col gap-1.5 pt-0.5">
      <strong className="font-semibold">{title}</strong>
      {children}
    </div>
  </li>
)
