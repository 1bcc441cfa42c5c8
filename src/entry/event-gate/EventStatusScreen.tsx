import { CalendarCheck2, CalendarClock, CalendarX2, CirclePlay, Link2Off } from 'lucide-react'
import { Link, Navigate } from 'react-router'
import { firstText, idText } from '@protocol/fields'
import { StateCardPage } from '@/components/chrome/StateCardPage'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { Button } from '@/components/ui/Button'
import { NEUTRAL_TAB_TITLE } from '@/lib/branding/tabTitle'
import { useTabTitle } from '@/lib/branding/useTabTitle'
import { useTranslation } from '@/lib/language/translate'
import { computeEventPageState, type EventPageState } from '@/public/model/event-state/computeEventPageState'
import { fieldsOf, type EventLike } from '@/public/model/eventFields'
import { buildPostEventReplayPath } from '@/public/model/replay/replayPaths'
import { keepOwnLink } from '../links/registration/keepOwnLink'
import { endedWebinarIdOf } from './endedWebinarIdOf'

export interface EventStatusScreenProps {
  event: EventLike
  /** The event's id in the page's address. */
  eventId: string
  isLoading?: boolean
}

/** Stands in for a live page while its event cannot be joined, and says why. */
export function EventStatusScreen({ event, eventId, isLoading = false }: EventStatusScreenProps) {
  const t = useTranslation()
  const title = idText(fieldsOf(event).title)
  const replayPath = keepOwnLink(buildPostEventReplayPath(endedWebinarIdOf(event, eventId)))
  const state = event ? computeEventPageState(event) : null
  // People who wait look at other tabs, and find this one by its title. Private events have none.
  useTabTitle(title || (state && !isLoading ? t(state.label) : NEUTRAL_TAB_TITLE))
  const shareToken = state?.can_watch_replay ? firstText(fieldsOf(event), 'replay_share_token') : ''

  // A replay that is open to everybody gets a button here. All others have a page that checks
  // access.
  if (replayPath && !shareToken) {
    return (
      <>
        <LoaderScene variant="screen" label={t('Loading...')} brand="neutral" />
        <Navigate to={replayPath} replace />
      </>
    )
  }
  if (isLoading || !state) return <LoaderScene variant="screen" label={t('Loading event…')} brand="neutral" />
  return (
    <StateCardPage
      Icon={iconOf(state)}
      subject={title}
      title={t(state.label)}
      body={state.is_ended ? t('This event has ended.') : t(state.registration_message)}
    >
      {shareToken && (
        <Button asChild size="lg">
          <Link to={`/recording/${encodeURIComponent(shareToken)}`}>
            <CirclePlay aria-hidden />
            {t('Watch Replay')}
          </Link>
        </Button>
      )}
    </StateCardPage>
  )
}

function iconOf({ is_cancelled, is_ended, is_draft }: EventPageState) {
  if (is_cancelled) return CalendarX2
  if (is_ended) return CalendarCheck2
  return is_draft ? CalendarClock : Link2Off
}
