/*
 * Keeps its children mounted for a while after isOpen turns false, so that the closing transition
 * can play before they are removed. Presence is a state of its own that follows isOpen at once on
 * opening and late on closing.
 */
import { useEffect, useState, type ReactNode } from 'react'
import { cn } from '@/lib/look/classNames'

/**
 * Has to match the duration-300 class below; a shorter time would cut the slide off.
 */
const SLIDE_MS = 300

export interface SlideDownProps {
  isOpen: boolean
  children: ReactNode
}

/** Lets a bar push the page down as it comes and give the room back as it goes. */
export function SlideDown({ isOpen, children }: SlideDownProps) {
  const [isPresent, setIsPresent] = useState(isOpen)
  // Set while rendering, so there is no empty commit first; the check of isPresent keeps this from
  // looping.
  if (isOpen && !isPresent) setIsPresent(true)

  useEffect(() => {
    // Opening again within the 300 ms runs the cleanup, which stops the pending removal.
    if (isOpen) return
    const timer = setTimeout(() => setIsPresent(false), SLIDE_MS)
    return () => clearTimeout(timer)
  }, [isOpen])

  if (!isPresent) return null
  return (
    <div
      inert={!isOpen}
      className={cn(
        'grid transition-[grid-template-rows,opacity] duration-300 motion-reduce:transition-none',
        'starting:grid-rows-[0fr] starting:opacity-0',
        isOpen ? 'grid-rows-[1fr]' : 'grid-rows-[0fr] opacity-0',
      )}
    >
      <div className="min-h-0 overflow-hidden">{children}</div>
    </div>
  )
}
