import type { ReactNode } from 'react'
import { cn } from '@/lib/look/classNames'
import { severityLook, type Severity } from './severity'

export interface NoticePanelProps {
  title: ReactNode
  message?: ReactNode
  severity?: Severity
  headingTag?: 'h1' | 'h2' | 'h3'
  className?: string
  /** What can be done about it, below the message. */
  children?: ReactNode
}

/** Says in place of a page or panel why nothing is shown there, and what can be done. */
export function NoticePanel({
  title,
  message,
  severity = 'warning',
  headingTag: Heading = 'h2',
  className,
  children,
}: NoticePanelProps) {
  const { icon: Icon, box, ink } = severityLook(severity)
  return (
    <div
      role={severity === 'info' ? 'status' : 'alert'}
      className={cn('mx-auto flex w-full max-w-md flex-col items-center gap-3 p-6 text-center', className)}
    >
      <span className={cn('grid size-12 place-items-center rounded-2xl border', box, ink)}>
        <Icon aria-hidden className="size-5.5" />
      </span>
      <Heading className="text-xl font-semibold text-balance wrap-anywhere">{title}</Heading>
      {message && <div className="text-sm text-balance text-muted-foreground wrap-anywhere">{message}</div>}
      {children && <div className="mt-2 flex flex-wrap justify-center gap-2">{children}</div>}
    </div>
  )
}
