/** A picture that turns between portrait and landscape must stay so this long before its surface follows. */
const ASPECT_COMMIT_DWELL_MS = 1_000

export type Orientation = 'portrait' | 'landscape' | 'unknown'

/** A square counts as landscape. */
export function aspectOrientation(aspect: number | null | undefined): Orientation {
  if (!aspect || !Number.isFinite(aspect) || aspect < 0) return 'unknown'
  return aspect < 1 ? 'portrait' : 'landscape'
}

/** What a surface knows about the shape of its picture. */
export interface SourceAspectState {
  /** The aspect that the fit uses. */
  readonly committed: number | null
  /** An aspect of the other orientation that waits out the dwell. */
  readonly candidate: number | null
  readonly candidateSince: number
  readonly firstSeen: number | null
}

export const INITIAL_SOURCE_ASPECT_STATE: SourceAspectState = Object.freeze({
  committed: null,
  candidate: null,
  candidateSince: 0,
  firstSeen: null,
})

interface Observation {
  observed: number | null
  containerAspectRatio?: number | null | undefined
  now?: number
  dwellMs?: number
}

/** Follows a measurement at once within one orientation, and a turn only after the dwell. */
export function nextSourceAspectState(
  before: SourceAspectState | null,
  { observed, containerAspectRatio, now = 0, dwellMs = ASPECT_COMMIT_DWELL_MS }: Observation,
): SourceAspectState {
  const state = before ?? INITIAL_SOURCE_ASPECT_STATE
  const orientation = aspectOrientation(observed)
  if (orientation === 'unknown') return state
  const committed = { ...state, committed: observed, candidate: null, candidateSince: 0 }

  if (state.committed === null) {
    const firstSeen = state.firstSeen ?? now
    const isSure = now - firstSeen >= dwellMs || orientation === aspectOrientation(containerAspectRatio)
    return { ...(isSure ? committed : state), firstSeen }
  }
  if (orientation === aspectOrientation(state.committed)) {
    return observed === state.committed && state.candidate === null ? state : committed
  }
  if (state.candidate === null) return { ...state, candidate: observed, candidateSince: now }
  return now - state.candidateSince >= dwellMs ? committed : { ...state, candidate: observed }
}

/** How much of the dwell is left; null when nothing waits for it. */
export function remainingDwellMs(state: SourceAspectState, now: number): number | null {
  const turnedAt = state.candidate === null ? null : state.candidateSince
  const since = state.committed === null ? state.firstSeen : turnedAt
  return since === null ? null : Math.max(0, ASPECT_COMMIT_DWELL_MS - (now - since))
}
