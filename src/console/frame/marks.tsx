import type { ComponentProps } from 'react'
import { cn } from '@/lib/look/classNames'

/** A key of the keyboard as a hint; left out where people touch. */
export const KeyHint = ({ className, ...props }: ComponentProps<'kbd'>) => (
  <kbd
    aria-hidden
    className={cn(
      'inline-grid h-5 min-w-5 place-items-center rounded-md border border-current/25 px-1 font-sans text-[11px] font-medium pointer-coarse:hidden',
      className,
    )}
    {...props}
  />
)

/** The breathing dot of something that happens now. */
export const LiveDot = ({ className }: { className?: string }) => (
  <span
    aria-hidden
    className={cn('size-2 shrink-0 rounded-full bg-success motion-safe:animate-breathe', className)}
  />
)

/** A small heading in capitals above a title or a list. */
export const Eyebrow = ({ className, ...props }: ComponentProps<'p'>) => (
  <p
    className={cn(
      'text-[11px] leading-4 font-medium tracking-widest text-muted-foreground uppercase',
      className,
    )}
    {...props}
  />
)
