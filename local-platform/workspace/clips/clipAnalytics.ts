/*
 * Reports how shared clips are watched. The route takes the clips within the caller's reach, keeps
 * those with at least one link, and collects their links and views. `rowOf` turns each of them
 * into a row, while the views of all of them together are counted by day. Lists are read in
 * pieces, with pauses between clips, so that a large workspace does not hold up other requests.
 */
import type { FastifyInstance } from 'fastify'
import { DAY_MS } from '@protocol/durations'
import { queryOf } from '../../ground/http/fields'
import { listInPieces, letOthersWork } from '../../ground/inPieces'
import type { Platform } from '../../platform'
import { clipsInReach } from './clipAccess'
import { CLIP_LINKS, CLIP_VIEWS, CLIPS, type ClipLink, type ClipView } from './clipRecords'

const DAYS_SHOWN = 14

const sumOf = <Item>(items: readonly Item[], valueOf: (item: Item) => number) =>
  items.reduce((sum, item) => sum + valueOf(item), 0)

function countBy(views: readonly ClipView[], keyOf: (view: ClipView) => string | number) {
  const counts: Record<string, number> = {}
  for (const key of views.map(keyOf)) counts[key] = (counts[key] ?? 0) + 1
  return counts
}

/** Who opened the page and never pressed play has a view, but no completion. */
function rowOf(clipId: string, views: readonly ClipView[], links: readonly ClipLink[]) {
  // The averages and sums below use these views, but `views` and `unique_viewers` also count
  // people who never played the clip. If nobody played it, the average is null, not 0.
  // `last_viewed_at` takes the last view in the list, which must therefore be in order of time.
  const played = views.filter(({ watchedSeconds }) => watchedSeconds > 0)
  return {
    clip_id: clipId,
    views: views.length,
    shares: sumOf(links, (link) => link.sharedToPlatforms.length),
    last_viewed_at: views.at(-1)?.viewedAt ?? null,
    engagement_data: {
      avg_completion_rate:
        played.length > 0 ? sumOf(played, (view) => view.completion) / played.length : null,
      total_watch_seconds: sumOf(played, (view) => view.watchedSeconds),
      replay_count: sumOf(played, (view) => view.replays),
      unique_viewers: new Set(views.map(({ viewer }) => viewer)).size,
      device_breakdown: countBy(views, ({ device }) => device),
      // Groups viewers by the tenth of the clip at which they left. "100" means that they saw the
      // end.
      drop_off_points: countBy(played, ({ completion }) => Math.floor(completion / 10) * 10),
    },
  }
}

/** One row for each clip that has a link, and the views of the last two weeks by day. */
export function clipAnalyticsRoutes(api: FastifyInstance, platform: Platform) {
  const { records, callers, clock } = platform

  api.get('/recording/repurposed-clip/analytics', async (request) => {
    const clips = await listInPieces(records.of(CLIPS), clipsInReach(platform, callers.need(request)))
    const utcOffsetMs = (queryOf(request).number('utcOffsetMinutes') ?? 0) * 60_000
    // Numbers the days in the viewer's own time zone. With an offset of 120 minutes, a view at
    // 23:00 UTC belongs to the next day.
    const dayOf = (time: number) => Math.floor((time + utcOffsetMs) / DAY_MS)
    const shared: { clipId: string; links: readonly ClipLink[]; views: readonly ClipView[] }[] = []
    for (const { id: clipId } of clips) {
      await letOthersWork()
      const links = await listInPieces(records.of(CLIP_LINKS), { clipId })
      if (links.length > 0)
        shared.push({ clipId, links, views: await listInPieces(records.of(CLIP_VIEWS), { clipId }) })
    }
    const byDaysAgo = countBy(
      shared.flatMap(({ views }) => views),
      ({ viewedAt }) => dayOf(clock.now()) - dayOf(Date.parse(viewedAt)),
    )
    // `daily_views` runs from 13 days ago to today, with 0 for days without views. Older views are
    // counted above, but not read here.
    return {
      success: true,
      rows: shared.map(({ clipId, views, links }) => rowOf(clipId, views, links)),
      daily_views: Array.from({ length: DAYS_SHOWN }, (_, day) => byDaysAgo[DAYS_SHOWN - 1 - day] ?? 0),
    }
  })
}
