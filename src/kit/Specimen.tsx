/*
 * Frames for gallery examples: a figure with its caption above a wrapping row, and a grid that
 * sets such figures side by side. The long text beside them is shared by sections that show how a
 * component copes with too much of it.
 */
import type { ReactNode } from 'react'
import { cn } from '@/lib/look/classNames'

/** One named example. */
export function Specimen({
  name,
  className,
  children,
}: {
  name: string
  className?: string
  children: ReactNode
}) {
  return (
    <figure className="min-w-0">
      <figcaption className="mb-2 text-xs text-muted-foreground">{name}</figcaption>
      <div className={cn('flex flex-wrap items-center gap-3', className)}>{children}</div>
    </figure>
  )
}

/** Examples beside each other, as many as fit. */
export function SpecimenGrid({ children }: { children: ReactNode }) {
  // The inner min() lets a column become narrower than 17rem when the container is. A plain 17rem
  // minimum would overflow sideways there.
  return (
    <div className="grid grid-cols-[repeat(auto-fill,minmax(min(17rem,100%),1fr))] items-start gap-x-8 gap-y-6">
      {children}
    </div>
  )
}

/**
 * Ends in one very long word without spaces, so it tests breaking inside a word as well as
 * wrapping between words.
 */
export const LONG_TEXT =
  'The quarterly town hall with everybody who worked on the spring release, their families, the press and the very long guest list of our partners in Llanfairpwllgwyngyllgogerychwyrndrobwllllantysiliogogogoch'
