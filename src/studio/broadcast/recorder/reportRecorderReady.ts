import { requestJson } from '@/lib/api/requestJson'
import { wait } from '@/lib/async/wait'
import { logger } from '@/lib/logging/logger'
import type { Studio } from '../../state/Studio'

/** A recording may begin late, but not without the first words. */
const STAGE_WAIT_MS = 8_000
const STAGE_POLL_MS = 100
const SETTLED_MS = 800
const READY_TIMEOUT_MS = 8_000
const READY_RETRY_DELAY_MS = 3_000
const READY_MAX_RETRIES = 10

const isPlaying = ({ readyState, videoWidth, currentTime }: HTMLVideoElement) =>
  readyState >= 2 && videoWidth > 0 && currentTime > 0

/**
 * How many people can be heard or seen. Null while cameras or microphones are on but none of their
 * media has arrived.
 */
function countArrived({ media }: Studio): number | null {
  const { remoteUsers } = media.get()
  const heard = remoteUsers.filter(({ audioTrack }) => audioTrack).length
  const seen = [...document.querySelectorAll('video')].filter(isPlaying).length
  const isSilent = heard === 0 && remoteUsers.some(({ hasAudio }) => hasAudio)
  const isDark = seen === 0 && remoteUsers.some(({ hasVideo }) => hasVideo)
  return remoteUsers.length === 0 || isSilent || isDark ? null : heard + seen
}

/** Sound and pictures arrive one by one after the people. Waits until no more arrive. */
async function waitForWholeStage(studio: Studio, signal: AbortSignal) {
  let [arrived, settledMs] = [countArrived(studio), 0]
  for (let waitedMs = 0; waitedMs < STAGE_WAIT_MS && settledMs < SETTLED_MS; waitedMs += STAGE_POLL_MS) {
    if (!(await wait(STAGE_POLL_MS, signal))) return
    const before = arrived
    arrived = countArrived(studio)
    settledMs = arrived !== null && arrived === before ? settledMs + STAGE_POLL_MS : 0
  }
}

function notifyWebRecorder() {
  try {
    ;(navigator as { notifyReady?: () => void }).notifyReady?.()
  } catch (error) {
    logger.warn('[Studio] Failed to notify Agora web recorder readiness:', error)
  }
}

/** Tells the web recorder and the API that the page shows the room, and asks until the recording is released. */
export async function markRecorderReady(studio: Studio, reason: string, signal: AbortSignal): Promise<void> {
  const { room, recorder } = studio.entry.get()
  const meetingId = room.key
  for (let retry = 0; retry <= READY_MAX_RETRIES; retry += 1) {
    if (retry > 0) await wait(READY_RETRY_DELAY_MS, signal)
    await waitForWholeStage(studio, signal)
    if (signal.aborted) return
    notifyWebRecorder()
    try {
      const { released } = await requestJson('/recording/ready', {
        method: 'POST',
        body: { meetingId, readyToken: recorder?.readyToken, pageAgeMs: Math.round(performance.now()) },
        fallbackText: 'Recorder ready endpoint failed with HTTP {status}',
        timeoutMs: READY_TIMEOUT_MS,
        signal,
      })
      if (released === true)
        return logger.debug('[Studio] Recorder page readiness handshake succeeded:', {
          meetingId,
          reason,
          retry,
        })
    } catch (error) {
      if (signal.aborted) return
      logger.warn('[Studio] Recorder readiness attempt failed; scheduling sequential retry:', {
        meetingId,
        reason,
        error,
      })
    }
  }
  logger.warn('[Studio] Recorder ready signal exhausted retries; relying on hard fallback:', {
    meetingId,
    reason,
  })
}
