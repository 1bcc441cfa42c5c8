/*
 * Shows a card, in a portal on the document body, that tells people which AI feature is at work.
 * AiFeaturesNotice looks up the wording for the status and mounts a NoticeCard keyed by it. The
 * card starts short, hides itself after a while, and can be expanded into Details or dismissed.
 */
import { ChevronDown, ChevronUp, Sparkles, X } from 'lucide-react'
import { useEffect, useState } from 'react'
import { createPortal } from 'react-dom'
import { Button } from '@/components/ui/Button'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { useLingering } from '@/lib/motion/useLingering'
import { readOutWhenShown } from '@/lib/platform/readOut'
import { OxaOrb } from '../../face/OxaOrb'
import type { AiFeaturesStatus } from './aiFeaturesStatus'
import './notice.css'

/**
 * Counts from the moment the short card is in view, and starts afresh when the card is collapsed
 * or stops being quiet.
 */
const AUTO_HIDE_MS = 6_000
/**
 * How long the card stays mounted, inert, after it has been dismissed or made quiet.
 */
const LEAVE_MS = 250

/**
 * The strings are kept untranslated and go through t at render. An empty features list also
 * removes the button for details, so a footnote on such a notice couldn't be reached.
 */
interface Notice {
  title: string
  subtitle: string
  features: readonly string[]
  footnote?: string
  /** It is about the assistant. */
  oxa: boolean
  /** Something is listening right now. */
  isLive: boolean
}

/**
 * Leaving out just 'off' makes the compiler demand a notice for any status added later. The
 * component returns before the lookup when the status is 'off'.
 */
const AI_FEATURES_NOTICES: Record<Exclude<AiFeaturesStatus, 'off'>, Notice> = {
  active: {
    title: text('AI Notetaker is on'),
    subtitle: text('What is said in this meeting may be transcribed.'),
    features: [text('Live transcription'), text('Meeting notes')],
    footnote: text('The host gets the transcript and its notes after the meeting.'),
    oxa: false,
    isLive: true,
  },
  'oxa-active': {
    title: text('Oxa is in this meeting'),
    subtitle: text('She listens, takes notes and helps when asked.'),
    features: [text('Live transcription'), text('Meeting notes'), text('Meeting recap')],
    footnote: text('The host or a co-host can pause or remove her at any time.'),
    oxa: true,
    isLive: true,
  },
  'oxa-paused': {
    title: text('Oxa is paused'),
    subtitle: text('She isn’t listening or taking notes.'),
    features: [],
    oxa: true,
    isLive: false,
  },
  'oxa-deaf': {
    title: text('Oxa can’t hear the room'),
    subtitle: text('Transcription is off. She only reads the chat.'),
    features: [],
    oxa: true,
    isLive: false,
  },
}

/**
 * The dot breathes in the error color while something listens and is still, in the warning color,
 * otherwise. The emblem is hidden from screen readers, as the title says the same in words.
 */
const Emblem = ({ oxa, isLive }: Notice) => (
  <span aria-hidden className="relative grid size-8 shrink-0 place-items-center">
    {oxa ? (
      <OxaOrb size={32} mood={isLive ? 'idle' : 'paused'} />
    ) : (
      <Sparkles className="size-8 rounded-full bg-primary/15 p-2 text-primary" />
    )}
    <span
      className={cn(
        'absolute -top-0.5 -right-0.5 size-2.5 rounded-full ring-2 ring-popover',
        isLive ? 'bg-stage-error motion-safe:animate-breathe' : 'bg-stage-warning',
      )}
    />
  </span>
)

/**
 * The button appears only with onRequestOff. Its canTurnOff flag changes the label and nothing
 * else: both labels call the same callback, so the caller must decide what that does.
 */
function Details({
  notice,
  onRequestOff,
  canTurnOff,
}: Omit<AiFeaturesNoticeProps, 'status'> & { notice: Notice }) {
  const t = useTranslation()
  return (
    <div className="mt-3 flex flex-col items-start gap-2 border-t pt-3 text-xs text-muted-foreground">
      <p>{t('Current AI features:')}</p>
      <ul className="flex flex-wrap gap-1.5">
        {notice.features.map((feature) => (
          <li key={feature} className="rounded-full bg-foreground/8 px-2.5 py-1 text-foreground">
            {t(feature)}
          </li>
        ))}
      </ul>
      {notice.footnote && <p>{t(notice.footnote)}</p>}
      {onRequestOff && (
        <button
          type="button"
          className="focus-ring pointer-events-auto rounded font-medium text-primary hover:underline"
          onClick={onRequestOff}
        >
          {canTurnOff ? t('Turn off AI Notetaker') : t('Request host to disable AI Notetaker')}
        </button>
      )}
    </div>
  )
}

interface AiFeaturesNoticeProps {
  status?: AiFeaturesStatus
  /**
   * Ignored for notices about the assistant: NoticeCard passes it to Details for the notetaker
   * alone.
   */
  onRequestOff?: () => void
  /** This person may stop the notetaker: `onRequestOff` does it, instead of asking the host. */
  canTurnOff?: boolean
  /** Keeps it out of sight without dismissing it. */
  quiet?: boolean
}

function NoticeCard({
  notice,
  onRequestOff,
  canTurnOff,
  quiet,
}: Omit<AiFeaturesNoticeProps, 'status'> & { notice: Notice }) {
  const t = useTranslation()
  // Lasts as long as this mount. A dismissed card returns when a new status changes the key and
  // mounts a fresh one in the short view.
  const [view, setView] = useState<'short' | 'expanded' | 'dismissed'>('short')
  // Passing null starts the leave phase. Being quiet does so without touching view, so an expanded
  // card comes back expanded.
  const { shown, isLeaving } = useLingering(view !== 'dismissed' && !quiet ? notice : null, LEAVE_MS)
  useEffect(() => {
    // Expanding stops the countdown, so nobody loses the details while reading. With quiet set it
    // doesn't run either, or the notice could expire unseen.
    if (view !== 'short' || quiet) return undefined
    const timer = setTimeout(() => setView('dismissed'), AUTO_HIDE_MS)
    return () => clearTimeout(timer)
  }, [view, quiet])
  // Stands after the hooks, which must run at every render, even once the card is gone.
  if (!shown) return null
  const isExpanded = view === 'expanded'
  // Shared by the details and dismiss buttons; as const keeps the variant and size as literal
  // types instead of widening them to string.
  const button = { variant: 'ghost', size: 'icon', className: 'pointer-events-auto size-7' } as const
  return (
    <div
      ref={readOutWhenShown}
      role="status"
      inert={isLeaving}
      className={cn(
        'ai-notice rounded-2xl border bg-popover p-3 shadow-float',
        notice.oxa && 'border-highlight/40',
      )}
    >
      <div className="flex items-center gap-1">
        <Emblem {...notice} />
        <div className="ml-2 min-w-0 grow">
          <p className="text-sm font-semibold">{t(notice.title)}</p>
          <p className="line-clamp-2 text-xs text-muted-foreground">{t(notice.subtitle)}</p>
        </div>
        {notice.features.length > 0 && (
          <Button
            {...button}
            aria-label={isExpanded ? t('Hide details') : t('Show details')}
            aria-expanded={isExpanded}
            onClick={() => setView(isExpanded ? 'short' : 'expanded')}
          >
            {isExpanded ? <ChevronUp aria-hidden /> : <ChevronDown aria-hidden />}
          </Button>
        )}
        <Button {...button} aria-label={t('Dismiss')} onClick={() => setView('dismissed')}>
          <X aria-hidden />
        </Button>
      </div>
      {isExpanded && (
        <Details
          notice={notice}
          onRequestOff={notice.oxa ? undefined : onRequestOff}
          canTurnOff={canTurnOff}
        />
      )}
    </div>
  )
}

/** Tells people in a room that the notetaker or the assistant is at work. Each new status shows it again. */
export default function AiFeaturesNotice({ status = 'off', ...props }: AiFeaturesNoticeProps) {
  if (status === 'off') return null
  // The key does the resetting: going from 'oxa-active' to 'oxa-paused' discards the old card with
  // its timer and its dismissed state.
  return createPortal(
    <NoticeCard key={status} notice={AI_FEATURES_NOTICES[status]} {...props} />,
    document.body,
  )
}
