import { isRecord, type AnyRecord } from '@protocol/fields'
import { queryOf } from '@/lib/api/answers'
import { apiRequest, type RequestOptions } from '@/lib/api/apiRequest'

/** How one run of a room went, as far as the server can tell. */
export interface SessionRecap {
  /** "live" while it runs, "pending" while the recap is being made, "ready", "live_unknown", or another: no recap. */
  status: string
  /** The start of the run, in milliseconds; it also names the run. */
  liveSinceMs?: number
  watchSupported?: boolean
  liveStateUnknown?: boolean
  retryAfterMs?: number
  endedByYou?: boolean
  /**
   * The room ended by itself: it was empty, for example after its host lost the connection for
   * long, or the next event took its place.
   */
  endedByNobody?: boolean
  /** For guests: its hosts have seen others, too, so its length is not that of their own meeting. */
  isOfSeveral?: boolean
  liveElapsedMs?: number
  liveMinutes?: number
  durationMinutes?: number
  audience?: number
  chatMessages?: number
  forHost?: boolean
  totalsUnavailable?: boolean
}

export interface NextSession {
  id: string
  startsAt: string
  title?: string
  isWebinar?: boolean
  signup?: 'register' | 'request' | 'waitlist' | 'full'
}

interface Cancellable {
  signal?: AbortSignal
}

async function ask(path: string, query: object, options: RequestOptions): Promise<AnyRecord> {
  const answer = await apiRequest<AnyRecord>('GET', path + queryOf(query), null, options)
  return isRecord(answer.data) ? answer.data : answer
}

/**
 * The numbers of a run that has ended, or how far its recap is. With an admission grant in the
 * headers, a guest also learns whether they ended it themselves. A refusal carries its `status`.
 */
export async function fetchSessionRecap(
  run: { roomKey: string; sessionId?: string | null; runStartMs?: number | null },
  options: Pick<RequestOptions, 'signal' | 'headers'> = {},
): Promise<{ recap: SessionRecap | null }> {
  const { recap } = await ask('/meeting/session-recap', run, options)
  return { recap: isRecord(recap) ? (recap as unknown as SessionRecap) : null }
}

/** The next planned session of the same room or webinar, if there is one. */
export async function fetchNextSession(
  session: { roomKey: string; sessionId?: string | null; webinarId?: string | null },
  options: Cancellable = {},
): Promise<{ next: NextSession | null; forHost: boolean; hasSchedule: boolean }> {
  const { next, forHost, hasSchedule } = await ask('/meeting/next-session', session, options)
  return {
    next: isRecord(next) ? (next as unknown as NextSession) : null,
    forHost: forHost === true,
    hasSchedule: hasSchedule === true,
  }
}
