/*
 * Narrows a list of attendees by search text, status and type, and builds the update for a status
 * that a host sets by hand. Both parts only compute a result; sending the update is up to the
 * caller. answerText is shared with the CSV export, so an answer is searched in the same form in
 * which it is exported.
 */
import { englishStatusLabel, statusLabel } from '@/dashboard/registrants/model/statusLooks'
import type { EventAttendee } from './attendee'

export interface AttendeeFilters {
  search: string
  /** "all", "manual_override" or a status. */
  status: string
  type: string
}

export const NO_FILTERS: AttendeeFilters = { search: '', status: 'all', type: 'all' }

/**
 * A status that is not listed here counts as approved in manualStatusPatch, for example
 * "attended".
 */
const APPROVAL_BY_STATUS = new Map([
  ['pending_approval', 'pending'],
  ['rejected', 'rejected'],
  ['removed', 'rejected'],
  ['waitlisted', 'waitlisted'],
  ['cancelled', 'cancelled'],
])

/** An answer to one of the event's own questions, as text. */
export function answerText(answer: unknown): string {
  if (answer === null || answer === undefined) return ''
  return typeof answer === 'string' ? answer : JSON.stringify(answer)
}

/**
 * The status can be found by its stored value and by its labels, so "no show" finds "no_show".
 */
const searchTextOf = ({ name, email, company, phone, status, answers }: EventAttendee) =>
  [name, email, company, phone, status, englishStatusLabel(status), statusLabel(status)]
    .concat(Object.values(answers).map(answerText))
    .join(' ')
    .toLowerCase()

/** The attendees that pass the search and both filters. */
export function filterAttendees(
  attendees: readonly EventAttendee[],
  { search, status, type }: AttendeeFilters,
) {
  const wanted = search.trim().toLowerCase()
  // "manual_override" is a flag and not a status: it picks the overridden attendees, whatever
  // their status is.
  const hasStatus = (one: EventAttendee) =>
    status === 'manual_override' ? one.isOverridden : status === 'all' || one.status === status
  const hasType = (one: EventAttendee) => type === 'all' || one.type === type
  const isFound = (one: EventAttendee) => wanted === '' || searchTextOf(one).includes(wanted)
  return attendees.filter((one) => hasStatus(one) && hasType(one) && isFound(one))
}

/** The update by which a host sets a registration's status by hand. */
export const manualStatusPatch = (status: string) => ({
  status,
  approval_status: APPROVAL_BY_STATUS.get(status) ?? 'approved',
  last_status_reason: 'host_dashboard_manual_override',
  manual_status_override: true,
  ...(status === 'rejected' && { rejection_reason: 'Manual dashboard override' }),
})
