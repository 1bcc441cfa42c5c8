/*
 * Answers one request with the audience figures of the caller's workspace. The sessions of the
 * past year are read once and then narrowed in steps: the whole year supplies the filter options,
 * the chosen mode and host supply the monthly series, and the chosen range supplies everything
 * else. The helpers are plain sums over such a list and store nothing. Figures that cannot be
 * known are null or listed as unavailable, so that a page can tell them from zero.
 */
import { DAY_MS } from '@protocol/durations'
import { toWallTime } from '@/lib/time/wallClock'
import { USERS } from '../../accounts/users/users'
import { bodyOf, type Fields } from '../../ground/http/fields'
import { oneOf } from '../../ground/storage/conditions'
import type { Family, Platform } from '../../platform'
import { needPermission } from '../rooms/roomAccess'
import { listOccasions, type Occasion } from './occasions'

/**
 * Long enough for a leap year.
 */
const YEAR_DAYS = 366
const RANGE_DAYS = new Map(Object.entries({ '7d': 7, '30d': 30, '90d': 90, '12m': YEAR_DAYS }))
const TOP_SESSIONS = 6
const CURVE_STEPS = 20

type Occasions = readonly Occasion[]

const totalOf = (occasions: Occasions, read: (occasion: Occasion) => number) =>
  occasions.reduce((sum, occasion) => sum + read(occasion), 0)
const attendeesOf = (occasions: Occasions) => totalOf(occasions, (one) => one.attendees)
const viewsOf = (occasions: Occasions) => totalOf(occasions, (one) => one.replayViews)
/** In percent; null where people came, and nothing is known of them. */
function engagementOf(occasions: Occasions): number | null {
  const known = totalOf(occasions, ({ engaged }) => engaged.of)
  if (known === 0) return attendeesOf(occasions) > 0 ? null : 0
  // Sums people before dividing, so large sessions weigh more: 1 of 2 and 3 of 4 give 4 of 6,
  // which is 67, and not the mean of 50 and 75.
  return Math.round((100 * totalOf(occasions, ({ engaged }) => engaged.count)) / known)
}

/** Counts the last twelve months in the reader's time zone, because their page names the months. */
function countByMonth(occasions: Occasions, nowMs: number, zone: string) {
  // Numbers the months without a break at New Year: December 2025 is 24311 and January 2026 is
  // 24312. The UTC getters read the wall time of the zone, whatever the zone of the server.
  const monthOf = (ms: number) => {
    const there = new Date(toWallTime(ms, zone))
    return there.getUTCFullYear() * 12 + there.getUTCMonth()
  }
  // Index 11 is the current month and index 0 the one eleven months earlier. On 15 March, a
  // session from the end of last year's March fits none of them and is left out.
  const months = Array.from({ length: 12 }, (_, index) =>
    occasions.filter(({ startMs }) => monthOf(startMs) === monthOf(nowMs) - 11 + index),
  )
  return [
    { name: 'Attendees', color: '#6a1fbf', values: months.map(attendeesOf) },
    { name: 'Replays', color: '#00c853', values: months.map(viewsOf) },
    { name: 'Engagement', color: '#06b6d4', values: months.map((one) => engagementOf(one) ?? 0) },
  ]
}

/** Sessions of any length laid over each other, as a share of the fullest moment. */
function measureRetention(occasions: Occasions) {
  // Stretches each curve to 20 steps: one with 5 values gives each value to 4 steps in a row. A
  // session without a curve adds 0.
  const present = Array.from({ length: CURVE_STEPS }, (_, step) =>
    totalOf(occasions, ({ watch: { curve } }) => curve[Math.floor((step * curve.length) / CURVE_STEPS)] ?? 0),
  )
  const most = Math.max(...present)
  if (most === 0) return { values: [], unavailable: true }
  const values = present.map((count) => Math.round((100 * count) / most))
  // The first step has nothing before it, so its drop is 0. Values of 100, 100 and 60 give drops
  // of 0, 0 and 40.
  const drops = values.map((value, step) => (values[step - 1] ?? value) - value)
  const steepest = drops.indexOf(Math.max(...drops))
  // A curve that never falls has its largest drop at step 0 and gets no label. The last of the 20
  // steps stands for 100%, so step 2 reads as 11%.
  const peakDropLabel =
    steepest > 0 ? `peak drop - @ ${Math.round((100 * steepest) / (CURVE_STEPS - 1))}%` : ''
  return { values, peakDropLabel, unavailable: false }
}

function rankSessions(occasions: Occasions) {
  // Replay views decide the order, and attendees only break ties. Sessions that nobody attended or
  // replayed are left out.
  return occasions
    .filter(({ attendees, replayViews }) => attendees + replayViews > 0)
    .toSorted((one, other) => other.replayViews - one.replayViews || other.attendees - one.attendees)
    .slice(0, TOP_SESSIONS)
    .map((one) => ({
      title: one.title,
      mode: one.mode,
      attendees: one.attendees,
      views: one.replayViews,
      engagement: engagementOf([one]),
    }))
}

function listFilterOptions({ records }: Platform, occasions: Occasions) {
  // Only hosts with a user record can be chosen.
  const hosts = records.of(USERS).list({ id: oneOf([...new Set(occasions.map(({ hostId }) => hostId))]) })
  const labelOf = (mode: string) =>
    mode.replaceAll('_', ' ').replace(/\b\w/g, (letter) => letter.toUpperCase())
  return {
    modes: [...new Set(occasions.map(({ mode }) => mode))]
      .toSorted()
      .map((id) => ({ id, label: labelOf(id) })),
    hosts: hosts.map(({ id, name }) => ({ id, label: name })),
  }
}

async function countGlobalStats(platform: Platform, ownerId: string, filters: Fields) {
  const nowMs = platform.clock.now()
  const ofYear = await listOccasions(platform, ownerId, nowMs - YEAR_DAYS * DAY_MS)
  // A filter that is empty or "all" lets every value pass.
  const fits = (filter: string, value: string) => ['', 'all', value].includes(filters.text(filter))
  const chosen = ofYear.filter(({ mode, hostId }) => fits('mode', mode) && fits('host', hostId))
  // A missing or unknown range means 30 days.
  const sinceMs = nowMs - (RANGE_DAYS.get(filters.text('range')) ?? 30) * DAY_MS
  const inRange = chosen.filter(({ startMs }) => startMs >= sinceMs)
  const total = (read: (occasion: Occasion) => number) => totalOf(inRange, read)
  const retentionCurve = measureRetention(inRange)
  const watching = total((one) => one.watch.people)
  // People came, but nobody's time was measured: the average is then null. With no attendees at
  // all it is 0.
  const isWatchUnknown = watching === 0 && attendeesOf(inRange) > 0
  return {
    totalAttendees: attendeesOf(inRange),
    replayViews: viewsOf(inRange),
    totalRecordings: total((one) => one.recordings),
    avgWatchMin: isWatchUnknown
      ? null
      : Math.round(total((one) => one.watch.seconds) / Math.max(1, watching) / 60),
    engagementRate: engagementOf(inRange),
    seriesData: countByMonth(chosen, nowMs, filters.text('timezone')),
    conversionFunnel: {
      landingVisits: total(({ funnel }) => funnel.landingVisits),
      registered: total(({ funnel }) => funnel.registered),
      attendedLive: total(({ funnel }) => funnel.attendedLive),
      watchedReplay: total(({ funnel }) => funnel.watchedReplay),
    },
    topSessions: rankSessions(inRange),
    retentionCurve,
    filterOptions: listFilterOptions(platform, ofYear),
    unavailableMetrics: ['regions', 'devices', ...(retentionCurve.unavailable ? ['retention'] : [])],
  }
}

/** The audience of a whole workspace, counted from its records. Bookings, regions and devices are not recorded. */
export const analyticsFamily: Family = {
  routes(api, platform) {
    api.post('/functions/analytics.getGlobalStats', (request) => {
      // The workspace is the caller's own account and is never read from the request.
      const caller = platform.callers.need(request)
      needPermission(caller, 'analytics.view')
      return countGlobalStats(platform, caller.accountId, bodyOf(request))
    })
  },
}
