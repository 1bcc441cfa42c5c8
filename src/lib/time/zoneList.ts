import { describeTimeZone, normalizeZoneSearch, type TimeZoneEntry } from './describeTimeZone'
import { COMMON_TIME_ZONES } from './zoneNames'

const HALF_HOUR_MS = 1_800_000

/** Offsets only change on the half hour: lists and descriptions made within one are the same. */
export const getHalfHour = (date: Date): number => Math.floor(date.getTime() / HALF_HOUR_MS)

export const toHalfHourStart = (halfHour: number): Date => new Date(halfHour * HALF_HOUR_MS)

let latest: { halfHour: number; entries: readonly TimeZoneEntry[] } | undefined

function getZoneNames(): readonly string[] {
  try {
    return ['UTC', ...Intl.supportedValuesOf('timeZone')]
  } catch {
    return COMMON_TIME_ZONES
  }
}

function makeList(date: Date): readonly TimeZoneEntry[] {
  const byKey = new Map<string, TimeZoneEntry>()
  for (const name of getZoneNames()) {
    const entry = describeTimeZone(name, date)
    if (!byKey.has(entry.key)) byKey.set(entry.key, entry)
  }
  const { compare } = new Intl.Collator()
  return [...byKey.values()].sort((a, b) => a.minutes - b.minutes || compare(a.city, b.city))
}

/** All zones from west to east. Describing some 400 of them takes a moment, so all pickers share one list. */
export function listTimeZones(date = new Date()): readonly TimeZoneEntry[] {
  const halfHour = getHalfHour(date)
  if (latest?.halfHour !== halfHour) latest = { halfHour, entries: makeList(date) }
  return latest.entries
}

function getTier({ cityKey, aliasKey }: TimeZoneEntry, query: string): number {
  if (cityKey === query) return 0
  if (aliasKey.includes(` ${query} `)) return 1
  if (cityKey.startsWith(query)) return 2
  if (aliasKey.includes(` ${query}`)) return 3
  return cityKey.includes(query) ? 4 : 5
}

/** The zones that hold every typed word, the likeliest first. */
export function searchTimeZones(query: string, entries: readonly TimeZoneEntry[]): readonly TimeZoneEntry[] {
  const wanted = normalizeZoneSearch(query)
  if (!wanted) return entries
  const words = wanted.split(/\s+/)
  const scoreOf = (entry: TimeZoneEntry): number =>
    getTier(entry, wanted) * 2 + (entry.aliasKey.trim() ? 0 : 1)
  return entries
    .filter(({ search }) => words.every((word) => search.includes(word)))
    .map((entry) => ({ entry, score: scoreOf(entry) }))
    .sort((a, b) => a.score - b.score)
    .map(({ entry }) => entry)
}
