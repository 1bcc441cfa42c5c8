import { wait } from '@/lib/async/wait'
import { TIMED_OUT, withDeadline } from '@/lib/async/withDeadline'
import { logger } from '@/lib/logging/logger'
import { waitForClientConnected } from '@/realtime/engine/queue/waits'
import type { MediaClient } from '@/realtime/media/MediaClient'
import { errorMessageOf, isTrackUnusableError } from '@/realtime/media/mediaErrors'
import { isTrackClosed, setMutedAnew } from '@/realtime/media/trackInternals'
import type { LocalTrack } from '@/realtime/media/tracks'
import { getOriginMediaStreamTrack } from '../surfaces/trackTools'

const MUTE_TIMEOUT_MS = 3_000
const UNWAITED_TIMEOUT_MS = 1_500
const SHORTEST_CALL_MS = 250
const RETRY_PAUSE_MS = 100

interface MuteOptions {
  /** False makes one call, without waiting for the connection: for a track that is not published yet. */
  wait?: boolean
  timeoutMs?: number
  isCurrent?: () => boolean
}

/** The latest request of each track. It settles after all earlier ones. */
const latestRequests = new WeakMap<LocalTrack, { done: Promise<boolean> }>()
const stalledTracks = new WeakSet<LocalTrack>()

/** A mute of this track once went unanswered. It is never unmuted again: replace it. */
export const isMuteStalled = (track: LocalTrack): boolean => stalledTracks.has(track)

function switchCapture(track: LocalTrack, isOn: boolean) {
  const capture = getOriginMediaStreamTrack(track)
  if (capture) capture.enabled = isOn
}

/** One call of the media network; false when it did not answer in time. */
async function callSetMuted(track: LocalTrack, muted: boolean, timeoutMs: number): Promise<boolean> {
  const call = setMutedAnew(track, muted)
  if ((await withDeadline(call, Math.max(timeoutMs, SHORTEST_CALL_MS))) !== TIMED_OUT) return true
  stalledTracks.add(track)
  logger.warn('[Agora][mute] track.setMuted timed out; marking track stalled')
  // A late unmute would switch the capture on again.
  const silence = () => switchCapture(track, false)
  call.then(silence, silence)
  return false
}

async function tryUntilDeadline(
  track: LocalTrack,
  muted: boolean,
  client: MediaClient | null,
  { wait: isWaiting, timeoutMs, isCurrent }: Required<MuteOptions>,
): Promise<boolean> {
  const deadline = Date.now() + (isWaiting ? timeoutMs : Math.min(timeoutMs, UNWAITED_TIMEOUT_MS))
  const leftMs = () => deadline - Date.now()
  while (isCurrent()) {
    if (isWaiting && client && !(await waitForClientConnected(client, leftMs()))) return false
    try {
      return isCurrent() && (await callSetMuted(track, muted, leftMs()))
    } catch (error) {
      switchCapture(track, false)
      if (!isWaiting || isTrackUnusableError(error) || leftMs() <= RETRY_PAUSE_MS) {
        logger.warn('[Agora][mute] safeSetMuted exhausted retries:', errorMessageOf(error))
        return false
      }
      await wait(RETRY_PAUSE_MS)
    }
  }
  return false
}

/**
 * Mutes or unmutes, and returns whether that state holds and is still wanted. Never fails and never
 * hangs. A mute is silent from the moment of the call, and only a confirmed unmute switches the
 * capture on.
 */
export function setTrackMutedSafely(
  track: LocalTrack,
  muted: boolean,
  client: MediaClient | null,
  { wait: isWaiting = true, timeoutMs = MUTE_TIMEOUT_MS, isCurrent = () => true }: MuteOptions = {},
): Promise<boolean> {
  if (muted) switchCapture(track, false)
  const isLatest = (): boolean =>
    latestRequests.get(track) === request && isCurrent() && !isTrackClosed(track) && !isMuteStalled(track)
  const carryOut = async (before: Promise<boolean> | undefined) => {
    await before
    const options = { wait: isWaiting, timeoutMs, isCurrent: isLatest }
    const holds = (await tryUntilDeadline(track, muted, client, options)) && isLatest()
    switchCapture(track, holds && !muted)
    return holds
  }
  const request = { done: carryOut(latestRequests.get(track)?.done) }
  latestRequests.set(track, request)
  return request.done
}
