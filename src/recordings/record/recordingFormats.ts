import { numberOf } from '@protocol/fields'
import { getIntlLocale } from '@/lib/language/activeLocale'
import { oneDecimal } from '@/lib/language/oneDecimal'
import { formatDateInTimeZone, formatDay, formatMinuteClock, formatPlaybackTime } from '@/lib/time/formats'

const MB = 1024 * 1024
const GB = 1024 * MB

/** A length such as "1h 0m 5s"; "--" when it is not known. */
export function formatRecordingDuration(value: unknown): string {
  const length = numberOf(value, -1)
  if (length < 0) return '--'
  if (length < 1) return length === 0 ? '< 1m' : '< 1s'
  const whole = Math.round(length)
  const [hours, minutes, seconds] = [Math.floor(whole / 3600), Math.floor(whole / 60) % 60, whole % 60]
  if (hours > 0) return `${hours}h ${minutes}m ${seconds}s`
  return minutes > 0 ? `${minutes}m ${seconds}s` : `${seconds}s`
}

export function formatFileSize(bytes = 0): string {
  if (bytes >= GB) return `${oneDecimal(bytes / GB)} GB`
  // A short recording weighs something, too.
  const isSmall = bytes > 0 && bytes < MB
  return `${isSmall ? oneDecimal(Math.max(0.1, bytes / MB)) : (bytes / MB).toFixed(0)} MB`
}

/** A date such as "Tue, Mar 4, 2025" in the interface's language; empty for none. */
export function formatRecordingDate(date: unknown, { includeWeekday = true } = {}): string {
  const form = { weekday: 'short', month: 'short', day: 'numeric', year: 'numeric' } as const
  return includeWeekday
    ? formatDateInTimeZone(date, undefined, form, getIntlLocale('en-US'))
    : formatDay(date, { english: 'en-US' })
}

/** "1:05", "75:03" */
export const formatTranscriptSeconds = (seconds: number | null | undefined): string =>
  formatMinuteClock(seconds)

/** The same for milliseconds, with hours from one hour on. */
export const formatTranscriptClock = (ms: number | null | undefined): string =>
  formatPlaybackTime(numberOf(ms) / 1000)

const END_TOLERANCE_SECONDS = 0.05

/** The position of a player. It never passes the length that the player shows, and reads exactly that at the end. */
export function formatElapsedTime(position: number, mediaDuration: number, knownDuration: number): string {
  if (!knownDuration || !Number.isFinite(position) || position <= 0) return '0:00'
  const isAtEnd = mediaDuration > 0 && position >= mediaDuration - END_TOLERANCE_SECONDS
  return formatPlaybackTime(isAtEnd ? knownDuration : Math.min(position, knownDuration))
}
