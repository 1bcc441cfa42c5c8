import { tzOffset } from '@date-fns/tz/tzOffset'
import { DAY_MS } from '@protocol/durations'
import type { Instant } from './formats'
import { normalizeTimezoneName } from './zonePreference'

/**
 * The time that clocks in a zone show, stored as the UTC time with the same digits. Adding days
 * keeps the time of day, even over a clock change.
 */
export type WallTime = number

const usableZones = new Map<string, string>()

/** The zone of a session's record as the functions here take it; UTC for an unknown or missing one. */
export function normalizeZoneName(zone: string | null | undefined): string {
  const name = zone ?? ''
  const known = usableZones.get(name)
  if (known) return known
  const usable = normalizeTimezoneName(name, true) ?? 'UTC'
  usableZones.set(name, usable)
  return usable
}

/** How far the clocks of a zone are ahead of UTC at an instant, in milliseconds. */
export function zoneOffsetAt(instant: Instant, zone: string | null | undefined): number {
  return (tzOffset(normalizeZoneName(zone), new Date(instant)) || 0) * 60_000
}

export const toWallTime = (instantMs: number, zone: string): WallTime =>
  instantMs + zoneOffsetAt(instantMs, zone)

/**
 * The instant at which clocks show a time. A clock change skips some times: for those, each pass
 * changes the side of the gap. 02:30 in New York becomes 01:30 with two passes, 03:30 with three.
 */
export function wallTimeToInstant(wallTime: WallTime, zone: string, passes: 2 | 3 = 2): number {
  let instant = wallTime
  for (let pass = 0; pass < passes; pass += 1) instant = wallTime - zoneOffsetAt(instant, zone)
  return instant
}

const toIso = (instantMs: number): string | null =>
  Number.isNaN(new Date(instantMs).getTime()) ? null : new Date(instantMs).toISOString()

const LOCAL_TEXT = /^(\d+)-(\d+)-(\d+)(?:T(\d*)(?::(\d*))?.*)?$/

interface LocalParts {
  year: number
  month: number
  day: number
  /** Undefined for a text without a time, NaN for one whose time breaks off. */
  hour?: number
  minute?: number
}

function readLocal(text: string | null | undefined): LocalParts | null {
  const [, year, month, day, hour, minute] = LOCAL_TEXT.exec(text ?? '') ?? []
  if (!year || !month || !day) return null
  const parts = { year: Number(year), month: Number(month), day: Number(day) }
  return hour === undefined
    ? parts
    : { ...parts, hour: parseInt(hour, 10), minute: parseInt(minute ?? '', 10) }
}

const isWithin = (value: number, least: number, most: number) => value >= least && value <= most

const isRealTime = ({ month, day, hour = 0, minute = 0 }: LocalParts): boolean =>
  isWithin(month, 1, 12) && isWithin(day, 1, 31) && isWithin(hour, 0, 23) && isWithin(minute, 0, 59)

function localToIso({ year, month, day, hour, minute }: LocalParts, zone: string): string | null {
  return toIso(wallTimeToInstant(Date.UTC(year, month - 1, day, hour || 0, minute || 0), zone))
}

/** The instant of a form's time ("2025-03-04T09:30", or a day alone) in a zone; null if invalid. */
export function zonedLocalToIso(text: string | null | undefined, zone: string): string | null {
  const parts = readLocal(text)
  return parts && isRealTime(parts) ? localToIso(parts, zone) : null
}

/** As `zonedLocalToIso`, but a missing or half typed time counts as 0. */
export function zonedLocalToIsoLenient(text: string | null | undefined, zone: string): string | null {
  const parts = readLocal(text)
  return parts && localToIso(parts, zone)
}

/** An instant as a form's time in a zone ("2025-03-04T09:30"); empty if invalid. */
export function isoToZonedLocal(instant: Instant | null | undefined, zone: string): string {
  if (!instant) return ''
  return toIso(toWallTime(new Date(instant).getTime(), zone))?.slice(0, 16) ?? ''
}

/** "2025-03-04": the calendar day of an instant in a zone; empty if invalid. */
export const zonedDayOf = (instant: Instant | null | undefined, zone: string): string =>
  isoToZonedLocal(instant, zone).slice(0, 10)

/** Reads an instant. A text without an offset is the time on clocks in the zone. NaN if invalid. */
export function readZonedInstant(value: unknown, zone: string): number {
  if (typeof value === 'number') return value
  if (typeof value !== 'string') return NaN
  const text = value.trim().replace(' ', 'T')
  if (/T[^T]*(?:Z|[+-]\d{2}:?\d{2})$/i.test(text)) return Date.parse(text)
  return wallTimeToInstant(Date.parse(text.includes('T') ? `${text}Z` : text), zone)
}

/** The same time of day some calendar days later (or earlier) in a zone; null if invalid. */
export function shiftDaysInZone(instant: Instant, days: number, zone: string): string | null {
  const target = toWallTime(new Date(instant).getTime(), zone) + days * DAY_MS
  // Around a clock change the target may exist twice or not at all, so the offsets of the day
  // before and the day after are tried.
  const candidates = [-DAY_MS, DAY_MS].map((aside) => target - zoneOffsetAt(target + aside, zone))
  const fitting = candidates.filter((candidate) => toWallTime(candidate, zone) === target)
  return toIso(fitting.length > 0 ? Math.min(...fitting) : wallTimeToInstant(target, zone))
}
