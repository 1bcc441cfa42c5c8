import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from '@/lib/look/classNames'

export interface EmptyStateProps {
  icon?: LucideIcon
  title: ReactNode
  message?: ReactNode
  className?: string
  /** The button that adds the first entry. */
  children?: ReactNode
}

/** A list without rows: what it is for, and how the first one gets there. */
export function EmptyState({ icon: Icon, title, message, className, children }: EmptyStateProps) {
  return (
    <div className={cn('flex flex-col items-center gap-2 px-6 py-12 text-center', className)}>
      {Icon && (
        <span className="mb-2 grid size-12 shrink-0 place-items-center rounded-2xl border bg-muted text-muted-foreground">
          <Icon aria-hidden className="size-5.5" />
        </span>
      )}
      <p className="text-base font-semibold text-balance">{title}</p>
      {message && <p className="max-w-sm text-sm text-balance text-muted-foreground">{message}</p>}
      {children && <div className="mt-4 flex flex-wrap justify-center gap-2">{children}</div>}
    </div>
  )
}
