/*
 * Tells the user what became of a session's calendar invitations when the delivery state is
 * captured, retrying or failed; for any other state it leaves an empty element. A failed delivery
 * also offers a retry button, unless the card is read-only. The button sends the retry and then
 * marks the cached session list stale, keeping no copy of the new state itself.
 */
import { useQueryClient } from '@tanstack/react-query'
import { numberOf, recordOf } from '@protocol/fields'
import { useAction } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { apiClient } from '@/lib/api/apiClient'
import { useTranslation } from '@/lib/language/translate'
import { getScheduledSessionId, type SessionRecord } from '../sessionRecord'
import { SCHEDULED_SESSIONS_QUERY_KEY } from '../useHostScheduledSessions'

function RetryDelivery({ sessionId }: { sessionId: string }) {
  const t = useTranslation()
  const cache = useQueryClient()
  const retry = useAction(
    async () => {
      const session = await apiClient.entities.ScheduledMeeting.update(sessionId, {
        retryCalendarInvites: true,
      })
      // Comes before the state check, so that the list is refreshed after a retry that failed
      // again too. It is not awaited, so the action does not wait for the refetch.
      void cache.invalidateQueries({ queryKey: SCHEDULED_SESSIONS_QUERY_KEY })
      // The request can succeed while its answer still reports a failed delivery. Throwing keeps
      // that from counting as a queued retry.
      if (recordOf(session.calendarDelivery).state === 'failed') throw new Error()
    },
    { done: t('Invitation delivery queued.'), failed: t('Could not retry invitations. Please try again.') },
  )
  // The z-1 lifts the button above the card-wide open button of ScheduledEventCard, which would
  // otherwise take the press.
  return (
    <Button
      variant="outline"
      size="sm"
      className="z-1"
      disabled={retry.isBusy}
      onClick={() => void retry.run()}
    >
      {retry.isBusy ? t('Retrying…') : t('Retry delivery')}
    </Button>
  )
}

/** What became of a session's calendar invitations, unless they simply went out. */
export function CalendarDelivery({ session, readOnly }: { session: SessionRecord; readOnly: boolean }) {
  const t = useTranslation()
  const { state, failed } = recordOf(session.calendarDelivery)
  // A failed delivery with a count of 0 reads as one invitation, never as "0 invitations"; a count
  // of 3 stays 3.
  const count = numberOf(failed) || 1
  // The element stays in place while empty, because screen readers announce changes inside a live
  // region that already exists.
  return (
    <div aria-live="polite" className="flex flex-wrap items-center gap-2 text-xs not-empty:mt-2">
      {state === 'captured' && (
        <p className="text-muted-foreground">{t('Calendar invitations saved for staging tests.')}</p>
      )}
      {state === 'retrying' && (
        <p className="text-warning">{t('Some invitations are delayed. We’re retrying.')}</p>
      )}
      {state === 'failed' && (
        <p className="text-destructive">
          {count === 1
            ? t('One invitation could not be sent.')
            : t('{count} invitations could not be sent.', { count })}
        </p>
      )}
      {state === 'failed' && !readOnly && <RetryDelivery sessionId={getScheduledSessionId(session)} />}
    </div>
  )
}
