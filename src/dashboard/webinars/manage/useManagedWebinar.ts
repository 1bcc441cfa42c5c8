/*
 * Gathers the stored session, a refetched public record, registration counts and statistics into
 * one object about a webinar. The event state is computed from the merged record and the clock, so
 * it can move on with time although no data has changed. That state then gates the approval notice
 * and the waitlist offer.
 */
import { useQuery } from '@tanstack/react-query'
import { type AnyRecord, firstField, textOf } from '@protocol/fields'
import {
  hasSeatForWaitlist,
  useRegistrationCountFloors,
  useWebinarRegistrationCounts,
} from '@/dashboard/registrants/model/registrationCounts'
import { markLiveSeriesOccurrences } from '@/dashboard/sessions/series/markLiveSeriesOccurrences'
import {
  getScheduledSessionId,
  scheduledSessionRegistrationUrl,
  scheduledSessionStart,
  type SessionRecord,
} from '@/dashboard/sessions/sessionRecord'
import { webinarsApi } from '@/lib/api/resources/webinarsApi'
import { useMinuteBoundaryClock } from '@/lib/time/useMinuteBoundaryClock'
import { computeEventPageState } from '@/public/model/event-state/computeEventPageState'
import { eventPageRefetchInterval, retryEventPageQuery } from '@/public/model/event-state/eventPageQuery'
import { toInstant } from '@/public/model/eventFields'
import { readWebinarSetting } from '@/public/model/webinar/settingCopies'
import { pendingApprovalsFromStats, useWebinarStats } from '../analytics/webinarStats'

/**
 * A record without a usable date counts as 0, so it loses to any record with a later one.
 */
const changedAt = (record: SessionRecord) =>
  toInstant(firstField(record, 'updatedAt', 'updated_at', 'updated_date')) ?? 0

/** If the public record is older than the session, only its fields about the replay are used. */
function withPublicRecord(session: SessionRecord, shown: AnyRecord | null | undefined): AnyRecord {
  if (!shown) return session
  const { replay_status, replay_access, replay_share_token } = shown
  // With the session changed at 200 and the public record at 100, the middle spread adds nothing
  // and the session's title stays. On equal times the public record wins. The replay fields come
  // last, so they replace the session's even when they are undefined.
  return {
    ...session,
    ...(changedAt(shown) >= changedAt(session) && shown),
    replay_status,
    replay_access,
    replay_share_token,
  }
}

/** All that the manage dialog knows of its webinar, kept fresh. */
export function useManagedWebinar(session: SessionRecord) {
  const id = getScheduledSessionId(session)
  const now = useMinuteBoundaryClock()
  const counts = useWebinarRegistrationCounts(id)
  const stats = useWebinarStats(id)
  const { data: shown } = useQuery({
    queryKey: ['webinar', id],
    queryFn: () => webinarsApi.getPublic(id, { asHost: true }),
    enabled: id !== '',
    retry: retryEventPageQuery,
    refetchInterval: eventPageRefetchInterval,
  })
  // The statistics take precedence, and the separately fetched counts fill in until they have a
  // registration part.
  const registration = stats.data?.registration ?? counts
  const floors = useRegistrationCountFloors(id, registration)
  // An event without registration keeps its approval mode, but doesn't use it.
  const isManual =
    session.require_registration !== false && readWebinarSetting(session, 'approval_mode') !== 'auto'
  // Without floors the number comes from the statistics, or is 0, and is marked as exact rather
  // than a lower bound.
  const waiting = floors?.needApproval ?? { value: pendingApprovalsFromStats(stats.data) ?? 0, floor: false }
  const record = withPublicRecord(session, shown)
  const state = computeEventPageState(record, now.getTime())
  // Of a series whose meeting of today has ended early, the next one counts.
  const [marked = session] = markLiveSeriesOccurrences([session])
  // The title, start and attendee link come from the session, not from the merged record.
  return {
    id,
    now,
    record,
    counts,
    stats,
    isManual,
    /** Null when nobody waits for approval. */
    pending: isManual && waiting.value > 0 && !state.is_cancelled ? waiting : null,
    hasSeatForWaitlist: !state.is_ended && registration != null && hasSeatForWaitlist(registration),
    state,
    title: textOf(session.title),
    start: scheduledSessionStart(marked),
    attendeeLink: scheduledSessionRegistrationUrl(session),
  }
}

export type ManagedWebinar = ReturnType<typeof useManagedWebinar>
