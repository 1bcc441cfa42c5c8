/*
 * Turns the codes and moments of a handoff into words for the reader. Tables map outcomes,
 * statuses, reasons and event types to sentences that still need translating, with a general
 * wording for codes they don't know. Two functions build timeline lines from an event: one for the
 * history section, one for the log, which words some events differently and takes more detail from
 * the request. The durations are computed from the event list, which is read as running from
 * oldest to newest.
 */
import type { HandoffHistoryEvent, HandoffHistoryRequest, HandoffOutcome } from '@protocol/clinic'
import { EXACT_TIME } from '@protocol/timeForms'
import { text, type Translate } from '@/lib/language/translate'
import { formatDateInTimeZone, formatZonedDayTime } from '@/lib/time/formats'
import { resolveTimeZoneName } from '@/lib/time/timeZones'

/**
 * A Map accepts an undefined key and simply finds nothing, so callers can look up optional codes
 * directly. Unlike a plain object, it also never finds inherited names such as "constructor".
 */
const labels = (table: Record<string, string>): ReadonlyMap<string | undefined, string> =>
  new Map(Object.entries(table))

/**
 * The Record type makes the compiler demand an entry for each outcome. The log's status filter
 * takes its names from here too, so it and the badges agree.
 */
export const OUTCOME_LOOKS: Record<
  HandoffOutcome,
  { label: string; variant: 'success' | 'warning' | 'outline' | 'default' }
> = {
  Completed: { label: text('Completed'), variant: 'success' },
  'Claimed after a drop': { label: text('Claimed after a drop'), variant: 'success' },
  Cancelled: { label: text('Cancelled'), variant: 'outline' },
  'Expired unclaimed': { label: text('Expired unclaimed'), variant: 'warning' },
  'Ended after a drop': { label: text('Ended after a drop'), variant: 'warning' },
  'In progress': { label: text('In progress'), variant: 'default' },
}

const HANDOFF_STATUS_LABELS = labels({
  pending: text('Open{#status}'),
  waiting: text('Claimed'),
  hosting: text('In call'),
  reconnecting: text('Reconnecting'),
  ended: text('Ended'),
  expired: text('Expired'),
  cancelled: text('Cancelled'),
})

/**
 * An unknown or missing status becomes "Saved". Callers must still pass the result through `t`.
 */
export const statusLabelOf = (status: string | undefined): string =>
  HANDOFF_STATUS_LABELS.get(status) ?? text('Saved')

/**
 * Shared by the reason table and the log's line for an expired request whose email failed.
 */
const NOT_SENT = text('Notification could not be sent')

/**
 * A reason without an entry here is left out of the line; it has no general wording.
 */
const HANDOFF_REASON_LABELS = labels({
  email_failed: NOT_SENT,
  doctor_cancelled: text('Cancelled by doctor'),
  call_ended: text('Call ended'),
  session_ended: text('Session ended'),
  specialist_left: text('Specialist left'),
})

const HANDOFF_EVENT_LABELS = labels({
  requested: text('Specialist requested'),
  notification_sent: text('Notification sent'),
  claimed: text('Specialist claimed the call'),
  admission_granted: text('Admission granted'),
  admission_revoked: text('Admission rolled back'),
  joined: text('Specialist joined the call'),
  disconnected: text('Specialist disconnected'),
  reconnected: text('Specialist reconnected'),
  patient_choice: text('Specialist disconnected, patient prompted'),
  patient_identified: text('Patient confirmed'),
  patient_end_requested: text('Patient chose to end the call'),
  patient_end_interrupted: text('Doctor returned while the call was ending'),
  doctor_returned: text('Doctor returned to the call'),
  original_specialist_returned: text('Specialist returned'),
  doctor_left: text('Doctor left the call'),
  patient_requested: text('Patient requested another specialist'),
  patient_ended: text('Call ended by patient'),
  patient_no_response: text('Call ended, no response'),
  patient_unidentified: text('Call ended after a disconnect'),
  reopened: text('Reconnect window ended, request reopened'),
  removed_reopened: text('Specialist removed, request reopened'),
  claim_released: text('Claim released, request reopened'),
  specialist_left: text('Specialist left the call'),
  reopened_notification_sent: text('Reopened notification sent'),
  cancelled: text('Request cancelled'),
  expired: text('Request expired'),
  ended: text('Call ended'),
  earlier_state: text('Earlier saved state'),
})

/**
 * Starts from the full table and replaces three labels. The spread has to come first, since later
 * keys win.
 */
const HANDOFF_LOG_EVENT_LABELS = labels({
  ...Object.fromEntries(HANDOFF_EVENT_LABELS),
  reconnected: text('Specialist rejoined'),
  reopened: text('Handoff reopened'),
  reopened_notification_sent: text('Notification sent'),
})

/**
 * Keeps an event of an unknown type in the timeline instead of dropping it.
 */
const OTHER_EVENT = text('Saved event')

/** The clinic's zone as formatters take it; none means the local one. */
const resolveClinicTimeZone = (zone: string | undefined) => resolveTimeZoneName(zone)

export const formatClinicDateTime = (date: string | undefined, zone?: string): string =>
  formatDateInTimeZone(date, resolveClinicTimeZone(zone), EXACT_TIME)

export const formatHandoffLogTime = (date: string | undefined, zone?: string): string =>
  formatZonedDayTime(date, { timeZone: resolveClinicTimeZone(zone) })

/** "2m 5s"; a dash unless both moments are known and in order. */
function formatHandoffDuration(start = '', end = ''): string {
  // A missing moment defaults to '', which parses to NaN. NaN fails the comparison and so gives
  // the dash, as does an end before the start. From 10:00:00 to 10:02:05 is 125 seconds, or "2m
  // 5s". Minutes don't roll over into hours: 3725 seconds read "62m 5s".
  const seconds = Math.floor((Date.parse(end) - Date.parse(start)) / 1000)
  return seconds >= 0 ? `${Math.floor(seconds / 60)}m ${seconds % 60}s` : '—'
}

/** When the earliest admission was granted that has not been rolled back. */
function handoffAdmissionTime(events: readonly HandoffHistoryEvent[]): string | undefined {
  // Works as a stack: a rollback cancels the latest admission still standing. Granted at A,
  // granted at B, then revoked leaves A. Granted at A, revoked, then granted at B leaves B. A
  // rollback with nothing standing changes nothing.
  const standing: string[] = []
  for (const { type, at } of events) {
    if (type === 'admission_granted') standing.push(at)
    if (type === 'admission_revoked') standing.pop()
  }
  return standing[0]
}

/**
 * The events that close the measured session. A specialist leaving isn't among them, because the
 * call may go on with another one.
 */
const ENDINGS = ['ended', 'patient_ended', 'patient_no_response', 'patient_unidentified']

/**
 * Takes the first claim but the last ending, so after a reopening the claim time still describes
 * the first specialist, and the session runs to the final end. A request that was never claimed,
 * or is still running without an ending, gets a dash for that value.
 */
export const measureHandoff = ({
  requestedAt,
  events,
}: Pick<HandoffHistoryRequest, 'requestedAt' | 'events'>) => ({
  untilClaim: formatHandoffDuration(requestedAt, events.find(({ type }) => type === 'claimed')?.at),
  afterAdmission: formatHandoffDuration(
    handoffAdmissionTime(events),
    events.findLast(({ type }) => ENDINGS.includes(type))?.at,
  ),
})

/** One line of a request's timeline, in the reader's language. */
export interface EventLine {
  label: string
  /**
   * Empty when there is nothing to add to the label.
   */
  detail: string
  time: string
}

/**
 * Falls back to the specialist when no actor was recorded, except for an end or a cancellation:
 * naming the specialist there would suggest that they did it.
 */
const personOf = ({ type, actorName, specialistName }: HandoffHistoryEvent) =>
  actorName || (type === 'ended' || type === 'cancelled' ? '' : specialistName)

export function describeHistoryEvent(t: Translate, event: HandoffHistoryEvent, zone?: string): EventLine {
  const { type, status, claimedAt, reason, at } = event
  // A reason equal to the event's type would only repeat the label, as with `specialist_left` on
  // both.
  const reasonLabel = reason === type ? undefined : HANDOFF_REASON_LABELS.get(reason)
  // A saved state stands for events that weren't recorded one by one, so it tells the status and,
  // if known, the time of the claim. Empty parts are filtered out before joining, so no stray
  // separators appear.
  const earlier =
    type === 'earlier_state'
      ? [t(statusLabelOf(status)), claimedAt && `${t('Claimed')} ${formatClinicDateTime(claimedAt, zone)}`]
      : []
  return {
    label: t(HANDOFF_EVENT_LABELS.get(type) ?? OTHER_EVENT),
    detail: [personOf(event), ...earlier, reasonLabel && t(reasonLabel)].filter(Boolean).join(' · '),
    time: formatClinicDateTime(at, zone),
  }
}

function logDetailOf(
  t: Translate,
  event: HandoffHistoryEvent,
  { doctorName, patientName }: HandoffHistoryRequest,
) {
  // The order of the checks matters: the special cases return first, and only the remaining types
  // reach `personOf`. For doctor and patient events the fallback is the name on the request, not
  // the specialist.
  const { type, reason, actorName } = event
  if (type === 'patient_no_response') return t('Patient did not respond for 3 minutes')
  if (type === 'expired')
    return reason === 'email_failed' ? t(NOT_SENT) : t('No one claimed within 60 seconds')
  // Matches both `notification_sent` and `reopened_notification_sent`.
  if (type.endsWith('notification_sent')) return t('To the handoff email')
  if (type === 'requested' || type === 'doctor_left') return actorName || doctorName
  return type === 'patient_requested' || type === 'patient_ended' ? actorName || patientName : personOf(event)
}

export const describeLogEvent = (
  t: Translate,
  event: HandoffHistoryEvent,
  request: HandoffHistoryRequest,
  zone?: string,
): EventLine => ({
  label: t(HANDOFF_LOG_EVENT_LABELS.get(event.type) ?? OTHER_EVENT),
  detail: logDetailOf(t, event, request) ?? '',
  time: formatHandoffLogTime(event.at, zone),
})
