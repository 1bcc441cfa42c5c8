import { type AnyRecord, firstText, numberOf } from '@protocol/fields'
import { readEventStart } from '@/public/model/event-state/readEventStart'
import { calendarIdOf, toInstant } from '@/public/model/eventFields'

const LONGEST_LINE_OCTETS = 75

/** A webinar as calendars want it. */
interface CalendarEntry {
  id: string
  title: string
  description: string
  start: number
  end: number
  /** The public address of its page. */
  location: string
}

/** Null for a webinar without a time. */
export function readCalendarEntry(webinar: AnyRecord, location: string): CalendarEntry | null {
  const start = toInstant(readEventStart(webinar))
  if (start === null) return null
  const lengthMs = (numberOf(webinar.duration_minutes) || 60) * 60_000
  // The end of a series is that of its first meeting.
  const plannedEnd = webinar.recurringEvent
    ? null
    : toInstant(firstText(webinar, 'scheduled_end', 'scheduledEndTime'))
  const end = plannedEnd ?? start + lengthMs
  if (Number.isNaN(new Date(end).getTime())) return null
  const title = firstText(webinar, 'title', 'name') || 'Event'
  const id = firstText(webinar, 'id', '_id')
  return {
    // The entry of one meeting must not replace that of the whole series, which people get by mail.
    id: webinar.recurringEvent ? `${id}-${start}` : id,
    title,
    description: firstText(webinar, 'description'),
    start,
    end,
    location,
  }
}

const formatIcsUtc = (instant: number): string => new Date(instant).toISOString().replace(/[-:]|\.\d+/g, '')

const escapeIcsText = (text: string): string => text.replace(/[\\,;]/g, '\\$&').replace(/\r\n|[\r\n]/g, '\\n')

/** Continues long lines after a line break and a space, without splitting a character. */
function foldLine(line: string): string {
  const encoder = new TextEncoder()
  let folded = ''
  let octets = 0
  for (const character of line) {
    const size = encoder.encode(character).length
    const isFull = octets + size > LONGEST_LINE_OCTETS
    folded += isFull ? `\r\n ${character}` : character
    octets = (isFull ? 1 : octets) + size
  }
  return folded
}

export function buildWebinarIcs(entry: CalendarEntry, now = Date.now()): string {
  const lines = [
    'BEGIN:VCALENDAR',
    'VERSION:2.0',
    'PRODID:-//Halvo//Studio//EN',
    'BEGIN:VEVENT',
    `UID:${calendarIdOf(entry.id)}`,
    `DTSTAMP:${formatIcsUtc(now)}`,
    `DTSTART:${formatIcsUtc(entry.start)}`,
    `DTEND:${formatIcsUtc(entry.end)}`,
    `SUMMARY:${escapeIcsText(entry.title)}`,
    `DESCRIPTION:${escapeIcsText(entry.description)}`,
    `LOCATION:${escapeIcsText(entry.location)}`,
    'END:VEVENT',
    'END:VCALENDAR',
  ]
  return lines.map((line) => `${foldLine(line)}\r\n`).join('')
}
