/*
 * Fills one host's calendar with sample sessions, placed relative to the platform's clock so that
 * some are over and others still to come. Each passes through the local plan helper into
 * storeSession, like sessions created by a request. Rooms are looked up by name among the host's
 * own, so they must exist beforehand. Two sessions are then updated directly in the records,
 * because they need fields that are set after storing.
 */
import { DAY_MS } from '@protocol/durations'
import type { AnyRecord } from '@protocol/fields'
import { zonedDayOf, zonedLocalToIso } from '@/lib/time/wallClock'
import { USERS } from '../../accounts/users/users'
import type { Platform } from '../../platform'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { sessionsIn } from '../eventRecords'
import { statusFields, storeSession } from './storeSession'

const ZONE = 'America/New_York'

/**
 * The address uses only the first name in lower case, so two people with the same first name would
 * share one.
 */
const people = (...names: string[]) =>
  names.map((name) => ({
    name,
    email: `${name.split(' ')[0]?.toLowerCase()}@lumen.example`,
    status: 'pending',
  }))

/** Some weeks of a host's calendar: series, single meetings, a live stream, and webinars with other people on stage. */
export function seedSchedule(platform: Platform, hostId: string) {
  const { records, clock } = platform
  // Offsets count from now. The weekly series starts at -18 and excludes 17, which is 35 days or
  // five weeks later and so one of its own dates.
  const dayIn = (days: number) => zonedDayOf(clock.now() + days * DAY_MS, ZONE)
  const at = (day: string, time: string) => zonedLocalToIso(`${day}T${time}`, ZONE)
  const roomId = (name: string) => records.of(ROOMS).find({ name, ownerId: hostId })?.id
  const plan = (title: string, scheduledStart: string | null, more: AnyRecord, ownerId = hostId) => {
    const { name: hostName, email: hostEmail } = records.of(USERS).need(ownerId)
    const fields = {
      title,
      scheduledStart,
      sessionType: 'meeting',
      timezone: ZONE,
      durationMinutes: 60,
      hostName,
      hostEmail,
    }
    // The spread of more comes last, so a session can replace the defaults, such as 30 minutes
    // instead of 60.
    return storeSession(platform, { ownerId, createdBy: ownerId }, { ...fields, ...more })
  }
  // The end counts from now, not from the first date: 270 days for a series begun 18 days ago
  // spans 288.
  const series = (frequency: string, days: number) => ({
    recurringEvent: true,
    frequency,
    recurrenceEndDate: dayIn(days),
  })
  const webinar = { sessionType: 'webinar', requireRegistration: true }

  // Nine months always hold a change of the clocks.
  plan('Weekly product sync', at(dayIn(-18), '09:00'), {
    ...series('weekly', 270),
    excludedDates: [dayIn(17)],
    durationMinutes: 30,
    roomId: roomId('Team Standup'),
    description: 'What shipped, what is next, and what is in the way.',
    invitees: people('Maya Chen', 'Jonas Weber', 'Priya Nair'),
  })
  const today = new Date(clock.now())
  // Day 0 of the next month is the last day of this one, also in December, where month 12 rolls
  // into the next year.
  const monthEnd = new Date(Date.UTC(today.getUTCFullYear(), today.getUTCMonth() + 1, 0))
    .toISOString()
    .slice(0, 10)
  plan('Month-end review', at(monthEnd, '16:00'), {
    ...series('monthly_last_day', 365),
    roomId: roomId('Board Room'),
    autoRecord: true,
    invitees: people('Elena Rossi', 'Tom Becker'),
  })
  plan('Demo for Harbor & Pine', at(dayIn(2), '11:30'), {
    durationMinutes: 45,
    roomId: roomId('Sales Demos'),
    invitees: people('Sofia Marques'),
  })
  plan('Design critique', at(dayIn(3), '14:00'), {
    roomId: roomId('Design Workshop'),
    requireRegistration: true,
    capacityLimit: 12,
  })
  plan('Friday Live: behind the release', at(dayIn(6), '12:00'), {
    sessionType: 'live_stream',
    roomId: roomId('Friday Live'),
  })
  plan('Ask the founders', at(dayIn(9), '13:00'), {
    ...webinar,
    roomId: roomId('Customer Academy'),
    coHostEmails: ['cole@example.com'],
    presenterEmails: ['nora@example.com'],
    allowCoHostsStart: false,
  })

  const sessions = sessionsIn(platform)
  const kickOff = plan('Kick-off with Alder Health', at(dayIn(-9), '10:00'), {
    roomId: roomId('Sales Demos'),
  })
  // The plan gave only a start and a length, so the end comes from the stored record.
  sessions.update(kickOff.id, { ...statusFields('completed'), endedAt: kickOff.scheduledEnd })
  const classic = plan('Partner briefing', at(dayIn(20), '10:00'), {
    ...webinar,
    roomId: roomId('Customer Academy'),
  })
  // The session list in sessionRoutes asks for isClassic null, so this webinar is left out there.
  sessions.update(classic.id, { isClassic: true })
}
