import { type AnyRecord, textOf } from '@protocol/fields'
import { toSnakeCase } from '@protocol/recordKeys'
import type { RegistrantBlock, WebinarBlock } from '@protocol/webhooks'
import { type EventRecord, sessionsIn } from '../../events/eventRecords'
import { readSchedule, shownStartOf, titleOf } from '../../events/eventSettings'
import { personalLinkOf } from '../../events/registrations/personalLinks'
import { hasSeat, registrationsIn, type StoredRegistration } from '../../events/registrations/registration'
import type { PlatformEvent } from '../../ground/events'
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
const INNER_FIELDS = new Set(['channel', 'agoraUid', 'lastSeenAt', 'personKey'])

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
