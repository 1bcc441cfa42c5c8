/*
 * Supplies two decorations for the panel, both hidden from screen readers: drifting dots, and
 * symbols that burst from a click. The dots are ordinary rendered elements with random styles. The
 * symbols bypass React: a click listener adds them to an empty layer by hand, and each one removes
 * itself when its animation ends.
 */
import { useEffect, useRef, useState, type CSSProperties, type RefObject } from 'react'
import { pickRandom, randomBetween } from '@/lib/numbers'

/**
 * React reads the bare width as pixels, while the times need their unit spelled out.
 */
const randomDot = (): CSSProperties => ({
  left: `${randomBetween(0, 100)}%`,
  top: `${randomBetween(0, 100)}%`,
  width: randomBetween(1, 4),
  opacity: randomBetween(0.05, 0.2),
  animationDuration: `${randomBetween(15, 35)}s`,
  animationDelay: `${randomBetween(0, 10)}s`,
})

/** Twelve faint dots that drift behind the panel. */
export function BackgroundParticles() {
  // Rolled once, in the initializer. Rolled during render, the dots would jump with every update.
  const [dots] = useState(() => Array.from({ length: 12 }, randomDot))
  return (
    <div aria-hidden className="element-decoration">
      {dots.map((style, index) => (
        <span key={index} className="element-dot" style={style} />
      ))}
    </div>
  )
}

const SYMBOLS = ['*', '+', '.', '~', '^']
const SYMBOL_COLORS = ['#6a1fbf', '#00c853', '#ec4899', '#f59e0b', '#3b82f6']

/**
 * The position counts from the layer's top left corner, not the window's.
 */
function throwSymbol(layer: HTMLElement, x: number, y: number): void {
  const symbol = Object.assign(document.createElement('span'), { textContent: pickRandom(SYMBOLS) })
  Object.assign(symbol.style, {
    position: 'absolute',
    left: `${x}px`,
    top: `${y}px`,
    color: pickRandom(SYMBOL_COLORS),
  })
  layer.append(symbol)
  // Negative is upwards, so a symbol mostly rises: at most 50 pixels up, at most 10 down.
  const end = { translate: `${randomBetween(-30, 30)}px ${randomBetween(-50, 10)}px`, scale: 0.3, opacity: 0 }
  // The single keyframe is the end; the start is the symbol's present style. Without the removal,
  // each click would leave five spans behind.
  symbol.animate([end], { duration: 700, easing: 'ease-out' }).onfinish = () => symbol.remove()
}

/** Five small symbols fly from each click in the container. */
export function ClickRippleLayer({ containerRef }: { containerRef: RefObject<HTMLElement | null> }) {
  const layerRef = useRef<HTMLDivElement>(null)
  useEffect(() => {
    // Kept in constants so that the cleanup detaches from the very node that got the listener.
    const [container, layer] = [containerRef.current, layerRef.current]
    const ripple = ({ clientX, clientY, detail }: MouseEvent) => {
      // Skips key presses, which have no position, and a layer that is hidden for reduced motion.
      if (detail === 0 || !layer?.offsetParent) return
      // Turns window coordinates into the layer's: a click at 300, 200 with the layer's corner at
      // 40, 120 starts the symbols at 260, 80.
      const { left, top } = layer.getBoundingClientRect()
      for (let count = 0; count < 5; count += 1) throwSymbol(layer, clientX - left, clientY - top)
    }
    container?.addEventListener('click', ripple)
    return () => container?.removeEventListener('click', ripple)
  }, [containerRef])
  return (
    <div
      ref={layerRef}
      aria-hidden
      className="element-decoration font-mono text-sm font-bold motion-reduce:hidden"
    />
  )
}
