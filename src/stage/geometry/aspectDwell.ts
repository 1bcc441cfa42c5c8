import { isPositive } from './boxes'

/** The shapes that a tile can take. */
const TILE_ASPECTS = [16 / 9, 4 / 3, 1, 3 / 4, 9 / 16]
const ASPECT_DWELL_MS = 1000
/** A tile keeps its shape unless another one fits better by more than this. */
const ASPECT_BAND = 0.05

/** A tile's shape, and the one that it will take if that lasts. */
export interface AspectDwellState {
  aspect: number | null
  pending: number | null
  pendingSince: number
}

const settledAt = (aspect: number | null): AspectDwellState => ({ aspect, pending: null, pendingSince: 0 })
const distance = (one: number, other: number) => Math.abs(Math.log(one / other))

/** The tile shape nearest to a picture's. */
function snapAspect(ratio: number): number | null {
  if (!isPositive(ratio)) return null
  return TILE_ASPECTS.reduce((best, shape) => (distance(shape, ratio) < distance(best, ratio) ? shape : best))
}

/** Takes one measurement of a tile's picture; returns the same state when nothing changes. */
export function updateAspectDwell(
  state: AspectDwellState = settledAt(null),
  measuredRatio: number,
  now: number,
  dwellMs = ASPECT_DWELL_MS,
  band = ASPECT_BAND,
): AspectDwellState {
  const snapped = snapAspect(measuredRatio)
  if (snapped === null) return state
  if (state.aspect === null) return settledAt(snapped)
  const stillFits =
    distance(state.aspect, measuredRatio) <= distance(snapped, measuredRatio) + Math.log(1 + band)
  if (stillFits) return state.pending === null ? state : settledAt(state.aspect)
  if (snapped !== state.pending) return { ...state, pending: snapped, pendingSince: now }
  return now - state.pendingSince >= dwellMs ? settledAt(snapped) : state
}

/** The time at which a pending shape is taken. Pass the last measurement again then. */
export const aspectDwellDeadline = (state: AspectDwellState, dwellMs = ASPECT_DWELL_MS) =>
  state.pending === null ? null : state.pendingSince + dwellMs
