/*
 * Checks how a zone gets from a raw name to what people see: its description at a date, the list
 * and search built from such descriptions, and the choice between a person's stored zone and the
 * workspace's. Dates are fixed wherever an offset could change with the season. The list is kept
 * between calls for one half hour and one language, so the tests that need a new one change the
 * date or the language.
 */
import { describe, expect, it, vi } from 'vitest'
import { enterLocaleScope } from '@/lib/language/activeLocale'
import { describeTimeZone } from './describeTimeZone'
import { formatZoneClockTime } from './formats'
import { getBrowserTimeZone, normalizeTimeZone } from './timeZones'
import { listTimeZones, searchTimeZones } from './zoneList'
import { normalizeTimezoneName, resolveTimezonePreference } from './zonePreference'

/**
 * One date on each side of the northern clock changes: New York is 300 minutes behind UTC at the
 * first and 240 at the second.
 */
const WINTER = new Date('2025-01-15T12:00:00Z')
const SUMMER = new Date('2025-07-15T12:00:00Z')

it('describes a zone at a date, under its current name', () => {
  // The id stays as it was given, while the key carries the current name, by which the list drops
  // doubles. The minutes are 5 * 60 + 30 = 330.
  expect(describeTimeZone('Asia/Calcutta', WINTER)).toMatchObject({
    id: 'Asia/Calcutta',
    key: 'Asia/Kolkata',
    city: 'Kolkata',
    region: 'Asia',
    offset: 'GMT+5:30',
    minutes: 330,
    longName: 'India Standard Time',
  })
  // No date is passed, so this holds on any day only because the zone stays three hours behind UTC
  // all year.
  expect(describeTimeZone('America/Argentina/Buenos_Aires')).toMatchObject({
    city: 'Buenos Aires',
    region: 'America / Argentina',
    minutes: -180,
  })
  expect(describeTimeZone('America/New_York', SUMMER).minutes).toBe(-240)
  const utc = { city: 'UTC', region: 'Coordinated Universal Time', offset: 'GMT', minutes: 0 }
  expect(describeTimeZone('UTC')).toMatchObject({ ...utc, longName: utc.region })
  // An unknown zone must not throw: it is described with no long name and an offset of zero, and
  // its clock is empty.
  expect(describeTimeZone('Mars/Olympus_Mons')).toMatchObject({ offset: 'GMT', longName: '', minutes: 0 })
  expect(formatZoneClockTime('Mars/Olympus_Mons', WINTER)).toBe('')
})

it.each([
  ['America/Lima', 'America/Lima'],
  ['+03:00', 'Etc/GMT-3'],
  ['-11:00', 'Etc/GMT+11'],
  ['Etc/Unknown', 'UTC'],
  [undefined, 'UTC'],
])(
  'takes a device that reports the zone %s to be in %s, a name with which people can sign',
  (reported, zone) => {
    // The real options are read before the spy is set, so only the zone differs from what the
    // platform reports. Zones named Etc/GMT count the other way round, hence +03:00 becomes
    // Etc/GMT-3.
    const options = { ...new Intl.DateTimeFormat().resolvedOptions(), timeZone: reported as string }
    vi.spyOn(Intl.DateTimeFormat.prototype, 'resolvedOptions').mockReturnValueOnce(options)
    expect(getBrowserTimeZone()).toBe(zone)
  },
)

describe('searching', () => {
  // Made while the tests are being collected, so before the test below that makes the platform's
  // own list fail.
  const zones = listTimeZones(WINTER)
  const find = (query: string) => searchTimeZones(query, zones).map((zone) => zone.city)

  it.each([
    ['nyc', 'New York'],
    ['new york', 'New York'],
    ['são paulo', 'Sao Paulo'],
    ['SAO_PAULO', 'Sao Paulo'],
    ['vietnam', 'Ho Chi Minh'],
    ['est toronto', 'Toronto'],
    ['cet berlin', undefined],
  ])('finds for "%s" first: %s', (query, city) => {
    // When nothing matches, the first item is undefined, as the last row expects: every word has
    // to be found in the same entry.
    expect(find(query)[0]).toBe(city)
  })

  it('understands every way to write an offset', () => {
    for (const query of ['+05:30', 'gmt+5:30', 'UTC+5:30']) expect(find(query)).toContain('Kolkata')
    // This query has a true minus sign, not the hyphen of a keyboard.
    expect(find('−03')).toContain('Buenos Aires')
    // UTC comes first because its city is the whole query, which ranks above any other kind of
    // match.
    expect(find('utc').slice(0, 2)).toEqual(['UTC', 'London'])
  })

  it('lists each zone once, from west to east', () => {
    expect(zones.filter((zone) => zone.key === 'Asia/Kolkata')).toHaveLength(1)
    expect(zones.map((zone) => zone.minutes)).toEqual(
      zones.map((zone) => zone.minutes).toSorted((a, b) => a - b),
    )
    // One minute later is still the half hour from 12:00 to 12:30, so the very same list must come
    // back, not an equal one.
    expect(listTimeZones(new Date(WINTER.getTime() + 60_000))).toBe(zones)
  })

  it('names the zones in the language that the interface has by now, and finds them by it', () => {
    const leave = enterLocaleScope({ depth: 1, locale: 'es' })
    const inSpanish = listTimeZones(WINTER)
    // Leaves the Spanish scope before the checks. The search below still works, as it reads only
    // the entries it is given.
    leave()
    expect(inSpanish.find((zone) => zone.key === 'Asia/Tokyo')?.longName).toBe('hora estándar de Japón')
    const found = ['Alemania', 'Reino Unido', 'Nueva York'].map(
      (query) => searchTimeZones(query, inSpanish)[0]?.city,
    )
    expect(found).toEqual(['Berlin', 'London', 'New York'])
    expect(listTimeZones(WINTER).find((zone) => zone.key === 'Asia/Tokyo')?.longName).toBe(
      'Japan Standard Time',
    )
  })

  it('offers the common zones where the platform cannot list its own', () => {
    vi.spyOn(Intl, 'supportedValuesOf').mockImplementation(() => {
      throw new RangeError('unknown key')
    })
    // SUMMER matters here: for WINTER the kept list could be returned without asking the platform
    // at all.
    const common = listTimeZones(SUMMER)
    expect(common).toHaveLength(21)
    expect(common[0]?.city).toBe('Honolulu')
  })
})

it.each([
  ['America/New_York (EST)', false, 'America/New_York'],
  [' europe/paris ', false, 'Europe/Paris'],
  ['UTC', false, undefined],
  ['UTC', true, 'UTC'],
  ['Nowhere', true, undefined],
  ['+05:30', true, undefined],
  [null, true, undefined],
])('reads the stored zone %j (chosen: %s) as %j', (name, isExplicit, expected) => {
  // An offset is refused as a stored name even when it was chosen, unlike one that a device
  // reports.
  expect(normalizeTimezoneName(name, isExplicit)).toBe(expected)
})

it('keeps a usable zone and replaces another', () => {
  expect(normalizeTimeZone('Asia/Kolkata', 'UTC')).toBe('Asia/Kolkata')
  expect(normalizeTimeZone('GMT+25', 'UTC')).toBe('UTC')
})

it('lets a shared workspace zone win over one’s own, and any other only fill in', () => {
  const account = { timezone: 'Europe/Paris' }
  const user = { timezone: 'Asia/Tokyo', account }
  expect(resolveTimezonePreference(user)).toEqual({ zone: 'Asia/Tokyo', source: 'profile' })
  expect(resolveTimezonePreference(user, { ...account, timezoneShared: true })).toEqual({
    zone: 'Europe/Paris',
    source: 'shared',
  })
  // UTC without the mark that it was chosen counts as no zone, so the workspace's fills in. In the
  // next check the shared workspace has no chosen zone either, which leaves the browser's.
  expect(resolveTimezonePreference({ timezone: 'UTC', account })).toEqual({
    zone: 'Europe/Paris',
    source: 'workspace',
  })
  expect(resolveTimezonePreference({ account: { timezone: 'UTC', timezoneShared: true } })).toEqual({
    source: 'browser',
  })
})
