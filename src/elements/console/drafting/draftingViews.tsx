/*
 * Draws the feedback around drafting: a card that types out a progress text, a terminal log and a
 * strip of recent prompts. The views draw what they are given and do not touch the library; the
 * strip reports a press through onPick. The typing on the card runs on a timer of its own, so it
 * says nothing about how far a request has come.
 */
import { useEffect, useRef, useState } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { ELEMENT_TONES, type ElementTone } from '../../records/common/kindCatalog'
import { ToneBadge } from '../items/itemParts'
import type { LogLine } from '../state/LibraryTab'
import type { ElementViewItem } from '../state/viewItems'

/**
 * Three characters every 22 ms are about 136 a second. A text of 90 characters takes 30 ticks, or
 * 660 ms.
 */
const TYPING = { everyMs: 22, characters: 3 }

/**
 * Keyed by the kind of a log line. The lookup has no fallback, so a new kind needs an entry here,
 * or reading its ink throws.
 */
const LOG_LOOKS = {
  '': { mark: '›', ink: 'text-white/75' },
  ok: { mark: '✓', ink: 'text-stage-success' },
  err: { mark: '✗', ink: 'text-stage-error' },
}

/** Stands in for the element that is being drafted. Give it a key for each request. */
export function WendroGeneratingCard({ prompt, tone }: { prompt: string; tone: ElementTone }) {
  const t = useTranslation()
  // Both lines are one string, so a single counter can cut through them. The whitespace-pre-wrap
  // class on the paragraph keeps the line break.
  const words = `${t('Planning: {prompt}', { prompt })}\n${t('Picking type… matching brand… drafting copy…')}`
  // Starts at 0 on mount only. If an instance were reused for another prompt, the count would go
  // on from where it was, which is why each request needs its own key.
  const [typed, setTyped] = useState(0)
  // The count may pass the end: a text of 100 characters is still typing at 99 and done at 102,
  // and slice ignores the excess. The change to false runs the cleanup of the effect, which stops
  // the timer.
  const isTyping = typed < words.length
  // Depends on isTyping and not on typed, so one interval serves the whole text and is not set up
  // again at each tick. The updater form is needed because the callback would otherwise keep
  // seeing the count from when it was created.
  useEffect(() => {
    if (!isTyping) return undefined
    const timer = setInterval(() => setTyped((length) => length + TYPING.characters), TYPING.everyMs)
    return () => clearInterval(timer)
  }, [isTyping])
  return (
    <div className="flex flex-col gap-3 rounded-xl border border-highlight/45 bg-card p-4 motion-safe:animate-rise">
      <div className="flex items-center gap-2 text-xs text-muted-foreground">
        <ToneBadge tone={tone} />
        <span role="status">{t('generating…')}</span>
        <span className="ml-auto size-1.5 rounded-full bg-success motion-safe:animate-pulse" />
        {t('stream')}
      </div>
      <p
        aria-hidden
        className="max-h-40 min-h-15 flex-1 overflow-hidden font-mono text-xs leading-5 whitespace-pre-wrap wrap-anywhere"
      >
        {words.slice(0, typed)}
        <span className="text-highlight motion-safe:animate-pulse">▍</span>
      </p>
      <div className="h-1.5 overflow-hidden rounded-full bg-foreground/8">
        <div className="element-shimmer h-full w-2/5 rounded-full" />
      </div>
      <div className="h-1.5 w-3/4 overflow-hidden rounded-full bg-foreground/8">
        <div className="element-shimmer h-full w-1/3 -scale-x-100 rounded-full" />
      </div>
    </div>
  )
}

/** What has been asked and done in the tab, as a terminal shows it. */
export function WendroSessionLog({ lines }: { lines: readonly LogLine[] }) {
  const body = useRef<HTMLDivElement>(null)
  // Runs after the new lines are in the page, so scrollHeight includes them. It compares the array
  // itself, so a line pushed into the same array would not scroll the log. A reader who has
  // scrolled up is taken back to the end by the next line.
  useEffect(() => {
    if (lines.length > 0) body.current?.scrollTo({ top: body.current.scrollHeight })
  }, [lines])
  return (
    <div className="overflow-hidden rounded-xl border bg-stage-tile font-mono text-xs text-white/55">
      <div className="flex items-center gap-1.5 border-b border-white/8 px-3 py-2">
        {['bg-stage-error', 'bg-stage-warning', 'bg-stage-success'].map((color) => (
          <span key={color} className={cn('size-2.5 rounded-full', color)} />
        ))}
        <span className="ml-2 flex-1">wendro · session.log</span>
        <span className="text-stage-success">live</span>
      </div>
      <div ref={body} role="log" className="max-h-40 min-h-25 overflow-y-auto p-3 leading-5">
        {lines.map(({ time, kind, text }, index) => (
          <p key={index} className="wrap-anywhere">
            {time} <span className={LOG_LOOKS[kind].ink}>{`${LOG_LOOKS[kind].mark} ${text}`}</span>
          </p>
        ))}
      </div>
    </div>
  )
}

/** The latest requests; a press puts one into the composer again. */
export function RecentPromptsStrip({
  items,
  onPick,
}: {
  items: readonly ElementViewItem[]
  onPick: (el: ElementViewItem) => void
}) {
  const t = useTranslation()
  // An empty strip explains itself instead of leaving a gap. The drafting panel lets it come to
  // this only for a loaded library without elements.
  if (items.length === 0)
    return (
      <p className="px-1 text-xs text-muted-foreground">
        {t('No recent prompts yet — ship your first element above.')}
      </p>
    )
  // The scroll box clips what sticks out, so the padding leaves room for the focus ring and the
  // negative margin keeps the strip aligned. The 40 put after the color of a tone is a hex alpha,
  // 64 of 255 or about a quarter, which requires the color to be a six-digit hex value.
  return (
    <div className="-m-1 flex gap-2 overflow-x-auto p-1 [scrollbar-width:thin]">
      {items.map((el) => (
        <button
          key={el.id}
          type="button"
          className="focus-ring flex shrink-0 items-center gap-2 rounded-full border bg-card py-1 pr-3 pl-1 text-xs hover:bg-accent"
          onClick={() => onPick(el)}
        >
          <span
            aria-hidden
            className="grid size-6 place-items-center rounded-full"
            style={{ backgroundColor: `${ELEMENT_TONES[el.tone].color}40` }}
          >
            {ELEMENT_TONES[el.tone].icon}
          </span>
          <span className="max-w-55 truncate font-mono">{`"${el.prompt}"`}</span>
          <span className="text-muted-foreground">{t(el.age)}</span>
        </button>
      ))}
    </div>
  )
}
