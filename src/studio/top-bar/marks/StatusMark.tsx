import type { ComponentProps } from 'react'
import { cn } from '@/lib/look/classNames'

const TONES = {
  live: 'bg-destructive/15 text-destructive',
  success: 'bg-success/15 text-success',
  warning: 'bg-warning/15 text-warning',
  info: 'bg-primary/15 text-primary',
} as const

/** A pill beside the session's title. What is on air has a dot that breathes. */
export function StatusMark({
  tone,
  children,
  ...props
}: ComponentProps<'span'> & { tone: keyof typeof TONES }) {
  return (
    <span
      className={cn(
        'flex h-6 items-center gap-1.5 rounded-full px-2.5 text-xs font-semibold whitespace-nowrap [&_svg]:size-3.5',
        TONES[tone],
      )}
      {...props}
    >
      {tone === 'live' && (
        <span aria-hidden className="size-1.5 rounded-full bg-live motion-safe:animate-breathe" />
      )}
      {children}
    </span>
  )
}
