import { type AnyRecord, firstField, listOf, recordOf, trimmedTextOf } from '@protocol/fields'
import { apiClient } from '@/lib/api/apiClient'
import { firstId, registeredAtOf, type WebinarRegistration } from './attendee'

const PAGE_SIZE = 500

const EVENT_ID_FIELDS = [
  'id',
  '_id',
  'eventId',
  'event_id',
  'webinar_id',
  'webinarId',
  'meeting_id',
  'meetingId',
  'scheduled_meeting_id',
  'scheduledMeetingId',
  // People who register on an event page are filed under the session that it announces.
  'linked_meeting_id',
]
const LOOKUP_FIELDS = ['webinar_id', 'eventId', 'scheduled_meeting_id', 'meeting_id', 'folder_id']

/** The ids under which registrations for an event may be filed. */
export const eventRegistrationKeys = (event: Readonly<AnyRecord>): string[] => [
  ...new Set(EVENT_ID_FIELDS.map((name) => firstId(event, name)).filter(Boolean)),
]

/** Every registration that matches, newest first, however many pages that takes. */
export async function loadRegistrations(query: object): Promise<WebinarRegistration[]> {
  // By id: when somebody registers between two requests, one row comes with both pages.
  const found = new Map<string, WebinarRegistration>()
  for (let skip = 0; ; skip += PAGE_SIZE) {
    const page = await apiClient.entities.WebinarRegistration.filter(query, '-registeredAt', PAGE_SIZE, skip)
    const countBefore = found.size
    page.forEach((one, index) => found.set(firstId(one, 'id', '_id') || `row-${skip + index}`, one))
    if (page.length < PAGE_SIZE || found.size === countBefore) return [...found.values()]
  }
}

function embeddedRegistrations(event: Readonly<AnyRecord>): WebinarRegistration[] {
  const eventKey = firstId(event, 'id', '_id', 'webinar_id', 'webinarId')
  return listOf(firstField(event, 'registeredUsers', 'registered_users'))
    .map(recordOf)
    .map((one, index) => {
      const madeUpId = `embedded-${trimmedTextOf(one.email) || index}`
      return {
        ...one,
        id: firstId(one, 'id', '_id') || madeUpId,
        _id: firstId(one, '_id', 'id') || madeUpId,
        _embeddedOnly: true,
        webinar_id: one.webinar_id || eventKey,
        scheduled_meeting_id: one.scheduled_meeting_id || eventKey,
      }
    })
}

function mergeKeyOf(registration: WebinarRegistration): string {
  const email = trimmedTextOf(registration.email).toLowerCase()
  return email ? `${firstId(registration, ...LOOKUP_FIELDS)}:${email}` : firstId(registration, 'id', '_id')
}

/** Everybody who registered for an event, once each and newest first. It fails only when every lookup does. */
export async function loadEventRegistrations(event: Readonly<AnyRecord>): Promise<WebinarRegistration[]> {
  const lookups = eventRegistrationKeys(event).flatMap((id) =>
    LOOKUP_FIELDS.map((field) => loadRegistrations({ [field]: id })),
  )
  const answers = await Promise.allSettled(lookups)
  const failures = answers.filter((answer) => answer.status === 'rejected')
  if (failures[0] && failures.length === answers.length) throw failures[0].reason

  const stored = answers.flatMap((answer) => (answer.status === 'fulfilled' ? answer.value : []))
  const merged = new Map<string, WebinarRegistration>()
  for (const registration of [...stored, ...embeddedRegistrations(event)]) {
    const key = mergeKeyOf(registration)
    if (key && !merged.has(key)) merged.set(key, registration)
  }
  return [...merged.values()].toSorted(
    (one, other) => (registeredAtOf(other) ?? 0) - (registeredAtOf(one) ?? 0),
  )
}
