/*
 * Asks the host to confirm, sends the cancellation of a session and tells the outcome in a toast.
 * `OpenPrompt` draws the question, and `useCancellation` gives it two actions whose busy flags
 * decide which buttons can be pressed. For the first eight seconds of a request the prompt can't
 * be closed. After that it may be closed, and a status check takes the place of the cancel button,
 * because the first request may have worked without its answer arriving.
 */
import { useQueryClient } from '@tanstack/react-query'
import { recordOf } from '@protocol/fields'
import { describeFailure, useAction } from '@/components/actions/useAction'
import { Alert } from '@/components/ui/Alert'
import * as Prompt from '@/components/ui/AlertDialog'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import {
  getScheduledSessionId,
  scheduledSessionTitle,
  type SessionRecord,
} from '@/dashboard/sessions/sessionRecord'
import { apiClient } from '@/lib/api/apiClient'
import { useTranslation } from '@/lib/language/translate'
import { useHasLasted } from '@/lib/time/useHasLasted'
import { toast } from '@/lib/toasts/toast'
import { computeEventPageState } from '@/public/model/event-state/computeEventPageState'
import { refreshSession, reloadSession, statusChange } from './sessionRequests'

const SLOW_AFTER_MS = 8000

/**
 * The caller owns `session`: the prompt shows as long as it is set, and `onClose` is the request
 * to set it back to null.
 */
export interface CancelSessionDialogProps {
  /** The session that the host is asked about; null while nothing is asked. */
  session: SessionRecord | null
  onClose: () => void
}

/** `cancel` cancels the session. If no answer came, `check` finds out whether that has worked. */
function useCancellation(session: SessionRecord, onClose: () => void) {
  const t = useTranslation()
  const cache = useQueryClient()
  const id = getScheduledSessionId(session)

  async function cancelSession() {
    try {
      await apiClient.entities.ScheduledMeeting.update(id, statusChange('cancelled'))
      toast.success(t('Event cancelled.'))
    } catch (error) {
      // Anything can be thrown, so the status is read through `recordOf`. The failure ends in a
      // toast and is not thrown on: `cancelSession` resolves after a refusal as well.
      const { status } = recordOf(error)
      if (status === 409) toast.info(t('This event can no longer be cancelled. Its status has changed.'))
      else if (status === 403) toast.error(t('Only the owner can cancel this event.'))
      else toast.error(describeFailure(t, error, t('Failed to cancel event.')))
    }
    // Runs after success and failure alike, since a 409 means that the status on the page is out
    // of date. It isn't awaited, so the prompt doesn't wait for the new read.
    void refreshSession(cache, id)
  }

  async function isCancelled() {
    // A failed read has to throw. Returning false would tell the host that the event is not
    // cancelled, although nothing is known.
    const current = await reloadSession(session).catch(() => {
      throw new Error(t('Could not check the event status. Check your connection and try again.'))
    })
    void refreshSession(cache, id)
    // If the reload yields no record, the session that the prompt was opened with is judged
    // instead.
    return computeEventPageState(current ?? session).is_cancelled
  }

  function tellOutcome(isDone: boolean) {
    // The prompt stays open here, so the host can check again or close it.
    if (!isDone) return void toast.info(t('The event is not cancelled yet.'))
    toast.success(t('Event cancelled.'))
    onClose()
  }

  return {
    cancel: useAction(cancelSession, { onDone: onClose }),
    check: useAction(isCancelled, { onDone: tellOutcome }),
  }
}

/**
 * Mounted under a key made of the session's id, so the busy flags and the slow timer start afresh
 * for another session.
 */
function OpenPrompt({ session, onClose }: { session: SessionRecord; onClose: () => void }) {
  const t = useTranslation()
  const { cancel, check } = useCancellation(session, onClose)
  const isSlow = useHasLasted(cancel.isBusy, SLOW_AFTER_MS)
  // Three seconds into the request this is true and closing is ignored; after nine seconds
  // `isSlow` has lifted the lock, though the request is still running.
  const isLocked = cancel.isBusy && !isSlow
  // `onOpenChange` also fires for the Escape key, so the lock is tested here as well as on the
  // button. In the text, `recurringEvent` marks a whole series and `recurring_rule_id` a single
  // date of one, and each adds its own sentence on how far the cancellation reaches.
  return (
    <Prompt.AlertDialog open onOpenChange={() => isLocked || onClose()}>
      <Prompt.AlertDialogContent>
        <Prompt.AlertDialogHeader>
          <Prompt.AlertDialogTitle>
            {t('Cancel “{title}”?', { title: scheduledSessionTitle(session) })}
          </Prompt.AlertDialogTitle>
          <Prompt.AlertDialogDescription>
            {session.recurringEvent ? `${t('Every date of the series is cancelled.')} ` : ''}
            {session.recurring_rule_id ? `${t('Only this date of the series is cancelled.')} ` : ''}
            {t('Everyone who is invited or registered is told by email. This cannot be undone.')}
          </Prompt.AlertDialogDescription>
        </Prompt.AlertDialogHeader>
        {isSlow && (
          <Alert severity="warning">
            {t('This is taking longer than usual. The event may be cancelled already.')}
          </Alert>
        )}
        <Prompt.AlertDialogFooter>
          <Prompt.AlertDialogCancel disabled={isLocked}>
            {isSlow ? t('Close') : t('Keep event')}
          </Prompt.AlertDialogCancel>
          {isSlow ? (
            <Button disabled={check.isBusy} onClick={() => void check.run()}>
              {check.isBusy && <Spinner />}
              {t('Check status')}
            </Button>
          ) : (
            <Button variant="destructive" disabled={cancel.isBusy} onClick={() => void cancel.run()}>
              {cancel.isBusy && <Spinner />}
              {t('Cancel event')}
            </Button>
          )}
        </Prompt.AlertDialogFooter>
      </Prompt.AlertDialogContent>
    </Prompt.AlertDialog>
  )
}

/** Asks before an event is cancelled, and cancels it. A late answer never closes the prompt of another event. */
export const CancelSessionDialog = ({ session, onClose }: CancelSessionDialogProps) =>
  session && <OpenPrompt key={getScheduledSessionId(session)} session={session} onClose={onClose} />
