/*
 * Draws two playful decorations for the text sign-up. The confetti is computed once per render:
 * each piece gets its final transform in the custom property `--end`, which leaves the movement to
 * the stylesheet. The bubble keeps its tap count in React state because the count changes what is
 * drawn, but holds the drag in a ref and writes the offset straight to the element, so dragging
 * causes no renders.
 */
import { MessageCircle } from 'lucide-react'
import { type CSSProperties, type PointerEvent, useRef, useState } from 'react'
import { cn } from '@/lib/look/classNames'
import { prefersReducedMotion } from '@/lib/motion/reducedMotion'

/**
 * The confetti picks its colour with `bar % 6`, so the length of this list and that number have to
 * change together.
 */
const CONFETTI_COLORS = ['#a855f7', '#6366f1', '#ec4899', '#22d3ee', '#facc15', '#34d399']
const BARS = 18
/**
 * A pointer that has moved 50px shifts the bubble by 20px.
 */
const ELASTICITY = 0.4

export function SignupConfetti() {
  return Array.from({ length: BARS }, (_, bar) => {
    // Bar 5 flies at 100 degrees over 70 + 22 = 92px and turns by 205 degrees; even bars turn the
    // other way.
    const [angle, distance] = [(bar / BARS) * 2 * Math.PI, 70 + (bar % 4) * 22]
    const turn = (120 + 17 * bar) * (bar % 2 ? 1 : -1)
    const end = `translate(${Math.cos(angle) * distance}px, ${Math.sin(angle) * distance + 16}px) rotate(${turn}deg)`
    return (
      <span
        key={bar}
        className="texts-confetti"
        style={{ background: CONFETTI_COLORS[bar % 6], '--end': end } as CSSProperties}
      />
    )
  })
}

/** A toy: it can be pulled and snaps back, and says its word when it is tapped. */
export function FloatingTextBubble({
  word,
  delay,
  className,
}: {
  word: string
  delay: number
  className: string
}) {
  const [taps, setTaps] = useState(0)
  const grip = useRef<{ x: number; y: number } | null>(null)
  const take = ({ currentTarget, pointerId, clientX, clientY }: PointerEvent) => {
    // Counted before the check for reduced motion, so the word still appears for visitors who get
    // no dragging.
    setTaps(taps + 1)
    if (prefersReducedMotion()) return
    grip.current = { x: clientX, y: clientY }
    // With the capture, moves keep arriving after the pointer has left the bubble, and losing it
    // on lift or cancel is what triggers `release`.
    currentTarget.setPointerCapture(pointerId)
  }
  const pull = ({ currentTarget, clientX, clientY }: PointerEvent<HTMLElement>) => {
    if (grip.current)
      currentTarget.style.translate = `${(clientX - grip.current.x) * ELASTICITY}px ${(clientY - grip.current.y) * ELASTICITY}px`
  }
  const release = ({ currentTarget }: PointerEvent<HTMLElement>) => {
    grip.current = null
    currentTarget.style.translate = ''
  }
  return (
    <div
      aria-hidden
      style={{ animationDelay: `${delay}s` }}
      className={cn(
        'texts-bubble absolute grid size-14 touch-none place-items-center rounded-full border bg-primary/25 text-primary select-none',
        className,
      )}
      onPointerDown={take}
      onPointerMove={pull}
      onLostPointerCapture={release}
    >
      <MessageCircle />
      {taps > 0 && (
        <span
          key={taps}
          className="texts-word absolute -top-8 rounded-full bg-foreground px-2.5 py-0.5 font-semibold text-background"
        >
          {word}
        </span>
      )}
    </div>
  )
}
