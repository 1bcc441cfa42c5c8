/*
 * Renders a `span` whose colors come from a table of variants. The caller's `className` is passed
 * after the built-in classes, and the remaining props are spread last on the element.
 */
import type { ComponentProps } from 'react'
import { cn } from '@/lib/look/classNames'

/**
 * The keys double as the type of the `variant` prop, so adding or removing one here changes what
 * callers may pass.
 */
const VARIANTS = {
  default: 'border-primary-edge bg-primary text-primary-foreground',
  secondary: 'border-transparent bg-secondary text-secondary-foreground',
  outline: 'border-input text-muted-foreground',
  success: 'border-success/30 bg-success/12 text-success',
  warning: 'border-warning/30 bg-warning/12 text-warning',
  destructive: 'border-destructive/40 bg-destructive/15 text-destructive',
} as const

export interface BadgeProps extends ComponentProps<'span'> {
  variant?: keyof typeof VARIANTS
}

/** A small label beside a name: a state, a role, a count. */
export function Badge({ variant = 'default', className, ...props }: BadgeProps) {
  return (
    <span
      className={cn(
        'inline-flex h-5.5 max-w-full shrink-0 items-center gap-1 overflow-hidden rounded-full border px-2 text-xs font-medium whitespace-nowrap tabular-nums [&>svg]:size-3 [&>svg]:shrink-0',
        VARIANTS[variant],
        className,
      )}
      {...props}
    />
  )
}
