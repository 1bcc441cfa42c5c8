import type { QueryClient } from '@tanstack/react-query'
import { type AnyRecord, isRecord } from '@protocol/fields'
import { describeFailure } from '@/components/actions/useAction'
import {
  getScheduledSessionId,
  scheduledSessionTitle,
  type SessionRecord,
} from '@/dashboard/sessions/sessionRecord'
import { SCHEDULED_SESSIONS_QUERY_KEY } from '@/dashboard/sessions/useHostScheduledSessions'
import { apiClient } from '@/lib/api/apiClient'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { text, translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import {
  describeKeptDeadline,
  describeLostDraft,
  describeLostReplay,
  describeSave,
  planMove,
} from './scheduleRules'

const sessions = () => apiClient.entities.ScheduledMeeting

/** Webinars bring rooms of their own, which the console lists under this key. */
const STUDIO_ROOMS_KEY = ['eventFolders']

const recordIn = (answer: AnyRecord): AnyRecord => (isRecord(answer.data) ? answer.data : answer)

/** The three fields in which a record names its status. */
export const statusChange = (status: string) => ({ status, current_status: status, currentStatus: status })

/** The queries about one webinar. Its seat limit also changes who of its registrants has a seat. */
const WEBINAR_QUERIES = ['webinar', 'webinar-registrants', 'webinar-stats', 'webinar-registration-counts']

/** Reloads everything that shows a session. The promise resolves once the schedule has reloaded. */
export function refreshSession(cache: QueryClient, id: string): Promise<void> {
  for (const name of WEBINAR_QUERIES) void cache.invalidateQueries({ queryKey: [name, id] })
  void cache.invalidateQueries({ queryKey: STUDIO_ROOMS_KEY })
  return cache.invalidateQueries({ queryKey: SCHEDULED_SESSIONS_QUERY_KEY })
}

/** A session as the server has it now, laid over what was known of it. */
export async function reloadSession(session: SessionRecord): Promise<SessionRecord | null> {
  const answer = await sessions().get(getScheduledSessionId(session))
  return answer && { ...session, ...recordIn(answer) }
}

/** Stores a new session, says how it went, and returns its id. */
export async function createSession(cache: QueryClient, payload: AnyRecord): Promise<string> {
  const answer = await sessions().create(payload)
  const id = getScheduledSessionId(recordIn(answer))
  toast.success(translate(describeSave('created', payload, answer)))
  await refreshSession(cache, id)
  return id
}

/** Stores changes of a session and says how it went. `before` is the session as the host knew it. */
export async function updateSession(
  cache: QueryClient,
  id: string,
  data: AnyRecord,
  before?: SessionRecord,
): Promise<void> {
  const answer = await sessions().update(id, data)
  toast.success(translate(describeSave('updated', data, answer)))
  const saved = recordIn(answer)
  const description = translate('You can change that in the webinar’s settings.')
  const deadline = before ? describeKeptDeadline(before, saved) : ''
  if (deadline)
    toast.warning(translate('Registration still closes on {date}.', { date: deadline }), { description })
  const replayEnd = before ? describeLostReplay(before, saved) : ''
  if (replayEnd)
    toast.warning(translate('The replay ends on {date}, before the webinar begins.', { date: replayEnd }), {
      description,
    })
  await refreshSession(cache, id)
}

const tellFailure = (fallback: string) => (error: unknown) =>
  void toast.error(describeFailure(translate, error, translate(fallback)))

/** Makes a draft public. If a colleague has cancelled it meanwhile, the server leaves it so and answers with it. */
export async function publishSession(cache: QueryClient, session: SessionRecord): Promise<void> {
  const id = getScheduledSessionId(session)
  const tellOutcome = (answer: AnyRecord) => {
    const lost = describeLostDraft(recordIn(answer))
    if (lost) toast.error(translate(lost))
    else toast.success(translate(describeSave('created', {}, answer)))
  }
  await sessions()
    .update(id, statusChange('scheduled'))
    .then(tellOutcome, tellFailure(text('Failed to schedule. Please try again.')))
  await refreshSession(cache, id)
}

/**
 * Moves a session to another day of the calendar, or says why not. It keeps the hour that it has
 * now: a colleague may have changed that since the calendar was read.
 */
export async function moveSession(cache: QueryClient, session: SessionRecord, day: string): Promise<void> {
  const id = getScheduledSessionId(session)
  const planned = planMove(session, day)
  if (!planned) return
  try {
    const newest = 'refusal' in planned ? null : await reloadSession(session)
    const move = newest ? planMove(newest, day) : planned
    if (!move) await refreshSession(cache, id)
    else if ('refusal' in move) toast[move.tone](translate(move.refusal))
    else await updateSession(cache, id, move.changes, newest ?? session)
  } catch (error) {
    tellFailure(text('Failed to reschedule session'))(error)
  }
}

/** Deletes a draft after asking. Returns whether it was deleted. */
export async function deleteDraft(cache: QueryClient, session: SessionRecord): Promise<boolean> {
  const isMeant = await confirmDialog({
    title: text('Delete this draft?'),
    subject: scheduledSessionTitle(session),
    description: text('The event and its page are removed for good.'),
    confirmLabel: text('Delete'),
    tone: 'danger',
    icon: 'trash',
  })
  if (!isMeant) return false
  const id = getScheduledSessionId(session)
  try {
    await sessions().delete(id)
    toast.success(translate('Draft deleted.'))
    return true
  } catch (error) {
    tellFailure(text('Could not delete the draft.'))(error)
    return false
  } finally {
    await refreshSession(cache, id)
  }
}
