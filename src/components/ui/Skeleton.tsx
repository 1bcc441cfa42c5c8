import type { ComponentProps } from 'react'
import { cn } from '@/lib/look/classNames'

/** Stands where something will appear, in its size, so that nothing jumps when it comes. */
export function Skeleton({ className, ...props }: ComponentProps<'div'>) {
  return (
    <div
      aria-hidden
      data-skeleton
      className={cn('h-4 rounded-md bg-foreground/8 motion-safe:animate-breathe', className)}
      {...props}
    />
  )
}
