import { createSignal } from '@/lib/live/Live'

/**
 * The server's time on this device. Presses and messages carry it, so that they keep their order whatever the
 * device's own clock says.
 */

const LONGEST_ROUND_TRIP_MS = 5_000
const FRESH_FOR_MS = 30_000
/** Wall and monotonic time drift apart when the clock is set or the device sleeps. */
const LARGEST_DRIFT_MS = 1_500
const PING_SPACING_MS = 1_000
const LARGEST_EXACT_DOUBT_MS = 25

interface Instant {
  readonly wall: number
  readonly monotonic: number
}

const readClocks = (): Instant => ({ wall: Date.now(), monotonic: performance.now() })

/** Device clock minus server clock. */
let offset = 0
/** By how much the offset may be wrong: half the round trip of its sample. */
let doubtMs = Infinity
let lastSample: Instant | null = null
const changed = createSignal()

/** Whether the last sample still tells the server's time. */
export function isServerClockFresh(): boolean {
  if (!lastSample) return false
  const now = readClocks()
  const elapsed = [now.wall - lastSample.wall, now.monotonic - lastSample.monotonic] as const
  const isRecent = elapsed.every((ms) => ms >= 0 && ms <= FRESH_FOR_MS)
  return isRecent && Math.abs(elapsed[0] - elapsed[1]) <= LARGEST_DRIFT_MS
}

/**
 * Learns the server's time from an answer. `t0` is the device's time when the question was sent; `serverReceivedAt`
 * the server's when it arrived there, for answers that took the server a while.
 */
export function recordServerClockSample(
  tServer: number | undefined,
  t0?: number,
  serverReceivedAt?: number,
): void {
  if (!Number.isFinite(tServer)) return
  const answeredAt = Number(tServer)
  const now = readClocks()
  const roundTrip = Math.max(0, now.wall - (Number.isFinite(t0) ? Number(t0) : now.wall))
  if (roundTrip > LONGEST_ROUND_TRIP_MS) return

  const hold = Number.isFinite(serverReceivedAt) ? Math.max(0, answeredAt - Number(serverReceivedAt)) : 0
  const wayMs = Math.max(0, roundTrip - hold) / 2
  const measured = now.wall - (answeredAt + wayMs)
  // A slow answer says little. It replaces a quicker one only when it proves that one wrong.
  const keepsOffset = wayMs > doubtMs && Math.abs(measured - offset) <= wayMs
  const newOffset = keepsOffset ? offset : measured
  if (!keepsOffset) doubtMs = wayMs
  const hasNews = newOffset !== offset || !isServerClockFresh()
  lastSample = now
  if (!hasNews) return
  offset = newOffset
  changed.emit()
}

/** Whether every sample so far was slow, as those of a page that is busy starting are. */
export const isServerClockRough = (): boolean => doubtMs > LARGEST_EXACT_DOUBT_MS

/** The server's time in milliseconds; the device's own until a first sample. */
export function getServerNow(): number {
  return Date.now() - offset
}

/** The server's time at an earlier `performance.now()`. */
export function serverTimeAtPerfStamp(stamp: number): number {
  return getServerNow() - Math.max(0, performance.now() - stamp)
}

export function getServerClockOffset(): number {
  return offset
}

export const subscribeServerClock = changed.subscribe

interface PingableSocket {
  readonly connected: boolean
  readonly emit: (event: 'halvo:ping', payload: { t0: number }) => unknown
  /** When the last ping left, by the monotonic clock. */
  clockAskedAt?: number
}

/** Asks for a sample, once a second at most. The answer, "halvo:pong", goes into `recordServerClockSample`. */
export function requestServerClockPing(socket: PingableSocket): void {
  const now = performance.now()
  const isTooSoon = socket.clockAskedAt !== undefined && now - socket.clockAskedAt < PING_SPACING_MS
  if (!socket.connected || isTooSoon) return
  socket.clockAskedAt = now
  socket.emit('halvo:ping', { t0: Date.now() })
}
