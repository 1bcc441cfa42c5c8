import { type CSSProperties, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { normalizeCaptionTextSize } from '../captionPreferences'
import { captionEntryKey, type CaptionSegment } from '../lines/captionLines'

const EARLIER_LINES_SMALLER_REM = 0.125
const LEADING = 1.4
const AT_BOTTOM_PX = 8
/**
 * After a silence of this length, the area shrinks again and gives its height back to the stage.
 */
const QUIET_AFTER_MS = 20_000

/**
 * About a minute of speech. Browsers need seconds to lay out much longer texts, for each draft of a
 * sentence.
 */
const LONGEST_SHOWN = 1_000

const newestWordsOf = (text: string) =>
  text.length > LONGEST_SHOWN ? `… ${text.slice(-LONGEST_SHOWN).replace(/^\S{0,30}\s/, '')}` : text

interface LinesProps {
  entries: readonly CaptionSegment[]
  captionTextSize: string
}

/** Keeps the newest words in view, unless the reader has scrolled up since the last line began. */
function useNewestWordsInView(entries: readonly CaptionSegment[]) {
  const area = useRef<HTMLElement>(null)
  /** The position that the area has set itself; null while the reader has taken over. */
  const stuckAt = useRef<number | null>(0)
  const [tallest, setTallest] = useState(0)
  const last = entries.at(-1)
  const lastKey = last && captionEntryKey(last)
  const follow = () => {
    const box = area.current
    if (!box || stuckAt.current === null) return
    box.scrollTop = box.scrollHeight
    stuckAt.current = box.scrollTop
  }
  useLayoutEffect(() => {
    stuckAt.current ??= 0
  }, [lastKey])
  useLayoutEffect(() => {
    const box = area.current
    const firstOpen = entries.findIndex(({ isFinal }) => !isFinal)
    const line = box?.children[firstOpen < 0 ? entries.length - 1 : firstOpen]
    if (!box || !(line instanceof HTMLElement)) return
    setTallest((before) => Math.max(before, box.scrollHeight - line.offsetTop))
    follow()
  }, [entries])
  useEffect(() => {
    const quiet = setTimeout(() => setTallest(0), QUIET_AFTER_MS)
    return () => clearTimeout(quiet)
  }, [entries])
  useEffect(() => {
    const resizes = new ResizeObserver(follow)
    if (area.current) resizes.observe(area.current)
    return () => resizes.disconnect()
  }, [])
  const onScroll = () => {
    if (!area.current) return
    const { scrollTop, scrollHeight, clientHeight } = area.current
    if (stuckAt.current !== null && Math.abs(scrollTop - stuckAt.current) <= 1) return
    stuckAt.current = scrollHeight - clientHeight - scrollTop <= AT_BOTTOM_PX ? scrollTop : null
  }
  return { area, onScroll, tallest }
}

/**
 * The caption lines. Their area grows with what is being said, up to a quarter of the window, and shrinks only after a
 * silence: the stage does not move with every word.
 */
export function LiveCaptionLines({ entries, captionTextSize }: LinesProps) {
  const t = useTranslation()
  const { area, onScroll, tallest } = useNewestWordsInView(entries)
  const { rem } = normalizeCaptionTextSize(captionTextSize)
  const earlierStyle = { fontSize: `${rem - EARLIER_LINES_SMALLER_REM}rem` }
  const areaStyle: CSSProperties & Record<'--tallest', string> = {
    fontSize: `${rem}rem`,
    lineHeight: `${rem * LEADING}rem`,
    '--tallest': `${tallest}px`,
  }
  return (
    <section
      ref={area}
      onScroll={onScroll}
      aria-label={t('Live captions')}
      // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- it scrolls by keyboard
      tabIndex={0}
      style={areaStyle}
      className="captions-lines focus-ring relative flex h-[max(3lh,var(--tallest))] max-h-[round(down,25dvh,1lh)] min-w-0 basis-full flex-col overflow-y-auto rounded text-center wrap-anywhere [scrollbar-color:rgb(255_255_255/0.25)_transparent] [scrollbar-width:thin] *:first:mt-auto @[40rem]:h-[max(2lh,var(--tallest))] @[40rem]:flex-1 @[40rem]:text-left"
    >
      {entries.length === 0 && <p className="mb-auto text-white/60">{t('Listening for speech...')}</p>}
      {entries.map((entry, index) => {
        const isCurrent = !entry.isFinal || index === entries.length - 1
        const currentTone = entry.isFinal ? 'text-white' : 'text-white/85'
        const tone = isCurrent ? currentTone : 'text-white/55'
        return (
          <p
            key={captionEntryKey(entry)}
            dir="auto"
            className={tone}
            style={isCurrent ? undefined : earlierStyle}
          >
            {newestWordsOf(entry.text)}
          </p>
        )
      })}
    </section>
  )
}
