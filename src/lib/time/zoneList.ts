import { getUiLocale } from '@/lib/language/activeLocale'
import { describeTimeZone, normalizeZoneSearch, type TimeZoneEntry } from './describeTimeZone'
import { COMMON_TIME_ZONES } from './zoneNames'

const HALF_HOUR_MS = 1_800_000

/** Offsets change only at a full or half hour: until the next one, lists stay valid. */
export const getHalfHour = (date: Date): number => Math.floor(date.getTime() / HALF_HOUR_MS)

export const toHalfHourStart = (halfHour: number): Date => new Date(halfHour * HALF_HOUR_MS)

/**
 * Descriptions made since the last half hour, in the interface's language. They are kept, because
 * describing all of some 400 zones takes a moment.
 */
const latest = {
  halfHour: NaN,
  locale: '',
  described: new Map<string, TimeZoneEntry>(),
  list: [] as readonly TimeZoneEntry[],
}

function startHalfHour(date: Date): void {
  const halfHour = getHalfHour(date)
  const locale = getUiLocale()
  if (latest.halfHour === halfHour && latest.locale === locale) return
  Object.assign(latest, { halfHour, locale, described: new Map(), list: [] })
}

function describeOnce(name: string, date: Date): TimeZoneEntry {
  const known = latest.described.get(name)
  const entry = known ?? describeTimeZone(name, date)
  if (!known) latest.described.set(name, entry)
  return entry
}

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
    const entry = describeOnce(name, date)
    if (!byKey.has(entry.key)) byKey.set(entry.key, entry)
  }
  const { compare } = new Intl.Collator()
  return [...byKey.values()].sort((a, b) => a.minutes - b.minutes || compare(a.city, b.city))
}

/** All zones from west to east; one list for all pickers. */
export function listTimeZones(date = new Date()): readonly TimeZoneEntry[] {
  startHalfHour(date)
  if (latest.list.length === 0) latest.list = makeList(date)
  return latest.list
}

/**
 * Describes the zones while the page has nothing else to do, so that their list opens at once.
 * Returns the function that stops this.
 */
export function prepareTimeZones(date: Date): () => void {
  if (typeof requestIdleCallback !== 'function') return () => {}
  const names = getZoneNames().values()
  const run: IdleRequestCallback = (deadline) => {
    startHalfHour(date)
    while (deadline.timeRemaining() > 2) {
      const next = names.next()
      if (next.done) return
      describeOnce(next.value, date)
    }
    handle = requestIdleCallback(run)
  }
  let handle = requestIdleCallback(run)
  return () => cancelIdleCallback(handle)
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
