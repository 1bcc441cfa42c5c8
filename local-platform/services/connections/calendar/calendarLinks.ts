import type { GoogleCalendar } from '@protocol/connections'
import { textOf } from '@protocol/fields'
import { type EventRecord, sessionsIn, STILL_TO_COME } from '../../../events/eventRecords'
import { inPieces } from '../../../ground/inPieces'
import { recordKind } from '../../../ground/storage/records'
import type { Platform } from '../../../platform'
import { describeWebinar } from '../../webhooks/eventPayloads'
import { handOver, OUTSIDE_ITEMS } from '../standIns'

interface CalendarLink {
  accountEmail: string
  calendarId: string
  needsReauth: boolean
}

export const CALENDAR_LINKS = recordKind<CalendarLink>('calendar-link')

/** The calendars of each account at the local replacement of Google. */
export const CALENDARS: readonly GoogleCalendar[] = [
  { id: 'primary', summary: 'Personal', primary: true },
  { id: 'events', summary: 'Events' },
]

/** The workspace's link. Once Google has refused it, it needs a new consent. */
export function findCalendarLink({ records, faults }: Platform, ownerId: string) {
  const links = records.of(CALENDAR_LINKS)
  const link = links.find({ ownerId })
  return link && faults.switched('calendar.expired') ? links.update(link.id, { needsReauth: true }) : link
}

function syncSession(platform: Platform, ownerId: string, id: string, session: EventRecord | null) {
  const link = findCalendarLink(platform, ownerId)
  if (!link || link.needsReauth) return
  const entry = { service: 'calendar', subject: id } as const
  if (!session || ['draft', 'cancelled'].includes(textOf(session.status)))
    return void platform.records.of(OUTSIDE_ITEMS).removeWhere({ ...entry, ownerId })
  const { title, starts_at: start } = describeWebinar(platform, session)
  const calendar = CALENDARS.find((one) => one.id === link.calendarId)?.summary
  const when = start ? new Date(start).toUTCString() : ''
  handOver(platform, ownerId, { ...entry, title, detail: `${calendar} · ${when}` })
}

/**
 * Puts what is still to come into the chosen calendar. Removes what was called off while the
 * calendar couldn't be reached.
 */
export async function syncUpcoming(platform: Platform, ownerId: string): Promise<void> {
  const { records } = platform
  const sessions = sessionsIn(platform)
  const ids = sessions.listPieces({ anyOf: STILL_TO_COME.anyOf, ownerId }).flat()
  // Works in pieces, because a clinic may have thousands of sessions.
  await inPieces(ids, 50, (some) =>
    records.transaction(() => some.map((id) => syncSession(platform, ownerId, id, sessions.get(id)))),
  )
}

/** Keeps linked calendars in step with the schedule. */
export function followSchedule(platform: Platform) {
  platform.events.on(['record.created', 'record.updated', 'record.deleted'], ({ ownerId, data }) => {
    const id = textOf(data.id)
    if (data.kind === 'scheduled-meeting') syncSession(platform, ownerId, id, sessionsIn(platform).get(id))
  })
}
