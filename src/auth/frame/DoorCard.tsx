import type { ComponentProps } from 'react'
import { cn } from '@/lib/look/classNames'

/** The raised surface that holds a door's form. Its one child's parts come in one after the other. */
export function DoorCard({ className, ...props }: ComponentProps<'section'>) {
  return (
    <section
      className={cn(
        'door-card relative w-full rounded-2xl border bg-card p-5 shadow-float sm:p-7 md:bg-card/75 md:backdrop-blur-xl',
        'before:absolute before:inset-x-10 before:-top-px before:h-px before:bg-linear-to-r before:from-transparent before:via-primary before:to-transparent',
        className,
      )}
      {...props}
    />
  )
}
