import { type AnyRecord, textOf } from '@protocol/fields'
import { toSnakeCase } from '@protocol/recordKeys'
import type { RegistrantBlock, WebinarBlock } from '@protocol/webhooks'
import { type EventRecord, readFirstText, sessionsIn } from '../../events/eventRecords'
import { readSchedule, shownStartOf, titleOf } from '../../events/eventSettings'
import { personalLinkOf } from '../../events/registrations/personalLinks'
import { hasSeat, registrationsIn, type StoredRegistration } from '../../events/registrations/registration'
import type { PlatformEvent } from '../../ground/events'
import { within } from '../../ground/storage/conditions'
import type { Platform } from '../../platform'

/** A session as outside systems know it; of a series, the occurrence that comes next. */
export function describeWebinar({ clock }: Platform, session: EventRecord): WebinarBlock {
  const { startMs, zone } = readSchedule(session)
  const start = shownStartOf(session, clock.now()) ?? startMs
  return {
    id: session.id,
    title: titleOf(session),
    starts_at: start ? new Date(start).toISOString() : null,
    timezone: zone,
  }
}

/** A person as outside systems know them. The host's private note stays out, and so does a link that opens nothing. */
export function describeRegistrant(platform: Platform, registration: StoredRegistration): RegistrantBlock {
  const { id, name, firstName, lastName = '', email, phone = '', status, approvalStatus } = registration
  const { host_note: _note, ...answers } = registration.customFields ?? {}
  return {
    id,
    name,
    firstName,
    lastName,
    email,
    phone,
    status: hasSeat(registration) ? 'approved' : status,
    approval_status: approvalStatus,
    customFields: answers,
    custom_fields: answers,
    join_link: hasSeat(registration) ? personalLinkOf(platform, registration) : null,
    external_id: registration.externalId ?? null,
  }
}

/** Fields that only the platform's own families need. */
const INNER_FIELDS = new Set(['channel', 'agoraUid', 'lastSeenAt', 'personKey', 'isPageClosed'])

/** The `data` of an event's delivery. */
export function describeEvent(platform: Platform, { name, data }: PlatformEvent): AnyRecord {
  const registration = name.includes('registra') ? registrationsIn(platform).get(textOf(data.id)) : null
  if (registration) {
    const registrant = describeRegistrant(platform, registration)
    const { id, join_link, external_id } = registrant
    const webinar = describeWebinar(platform, sessionsIn(platform).need(registration.webinarId))
    return { id, join_link, external_id, registrant, webinar }
  }
  return Object.fromEntries(
    Object.entries(data)
      .filter(([field]) => !INNER_FIELDS.has(field))
      .map(([field, value]) => [field === 'sessionId' ? 'meeting_id' : toSnakeCase(field), value]),
  )
}

const ATTENDEES_AT_ONCE = 100

/** Null if nobody knows it: to an open event, people may also have come without their own link. */
function attendedOf({ attendedLive, isNoShow }: StoredRegistration): boolean | null {
  if (attendedLive) return true
  return isNoShow ? false : null
}

/**
 * The `data` of a delivery that tells who has attended a session: some people with a seat, the newest
 * first. `next` is where the next delivery goes on.
 */
export function describeAttendance(platform: Platform, session: EventRecord, before?: string) {
  const people = registrationsIn(platform).list(
    { webinarId: session.id, id: within({ before }) },
    { descending: true, limit: ATTENDEES_AT_ONCE },
  )
  const attendees = people.filter(hasSeat).map((one) => ({
    id: one.id,
    name: one.name,
    email: one.email,
    external_id: one.externalId ?? null,
    attended: attendedOf(one),
    joined_at: one.firstJoinedAt ?? null,
    duration: one.totalDurationSeconds ?? 0,
  }))
  return {
    data: {
      webinar_id: session.id,
      // The webinar's own start may already be that of the next date.
      started_at: readFirstText(session, 'started_at') || null,
      webinar: describeWebinar(platform, session),
      attendees,
    },
    next: people.length === ATTENDEES_AT_ONCE ? people.at(-1)?.id : undefined,
  }
}
