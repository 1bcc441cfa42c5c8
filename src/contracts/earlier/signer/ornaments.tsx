/*
 * Decorates the signing page with drifting circles, a running strip of steps, symbols that appear
 * on clicks and a card with the link's expiry that can be dragged. Only the card carries
 * information; the others are hidden from assistive technology. The clicks are heard on the whole
 * document, while the card handles its own pointer events and moves by inline style without
 * rendering again.
 */
import { Clock } from 'lucide-react'
import { type PointerEvent, useEffect, useRef, useState } from 'react'
import { text, useTranslation } from '@/lib/language/translate'
import { pickRandom } from '@/lib/numbers'
import { formatDayTime } from '@/lib/time/formats'
import './signer.css'

/**
 * A negative delay starts an animation partway through: with -4s it begins as if four seconds had
 * already passed, so the circles don't move in step. `left` also serves as the React key and must
 * differ between entries.
 */
const CIRCLES = [
  { left: '-6%', top: '12%', width: '22rem' },
  { left: '78%', top: '4%', width: '14rem', animationDelay: '-4s' },
  { left: '64%', top: '68%', width: '26rem', animationDelay: '-8s' },
  { left: '18%', top: '78%', width: '10rem', animationDelay: '-11s' },
]
const STEPS = [
  text('Review the document'),
  text('Draw your signature'),
  text('Submit securely'),
  text('Host receives confirmation'),
]
const BURST_SYMBOLS = ['*', '+', '#', 'OK']
const BURST_MS = 1000
/**
 * The furthest the card can be pulled in either direction along each axis.
 */
const REACH_PX = { x: 120, y: 40 }
export function FloatingCircles() {
  return (
    <div aria-hidden className="pointer-events-none fixed inset-0 -z-10 overflow-hidden">
      {CIRCLES.map((style) => (
        <span key={style.left} className="signer-circle" style={style} />
      ))}
    </div>
  )
}

/** The steps twice in a row, so that the loop has no seam. */
export function StepTicker() {
  const t = useTranslation()
  // Each half is at least as wide as the screen, so the strip spans two screens or more even
  // though the steps are short.
  return (
    <div
      aria-hidden
      className="overflow-hidden border-y bg-white/3 py-2 text-xs font-medium tracking-widest text-muted-foreground uppercase"
    >
      <div className="signer-ticker flex w-max">
        {['first', 'second'].map((half) => (
          <div key={half} className="flex min-w-screen justify-around">
            {STEPS.map((step) => (
              <span key={step} className="px-6 before:mr-3 before:text-brand-green before:content-['✦']">
                {t(step)}
              </span>
            ))}
          </div>
        ))}
      </div>
    </div>
  )
}

/** A little symbol rises wherever the page itself is clicked. */
export function ClickBursts() {
  const [bursts, setBursts] = useState<{ at: number; left: number; top: number; symbol?: string }[]>([])
  // The state is changed through updater functions, so the one listener added on mount never works
  // with an old list.
  useEffect(() => {
    const burst = ({ target, timeStamp: at, clientX: left, clientY: top }: MouseEvent) => {
      // Clicks on controls, on the drawing canvas and on the document itself raise nothing, so
      // signing isn't disturbed.
      if (target instanceof Element && target.closest('button, a, input, canvas, iframe, img')) return
      const symbol = pickRandom(BURST_SYMBOLS)
      setBursts((shown) => [...shown, { at, left, top, symbol }])
      // Bursts all last equally long, so the oldest is the one due: clicks at 0 and 300 ms are
      // removed at 1000 and 1300 ms.
      setTimeout(() => setBursts((shown) => shown.slice(1)), BURST_MS)
    }
    document.addEventListener('click', burst)
    return () => document.removeEventListener('click', burst)
  }, [])
  return bursts.map(({ at, symbol, ...place }) => (
    <span
      key={at}
      aria-hidden
      className="signer-burst pointer-events-none fixed z-10 -translate-1/2 font-bold text-brand-green"
      style={place}
    >
      {symbol}
    </span>
  ))
}

/**
 * Limits a value to both sides of zero: with a reach of 120, 150 becomes 120 and -200 becomes
 * -120.
 */
const within = (value: number, reach: number) => Math.max(-reach, Math.min(reach, value))

/** Says when the link ends. It can be pulled a little, and springs back. */
export function ExpiryCard({ expiresAt }: { expiresAt: number | null }) {
  const t = useTranslation()
  const grip = useRef<{ x: number; y: number }>(null)
  // Clearing the inline value lets the 300 ms transition carry the card home. It hangs on the loss
  // of capture, which follows a cancelled pointer as well as a lifted one.
  const release = ({ currentTarget }: PointerEvent<HTMLElement>) => {
    grip.current = null
    currentTarget.style.translate = ''
  }
  return (
    <p
      className="flex shrink-0 cursor-grab touch-pan-y items-center gap-2 rounded-xl border bg-card px-4 py-3 text-sm shadow-float transition-[translate] duration-300 select-none active:cursor-grabbing active:duration-0"
      onPointerDown={({ currentTarget, pointerId, clientX, clientY }) => {
        // Capture keeps the moves coming to the card after the pointer has left it.
        currentTarget.setPointerCapture(pointerId)
        grip.current = { x: clientX, y: clientY }
      }}
      onPointerMove={({ currentTarget, clientX, clientY }) => {
        const from = grip.current
        // Mere hovering also fires moves; only a held card has a starting point.
        if (from)
          currentTarget.style.translate = `${within(clientX - from.x, REACH_PX.x)}px ${within(clientY - from.y, REACH_PX.y)}px`
      }}
      onLostPointerCapture={release}
    >
      <Clock aria-hidden className="size-4 text-warning" />
      {expiresAt
        ? t('Link expires {date}', { date: formatDayTime(expiresAt, { english: 'en-US' }) })
        : t('Link expires soon')}
    </p>
  )
}
