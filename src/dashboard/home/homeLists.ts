import { DAY_MS } from '@protocol/durations'
import { type AnyRecord, firstText, numberOf } from '@protocol/fields'
import type { Room } from '@/dashboard/rooms/room'
import { seriesOccurrencesBetween } from '@/dashboard/sessions/series/seriesRule'
import * as read from '@/dashboard/sessions/sessionRecord'
import { findSessionRoom, roomIdentifiers, sessionRoomIds } from '@/dashboard/sessions/sessionRooms'
import { text } from '@/lib/language/translate'

type Sessions = readonly read.SessionRecord[]

const SERIES_DAYS = 24
const SOON_MS = 300_000
const HOT_SCORE = 70

/** Whether a session or a room is running. */
export const isLive = (entry: read.SessionRecord): boolean => read.scheduledSessionStatus(entry) === 'live'
const isOpen = (session: read.SessionRecord) => read.isOpenSessionStatus(read.scheduledSessionStatus(session))
const startMs = (session: read.SessionRecord) => read.scheduledSessionStart(session)?.getTime() ?? NaN

/** The sessions that run or are still to come: the live ones first, then by start. */
export const upNextSessions = (sessions: Sessions, now: Date): Sessions =>
  sessions
    .filter(
      (one) =>
        isOpen(one) &&
        startMs(one) &&
        (isLive(one) || Math.max(startMs(one), Number(read.scheduledSessionEnd(one))) > +now),
    )
    .toSorted((one, other) => Number(isLive(other)) - Number(isLive(one)) || startMs(one) - startMs(other))

/** How many sessions are planned for today on the viewer's clock, including those that are over. */
export function countToday(sessions: Sessions, now: Date): number {
  const [from, to] = [new Date(now).setHours(0, 0, 0, 0), new Date(now).setHours(23, 59, 59, 999)]
  const startsToday = (one: read.SessionRecord) =>
    seriesOccurrencesBetween(one, from, to)?.length ?? Number(startMs(one) >= from && startMs(one) <= to)
  return sessions
    .filter((one) => !['draft', 'cancelled'].includes(read.scheduledSessionStatus(one)))
    .reduce((count, one) => count + startsToday(one), 0)
}

/** Live sessions, then the live rooms in which none of them runs. Rehearsals don't count. */
export function liveEntries(sessions: Sessions, rooms: readonly Room[]): Sessions {
  const live = sessions.filter(isLive)
  const covered = new Set(
    live.flatMap((session) => [...sessionRoomIds(session), read.getScheduledSessionId(session)]),
  )
  return [
    ...live,
    ...rooms.filter(
      (room) =>
        isLive(room) && room.isRehearsal !== true && !roomIdentifiers(room).some((id) => covered.has(id)),
    ),
  ]
}

/** How many of the times fall into each of the last 24 days, today last; empty when none does. */
export function perDaySeries(times: readonly (Date | null)[], now: Date): number[] {
  const daysAgo = times.map((time) => (time ? Math.floor((+now - +time) / DAY_MS) : -1))
  const series = Array.from(
    { length: SERIES_DAYS },
    (_, day) => daysAgo.filter((ago) => ago === SERIES_DAYS - 1 - day).length,
  )
  return series.some(Boolean) ? series : []
}

/** How urgent the next session is, to be translated. */
export function nextUpLabel(session: read.SessionRecord, now: Date): string {
  if (isLive(session)) return text('Live now')
  const msAhead = startMs(session) - now.getTime()
  if (msAhead < 0) return text('Due now')
  return msAhead <= SOON_MS ? text('Starting soon') : text('Up next')
}

/**
 * What a host would look over before starting; labels are to be translated. The account view gets no addresses, so it
 * cannot tell whether there is a landing page.
 */
export function checklistOf(
  session: read.SessionRecord,
  rooms: readonly Room[],
  {
    hasStartLink,
    isAccountView,
    hasDefaultKit = false,
  }: { hasStartLink: boolean; isAccountView: boolean; hasDefaultKit?: boolean },
) {
  const hasKit = (record: Room) =>
    firstText(record, 'brand_kit_id', 'brandKitId', 'default_brand_kit_id', 'defaultBrandKitId') !== ''
  const room = findSessionRoom(session, rooms)
  const { reminderEnabled: nested } = { ...(session.notifications as AnyRecord | undefined) }
  const reminder =
    session.reminder_enabled ??
    session.reminderEnabled ??
    session.reminders_enabled ??
    session.remindersEnabled ??
    nested ??
    null
  const page = firstText(
    session,
    'registration_link',
    'registrationLink',
    'registration_page_url',
    'registrationPageUrl',
  )
  const checks: { label: string; ok: boolean }[] = [
    { label: text('Room link'), ok: hasStartLink },
    { label: text('Brand kit'), ok: hasDefaultKit || hasKit(session) || (room !== null && hasKit(room)) },
  ]
  if (read.scheduledSessionType(session) === 'webinar' && !isAccountView)
    checks.push({ label: text('Landing page'), ok: page !== '' })
  if (reminder !== null) checks.push({ label: text('Reminder'), ok: Boolean(reminder) })
  return checks
}

/** The heading of the leads, to be translated. */
export const leadsHeading = (leads: readonly AnyRecord[]): string =>
  leads.some(({ score }) => score !== undefined && score !== null) ? text('Hot leads') : text('Recent leads')

/** Three leads: hot ones where there are any, else the newest. */
export function featuredLeads(leads: readonly AnyRecord[]): AnyRecord[] {
  const hot = leads.filter(({ score }) => numberOf(score) >= HOT_SCORE)
  return (hot.length > 0 ? hot : leads).slice(0, 3)
}
