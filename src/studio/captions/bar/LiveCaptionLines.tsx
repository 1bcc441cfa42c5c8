import { useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { normalizeCaptionTextSize } from '../captionPreferences'
import { captionEntryKey, type CaptionSegment } from '../lines/captionLines'

const EARLIER_LINES_SMALLER_REM = 0.125
const LEADING = 1.4
const AT_BOTTOM_PX = 8

interface LinesProps {
  entries: readonly CaptionSegment[]
  captionTextSize: string
}

/** Keeps the newest line in view, unless the reader has scrolled up since it began. */
function useNewestLineInView({ entries, captionTextSize }: LinesProps) {
  const area = useRef<HTMLElement>(null)
  /** The position that the area has set itself; null while the reader has taken over. */
  const stuckAt = useRef<number | null>(0)
  const last = entries.at(-1)
  const lastKey = last && captionEntryKey(last)
  const follow = useEffectEvent(() => {
    const box = area.current
    const line = box?.lastElementChild
    if (!box || !(line instanceof HTMLElement) || stuckAt.current === null) return
    box.scrollTop = last?.isFinal ? line.offsetTop : box.scrollHeight
    stuckAt.current = box.scrollTop
  })
  useLayoutEffect(() => {
    stuckAt.current ??= 0
  }, [lastKey, captionTextSize])
  useLayoutEffect(() => follow(), [entries, captionTextSize])
  useEffect(() => {
    const resizes = new ResizeObserver(() => follow())
    if (area.current) resizes.observe(area.current)
    return () => resizes.disconnect()
  }, [])
  const onScroll = () => {
    if (!area.current) return
    const { scrollTop, scrollHeight, clientHeight } = area.current
    if (stuckAt.current !== null && Math.abs(scrollTop - stuckAt.current) <= 1) return
    stuckAt.current = scrollHeight - clientHeight - scrollTop <= AT_BOTTOM_PX ? scrollTop : null
  }
  return { ref: area, onScroll }
}

/** The caption lines. Their height is fixed, so that the stage does not move with every word. */
export function LiveCaptionLines({ entries, captionTextSize }: LinesProps) {
  const t = useTranslation()
  const { rem } = normalizeCaptionTextSize(captionTextSize)
  const earlierStyle = { fontSize: `${rem - EARLIER_LINES_SMALLER_REM}rem` }
  return (
    <section
      {...useNewestLineInView({ entries, captionTextSize })}
      aria-label={t('Live captions')}
      // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- it scrolls by keyboard
      tabIndex={0}
      style={{ fontSize: `${rem}rem`, lineHeight: `${rem * LEADING}rem` }}
      className="focus-ring relative flex h-[3lh] max-h-[25dvh] min-w-0 basis-full flex-col overflow-y-auto rounded text-center wrap-anywhere [scrollbar-width:none] *:first:mt-auto @[40rem]:h-[2lh] @[40rem]:flex-1 @[40rem]:text-left"
    >
      {entries.length === 0 && <p className="mb-auto text-white/60">{t('Listening for speech...')}</p>}
      {entries.map((entry, index) => {
        const isLast = index === entries.length - 1
        const tone = !isLast ? 'text-white/55' : entry.isFinal ? 'text-white' : 'text-white/85'
        return (
          <p
            key={captionEntryKey(entry)}
            dir="auto"
            className={tone}
            style={isLast ? undefined : earlierStyle}
          >
            {entry.text}
          </p>
        )
      })}
    </section>
  )
}
