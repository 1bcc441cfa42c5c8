/*
 * Draws the pages that surround a replay: waiting for it, being forwarded to it, or learning why
 * there is none. The short messages share `ReplayCard`, which the access form uses as well, while
 * the forwarding screen sits in `ReplayFrame` like the player. The callers decide which page is
 * due; here the record is only turned into wording. Texts are translated at rendering, and those
 * about a missing replay use the webinar's own noun.
 */
import { CalendarClock, CloudOff, Hourglass, VideoOff } from 'lucide-react'
import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { type AnyRecord, textOf } from '@protocol/fields'
import { Button } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import { Spinner } from '@/components/ui/Spinner'
import { text, useTranslation } from '@/lib/language/translate'
import { twoDigits } from '@/lib/time/clockTexts'
import { formatLongDay, formatTimeOfDay } from '@/lib/time/formats'
import { useCountdown } from '@/lib/time/useCountdown'
import { computeLandingEventState } from '@/public/model/landing/landingState'
import { sessionNounOf } from '@/public/model/page/sessionNoun'
import { noReplayText } from '@/public/model/replay/replayNotice'
import { useSessionNounTranslator } from '@/public/replay/useSessionNounTranslator'
import { RecordingBackdrop } from '@/recordings/RecordingBackdrop'
import { ReplayFrame } from '../ReplayFrame'

/** The day of an event in the interface's language; empty for what is no date. */
export const formatEventDay = (start: unknown): string => formatLongDay(start, { english: 'en-US' })

const formatEventTime = (start: unknown): string => formatTimeOfDay(start, { english: 'en-US' })

interface ReplayCardProps {
  /**
   * Expects a single icon or spinner: the tile sizes its direct child itself.
   */
  mark: ReactNode
  /** What the card is about. */
  subject?: string
  title: string
  body: string
  /**
   * Controls below the text, such as the access form or a retry button.
   */
  children?: ReactNode
}

/** A whole page with one card in its middle. */
export function ReplayCard({ mark, subject, title, body, children }: ReplayCardProps) {
  return (
    <RecordingBackdrop>
      <main className="grid min-h-dvh grid-cols-1 place-items-center p-4">
        <Card className="flex w-full max-w-md flex-col gap-6 rounded-2xl p-6 text-center shadow-float motion-safe:animate-rise sm:p-10">
          <div className="flex flex-col items-center gap-2 wrap-anywhere">
            <span className="mb-3 grid size-14 place-items-center rounded-2xl bg-brand-gradient text-white *:size-6">
              {mark}
            </span>
            {subject && <p className="line-clamp-3 text-muted-foreground">{subject}</p>}
            <h1 className="text-2xl font-semibold tracking-tight text-balance">{title}</h1>
            <p className="text-pretty text-muted-foreground">{body}</p>
          </div>
          {children}
        </Card>
      </main>
    </RecordingBackdrop>
  )
}

/**
 * Shown while `GatedReplay` tries a known link or address, before it is clear whether the form is
 * needed.
 */
export function WelcomeBack() {
  const t = useTranslation()
  return <ReplayCard mark={<Spinner />} title={t('Welcome back')} body={t('Getting your replay ready...')} />
}

/**
 * Needs no button, because the replay page keeps polling while the status is `processing` and
 * replaces this notice once it changes.
 */
export function ReplayProcessingNotice({ webinar }: { webinar: AnyRecord }) {
  const t = useTranslation()
  const title = textOf(webinar.title)
  // An untitled webinar gets a sentence of its own instead of empty quotation marks.
  const body = title
    ? t('The replay for "{title}" is still processing. Check back shortly.', { title })
    : t('This replay is still processing. Check back shortly.')
  return <ReplayCard mark={<Hourglass aria-hidden />} title={t('Replay is being prepared')} body={body} />
}

interface ReplayUnavailableProps {
  /**
   * Null if no record was loaded, which rules out the promise of a later replay.
   */
  webinar: AnyRecord | null
  /**
   * Handed in separately because the room can report the end while the record does not yet say so.
   */
  ended: boolean
  /** For a webinar that could not be loaded. */
  retry?: () => void
}

/** No replay can be reached: the event is unknown, over without one, or still to come. */
export function ReplayUnavailableNotice({ webinar, ended, retry }: ReplayUnavailableProps) {
  const t = useSessionNounTranslator(sessionNounOf(webinar ?? {}))
  const subject = textOf(webinar?.title)
  // Comes before the retry card, so a record that is already loaded is still used when a later
  // request fails. A cancelled webinar or an unavailable page falls through, since neither may
  // promise a replay after the end.
  if (webinar && !ended && !webinar.page_unavailable && webinar.status !== 'cancelled') {
    const body = t('The replay opens once the webinar has ended.')
    return (
      <ReplayCard
        mark={<CalendarClock aria-hidden />}
        subject={subject}
        title={t('No replay yet')}
        body={body}
      />
    )
  }
  // The page passes `retry` only for errors other than 404 and 410; those two end at the card
  // below.
  if (retry) {
    return (
      <ReplayCard
        mark={<CloudOff aria-hidden />}
        title={t('We could not load this event yet')}
        body={t('Something went wrong. Please try again.')}
      >
        <Button variant="outline" size="lg" onClick={retry}>
          {t('Try again')}
        </Button>
      </ReplayCard>
    )
  }
  // Title and body are chosen independently. An ended webinar with `replay_available_until` of
  // 2020-01-01 is titled as ended, while its body says that the replay is no longer available.
  return (
    <ReplayCard
      mark={<VideoOff aria-hidden />}
      subject={subject}
      title={ended ? t('This webinar has ended') : t('Replay unavailable')}
      body={t(noReplayText(computeLandingEventState(webinar ?? {})))}
    />
  )
}

/**
 * Pairs each key of the countdown with its label, in display order. `as const` keeps the keys as
 * literal types, so they can index the countdown's result.
 */
const COUNTDOWN_UNITS = [
  ['days', text('Days')],
  ['hours', text('Hours')],
  ['minutes', text('Mins')],
  ['seconds', text('Secs')],
] as const

function NextEvent({ event }: { event: AnyRecord }) {
  const t = useTranslation()
  // Without a start, day and time are both filtered out, and the emptied line hides itself through
  // `empty:hidden`.
  const start = textOf(event.scheduled_start)
  // May hold no value, in which case each unit shows as 00.
  const left = useCountdown(start)
  return (
    <Card className="flex flex-col gap-1 p-6">
      <p className="text-xs font-medium text-muted-foreground">{t('Next Event')}</p>
      <h2 className="text-base font-semibold wrap-anywhere">{textOf(event.title)}</h2>
      <p className="text-sm text-muted-foreground empty:hidden">
        {[formatEventDay(start), formatEventTime(start)].filter(Boolean).join(' · ')}
      </p>
      <div className="mt-3 grid grid-cols-4 gap-2 text-center">
        {COUNTDOWN_UNITS.map(([unit, label]) => (
          <p key={unit} className="rounded-lg bg-muted py-2 text-xs text-muted-foreground">
            <span className="block text-xl font-semibold text-foreground tabular-nums">
              {twoDigits(left?.[unit] ?? 0)}
            </span>
            {t(label)}
          </p>
        ))}
      </div>
    </Card>
  )
}

/** The brand of an event's host, as far as its public record tells it. */
export const brandOfEvent = ({ brand_name: appName }: AnyRecord) => ({ appName })

interface ForwardingProps {
  /**
   * May still be an empty record, because a token in the address forwards before the webinar has
   * loaded; the heading then falls back to a general title.
   */
  webinar: AnyRecord
  /** The replay's own page. */
  path: string
  /**
   * Without one, the countdown card is left out.
   */
  nextEvent?: AnyRecord
}

/** Stands while the page of an open replay loads. */
export function ForwardingScreen({ webinar, path, nextEvent }: ForwardingProps) {
  const t = useTranslation()
  // Both buttons lead where the automatic redirect goes. `replace` keeps this screen out of the
  // history, so going back does not forward people again.
  const link = (label: string, variant: 'default' | 'ghost') => (
    <Button asChild variant={variant}>
      <Link replace to={path}>
        {label}
      </Link>
    </Button>
  )
  // `brandOfEvent` returns an object even without a brand name, so the frame draws a logo at once
  // instead of its empty placeholder.
  return (
    <ReplayFrame
      ownerBrand={brandOfEvent(webinar)}
      className="max-w-2xl"
      label={t('Public Replay')}
      action={link(t('Open Replay'), 'ghost')}
    >
      <h1 className="text-2xl font-semibold tracking-tight wrap-anywhere">
        {textOf(webinar.title) || t('Session Replay')}
      </h1>
      <Card className="flex flex-col items-start gap-1 p-6">
        <h2 className="text-base font-semibold">{t('Opening Replay')}</h2>
        <p className="mb-3 text-sm text-muted-foreground">
          {t('You are being sent to the verified recording share page.')}
        </p>
        {link(t('Continue to Replay'), 'default')}
      </Card>
      {nextEvent && <NextEvent event={nextEvent} />}
    </ReplayFrame>
  )
}
