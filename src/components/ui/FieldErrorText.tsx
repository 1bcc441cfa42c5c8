import { CircleAlert } from 'lucide-react'
import type { ComponentProps } from 'react'
import { cn } from '@/lib/look/classNames'

/** What is wrong with the field above, whose `aria-describedby` names this `id`. Without a text it takes no room. */
export function FieldErrorText({ className, children, ...props }: ComponentProps<'p'>) {
  if (!children) return null
  return (
    <p
      className={cn('flex items-start gap-1.5 text-xs text-destructive wrap-anywhere', className)}
      {...props}
    >
      <CircleAlert aria-hidden className="mt-0.5 size-3 shrink-0" />
      <span className="min-w-0">{children}</span>
    </p>
  )
}
