import { dateFormatOf } from '@protocol/timeForms'
import { getIntlLocale } from '@/lib/language/activeLocale'
import { getZoneCountries } from './zoneCountries'
import { LEGACY_TIME_ZONE_NAMES, TIME_ZONE_ALIASES } from './zoneNames'

const UTC_NAME = 'Coordinated Universal Time'

/** A zone as people read, compare and search it. */
export interface TimeZoneEntry {
  /** The name that was asked for; a pick gives this one. */
  id: string
  /** The current name of the zone. */
  key: string
  city: string
  region: string
  /** "GMT+5:30" at the given date. */
  offset: string
  /** "India Standard Time" at the given date, in the interface's language; may be empty. */
  longName: string
  /** The offset in minutes. */
  minutes: number
  search: string
  cityKey: string
  aliasKey: string
}

/** Makes typed words and zones comparable: "UTC+05:30", "gmt +5:30", "São Paulo", "sao_paulo". */
export function normalizeZoneSearch(text?: string | null): string {
  return (text ?? '')
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .toLowerCase()
    .replace(/[_/]+/g, ' ')
    .replace(/\butc\b/g, 'gmt')
    .replace(/[−–]/g, '-')
    .replace(/([+-])0(?=\d)/g, '$1')
    .trim()
}

type ZoneNameStyle = 'shortOffset' | 'long' | 'short'

function getZoneName(timeZone: string, date: Date, timeZoneName: ZoneNameStyle, locale = 'en-US'): string {
  try {
    const parts = dateFormatOf(locale, { timeZone, timeZoneName }).formatToParts(date)
    return parts.find((part) => part.type === 'timeZoneName')?.value ?? ''
  } catch {
    return ''
  }
}

const regionNames = new Map<string, Intl.DisplayNames>()

function getCountryNames(zone: string, locale: string): string[] {
  try {
    const names = regionNames.get(locale) ?? new Intl.DisplayNames([locale], { type: 'region' })
    regionNames.set(locale, names)
    return getZoneCountries(zone).map((country) => names.of(country) ?? '')
  } catch {
    return []
  }
}

function parseOffsetMinutes(offset: string): number {
  const match = /^GMT([+-])(\d{1,2})(?::(\d{2}))?$/.exec(offset)
  if (!match) return 0
  const minutes = Number(match[2]) * 60 + Number(match[3] ?? 0)
  return match[1] === '-' ? -minutes : minutes
}

function getPlace(key: string): Pick<TimeZoneEntry, 'city' | 'region'> {
  if (key === 'UTC') return { city: 'UTC', region: UTC_NAME }
  const segments = key.replaceAll('_', ' ').split('/')
  return { city: segments.at(-1) ?? key, region: segments.slice(0, -1).join(' / ') }
}

/** Everything the interface says about a zone at a date (default: now). */
export function describeTimeZone(id: string, date = new Date()): TimeZoneEntry {
  const key = LEGACY_TIME_ZONE_NAMES[id] ?? id
  const { city, region } = getPlace(key)
  // Some browsers write the zero.
  const offset = getZoneName(id, date, 'shortOffset').replace(/^GMT[+-]0$/, 'GMT') || 'GMT'
  const englishName = key === 'UTC' ? UTC_NAME : getZoneName(id, date, 'long')
  const locale = getIntlLocale('en-US')
  const longName = locale === 'en-US' ? englishName : getZoneName(id, date, 'long', locale)
  const shortName = getZoneName(id, date, 'short')
  const aliases = TIME_ZONE_ALIASES[key] ?? ''
  const words = [
    id,
    key,
    city,
    region,
    offset,
    englishName,
    longName,
    shortName,
    ...getCountryNames(key, 'en-US'),
    ...(locale === 'en-US' ? [] : getCountryNames(key, locale)),
    aliases,
  ]
  return {
    id,
    key,
    city,
    region,
    offset,
    longName,
    minutes: parseOffsetMinutes(offset),
    search: normalizeZoneSearch(words.join(' ')),
    cityKey: normalizeZoneSearch(city),
    aliasKey: ` ${normalizeZoneSearch(aliases)} `,
  }
}
