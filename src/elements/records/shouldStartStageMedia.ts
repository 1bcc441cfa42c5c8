interface MediaStart {
  /** The clip's autoplay setting. */
  shouldStart?: unknown
  alreadyStarted?: boolean
  /** The room holds the clip paused. */
  canonicalPaused?: boolean
}

/** Whether a player on stage starts its clip by itself. */
export const shouldStartStageMedia = ({ shouldStart, alreadyStarted, canonicalPaused }: MediaStart = {}) =>
  !alreadyStarted && !canonicalPaused && Boolean(shouldStart)
