/*
 * Draws a decorative strip of 48 bars whose sizes and timing are random, and marks it as playing
 * through a data attribute.
 */
import type { CSSProperties } from 'react'
import './player.css'

const COUNT = 48
const STRIP_PX = 24

/**
 * A share of the strip's height: `height(4, 12)` lies between 4/24 and 16/24, about 0.17 to 0.67.
 */
const height = (leastPx: number, spreadPx: number) => (leastPx + spreadPx * Math.random()) / STRIP_PX

/**
 * Drawn once when the module loads, so rendering again doesn't reshuffle the bars. Dividing by
 * `COUNT - 1` puts the last one at exactly 100%.
 */
const BARS = Array.from(
  { length: COUNT },
  (_, index) =>
    ({
      '--first': height(8, 24),
      '--second': height(4, 12),
      '--third': height(6, 20),
      '--cycle': `${0.8 + 0.4 * Math.random()}s`,
      '--delay': `${0.02 * index}s`,
      '--along': `${(100 * index) / (COUNT - 1)}%`,
    }) as CSSProperties,
)

/** Bars that dance while a video plays. They measure nothing. */
export function PlaybackAudioBars({ isPlaying }: { isPlaying: boolean }) {
  return (
    <div
      aria-hidden
      data-playing={isPlaying || undefined}
      className="flex h-6 gap-0.5 overflow-hidden opacity-50 @max-2xl:hidden"
    >
      {BARS.map((style, index) => (
        <span key={index} className="playback-bar" style={style} />
      ))}
    </div>
  )
}
