import type { RemoteVideoStatistics } from '@/realtime/media/statistics'
import { THERMAL_STATE } from './thermalRules'

/* Where a phone does not tell how hot it is, its encoder and its received pictures tell how well it keeps up. */

const REQUIRED_STREAK = 2
const LEAST_REMOTE_VIDEOS = 2

/** The shares from which on a reading is fair, serious and critical. */
const LIMITS = {
  /** Time spent encoding a frame, of the time between two frames. */
  encodeDelay: [0.6, 1, 1.6],
  /** Frames that were not captured, of the wanted ones. A dark room alone causes a quarter. */
  missedFrames: [0.3, 0.45, 0.7],
  /** Time that a picture stood still, of all the time. */
  frozen: [0.05, 0.15, 0.4],
} as const

export interface Rating {
  /** The reading as it is. */
  severity: number | null
  /** The reading that counts: null while a serious one has not lasted. */
  state: number | null
  /** Serious readings in a row. */
  streak: number
}

export const isSerious = (state: number | null): boolean => state !== null && state >= THERMAL_STATE.SERIOUS

const rate = (share: number, limits: readonly number[]) => limits.filter((limit) => share >= limit).length

function withStreak(severity: number, before: number): Rating {
  const streak = isSerious(severity) ? before + 1 : 0
  return { severity, streak, state: isSerious(severity) && streak < REQUIRED_STREAK ? null : severity }
}

interface EncoderFacts {
  encodeDelay?: number
  captureFrameRate?: number
  targetFrameRate: number
  streak?: number
}

export function rateEncodePerformance({
  encodeDelay = 0,
  captureFrameRate = 0,
  targetFrameRate,
  streak = 0,
}: EncoderFacts): Rating {
  const ratings = [
    ...(encodeDelay > 0 ? [rate((encodeDelay * targetFrameRate) / 1_000, LIMITS.encodeDelay)] : []),
    ...(captureFrameRate > 0 ? [rate(1 - captureFrameRate / targetFrameRate, LIMITS.missedFrames)] : []),
  ]
  return ratings.length > 0
    ? withStreak(Math.max(...ratings), streak)
    : { state: null, severity: null, streak }
}

export type FreezeCounters = Readonly<Record<string, { freeze: number; duration: number }>>

interface ReceivingFacts {
  stats: Readonly<Record<string, Pick<RemoteVideoStatistics, 'totalFreezeTime' | 'totalDuration'>>>
  previous?: FreezeCounters | null
  streak?: number
}

/** One frozen picture is its sender's trouble; only many at once are this device's. */
export function rateRemoteFreezes({
  stats,
  previous,
  streak = 0,
}: ReceivingFacts): Rating & { counters: FreezeCounters } {
  const counters: FreezeCounters = Object.fromEntries(
    Object.entries(stats).map(([uid, video]) => [
      uid,
      { freeze: video.totalFreezeTime, duration: video.totalDuration },
    ]),
  )
  const measured = Object.entries(counters)
    .flatMap(([uid, { freeze, duration }]) => {
      const before = previous?.[uid]
      return before ? [{ freeze: freeze - before.freeze, duration: duration - before.duration }] : []
    })
    .filter(({ freeze, duration }) => freeze >= 0 && duration > 0)
  const unrated = { state: null, severity: null, streak, counters }
  if (measured.length === 0) return unrated

  const total = (key: 'freeze' | 'duration') => measured.reduce((sum, video) => sum + video[key], 0)
  const severity = rate(total('freeze') / total('duration'), LIMITS.frozen)
  const frozen = measured.filter(({ freeze, duration }) => isSerious(rate(freeze / duration, LIMITS.frozen)))
  const isWidespread = frozen.length >= Math.max(LEAST_REMOTE_VIDEOS, Math.ceil(measured.length / 2))
  return isSerious(severity) && !isWidespread ? unrated : { ...withStreak(severity, streak), counters }
}
