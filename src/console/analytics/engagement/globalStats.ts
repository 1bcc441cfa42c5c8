/*
 * Turns the server's loosely typed statistics into one fixed shape for the cards, and defines the
 * filters that a request is made with. The fields pass through small readers that yield numbers,
 * texts or lists, so the cards needn't check types. What the cards must still tell apart is
 * unknown from zero, which is why some values may come out as undefined or null.
 */
import { idText, listOf, numberOf, recordOf, textOf } from '@protocol/fields'
import type { ChartSeries } from '@/components/charts/MultiSeriesChart'
import { text } from '@/lib/language/translate'

/**
 * The keys are the values sent as the range filter, and the labels pass through t when they are
 * shown.
 */
export const RANGES = {
  '7d': text('Last 7 days'),
  '30d': text('Last 30 days'),
  '90d': text('Last 90 days'),
  '12m': text('Last 12 months'),
}

export interface Filters {
  range: keyof typeof RANGES
  mode: string
  host: string
}

export const TWELVE_ZEROS: readonly number[] = Array.from({ length: 12 }, () => 0)

/**
 * Used when the answer brings no series. The order counts, because the key figures pick their
 * sparkline by index.
 */
const DEFAULT_SERIES = [
  { name: text('Attendees'), color: '#6a1fbf', values: TWELVE_ZEROS },
  { name: text('Replays'), color: '#00c853', values: TWELVE_ZEROS },
  { name: text('Engagement'), color: '#06b6d4', values: TWELVE_ZEROS },
]

/**
 * Each pair starts with the field's name in conversionFunnel; the order here is the order of the
 * bars.
 */
const FUNNEL_STEPS = [
  ['landingVisits', text('Landing visits')],
  ['registered', text('Registered{#people}')],
  ['attendedLive', text('Attended live')],
  ['watchedReplay', text('Watched replay')],
  ['bookedMeeting', text('Booked meeting')],
] as const

/**
 * An element that isn't a record becomes an empty one and keeps its place, so [null] yields one
 * record without fields.
 */
const recordsIn = (value: unknown) => listOf(value).map(recordOf)
/**
 * The arrow function keeps map from passing the index as numberOf's second argument, the fallback.
 */
const numbersIn = (value: unknown) => listOf(value).map((one) => numberOf(one))
const readShares = (value: unknown) =>
  recordsIn(value).map(({ c, n, pct }) => ({ code: textOf(c), name: textOf(n), percent: numberOf(pct) }))
const readOptions = (value: unknown) =>
  recordsIn(value)
    .map(({ id, label }) => [idText(id), textOf(label)] as const)
    .filter(([id]) => id)

/** The server's figures; whatever is missing or malformed reads as nothing measured. */
export function readGlobalStats(answer: unknown) {
  const stats = recordOf(answer)
  const series = recordsIn(stats.seriesData).map(({ name, color, values }) => ({
    name: textOf(name),
    color: textOf(color),
    values: numbersIn(values),
  }))
  const funnel = recordOf(stats.conversionFunnel)
  const retention = recordOf(stats.retentionCurve)
  const curve = numbersIn(retention.values)
  const [replayViews, totalRecordings] = [numberOf(stats.replayViews), numberOf(stats.totalRecordings)]
  // For replayRate, 7 views of 3 recordings give 70 / 3 = 23.3, rounded to 23, and so 2.3; without
  // recordings it is 0, which avoids a division by zero. The axis goes by the untranslated name
  // 'Engagement', so a series of another name lands on the left. A curve needs at least two
  // values, or retention is null.
  return {
    totalAttendees: numberOf(stats.totalAttendees),
    replayViews,
    totalRecordings,
    replayRate: totalRecordings > 0 ? Math.round((10 * replayViews) / totalRecordings) / 10 : 0,
    // Null means that the value is unknown. A zero would say that nobody stayed or took part.
    avgWatchMin: stats.avgWatchMin === null ? undefined : numberOf(stats.avgWatchMin),
    engagementRate: stats.engagementRate === null ? undefined : numberOf(stats.engagementRate),
    // Missing when bookings aren't counted. A zero would say that nobody has booked.
    booked: stats.booked === undefined ? undefined : numberOf(stats.booked),
    series: (series.length > 0 ? series : DEFAULT_SERIES).map((one): ChartSeries => ({
      ...one,
      axis: one.name === 'Engagement' ? 'right' : 'left',
    })),
    funnel: FUNNEL_STEPS.filter(([step]) => step !== 'bookedMeeting' || funnel[step] !== undefined).map(
      ([step, label]) => ({ label, count: Math.round(numberOf(funnel[step])) }),
    ),
    topSessions: recordsIn(stats.topSessions).map(({ title, mode, attendees, views, engagement }) => ({
      title: textOf(title),
      mode: textOf(mode),
      attendees: numberOf(attendees),
      views: numberOf(views),
      engagement: engagement === null ? null : numberOf(engagement),
    })),
    regions: readShares(stats.topRegions),
    devices: readShares(stats.deviceBreakdown),
    retention:
      curve.length > 1 && retention.unavailable !== true
        ? { curve, peakDrop: textOf(retention.peakDropLabel).replace('peak drop - ', '') }
        : null,
    modes: readOptions(recordOf(stats.filterOptions).modes),
    hosts: readOptions(recordOf(stats.filterOptions).hosts),
    unavailable: listOf(stats.unavailableMetrics),
  }
}

/**
 * Derived from the reader, so a field changed there is checked in each card that uses it.
 */
export type GlobalStats = ReturnType<typeof readGlobalStats>
