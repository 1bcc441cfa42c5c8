/*
 * Draws decorative lights as spans in a fixed layer that ignores the pointer and is hidden from
 * screen readers. Each entry's size, place, colour and duration become inline styles, for the
 * imported stylesheet to work with.
 */
import type { CSSProperties } from 'react'
import './ambientGlows.css'

const GLOWS = [
  { size: 350, color: 'rgba(106, 31, 191, 0.12)', seconds: 22, left: '15%', top: '25%' },
  { size: 280, color: 'rgba(0, 200, 83, 0.1)', seconds: 28, left: '75%', top: '55%' },
  { size: 220, color: 'rgba(124, 58, 237, 0.08)', seconds: 19, left: '55%', top: '15%' },
  { size: 200, color: 'rgba(6, 182, 212, 0.08)', seconds: 24, left: '85%', top: '35%' },
  { size: 180, color: 'rgba(236, 72, 153, 0.06)', seconds: 32, left: '25%', top: '75%' },
  { size: 150, color: 'rgba(245, 158, 11, 0.06)', seconds: 26, left: '40%', top: '85%' },
]

/** Soft lights that drift behind a page; none for people who prefer less motion. */
export function AmbientGlows({ glows = GLOWS }: { glows?: typeof GLOWS }) {
  return (
    <div aria-hidden className="pointer-events-none fixed inset-0 overflow-hidden motion-reduce:hidden">
      {glows.map(({ size, color, seconds, left, top }, index) => {
        // `--side` alternates with the position in the list: -1 for the first light, 1 for the
        // second, -1 for the third.
        const style = {
          width: size,
          height: size,
          color,
          left,
          top,
          animationDuration: `${seconds}s`,
          '--side': index % 2 ? 1 : -1,
        }
        // The colour serves as the key, so no two lights in a list may share one. The cast is
        // needed because CSSProperties does not know the custom property `--side`.
        return <span key={color} className="ambient-glow" style={style as CSSProperties} />
      })}
    </div>
  )
}
