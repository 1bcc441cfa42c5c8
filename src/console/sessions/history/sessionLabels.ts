import { DAY_MS } from '@protocol/durations'
import { numberOf, textOf, trimmedTextOf } from '@protocol/fields'
import type { Translate } from '@/lib/language/translate'
import { toDateText, toTimeText } from '@/lib/time/clockTexts'
import { formatDay, formatMinutes, formatTimeOfDay, formatTimeZoneAbbreviation } from '@/lib/time/formats'
import { serverNow } from '@/lib/time/serverNow'
import { resolveTimeZoneName } from '@/lib/time/timeZones'
import { zonedLocalToIso } from '@/lib/time/wallClock'
import type { MeetingHistorySession } from './historyRequests'

const validOrNull = (date: Date) => (Number.isNaN(date.getTime()) ? null : date)

/** A session's day. Three parts between slashes are month, day and year. */
function parseSessionDate(value: unknown): Date | null {
  if (value instanceof Date) return validOrNull(value)
  if (typeof value === 'number') return value ? validOrNull(new Date(value)) : null
  const written = trimmedTextOf(value)
  const parts = written.split('/').map((part) => Number.parseInt(part, 10))
  const [month = NaN, day = NaN, year = NaN] = parts
  return validOrNull(parts.length === 3 ? new Date(year, month - 1, day) : new Date(written))
}

/** The minutes since midnight of "2:30 PM", "14:30", "14.30" or "14h30"; null for anything else. */
function readClockTime(written: string): number | null {
  const match = /^(\d{1,2})[:h](\d\d)\s*([ap]m)?$/i.exec(written.replace(/^(\d{1,2})\.(\d\d)$/, '$1:$2'))
  if (!match) return null
  const [hour, minute, marker] = [Number(match[1]), Number(match[2]), match[3]?.toLowerCase()]
  if (hour > 23 || minute > 59) return null
  return (marker && hour <= 12 ? (hour % 12) + (marker === 'pm' ? 12 : 0) : hour) * 60 + minute
}

/** A recorded time of day in the interface's language; what cannot be read stays as it is. */
export function formatTimeLabel(value: unknown): string {
  const written = trimmedTextOf(value)
  const minutes = readClockTime(written)
  if (minutes === null) return written
  return formatTimeOfDay(new Date(minutes * 60_000), { timeZone: 'UTC', english: 'en-US' })
}

/** The start time with the zone that it was recorded in. */
export function formatSessionTime({ startDate, startTime, timezone }: MeetingHistorySession, t: Translate) {
  const time = formatTimeLabel(startTime)
  const zone = resolveTimeZoneName(timezone)
  if (!time) return ''
  if (!zone) return `${time} · ${t('Timezone not recorded')}`
  const [day, minutes] = [parseSessionDate(startDate), readClockTime(trimmedTextOf(startTime))]
  const instant =
    day && minutes !== null && zonedLocalToIso(`${toDateText(day)}T${toTimeText(minutes)}`, zone)
  return `${time} ${instant ? formatTimeZoneAbbreviation(instant, zone) : textOf(timezone)}`
}

export function formatRelativeDay(value: unknown, t: Translate, now = serverNow()): string {
  const date = parseSessionDate(value)
  if (!date) return ''
  const days = Math.floor((now - date.getTime()) / DAY_MS)
  if (days < 0) return t('Upcoming')
  if (days < 2) return days === 0 ? t('Today') : t('Yesterday')
  if (days < 7) return t('{count} days ago', { count: days })
  const weeks = Math.floor(days / 7)
  if (days < 30) return weeks === 1 ? t('1 week ago') : t('{count} weeks ago', { count: weeks })
  const months = Math.floor(days / 30)
  if (days < 365) return months === 1 ? t('1 month ago') : t('{count} months ago', { count: months })
  const years = Math.floor(days / 365)
  return years === 1 ? t('1 year ago') : t('{count} years ago', { count: years })
}

/** The start day in the interface's language; what cannot be read stays as it is. */
export const formatSessionDate = (value: unknown): string =>
  formatDay(parseSessionDate(value), { english: 'en-US' }) || textOf(value)

/** A session's length; empty when it is not known. One that is written in words stays as it is. */
export function formatSessionLength({ duration }: MeetingHistorySession): string {
  const minutes = numberOf(duration, NaN)
  if (Number.isNaN(minutes)) return trimmedTextOf(duration)
  return minutes > 0 ? formatMinutes(minutes) : ''
}

export const sessionTitleOf = ({ meetingName, roomName }: MeetingHistorySession, t: Translate): string =>
  trimmedTextOf(meetingName) || trimmedTextOf(roomName) || t('Meeting')
