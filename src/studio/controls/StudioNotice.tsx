/*
 * Draws a notice from its severity, texts and optional buttons. Severity decides both the color
 * and how screen readers announce the card.
 */
import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { Spinner } from '@/components/ui/Spinner'
import { cn } from '@/lib/look/classNames'

/**
 * The keys double as the allowed severities, so a new one needs only an entry here, plus a look at
 * the `role` below, which singles out `error`.
 */
const INKS = { info: 'text-primary', warning: 'text-warning', error: 'text-destructive' } as const

export interface StudioNoticeProps {
  /** A spinner when absent. */
  icon?: LucideIcon
  severity?: keyof typeof INKS
  title: ReactNode
  message?: ReactNode
  /** Its buttons. */
  children?: ReactNode
}

/** A card in the column of notices under the top bar. */
export function StudioNotice({ icon: Icon, severity = 'info', title, message, children }: StudioNoticeProps) {
  // Shared by icon and spinner, so a notice without an icon still shows its severity: a `warning`
  // gets a spinner in `text-warning`.
  const iconClasses = cn('size-4.5 shrink-0', INKS[severity])
  // An `alert` is announced at once, while a `status` waits until the screen reader is idle.
  return (
    <div
      role={severity === 'error' ? 'alert' : 'status'}
      className="pointer-events-auto flex max-w-xl flex-wrap items-center gap-x-4 gap-y-2 rounded-xl border bg-popover px-4 py-2.5 shadow-float motion-safe:animate-rise"
    >
      <div className="flex min-w-0 flex-auto items-center gap-3">
        {Icon ? <Icon aria-hidden className={iconClasses} /> : <Spinner className={iconClasses} />}
        <div className="min-w-0">
          <p className="text-sm font-medium">{title}</p>
          {message && <p className="text-xs text-muted-foreground">{message}</p>}
        </div>
      </div>
      {children && <div className="ml-auto flex flex-wrap gap-2">{children}</div>}
    </div>
  )
}
