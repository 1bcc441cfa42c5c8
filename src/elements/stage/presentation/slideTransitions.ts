/*
 * Lists the ways a new slide can appear and plays the chosen one on the slide's element. An entry
 * describes just the starting look, and the animation runs from there to the slide's own style.
 */
import { text } from '@/lib/language/translate'

interface SlideTransition {
  id: string
  name: string
  description: string
  /** Where a slide comes from; the direction is 1 forwards and -1 backwards. */
  from?: (direction: number) => Keyframe
}

export const SLIDE_TRANSITIONS: readonly SlideTransition[] = [
  { id: 'none', name: text('None'), description: text('Instant cut') },
  { id: 'fade', name: text('Fade'), description: text('Soft blend'), from: () => ({ opacity: 0.4 }) },
  {
    id: 'slide',
    name: text('Push'),
    description: text('From the side'),
    // Forwards the slide starts 6% to the right, backwards 6% to the left.
    from: (direction) => ({ opacity: 0.4, transform: `translateX(${direction * 6}%)` }),
  },
  {
    id: 'zoom',
    name: text('Zoom'),
    description: text('Grows into view'),
    from: () => ({ opacity: 0.4, transform: 'scale(0.92)' }),
  },
  {
    id: 'flip',
    name: text('Flip'),
    description: text('Turns over'),
    from: (direction) => ({ opacity: 0.4, transform: `perspective(1600px) rotateY(${direction * 40}deg)` }),
  },
]

/** Brings a slide in that has just been drawn. */
export function playSlideTransition(slide: Element, id: string, direction: number): void {
  // "none" has no `from`, and an unknown id finds no entry; both leave the slide as it is, without
  // animation.
  const from = SLIDE_TRANSITIONS.find((transition) => transition.id === id)?.from?.(direction)
  // A single keyframe without an offset would count as the end of the animation, so `offset: 0`
  // makes it the start.
  if (from)
    slide.animate([{ ...from, offset: 0 }], { duration: 300, easing: 'cubic-bezier(0.22, 1, 0.36, 1)' })
}
