/*
 * Fetches the clips and their analytics rows and turns them into the figures that the dashboard
 * draws. Each raw row is first brought into one shape by readAnalyticsRow, whichever spelling its
 * fields use. The rows are then summed twice by totalOf, once all together and once per clip.
 * Device shares and retention are worked out later from the same rows.
 */
import { type AnyRecord, firstField, idText, listOf, numberOf, recordOf } from '@protocol/fields'
import { apiClient } from '@/lib/api/apiClient'
import { requestJson } from '@/lib/api/requestJson'
import { timeOf } from '../../record/playbackState'
import { readClip, type RepurposedClip } from '../clipRecord'

/**
 * The order matters, as the first field present wins: a time of viewing goes before one of
 * updating, and creation comes last.
 */
const ACTIVITY_FIELDS = [
  'last_viewed_at',
  'lastViewedAt',
  'updated_at',
  'updatedAt',
  'created_at',
  'createdAt',
]

/** Reads one row of figures. Of several names for a figure the first that is present decides. */
export function readAnalyticsRow(row: AnyRecord) {
  const data = recordOf(firstField(row, 'engagement_data', 'engagementData'))
  function figure(...names: string[]) {
    // NaN as the fallback tells a missing figure from a real 0. Completion stays null then, while
    // watch time and replays become 0.
    const value = numberOf(firstField(data, ...names), NaN)
    return Number.isNaN(value) ? null : value
  }
  return {
    clipId: idText(firstField(row, 'clip_id', 'clipId')),
    views: numberOf(row.views),
    shares: numberOf(row.shares),
    lastActivityMs: timeOf(firstField(row, ...ACTIVITY_FIELDS)),
    completion: figure('avg_completion_rate', 'avgCompletionRate', 'completionRate'),
    watchSeconds: figure('total_watch_seconds', 'totalWatchSeconds', 'avgWatchSeconds') ?? 0,
    replays: figure('replay_count', 'replayCount') ?? 0,
    uniqueViewers: figure('unique_viewers', 'uniqueViewers'),
    devices: recordOf(firstField(data, 'device_breakdown', 'deviceBreakdown')),
    dropOffs: recordOf(firstField(data, 'drop_off_points', 'dropOffPoints')),
  }
}

export type AnalyticsRow = ReturnType<typeof readAnalyticsRow>

const sumOf = <Item>(items: readonly Item[], valueOf: (item: Item) => number) =>
  items.reduce((sum, item) => sum + valueOf(item), 0)

/** The figures of several rows together. */
function totalOf(rows: readonly AnalyticsRow[]) {
  // Rows without a rate are left out of the mean instead of counting as 0: 80, null and 40 give
  // 60, not 40. Each rated row weighs the same, whatever its views.
  const rated = rows.filter(({ completion }) => completion !== null)
  return {
    views: sumOf(rows, (row) => row.views),
    shares: sumOf(rows, (row) => row.shares),
    replays: sumOf(rows, (row) => row.replays),
    watchSeconds: sumOf(rows, (row) => row.watchSeconds),
    viewers: sumOf(rows, (row) => row.uniqueViewers ?? 0),
    completion: rated.length > 0 ? sumOf(rated, (row) => row.completion ?? 0) / rated.length : null,
    lastActivityMs: Math.max(0, ...rows.map((row) => row.lastActivityMs ?? 0)) || null,
  }
}

export type ClipFigures = ReturnType<typeof totalOf> & { clip: RepurposedClip }

/** The clips that have views, each with its figures. */
export const figuresByClip = (
  clips: readonly RepurposedClip[],
  rows: readonly AnalyticsRow[],
): ClipFigures[] =>
  clips
    .map((clip) => ({ clip, ...totalOf(rows.filter(({ clipId }) => clipId === clip.id)) }))
    .filter(({ views }) => views > 0)

export const viewsOnDevice = (rows: readonly AnalyticsRow[], device: string): number =>
  sumOf(rows, ({ devices }) => numberOf(devices[device]))

/** How many of a hundred who pressed play were still watching at the start, and after each tenth of a clip. */
export function retentionOf(rows: readonly AnalyticsRow[]): number[] {
  // Pairs of the percentage at which viewers left and how many did. The rows are not merged, as
  // the sums below add up equal percentages anyway.
  const leavers = rows.flatMap(({ dropOffs }) => Object.entries(dropOffs))
  // Whoever left at or after a point has reached it. With 2 leaving at 25 and 6 at 100,
  // reached(20) is 8 and reached(30) is 6, so the curve falls from 100 to 75 there.
  const reached = (percent: number) =>
    sumOf(leavers, ([at, count]) => (numberOf(at) >= percent ? numberOf(count) : 0))
  const all = reached(0)
  // Without any leavers the division would give NaN, so the list is empty instead.
  return all === 0 ? [] : Array.from({ length: 11 }, (_, tenth) => (reached(tenth * 10) / all) * 100)
}

export async function fetchClipAnalytics(signal: AbortSignal) {
  // getTimezoneOffset is negative east of UTC, hence the minus: two hours ahead gives -120 and
  // sends 120.
  const path = `/recording/repurposed-clip/analytics?utcOffsetMinutes=${-new Date().getTimezoneOffset()}`
  // Both requests run at once, and if either fails the whole read fails.
  const [clips, answer] = await Promise.all([
    apiClient.entities.RepurposedClip.list('-created_date', undefined, undefined, { signal }),
    requestJson(path, { signal }),
  ])
  // Rows whose clip is not in the list still count in the total, but have no entry in byClip.
  const rows = listOf(answer.rows).map(recordOf).map(readAnalyticsRow)
  return {
    rows,
    total: totalOf(rows),
    byClip: figuresByClip(clips.map(readClip), rows),
    /** The last entry is today. */
    dailyViews: listOf(answer.daily_views).map((views) => numberOf(views)),
  }
}

export type ClipAnalytics = Awaited<ReturnType<typeof fetchClipAnalytics>>
