import { requestJson } from '@/lib/api/requestJson'
import { wait } from '@/lib/async/wait'
import { logger } from '@/lib/logging/logger'
import type { Studio } from '../../state/Studio'

const FIRST_VIDEO_WAIT_MS = 3_000
const FIRST_VIDEO_POLL_MS = 100
const READY_TIMEOUT_MS = 8_000
const READY_RETRY_DELAY_MS = 3_000
const READY_MAX_RETRIES = 10

const isPlaying = ({ readyState, videoWidth, currentTime }: HTMLVideoElement) =>
  readyState >= 2 && videoWidth > 0 && currentTime > 0

async function waitForFirstVideo({ media }: Studio, signal: AbortSignal) {
  const isStageComplete = () => {
    const { remoteUsers } = media.get()
    const hasNoCameras = remoteUsers.length > 0 && !remoteUsers.some(({ hasVideo }) => hasVideo)
    return hasNoCameras || [...document.querySelectorAll('video')].some(isPlaying)
  }
  for (
    let waitedMs = 0;
    waitedMs < FIRST_VIDEO_WAIT_MS && !isStageComplete();
    waitedMs += FIRST_VIDEO_POLL_MS
  ) {
    if (!(await wait(FIRST_VIDEO_POLL_MS, signal))) return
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
    await waitForFirstVideo(studio, signal)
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
