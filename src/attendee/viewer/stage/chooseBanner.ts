import { text } from '@/lib/language/translate'
import type { RealtimeSession } from '@/realtime/engine/session/RealtimeSession'
import type { ViewerSessionState } from '../../join/ViewerSession'

export const RECONNECTING_STRIP_DELAY_MS = 1_500
export const UNSTABLE_CONNECTION_MS = 10_000

/** Why an attendee waits for the media token. */
export const TOKEN_WAIT_TEXTS = {
  busy: text("It's busy right now. The stream will come back on its own, no need to refresh."),
  retrying: text("We're having trouble reaching the session. We'll keep retrying automatically."),
}

type Connection = Pick<
  RealtimeSession,
  'joined' | 'connectionState' | 'isConnectionRecovering' | 'mediaConnectionLost' | 'error'
>

export const isDegraded = ({
  joined,
  connectionState,
  isConnectionRecovering,
  mediaConnectionLost,
}: Connection) =>
  joined &&
  (mediaConnectionLost ||
    isConnectionRecovering ||
    ['RECONNECTING', 'DISCONNECTING', 'DISCONNECTED'].includes(connectionState))

export interface BannerFacts extends Connection {
  /** How long the connection has been degraded. */
  degradedFor: 'not-long' | 'a-while' | 'long'
  hasJoinTimedOut: boolean
  /** Why there is no media token yet, or why there was none earlier in this trouble. */
  tokenWait: ViewerSessionState['tokenWait']
}

/** The first three cover the stage; the others are a strip along its top. */
export type Banner = 'lost' | 'rejoining' | 'unreachable' | 'busy' | 'retrying' | 'unstable' | 'reconnecting'

/** What an attendee is told about their connection; null for glitches that nobody would notice. */
export function chooseBanner(facts: BannerFacts): Banner | null {
  const { mediaConnectionLost, tokenWait, degradedFor } = facts
  if (mediaConnectionLost && facts.error) return 'lost'
  if (mediaConnectionLost && !tokenWait) return 'rejoining'
  if (!facts.joined) return tokenWait ?? (facts.hasJoinTimedOut ? 'unreachable' : null)
  if (degradedFor === 'not-long') return null
  return tokenWait ?? (degradedFor === 'long' ? 'unstable' : 'reconnecting')
}
