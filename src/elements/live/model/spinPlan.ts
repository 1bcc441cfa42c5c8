import { idText, isRecord, numberOf, numberOrNull } from '@protocol/fields'

const FULL_TURNS = 5
const SPIN_SECONDS = 5
/** The pin stops within this share of the winning slice, so that no result looks like a close call. */
const LANDING_SHARE = 0.6

/** One turn of a wheel. Every screen replays it against the server's clock. Angles are degrees. */
export type SpinPlan = {
  spinId: string
  winnerIndex: number
  startRotation: number
  targetRotation: number
  durationSeconds: number
  startedAt: number
  phase: 'spinning'
  /** The room takes the plan only while this is the spin it holds. */
  baseSpinId?: string | null
}

/** A spin as the room stores it. A missing number becomes NaN, which fails every comparison. */
export function readSpin(stored: unknown): SpinPlan | null {
  if (!isRecord(stored)) return null
  return {
    spinId: idText(stored.spinId),
    winnerIndex: numberOrNull(stored.winnerIndex) ?? Number.NaN,
    startRotation: numberOrNull(stored.startRotation) ?? Number.NaN,
    targetRotation: numberOf(stored.targetRotation),
    durationSeconds: numberOf(stored.durationSeconds),
    startedAt: numberOrNull(stored.startedAt) ?? Number.NaN,
    phase: 'spinning',
  }
}

const withinTurn = (degrees: number) => ((degrees % 360) + 360) % 360

/** Draws a winner and plans the turn from where the previous spin left the disc. */
export function createSpinPlan(
  previous: SpinPlan | null | undefined,
  segmentCount: number,
  now: number,
  random = Math.random,
): SpinPlan {
  const winnerIndex = Math.floor(random() * segmentCount)
  const startRotation = withinTurn(previous?.targetRotation ?? 0)
  const pointer = (winnerIndex + 0.5 + (random() - 0.5) * LANDING_SHARE) * (360 / segmentCount)
  return {
    spinId: crypto.randomUUID(),
    winnerIndex,
    startRotation,
    targetRotation: startRotation + FULL_TURNS * 360 + withinTurn(-pointer - startRotation),
    durationSeconds: SPIN_SECONDS,
    startedAt: now,
    phase: 'spinning',
  }
}

/** This screen's own spin shows until the room holds another one than `seen`, the one before. */
export function resolveShownSpin(
  local: SpinPlan | null,
  shared: SpinPlan | null,
  seen: string | null,
): SpinPlan | null {
  if (!local) return shared
  const sharedId = shared?.spinId ?? null
  const isConfirmed = sharedId === local.spinId
  const isOvertaken = sharedId !== seen
  return isConfirmed || isOvertaken ? shared : local
}

/** Seconds of a turn that are still to play. With a clock that can't be trusted the whole turn is played. */
export function spinSecondsLeft(
  { durationSeconds, startedAt }: Pick<SpinPlan, 'durationSeconds' | 'startedAt'>,
  now: number,
  isClockFresh: boolean,
): number {
  if (!Number.isFinite(durationSeconds) || durationSeconds <= 0) return 0
  if (!isClockFresh || !Number.isFinite(startedAt) || !Number.isFinite(now)) return durationSeconds
  return Math.min(durationSeconds, Math.max(0, durationSeconds - (now - startedAt) / 1000))
}

/** Where the disc begins on this screen: a latecomer sees at most three turns. */
export function spinStartRotation(spin: SpinPlan, secondsLeft: number): number {
  const isFromStart = secondsLeft > spin.durationSeconds - 0.5 && Number.isFinite(spin.startRotation)
  return isFromStart ? spin.startRotation : spin.targetRotation - 360 * Math.min(3, secondsLeft)
}
