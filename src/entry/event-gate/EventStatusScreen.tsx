import { CalendarCheck2, CalendarClock, CalendarX2, CirclePlay, Link2Off } from 'lucide-react'
import { useEffect, useState, type ReactNode } from 'react'
import { Link, Navigate } from 'react-router'
import { LoaderMark } from '@/components/loading/LoaderMark'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { Button } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import { NEUTRAL_TAB_TITLE, setOwnerTitle } from '@/lib/branding/tabTitle'
import { useTranslation } from '@/lib/language/translate'
import { computeEventPageState, type EventPageState } from '@/public/model/event-state/computeEventPageState'
import { fieldsOf, firstText, toText, type EventLike } from '@/public/model/eventFields'
import { buildPostEventReplayPath } from '@/public/model/replay/replayPaths'
import { endedWebinarIdOf } from './endedWebinar'

export interface EventStatusScreenProps {
  event: EventLike
  /** The id that the event was asked for by. */
  eventId: string
  isLoading?: boolean
}

/** Names the tab after the event: people who wait leave it, and must find it again. */
function useEventTabTitle(event: EventLike): void {
  const [owner] = useState(() => Symbol('event title'))
  const title = toText(fieldsOf(event).title) || NEUTRAL_TAB_TITLE
  useEffect(() => {
    setOwnerTitle(owner, title)
    return () => setOwnerTitle(owner, null)
  }, [owner, title])
}

/** Stands in for a live page while its event cannot be joined, and says why. */
export function EventStatusScreen({ event, eventId, isLoading = false }: EventStatusScreenProps) {
  const t = useTranslation()
  useEventTabTitle(event)
  const replayPath = buildPostEventReplayPath(endedWebinarIdOf(event, eventId))
  const state = event ? computeEventPageState(event) : null
  const shareToken = state?.can_watch_replay ? firstText(fieldsOf(event), 'replay_share_token') : ''

  // A replay that is open to everybody is one press away; all other ways to one begin on its own page.
  if (replayPath && !shareToken) {
    return (
      <>
        <LoaderScene variant="screen" label={t('Loading...')} brand="neutral" />
        <Navigate to={replayPath} replace />
      </>
    )
  }
  return (
    <main className="flex min-h-dvh items-center justify-center bg-background px-4 py-12">
      <Card
        role="status"
        aria-live="polite"
        aria-busy={isLoading}
        className="flex w-full max-w-md flex-col items-center px-6 py-10 text-center shadow-float"
      >
        {isLoading || !state ? (
          <LoaderMark size={132} brand="neutral" />
        ) : (
          <span className="flex size-14 items-center justify-center rounded-2xl border bg-muted text-muted-foreground [&_svg]:size-6">
            {iconOf(state)}
          </span>
        )}
        <EventWords event={event} state={state} isLoading={isLoading} />
        {shareToken && (
          <Button asChild size="lg" className="mt-7">
            <Link to={`/recording/${encodeURIComponent(shareToken)}`}>
              <CirclePlay aria-hidden />
              {t('Watch Replay')}
            </Link>
          </Button>
        )}
      </Card>
    </main>
  )
}

function EventWords({
  event,
  state,
  isLoading,
}: {
  event: EventLike
  state: EventPageState | null
  isLoading: boolean
}) {
  const t = useTranslation()
  const title = toText(fieldsOf(event).title)
  const message = state?.is_ended ? t('This event has ended.') : t(state?.registration_message ?? '')
  return (
    <>
      {title && <p className="mt-6 line-clamp-3 text-sm text-muted-foreground wrap-anywhere">{title}</p>}
      <h1 className="mt-2 text-2xl font-semibold tracking-tight text-balance">
        {isLoading || !state ? t('Loading event…') : t(state.label)}
      </h1>
      {message && <p className="mt-3 text-base text-pretty text-muted-foreground">{message}</p>}
    </>
  )
}

function iconOf({ is_cancelled, is_ended, is_draft }: EventPageState): ReactNode {
  if (is_cancelled) return <CalendarX2 aria-hidden />
  if (is_ended) return <CalendarCheck2 aria-hidden />
  return is_draft ? <CalendarClock aria-hidden /> : <Link2Off aria-hidden />
}
