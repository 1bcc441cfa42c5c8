import { X } from 'lucide-react'
import type { ComponentProps, ReactNode } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { severityLook, type Severity } from './severity'

export interface AlertProps extends Omit<ComponentProps<'div'>, 'title'> {
  severity?: Severity
  title?: ReactNode
  headingTag?: 'h1' | 'h2' | 'h3' | 'h4'
  /** A control at the right of the text, or below it where that would be too narrow. */
  action?: ReactNode
  /** Adds a button that closes the message. */
  onDismiss?: () => void
  icon?: boolean
}

/** A message in its place on the page, read out as soon as it appears. */
export function Alert({
  severity = 'error',
  title,
  headingTag: Heading = 'h3',
  action,
  onDismiss,
  icon = true,
  className,
  children,
  ...props
}: AlertProps) {
  const t = useTranslation()
  const { icon: Icon, box, ink } = severityLook(severity)
  return (
    <div
      role="alert"
      className={cn('flex items-start gap-2.5 rounded-lg border px-3.5 py-3 text-sm', box, className)}
      {...props}
    >
      {icon && <Icon aria-hidden className={cn('mt-0.5 size-4 shrink-0', ink)} />}
      <div className="flex min-w-0 flex-1 flex-wrap items-start gap-x-2.5 gap-y-3.5">
        <div className="min-w-0 flex-1 basis-36 wrap-anywhere">
          {title && <Heading className="font-semibold">{title}</Heading>}
          {children && <div className={cn(title && 'mt-1 text-foreground/80')}>{children}</div>}
        </div>
        {action && <div className="-my-1.5 shrink-0">{action}</div>}
      </div>
      {onDismiss && (
        <button
          type="button"
          aria-label={t('Dismiss')}
          onClick={onDismiss}
          className="focus-ring relative -m-1 grid size-7 shrink-0 place-items-center rounded-full text-foreground/70 transition-colors after:absolute after:-inset-2 hover:bg-foreground/10 hover:text-foreground"
        >
          <X aria-hidden className="size-4" />
        </button>
      )}
    </div>
  )
}
