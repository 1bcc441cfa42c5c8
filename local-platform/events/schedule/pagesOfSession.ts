import type { AnyRecord } from '@protocol/fields'
import { normalizeCapacity } from '@/public/model/webinar/settingReaders'
import type { Platform } from '../../platform'
import { type EventRecord, eventPagesIn, readFirstText, readFirst, sessionsIn } from '../eventRecords'
import { readSchedule } from '../eventSettings'
import { countRegistrations } from '../registrations/seats'

/** The fields that a page copies from its session. */
const SHOWN_OF_SESSION = {
  name: 'title',
  title: 'title',
  dateTimeStart: 'scheduledStart',
  durationMinutes: 'durationMinutes',
  timezone: 'timezone',
  capacityTotal: 'capacityLimit',
  visibility: 'visibility',
}

/**
 * What an event of the event form also shares with its session. Campaigns have texts and pictures
 * of their own. If the campaign wizard has saved such an event, its subheadline repeats the
 * description.
 */
const SHOWN_OF_OWN_SESSION = {
  ...SHOWN_OF_SESSION,
  description: 'description',
  heroSubheadline: 'description',
  requireRegistration: 'requireRegistration',
  coverImageUrl: 'registrationHeroImageUrl',
}

/** The seats that an event has left; null without a limit. */
export function countSeatsLeft(platform: Platform, page: AnyRecord): number | null {
  const total = normalizeCapacity(readFirst(page, 'capacity_total'))
  const session = sessionsIn(platform).get(readFirstText(page, 'linked_meeting_id'))
  const taken = session ? countRegistrations(platform, session).seats.taken : 0
  return total === null ? null : Math.max(0, total - taken)
}

/**
 * Pages of earlier versions only name the room of their session, and have its time. Links them to the
 * session, which would lose them by moving.
 */
function linkEarlierPages(platform: Platform, session: EventRecord) {
  const pages = eventPagesIn(platform)
  const [roomId, { startMs }] = [readFirstText(session, 'room_id'), readSchedule(session)]
  if (!roomId || startMs === null) return
  for (const page of pages.list({ ownerId: session.ownerId, linkedMeetingId: roomId }))
    if (readSchedule(page).startMs === startMs) pages.update(page.id, { linkedMeetingId: session.id })
}

/**
 * Updates the pages that showed the session's old data, so that visitors don't come at the old
 * time.
 */
export function followOnPages(platform: Platform, before: EventRecord, after: EventRecord) {
  linkEarlierPages(platform, before)
  const pages = eventPagesIn(platform)
  for (const page of pages.list({ ownerId: after.ownerId, linkedMeetingId: after.id })) {
    const isOwnSession = page.ownSessionId === after.id && !page.landingPageSlug
    const stale = Object.entries(isOwnSession ? SHOWN_OF_OWN_SESSION : SHOWN_OF_SESSION).filter(
      // An empty text is stored as null in some fields.
      ([shown, field]) => (page[shown] || null) === (before[field] || null) && before[field] !== after[field],
    )
    if (stale.length === 0) continue
    const changes = Object.fromEntries(stale.map(([shown, field]) => [shown, after[field]]))
    pages.update(page.id, {
      ...changes,
      capacityRemaining: countSeatsLeft(platform, { ...page, ...changes }),
    })
  }
}
