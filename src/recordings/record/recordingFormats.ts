import { numberOf } from '@protocol/fields'
import { getIntlLocale } from '@/lib/language/activeLocale'
import { oneDecimal } from '@/lib/language/oneDecimal'
import { twoDigits } from '@/lib/time/clockTexts'
import { timeOf } from './playbackState'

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
  const time = timeOf(date)
  if (time === null) return ''
  const weekday = includeWeekday ? 'short' : undefined
  return new Date(time).toLocaleDateString(getIntlLocale('en-US'), {
    weekday,
    month: 'short',
    day: 'numeric',
    year: 'numeric',
  })
}

const wholeSeconds = (seconds: number | null | undefined) => Math.max(0, Math.floor(numberOf(seconds)))

/** "m:ss", however many minutes there are. */
export function formatTranscriptSeconds(seconds: number | null | undefined): string {
  const whole = wholeSeconds(seconds)
  return `${Math.floor(whole / 60)}:${twoDigits(whole % 60)}`
}

/** "m:ss", and "h:mm:ss" from one hour on. */
export function formatPlaybackTime(seconds: number | null | undefined): string {
  const whole = wholeSeconds(seconds)
  if (whole < 3600) return formatTranscriptSeconds(whole)
  return `${Math.floor(whole / 3600)}:${formatTranscriptSeconds(whole % 3600).padStart(5, '0')}`
}

/** The same for milliseconds. */
export const formatTranscriptClock = (ms: number | null | undefined): string =>
  formatPlaybackTime(numberOf(ms) / 1000)

const END_TOLERANCE_SECONDS = 0.05

/** The position of a player. It never passes the length that the player shows, and reads exactly that at the end. */
export function formatElapsedTime(position: number, mediaDuration: number, knownDuration: number): string {
  if (!knownDuration || !Number.isFinite(position) || position <= 0) return '0:00'
  const isAtEnd = mediaDuration > 0 && position >= mediaDuration - END_TOLERANCE_SECONDS
  return formatPlaybackTime(isAtEnd ? knownDuration : Math.min(position, knownDuration))
}

/** The UTC day, as files name it. */
export const fileDateOf = (date = new Date()): string => date.toISOString().slice(0, 10)
