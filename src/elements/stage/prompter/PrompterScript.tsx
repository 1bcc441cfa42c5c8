import { useEffect, useMemo, type CSSProperties, type RefObject } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import {
  countWords,
  PROMPTER_FONT_SIZES,
  PROMPTER_LINE_HEIGHTS,
  wpmAtScrollSpeed,
  type PrompterPayload,
} from '../../records/prompter'
import type { Prompting } from './Prompting'

/** Limits a frame's step, so that a tab that was hidden goes on where it was. */
const LONGEST_FRAME_MS = 250

/**
 * Scrolls so that the words pass at the reader's rate, whatever the size of text and window.
 * Returns the function that stops this.
 */
function scrollScript(box: HTMLElement, words: number, prompting: Prompting): () => void {
  const isAtEnd = (top: number) => top >= box.scrollHeight - box.clientHeight - 1
  if (isAtEnd(box.scrollTop)) box.scrollTop = 0
  // `scrollTop` is rounded to whole pixels, but a frame scrolls by less than one.
  let top = box.scrollTop
  let before = performance.now()
  let frame = requestAnimationFrame(function step() {
    const now = performance.now()
    const minutes = Math.min(LONGEST_FRAME_MS, now - before) / 60_000
    const pixelsPerWord = (box.firstElementChild?.clientHeight ?? 0) / Math.max(1, words)
    const wasMovedByHand = Math.abs(box.scrollTop - top) > 2
    top =
      (wasMovedByHand ? box.scrollTop : top) +
      minutes * wpmAtScrollSpeed(prompting.state.get().speed) * pixelsPerWord
    before = now
    box.scrollTop = top
    if (isAtEnd(top)) prompting.pause()
    else frame = requestAnimationFrame(step)
  })
  return () => cancelAnimationFrame(frame)
}

interface PrompterScriptProps {
  prompter: PrompterPayload
  prompting: Prompting
  scrollRef: RefObject<HTMLDivElement | null>
}

/** The script, passing a reading line that stands still. */
export function PrompterScript({
  prompter: { content, settings },
  prompting,
  scrollRef,
}: PrompterScriptProps) {
  const t = useTranslation()
  const run = useLive(prompting.state, (state) => state.run)
  const words = useMemo(() => countWords(content), [content])
  const isScrolling = run.at === 'scrolling'
  useEffect(
    () => (isScrolling && scrollRef.current ? scrollScript(scrollRef.current, words, prompting) : undefined),
    [isScrolling, words, prompting, scrollRef],
  )
  const look = {
    fontSize: PROMPTER_FONT_SIZES[settings.fontSize],
    lineHeight: PROMPTER_LINE_HEIGHTS[settings.lineHeight],
    color: settings.textColor,
    '--prompter-mark': settings.highlightColor,
    '--prompter-focus-lines': Math.max(1, settings.focusLines),
  } as CSSProperties
  return (
    <div className="prompter-script" style={look}>
      {settings.highlightActiveLine && <div className="prompter-reading-line" />}
      <div
        ref={scrollRef}
        role="document"
        aria-label={t('Script')}
        // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- it is scrolled by the keys too
        tabIndex={0}
        className="prompter-scroll"
        data-focus={settings.focusMode || undefined}
      >
        <p className={settings.mirroring ? '-scale-x-100' : undefined}>
          {content || t('Your script appears here.')}
        </p>
      </div>
      {run.at === 'counting' && (
        <p
          role="status"
          className="absolute inset-0 grid place-items-center bg-black/70 text-7xl font-bold text-white"
        >
          {run.seconds}
        </p>
      )}
    </div>
  )
}
