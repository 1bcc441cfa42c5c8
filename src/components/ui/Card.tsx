/*
 * Draws the parts of a card as plain elements that share no state or context and are combined by
 * nesting. Each puts the caller's `className` after its own classes and spreads the other props on
 * its element.
 */
import type { ComponentProps } from 'react'
import { cn } from '@/lib/look/classNames'

/** A raised surface for one thing. */
export function Card({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('rounded-xl border bg-card text-card-foreground', className)} {...props} />
}

export function CardHeader({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('flex flex-col gap-1 p-4', className)} {...props} />
}

export interface CardTitleProps extends ComponentProps<'h3'> {
  headingTag?: 'h1' | 'h2' | 'h3' | 'h4'
}

/**
 * Renamed to a capital because JSX would take a lowercase name for a literal tag. The level
 * changes the page's outline, not the look.
 */
export function CardTitle({ headingTag: Heading = 'h3', className, ...props }: CardTitleProps) {
  return (
    <Heading className={cn('text-base font-semibold tracking-tight wrap-anywhere', className)} {...props} />
  )
}

export function CardDescription({ className, ...props }: ComponentProps<'p'>) {
  return <p className={cn('text-sm text-muted-foreground wrap-anywhere', className)} {...props} />
}

/**
 * `not-first:pt-0` avoids double padding: after a header the gap is its 1rem bottom padding, not
 * 2rem. Standing first, this part keeps its own top padding.
 */
export function CardContent({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('p-4 not-first:pt-0', className)} {...props} />
}

export function CardFooter({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('flex flex-wrap items-center gap-2 p-4 not-first:pt-0', className)} {...props} />
}
