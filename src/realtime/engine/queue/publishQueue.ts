import type { MediaClient } from '@/realtime/media/MediaClient'
import type { LocalTrack, MediaType } from '@/realtime/media/tracks'
import { UNPUBLISH_TIMEOUT_MS } from '../timings'
import { withinTime } from './waits'

/* Publishes and unpublishes of one client run one at a time, in the order in which they were asked for. */

export const UNPUBLISH_RESULT = {
  COMPLETED: 'completed',
  REJECTED: 'rejected',
  SKIPPED: 'skipped',
  TIMED_OUT: 'timed-out',
  UNAVAILABLE: 'unavailable',
} as const
type UnpublishResult = (typeof UNPUBLISH_RESULT)[keyof typeof UNPUBLISH_RESULT]

type MaybeClient = MediaClient | null | undefined

/** The last request of each client; never rejects. */
const tails = new WeakMap<MediaClient, Promise<void>>()

/** When the call that a client is working on began. */
const callsSince = new WeakMap<MediaClient, number>()

async function runCall(client: MediaClient, call: () => Promise<unknown>) {
  callsSince.set(client, Date.now())
  try {
    await call()
  } finally {
    callsSince.delete(client)
  }
}

/** For how long the client has been working on one publish or unpublish; 0 when it is on none. */
export function publishRunsForMs(client: MediaClient): number {
  const since = callsSince.get(client)
  return since === undefined ? 0 : Date.now() - since
}

function enqueue<Result>(client: MediaClient, run: (before: Promise<void>) => Promise<Result>) {
  const request = run(tails.get(client) ?? Promise.resolve())
  const forget = () => {
    if (tails.get(client) === tail) tails.delete(client)
  }
  const tail: Promise<void> = request.then(forget, forget)
  tails.set(client, tail)
  return request
}

function answers(question: (() => boolean) | undefined, whenMissing: boolean, whenThrowing: boolean) {
  try {
    return question ? question() : whenMissing
  } catch {
    return whenThrowing
  }
}

const isEligible = (question?: () => boolean) => answers(question, true, false)
const hasSettled = (work: Promise<void>, timeoutMs: number) =>
  withinTime(
    work.then(() => true),
    timeoutMs,
    false,
  )

/** Publishes at its turn. Skipped means that nothing was published: the wait ran out, or it is no longer wanted. */
export function publishQueued(
  client: MaybeClient,
  tracks: LocalTrack | LocalTrack[],
  options: { isStillEligible?: () => boolean; queueTimeoutMs?: number } = {},
): Promise<{ skipped: boolean }> {
  if (typeof client?.publish !== 'function')
    return Promise.reject(new Error('Agora SDK publish is unavailable'))
  return enqueue(client, async (before) => {
    const hasTurn = await hasSettled(before, options.queueTimeoutMs ?? UNPUBLISH_TIMEOUT_MS)
    if (!hasTurn || !isEligible(options.isStillEligible)) return { skipped: true }
    await runCall(client, () => client.publish(tracks))
    return { skipped: false }
  })
}

/** Unpublishes at its turn, also when the caller has stopped waiting. Never rejects. */
export function unpublishQueued(
  client: MaybeClient,
  track: LocalTrack,
  timeoutMs = UNPUBLISH_TIMEOUT_MS,
  options: { isStillEligible?: () => boolean } = {},
): Promise<UnpublishResult> {
  if (typeof client?.unpublish !== 'function') return Promise.resolve(UNPUBLISH_RESULT.UNAVAILABLE)
  const request = enqueue(client, async (before): Promise<UnpublishResult> => {
    await before
    if (!isEligible(options.isStillEligible)) return UNPUBLISH_RESULT.SKIPPED
    try {
      await runCall(client, () => client.unpublish(track))
      return UNPUBLISH_RESULT.COMPLETED
    } catch {
      return UNPUBLISH_RESULT.REJECTED
    }
  })
  return withinTime(request, timeoutMs, UNPUBLISH_RESULT.TIMED_OUT)
}

/** True once no publish or unpublish of the client waits or runs; false when that takes too long. */
export function waitForSdkQueueIdle(client: MaybeClient, timeoutMs = UNPUBLISH_TIMEOUT_MS): Promise<boolean> {
  if (!client || !tails.has(client)) return Promise.resolve(true)
  const drain = async () => {
    for (let tail = tails.get(client); tail; tail = tails.get(client)) await tail
  }
  return hasSettled(drain(), timeoutMs)
}

/** Whether the client lists the track neither as published nor as on its way. */
export function isTrackReleasedByClient(client: MaybeClient, track: LocalTrack): boolean {
  return !client?.localTracks.includes(track) && !client?.pendingLocalTracks?.includes(track)
}

/**
 * Removes half-published tracks that nobody uses, since they block a new one of their kind. Returns
 * how many.
 */
export async function flushStalePendingTracks(
  client: MaybeClient,
  mediaType: MediaType,
  timeoutMs = UNPUBLISH_TIMEOUT_MS,
  keepSet?: ReadonlySet<LocalTrack> | null,
  allowSet?: Set<LocalTrack> | null,
  isInUse?: (track: LocalTrack) => boolean,
): Promise<number> {
  if (!client?.pendingLocalTracks) return 0
  const isPending = (track: LocalTrack) => client.pendingLocalTracks?.includes(track) === true
  const isStale = (track: LocalTrack) =>
    isPending(track) &&
    track.trackMediaType === mediaType &&
    !keepSet?.has(track) &&
    (!allowSet || allowSet.has(track)) &&
    !client.localTracks.includes(track) &&
    !answers(isInUse && (() => isInUse(track)), false, true)

  let flushed = 0
  for (const track of client.pendingLocalTracks.filter(isStale)) {
    const result = await unpublishQueued(client, track, timeoutMs, { isStillEligible: () => isStale(track) })
    if (result !== UNPUBLISH_RESULT.COMPLETED || isPending(track)) continue
    allowSet?.delete(track)
    flushed += 1
  }
  return flushed
}
