import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from '@/lib/look/classNames'

/** The ground and the ink of each kind of bar. */
export const CHROME_BAR_TONES = {
  news: { bar: 'bg-sky-500/12', ink: 'text-sky-700 dark:text-sky-300' },
  info: { bar: 'bg-primary/14', ink: 'text-primary' },
  success: { bar: 'bg-success/12', ink: 'text-success' },
  warning: { bar: 'bg-warning/12', ink: 'text-warning' },
  error: { bar: 'bg-destructive/14', ink: 'text-destructive' },
} as const

export type ChromeBarTone = keyof typeof CHROME_BAR_TONES

export interface ChromeBarProps {
  icon: LucideIcon
  tone: ChromeBarTone
  /** Stands at the end of the bar. */
  actions?: ReactNode
  /** Keeps everything on one line, however narrow the page is. */
  isOneLine?: boolean
  children: ReactNode
}

/** The look that all bars above a page share. */
export const ChromeBar = ({ icon: Icon, tone, actions, isOneLine = false, children }: ChromeBarProps) => (
  <div
    className={cn('chrome-bar border-b border-border text-sm text-foreground', CHROME_BAR_TONES[tone].bar)}
  >
    <div
      className={cn(
        'mx-auto flex min-h-11 max-w-page items-center gap-x-3 px-4',
        !isOneLine && 'flex-wrap gap-y-1 py-1.5',
      )}
    >
      <div className={cn('flex min-w-0 flex-1 items-center gap-2.5', !isOneLine && 'basis-64')}>
        <Icon aria-hidden className={cn('size-4 shrink-0', CHROME_BAR_TONES[tone].ink)} />
        {children}
      </div>
      {actions && <div className="ml-auto flex shrink-0 items-center gap-2">{actions}</div>}
    </div>
  </div>
)
