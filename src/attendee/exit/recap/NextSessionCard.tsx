/*
 * Fetches the next planned session for a room or webinar and shows it as a card with its date, a
 * countdown and one link. The answer decides the link: the schedule, the dashboard for a host, or
 * a registration page whose label depends on whether the viewer has a seat. A minute clock renews
 * the countdown between requests. Without a valid start, or when the session is full and the
 * viewer is neither host nor registered, nothing is rendered.
 */
import { useQuery } from '@tanstack/react-query'
import { differenceInCalendarDays } from 'date-fns'
import { Link } from 'react-router'
import { HOUR_MS } from '@protocol/durations'
import { Button } from '@/components/ui/Button'
import { registerPageUrl } from '@/entry/links/refusals/refusalScreens'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import { isReadLongAgo } from '@/lib/api/isReadLongAgo'
import { fetchNextSession, type NextSession } from '@/lib/api/resources/sessionRecaps'
import { getIntlLocale } from '@/lib/language/activeLocale'
import { text, useTranslation } from '@/lib/language/translate'
import { createPageUrl } from '@/lib/links/pageUrl'
import { useMinuteBoundaryClock } from '@/lib/time/useMinuteBoundaryClock'
import { readRememberedRegistration } from '@/public/model/page/registrationMemory'

const SAVE_MY_SEAT = text('Save my seat')
/**
 * Other values, or none, fall back to `SAVE_MY_SEAT` where the label is looked up.
 */
const SIGNUP_BUTTON_LABELS = new Map<unknown, string>([
  ['register', SAVE_MY_SEAT],
  ['request', text('Ask for a seat')],
  ['waitlist', text('Join the waitlist')],
])
const DATE_LINE = {
  weekday: 'long',
  month: 'long',
  day: 'numeric',
  hour: 'numeric',
  minute: '2-digit',
  timeZoneName: 'short',
} as const

/** How soon something starts: in minutes within the hour, in hours on the same day, else in calendar days. */
function relativeStartLabel(start: Date, locale: string, now: number): string {
  // With `numeric: 'auto'` one day ahead reads "tomorrow" instead of "in 1 day".
  const words = new Intl.RelativeTimeFormat(locale, { numeric: 'auto' })
  const leftMs = start.getTime() - now
  // At least 1, so that a start only seconds away, or already past, still reads "in 1 minute" and
  // never as zero or as ago.
  if (leftMs < HOUR_MS) return words.format(Math.max(1, Math.round(leftMs / 60_000)), 'minute')
  const days = differenceInCalendarDays(start, now)
  // Rounded up to whole minutes first, as in the schedule, so that both show the same.
  const hours = Math.round(Math.ceil(leftMs / 60_000) / 60)
  // Calendar days decide, not 24 hours: at 22:00 a start at 01:00 is three hours away but reads
  // "tomorrow".
  return days === 0 ? words.format(hours, 'hour') : words.format(days, 'day')
}

const scheduleUrl = ({ id, isWebinar }: NextSession) =>
  `${createPageUrl('Dashboard')}?tab=schedule${isWebinar ? `&webinar=${encodeURIComponent(id)}` : ''}`

export interface NextSessionCardProps {
  roomKey: string
  sessionId: string
  webinarId: string
  authReady: boolean
  viewerId: string
  enabled: boolean
  /** They came by the link of their registration, which is valid for all dates of a series. */
  cameByOwnLink: boolean
}

/** The next planned session of the same room or webinar, when there is one. */
export function NextSessionCard(props: NextSessionCardProps) {
  // What remains in `session` is the room key, session id and webinar id, which serve both as the
  // request and as part of the query key.
  const { authReady, viewerId, enabled, cameByOwnLink, ...session } = props
  const t = useTranslation()
  const now = useMinuteBoundaryClock()
  const { data, dataUpdatedAt } = useQuery({
    ...ASKED_ONCE,
    queryKey: ['exit-next-session', session, viewerId],
    queryFn: ({ signal }) => fetchNextSession(session, { signal }),
    // Exit pages stay open: by the next day this session is over, too.
    refetchOnWindowFocus: (query) => isReadLongAgo(query) && 'always',
    enabled: enabled && authReady && session.roomKey !== '',
  })
  // Until there is an answer all three are undefined, and the check below renders nothing.
  const { next, forHost, hasSchedule } = data ?? {}
  // A missing start becomes an invalid date, whose time is NaN, so one check covers missing and
  // malformed values.
  const start = new Date(next?.startsAt ?? '')
  if (!next?.id || Number.isNaN(start.getTime())) return null

  const locale = getIntlLocale('en-US')
  // The minute clock can lag behind the answer. If it stands at 10:00:00 and the answer came at
  // 10:00:40, a start at 10:02:00 is 80 seconds away and reads one minute, not two.
  const soon = relativeStartLabel(start, locale, Math.max(dataUpdatedAt, +now))
  const kicker = `${t(forHost ? 'Your next session' : 'Up next')} · ${soon}`
  // The link they came by counts only if the next session belongs to the same webinar; for others
  // a registration remembered in this browser is needed.
  const hasSeat =
    (next.id === session.webinarId && cameByOwnLink) || readRememberedRegistration(next.id) !== null
  // Hosts and those with a seat keep the card, since their links don't depend on a free place.
  if (next.signup === 'full' && !forHost && !hasSeat) return null
  const signupLabel = SIGNUP_BUTTON_LABELS.get(next.signup) ?? SAVE_MY_SEAT
  const otherLink = forHost ? (
    <Link to={createPageUrl('Dashboard')}>{t('Dashboard')}</Link>
  ) : (
    <Link to={registerPageUrl(next.id)}>{t(hasSeat ? text('See your registration') : signupLabel)}</Link>
  )
  return (
    <section
      aria-label={kicker}
      className="flex w-full flex-wrap items-center gap-4 rounded-2xl border bg-card p-5 text-left motion-safe:animate-rise"
    >
      <CalendarLeaf day={start} locale={locale} />
      <div className="min-w-0 flex-1 basis-48">
        <p className="text-xs font-medium text-highlight">{kicker}</p>
        <h2 className="line-clamp-2 font-semibold tracking-tight wrap-anywhere">
          {next.title || t(next.isWebinar ? 'Untitled webinar' : 'Untitled session')}
        </h2>
        <p className="text-sm text-muted-foreground">{start.toLocaleString(locale, DATE_LINE)}</p>
      </div>
      <Button asChild variant="outline" className="max-sm:w-full">
        {hasSchedule ? <Link to={scheduleUrl(next)}>{t('Open in your schedule')}</Link> : otherLink}
      </Button>
    </section>
  )
}

/**
 * Hidden from screen readers because the card also gives the full date as text. Some locales
 * abbreviate months with a dot, as in "janv.", which is removed here.
 */
function CalendarLeaf({ day, locale }: { day: Date; locale: string }) {
  return (
    <div
      aria-hidden
      className="exit-calendar-leaf w-14 shrink-0 overflow-hidden rounded-xl border bg-muted text-center shadow-float"
    >
      <div className="bg-primary py-0.5 text-xs font-semibold text-primary-foreground uppercase">
        {day.toLocaleString(locale, { month: 'short' }).replace('.', '')}
      </div>
      <div className="py-1 text-2xl font-semibold tabular-nums">{day.getDate()}</div>
    </div>
  )
}
