/** How the copies of a shared video stay together. Positions are in seconds. */

interface PlaybackState {
  isPlaying?: unknown
  /** True when somebody has jumped to another position. */
  seek?: unknown
}

/** What this person just pressed: play is true, pause is false. */
export interface PlaybackIntent {
  readonly intent: boolean
  readonly at: number
}

/** For this long, a press wins over states that were sent before it. */
const PLAYBACK_INTENT_HOLD_MS = 1_500

export function isDiscreteSeek(state: PlaybackState | null | undefined): boolean {
  return state?.seek === true
}

/** How many seconds a copy may drift; more for the copy that everybody follows. */
export function playbackDriftTolerance(isBroadcastAuthority: boolean): number {
  return isBroadcastAuthority ? 2.5 : 2
}

/** Whether this copy has to jump to the shared position. */
export function needsPlaybackSeek({
  isDiscreteSeek: hasJumped = false,
  initialApplyPending = false,
  drift = 0,
  toleranceSeconds = 2,
}: {
  isDiscreteSeek?: boolean
  initialApplyPending?: boolean
  drift?: number
  toleranceSeconds?: number
}): boolean {
  return hasJumped || initialApplyPending || drift > toleranceSeconds
}

interface PlaybackRole {
  isBroadcastAuthority?: boolean
  isHost?: boolean
  canControlPlayback?: boolean
}

/** Whether this page may control the copy that everybody follows. */
export function canDrivePlaybackSync({
  isBroadcastAuthority = false,
  isHost = false,
  canControlPlayback = false,
}: PlaybackRole): boolean {
  return !isBroadcastAuthority && (isHost || canControlPlayback)
}

/** Whether a shared state was sent before the local press it contradicts, so that it must be ignored. */
export function isRecentPlaybackIntent(
  isPlaying: unknown,
  intent: Partial<PlaybackIntent> | null | undefined,
  now = Date.now(),
  playbackActionId?: string | null,
): boolean {
  if (typeof isPlaying !== 'boolean' || typeof intent?.intent !== 'boolean') return false
  if (isPlaying === intent.intent || playbackActionId) return false
  return now - (intent.at ?? 0) < PLAYBACK_INTENT_HOLD_MS
}
