import type { RemoteVideoStatistics } from '@/realtime/media/statistics'
import {
  STUCK_VIDEO_BACKOFF_MAX_MS,
  STUCK_VIDEO_BACKOFF_STEP_MS,
  STUCK_VIDEO_HEALTHY_RESET_MS,
  STUCK_VIDEO_STREAK,
} from '../timings'

type Flow = Partial<Pick<RemoteVideoStatistics, 'receiveFrameRate' | 'decodeFrameRate' | 'receiveBitrate'>>

export const frameRateOf = (stat: Flow | undefined) => stat?.receiveFrameRate ?? stat?.decodeFrameRate

export const isFlowing = ({ receiveBitrate = 0, receiveFrameRate = 0, decodeFrameRate = 0 }: Flow) =>
  receiveBitrate > 0 || receiveFrameRate > 0 || decodeFrameRate > 0

/**
 * A picture is stuck when it delivers nothing while others do. If none does, the own connection is
 * to blame.
 */
export function judgeStuckVideo(facts: {
  hasVideo: boolean
  hasTrack: boolean
  ledgerHeld: boolean
  stat: Flow | undefined
  inFallback: boolean
  videoFlowing: boolean
}): boolean {
  if (!facts.hasVideo || facts.inFallback) return false
  if (!facts.hasTrack) return facts.ledgerHeld
  return facts.videoFlowing && frameRateOf(facts.stat) === 0 && facts.stat?.receiveBitrate === 0
}

export interface StuckVideoState {
  /** Ticks in a row that were judged stuck. */
  streak: number
  restarts: number
  /** No restart before this time. */
  nextAt: number
  healthySince: number | null
}

export const NOT_STUCK: StuckVideoState = { streak: 0, restarts: 0, nextAt: 0, healthySince: null }

/** Restarts a picture that stays stuck, with growing pauses; one that has long been fine starts with a clean slate. */
export function stepStuckVideoState(before: StuckVideoState, isStuck: boolean, now: number) {
  if (!isStuck) {
    const healthySince = before.healthySince ?? now
    const kept = now - healthySince >= STUCK_VIDEO_HEALTHY_RESET_MS ? NOT_STUCK : before
    return { state: { ...kept, streak: 0, healthySince }, restart: false }
  }
  const state: StuckVideoState = { ...before, streak: before.streak + 1, healthySince: null }
  if (state.streak < STUCK_VIDEO_STREAK || now < state.nextAt) return { state, restart: false }
  const restarts = state.restarts + 1
  const nextAt = now + Math.min(restarts * STUCK_VIDEO_BACKOFF_STEP_MS, STUCK_VIDEO_BACKOFF_MAX_MS)
  return { state: { ...state, streak: 0, restarts, nextAt }, restart: true }
}
