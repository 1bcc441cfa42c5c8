/*
 * Puts webinars of one host straight into the store, upcoming, draft, cancelled and completed,
 * with times counted from the platform's clock. One local helper creates a session, and the other
 * registers a person for it and mails them. A webinar has to be stored before its registrants,
 * because each registration looks it up by its id.
 */
import { HOUR_MS } from '@protocol/durations'
import type { Platform } from '../platform'
import { ROOMS } from '../workspace/rooms/roomRecord'
import { sessionsIn } from './eventRecords'
import { mailRegistrant } from './mails/registrantMails'
import { addRegistration } from './registrations/register'

/** Webinars in several states. Those who registered find their personal links in the outbox. */
export function seedEvents(platform: Platform, hostId: string) {
  // If no room has this permalink, the webinars are still created, with an undefined roomId.
  const room = platform.records.of(ROOMS).find({ roomPermalink: 'show' })
  const at = (hours: number) => platform.clock.isoIn(hours * HOUR_MS)
  // The extra fields are spread last, so they win over the defaults.
  const add = (title: string, status: string, startsInHours: number, more: object = {}) =>
    sessionsIn(platform).create({
      ownerId: hostId,
      title,
      status,
      sessionType: 'webinar',
      roomId: room?.id,
      scheduledStart: at(startsInHours),
      scheduledEnd: at(startsInHours + 1),
      durationMinutes: 60,
      timezone: 'Europe/Berlin',
      requireRegistration: true,
      ...more,
    })
  const register = (webinarId: string, name: string, status: string) => {
    const person = { firstName: name, email: `${name.toLowerCase()}@example.com` }
    const registration = addRegistration(platform, sessionsIn(platform).need(webinarId), person, status)
    mailRegistrant(platform, registration, 'link')
  }

  const tour = add('Product tour', 'scheduled', 24)
  register(tour.id, 'Rita', 'registered')
  register(tour.id, 'Paul', 'pending_approval')
  register(tour.id, 'Wanda', 'waitlisted')
  register(add('Winter sale', 'cancelled', 48).id, 'Carl', 'registered')
  add('Spring plans', 'draft', 72)
  // The webinars started 24 hours ago and last one, so this equals their scheduledEnd: -24 + 1 =
  // -23.
  const ended = { endedAt: at(-23), replayStatus: 'ready' }
  add('Studio basics', 'completed', -24, { ...ended, replayAccess: 'registration' })
  add('Open house', 'completed', -24, { ...ended, replayAccess: 'open', replayShareToken: 'open-house' })
}
