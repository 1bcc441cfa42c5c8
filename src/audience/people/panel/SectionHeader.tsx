/*
 * Draws the title of a section as a button that folds it, with an arrow that turns when the
 * section is open. It keeps no state: the caller owns `isOpen`, changes it in `onToggle` and hides
 * or removes the content itself.
 */
import { ChevronRight } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from '@/lib/look/classNames'

interface SectionHeaderProps {
  title: string
  isOpen: boolean
  onToggle: () => void
  /** Buttons for the whole section. */
  children?: ReactNode
}

/** The line that folds a section of the panel. */
export function SectionHeader({ title, isOpen, onToggle, children }: SectionHeaderProps) {
  // The extra buttons stand beside the folding button, not inside it. Buttons may not be nested,
  // and a press on "Clear all" would otherwise fold the section too.
  return (
    <div className="flex items-center gap-1">
      <button
        type="button"
        aria-expanded={isOpen}
        className="focus-ring flex h-9 min-w-0 grow items-center gap-1.5 rounded-lg px-2 text-xs font-semibold text-muted-foreground tabular-nums hover:text-foreground pointer-coarse:h-11"
        onClick={onToggle}
      >
        <ChevronRight
          aria-hidden
          className={cn('size-3.5 shrink-0 transition-transform', isOpen && 'rotate-90')}
        />
        <span className="truncate">{title}</span>
      </button>
      {children}
    </div>
  )
}
