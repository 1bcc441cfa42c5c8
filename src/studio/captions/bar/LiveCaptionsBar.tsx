/*
 * Draws the caption bar from its props: the lines, a chip with their state, and buttons whose
 * clicks go back to the caller. The outer element is raised above what fills the screen, while the
 * inner one is handed to the caller for measuring, without the margins around it. The chip puts a
 * status message first, then an untranslated newest line, and otherwise names the caption
 * language.
 */
import { Settings2, X } from 'lucide-react'
import { useRef } from 'react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { formatLanguageLabel, languageInSentence } from '@/realtime/settings/languageDisplayName'
import { findCaptionLanguage } from '@/realtime/speech/languages/captionLanguages'
import '../captions.css'
import type { CaptionSegment } from '../lines/captionLines'
import { LiveCaptionLines } from './LiveCaptionLines'
import { useAboveFullscreen } from './useAboveFullscreen'

interface BarProps {
  /** An English sentence about why no captions come. */
  statusMessage: string | null
  captionLanguage: string
  captionTextSize: string
  captions: readonly CaptionSegment[]
  /** Set while a phone needs the room for something on stage that people read or answer. */
  leavesRoom?: boolean
  /** All is well, and nobody has spoken for a while. */
  isSilent?: boolean
  /**
   * A ref callback: React passes the inner element once it is mounted, and null when it goes.
   */
  measure?: (bar: HTMLElement | null) => void
  onOpenSettings?: () => void
  onClose: () => void
}

type ChipProps = Pick<BarProps, 'statusMessage' | 'captionLanguage'> & { isUntranslated: boolean }

function StatusChip({ statusMessage, captionLanguage, isUntranslated }: ChipProps) {
  const t = useTranslation()
  const language = findCaptionLanguage(captionLanguage)
  // A status message hides the note about original words. With neither, this is false and the chip
  // names the language instead.
  const warning = statusMessage ? t(statusMessage) : isUntranslated && t('Showing original words')
  // Stays available as the tooltip while a status message fills the chip. An unknown language
  // appears by its id.
  const reason = t(
    "We couldn't translate the latest line into {language}, so it shows the speaker's own words.",
    { language: language ? languageInSentence(language) : captionLanguage },
  )
  // The key changes with the warning, so React puts in a new element instead of changing the old
  // one's text. Only a status message gets the role that screen readers announce.
  return (
    <span
      key={warning || 'translated'}
      role={statusMessage ? 'status' : undefined}
      title={isUntranslated ? reason : undefined}
      className={cn(
        'captions-chip flex min-w-0 items-center gap-2 rounded-2xl px-3 py-1 text-xs font-medium',
        warning ? 'bg-warning/15 text-warning' : 'bg-white/8 text-white/75',
      )}
    >
      <span
        className={cn(
          'size-1.5 shrink-0 rounded-full',
          warning ? 'bg-warning' : 'bg-success motion-safe:animate-breathe',
        )}
      />
      {warning || t('Auto to {language}', { language: formatLanguageLabel(language) })}
    </span>
  )
}

/**
 * The bar under the stage with the newest captions, their state, and the buttons to change and end
 * them.
 */
export function LiveCaptionsBar({
  statusMessage,
  captionLanguage,
  captionTextSize,
  captions,
  leavesRoom = false,
  isSilent = false,
  measure,
  onOpenSettings,
  onClose,
}: BarProps) {
  const t = useTranslation()
  // Only the newest line counts, so the note goes as soon as a translated one follows. Without
  // lines this is false.
  const isUntranslated = captions.at(-1)?.translationFailed === true
  const placeRef = useRef<HTMLDivElement>(null)
  useAboveFullscreen(placeRef)
  // The flags become undefined when off, because React would write "false" into a data attribute
  // and the attribute would still be there. A new language or text size remounts the lines, which
  // resets their height and scroll position. With a status message and no captions the lines are
  // left out, so "Listening for speech..." can't contradict the message.
  return (
    <div
      ref={placeRef}
      data-leaves-room={leavesRoom || undefined}
      data-silent={isSilent || undefined}
      className="captions-place dark @container mx-auto mt-2 mb-[var(--studio-canvas-bottom-inset,0px)] w-[92%] max-w-190 shrink-0"
    >
      <div
        ref={measure}
        className="captions-bar flex flex-wrap items-center justify-center gap-x-3 rounded-2xl border bg-stage-tile px-3 py-2 text-foreground @[40rem]:flex-nowrap @[40rem]:pl-5"
      >
        {(captions.length > 0 || !statusMessage) && (
          <LiveCaptionLines
            key={`${captionLanguage} ${captionTextSize}`}
            entries={captions}
            captionTextSize={captionTextSize}
          />
        )}
        <div className="captions-tools -order-1 flex min-w-0 items-center @[40rem]:order-none">
          <StatusChip
            statusMessage={statusMessage}
            captionLanguage={captionLanguage}
            isUntranslated={isUntranslated}
          />
          {onOpenSettings && (
            <Button
              variant="ghost"
              size="icon"
              className="ml-1"
              data-captions-panel-trigger
              aria-haspopup="dialog"
              aria-label={t('Open caption settings')}
              title={t('Caption & translation settings')}
              onClick={onOpenSettings}
            >
              <Settings2 aria-hidden />
            </Button>
          )}
          <Button
            variant="ghost"
            size="icon"
            aria-label={t('Turn off captions')}
            title={t('Turn off captions')}
            onClick={onClose}
          >
            <X aria-hidden />
          </Button>
        </div>
      </div>
    </div>
  )
}
