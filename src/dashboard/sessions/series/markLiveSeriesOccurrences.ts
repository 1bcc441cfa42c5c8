import { MINUTE_MS } from '@protocol/durations'
import { firstText, listOf } from '@protocol/fields'
import type { Room } from '@/dashboard/rooms/room'
import { serverNow } from '@/lib/time/serverNow'
import { nextRecurringOccurrence } from '@/public/model/event-state/nextRecurringOccurrence'
import {
  isLiveSessionStatus,
  isOpenSessionStatus,
  parseSessionDate,
  scheduledSessionStatus,
  type SessionRecord,
} from '../sessionRecord'
import { nextSeriesStart, seriesOccurrenceAt } from './seriesRule'

/** A room that opened at most this long before an occurrence is assumed to hold it. */
const GUESSED_LEAD_MS = 15 * MINUTE_MS
/** The same, if the series' own record names the run. */
const CLAIMED_LEAD_MS = 120 * MINUTE_MS

/** Each open series, with the instant before which its occurrences are over (0 for none). */
type Holds = ReadonlyMap<SessionRecord, number>

interface Run {
  atMs: number
  /** False when the room only says that it is live, not since when. */
  isRecorded: boolean
}

const timeOf = (value: unknown): number => parseSessionDate(value)?.getTime() ?? NaN
const runStartsOf = (record: Room): number[] => listOf(record.runStarts).map(timeOf).filter(Boolean)
const isoOf = (instantMs: number): string => new Date(instantMs).toISOString()

/** An occurrence that was held and has ended is over, even before its planned end. */
function seriesHeldUntil(session: SessionRecord, now: Date): number {
  const state = nextRecurringOccurrence(session, now.getTime())
  const byClock = nextSeriesStart(session, now)
  return state && !state.exhausted && byClock && state.start > byClock.getTime() ? state.start - MINUTE_MS : 0
}

function liveRunOf(room: Room, now: Date): Run | null {
  if (!isLiveSessionStatus(scheduledSessionStatus(room))) return null
  const starts = runStartsOf(room)
  return starts.length > 0
    ? { atMs: Math.max(...starts), isRecorded: true }
    : { atMs: now.getTime(), isRecorded: false }
}

/** Which series of a room its running session belongs to, and which occurrence. */
function occurrenceOfRun({ atMs, isRecorded }: Run, inRoom: readonly SessionRecord[], holds: Holds) {
  const occurrenceOf = (session: SessionRecord, instantMs: number, leadMs: number) => {
    const heldUntil = holds.get(session)
    const start = seriesOccurrenceAt(session, instantMs, leadMs)
    if (heldUntil === undefined || start === null) return null
    return start >= heldUntil ? { session, start } : null
  }
  const startedAt = (session: SessionRecord) => timeOf(session.started_at || session.startedAt)

  const claimer = inRoom.findLast(
    (one) => isRecorded && (startedAt(one) >= atMs || runStartsOf(one).includes(atMs)),
  )
  if (claimer) {
    const started = startedAt(claimer)
    const isLive = isLiveSessionStatus(
      firstText(claimer, 'current_status', 'currentStatus', 'status').toLowerCase(),
    )
    const hasEnded = timeOf(claimer.ended_at || claimer.endedAt) >= started
    const hasRun = started >= atMs && (isLive || hasEnded)
    return hasRun ? occurrenceOf(claimer, started, CLAIMED_LEAD_MS) : null
  }
  const [nearest = null] = inRoom
    .flatMap((session) => occurrenceOf(session, atMs, GUESSED_LEAD_MS) ?? [])
    .toSorted((one, other) => Math.abs(one.start - atMs) - Math.abs(other.start - atMs))
  return nearest
}

/** The sessions, each series marked with the occurrence that is live in its room or comes next. */
export function markLiveSeriesOccurrences(
  sessions: readonly SessionRecord[] = [],
  roomOf: (session: SessionRecord) => Room | null = () => null,
  now = new Date(serverNow()),
): SessionRecord[] {
  const openSeries = sessions.filter(
    (one) => one.recurringEvent && isOpenSessionStatus(scheduledSessionStatus(one)),
  )
  const holds: Holds = new Map(openSeries.map((series) => [series, seriesHeldUntil(series, now)]))

  const marks = new Map<SessionRecord, SessionRecord>()
  for (const [series, until] of holds) if (until) marks.set(series, { series_held_until: isoOf(until) })
  for (const room of new Set(openSeries.map(roomOf))) {
    const run = room && liveRunOf(room, now)
    if (!run) continue
    const live = occurrenceOfRun(
      run,
      sessions.filter((session) => roomOf(session) === room),
      holds,
    )
    if (!live) continue
    marks.set(live.session, {
      current_status: 'live',
      currentStatus: 'live',
      series_live_start: isoOf(live.start),
      ...(run.isRecorded && { series_live_since: isoOf(run.atMs) }),
    })
  }

  return sessions.map((session) => {
    if (!session.recurringEvent) return session
    const marked = { ...session, ...marks.get(session) }
    const next = nextSeriesStart(marked, now)
    return next ? { ...marked, series_next_start: next.toISOString() } : marked
  })
}
