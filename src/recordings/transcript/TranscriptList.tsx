/*
 * Draws a transcript that may be thousands of lines long, marks the search text and the line being
 * spoken, and lets a click jump the playback. The lines are cut into blocks, and each block
 * watches its own distance from the view to choose between real rows and an empty box of the same
 * height. Memoized blocks and lines keep a moving active line from redrawing the whole list.
 * Scrolling along with the playback is left to useFollowAlong, whose props go on the scrolling
 * region.
 */
import { memo, type MouseEvent, useEffect, useMemo, useRef, useState } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import type { TranscriptLine } from './transcriptLines'
import { useFollowAlong } from './useFollowAlong'

/** Hours of talk are thousands of lines: they are drawn in blocks, and only the blocks near the view. */
const BLOCK_SIZE = 16
/**
 * A guess for blocks not yet measured: a full block of 16 lines starts as a box of 1216 px.
 */
const USUAL_LINE_PX = 76
/**
 * Widens the watched area, so that rows are drawn before they scroll into view.
 */
const NEAR = '400px'

/** The text with what was searched for marked. */
function Marked({ text, query }: { text: string; query: string }) {
  // Only the first match is marked, and case is ignored: "WORLD" in "Hello world" is found at 6
  // and marks places 6 to 11. A blank query marks nothing, but spaces around real words count in
  // the search.
  const at = query.trim() ? text.toLowerCase().indexOf(query.toLowerCase()) : -1
  if (at < 0) return text
  return (
    <>
      {text.slice(0, at)}
      <mark className="rounded-xs bg-warning/30 text-inherit">{text.slice(at, at + query.length)}</mark>
      {text.slice(at + query.length)}
    </>
  )
}

interface LineProps {
  line: TranscriptLine
  query: string
  isActive: boolean
  canSeek: boolean
}

const Line = memo(function Line({ line, query, isActive, canSeek }: LineProps) {
  // A line without a time cannot be jumped to, so it is no button. The check is against null
  // because 0 is a valid time, that of the very start.
  const Row = canSeek && line.time !== null ? 'button' : 'div'
  return (
    <Row
      {...(Row === 'button' && { type: 'button', value: line.time ?? 0 })}
      aria-current={isActive || undefined}
      className={cn(
        'focus-ring flex w-full gap-3 rounded-lg px-3 py-2 text-left text-sm -outline-offset-2',
        isActive ? 'bg-primary/15 inset-ring inset-ring-primary/35' : Row === 'button' && 'hover:bg-accent',
      )}
    >
      <span className="min-w-9 shrink-0 pt-px font-mono text-xs text-muted-foreground">{line.label}</span>
      <span className="min-w-0 wrap-anywhere">
        {line.speaker && (
          <span className="mb-0.5 block text-xs font-semibold">
            <Marked text={line.speaker} query={query} />
          </span>
        )}
        <span className={cn('block leading-relaxed', !isActive && 'text-foreground/80')}>
          <Marked text={line.text} query={query} />
        </span>
      </span>
    </Row>
  )
})

interface BlockProps extends Pick<LineProps, 'query' | 'canSeek'> {
  lines: readonly TranscriptLine[]
  /** The place of the line being spoken when it is one of these, else -1. */
  activeIndex: number
  /**
   * The first block is drawn at once, before the observer has reported anything, so the list does
   * not open blank.
   */
  isFirst: boolean
}

const Block = memo(function Block({ lines, activeIndex, isFirst, ...lineProps }: BlockProps) {
  const block = useRef<HTMLDivElement>(null)
  const [sight, setSight] = useState({ isNear: false, linePx: USUAL_LINE_PX })
  // The block with the active line is drawn even when far away, so that its row exists in the page
  // while it is being spoken.
  const isDrawn = isFirst || sight.isNear || activeIndex >= 0
  useEffect(() => {
    const own = block.current
    if (!own) return undefined
    const note = (entries: IntersectionObserverEntry[]) => {
      // Several changes may arrive in one call; the last entry is the latest.
      const isNear = entries.at(-1)?.isIntersecting ?? false
      // Zero while the block is an empty box, whose height says nothing about real lines.
      const count = own.childElementCount
      // A block that leaves keeps its height, so that nothing jumps.
      const linePx = count > 0 ? own.offsetHeight / count : USUAL_LINE_PX
      // Returning the same object spares a render when nothing changed. A height is stored only on
      // a change of nearness: 16 drawn lines of 1600 px give 100 px a line, so the box that
      // replaces them is 1600 px too.
      setSight((before) => (before.isNear === isNear ? before : { isNear, linePx }))
    }
    // The margin must apply to the scrolling region, which is found by its role; TranscriptList
    // has to keep that role on the element that scrolls.
    const watch = new IntersectionObserver(note, { root: own.closest('[role=region]'), rootMargin: NEAR })
    watch.observe(own)
    return () => watch.disconnect()
  }, [])
  return (
    <div ref={block} style={isDrawn ? undefined : { height: lines.length * sight.linePx }}>
      {isDrawn &&
        lines.map((line) => (
          <Line key={line.index} line={line} isActive={line.index === activeIndex} {...lineProps} />
        ))}
    </div>
  )
})

export interface TranscriptListProps {
  lines: readonly TranscriptLine[]
  activeIndex: number
  query: string
  seekVersion: number
  onSeek?: (seconds: number) => void
}

/** The lines of a transcript. They follow the playback, and a click on one jumps there. */
export function TranscriptList({ lines, activeIndex, query, seekVersion, onSeek }: TranscriptListProps) {
  const t = useTranslation()
  const { listProps, resume } = useFollowAlong({ activeIndex, query, seekVersion })
  // Keeps the same slices until the lines change; new arrays on each render would defeat the memo
  // on Block. 33 lines give blocks of 16, 16 and 1.
  const blocks = useMemo(
    () =>
      Array.from({ length: Math.ceil(lines.length / BLOCK_SIZE) }, (_, index) =>
        lines.slice(index * BLOCK_SIZE, (index + 1) * BLOCK_SIZE),
      ),
    [lines],
  )
  // The place in the list is looked up, as a line's own index need not match it. Place 37 gives
  // block 2; when the line is not in the list, -1 stays -1 and matches no block.
  const activeBlock = Math.floor(lines.findIndex(({ index }) => index === activeIndex) / BLOCK_SIZE)

  // One handler serves every line, so the rows need no callbacks. The click may land on a span or
  // mark inside a row, hence the search upwards; a click on a gap or on a line without a time
  // finds no button and does nothing.
  function seek({ target }: MouseEvent) {
    const line = target instanceof Element && target.closest('button')
    if (!line) return
    resume()
    // The button's value carries the line's time in seconds as text.
    onSeek?.(Number(line.value))
  }

  return (
    <div
      role="region"
      aria-label={t('Transcript')}
      className="min-h-0 flex-1 overflow-y-auto px-2 pb-2"
      {...listProps}
    >
      <div role="presentation" onClick={seek}>
        {blocks.map((block, index) => (
          <Block
            key={index}
            lines={block}
            query={query}
            canSeek={onSeek !== undefined}
            isFirst={index === 0}
            activeIndex={index === activeBlock ? activeIndex : -1}
          />
        ))}
      </div>
    </div>
  )
}
