import { wait } from '@/lib/async/wait'
import { untilAborted, withDeadline } from '@/lib/async/withDeadline'
import { hasErrorName, isDeviceBusyError } from '@/realtime/media/mediaErrors'
import type { LocalTrack } from '@/realtime/media/tracks'
import { closeTrackQuietly, getOriginMediaStreamTrack, isTrackLive } from '../surfaces/trackTools'

export type CaptureKind = 'camera' | 'microphone'

const CAPTURE_START_TIMEOUT_MS = 10_000
const CAPTURE_RETRY_DELAY_MS = 250

/** Our own failure in the form of a browser's error: `name` is its kind, `code` names the case. */
export const captureError = (code: string, message: string, name = 'NotReadableError'): Error =>
  Object.assign(new Error(message), { name, code })

export const captureEndedError = (message: string): Error => captureError('CAPTURE_ENDED', message, 'Error')

export const isCaptureEndedError = (error: unknown): boolean => hasErrorName(error, ['CAPTURE_ENDED'])

/** The device was granted and never answered. */
export const isCaptureStartTimeout = (error: unknown): boolean =>
  hasErrorName(error, ['CAPTURE_START_TIMEOUT'])

/**
 * Calls back once all kinds are granted; never if the browser hides it. Returns the function that
 * cancels this.
 */
function waitForMediaPermissionsGranted(kinds: readonly CaptureKind[], onGranted: () => void): () => void {
  const watch = new AbortController()
  const follow = async () => {
    const statuses = await Promise.all(kinds.map((name) => navigator.permissions.query({ name })))
    const check = () => {
      if (watch.signal.aborted || statuses.some(({ state }) => state !== 'granted')) return
      watch.abort()
      onGranted()
    }
    for (const status of statuses) status.addEventListener('change', check, { signal: watch.signal })
    check()
  }
  follow().catch(() => undefined)
  return () => watch.abort()
}

/** Browsers hold a capture back while the page is hidden, so only time in front counts. */
function startVisibleTimer(ms: number, onTimeUp: () => void, signal: AbortSignal) {
  let timer: ReturnType<typeof setTimeout> | undefined
  const restart = () => {
    clearTimeout(timer)
    if (!document.hidden) timer = setTimeout(onTimeUp, ms)
  }
  document.addEventListener('visibilitychange', restart, { signal })
  signal.addEventListener('abort', () => clearTimeout(timer))
  restart()
}

/** Opens a device within a time limit that an open permission prompt does not use up. A late capture is closed. */
export async function startCaptureWithTimeout<Capture>(
  kinds: readonly CaptureKind[],
  start: () => Promise<Capture>,
  close: (late: Capture) => void,
): Promise<Capture> {
  const race = new AbortController()
  const giveUp = () => {
    const message = `Could not start ${kinds.includes('camera') ? 'video' : 'audio'} source: it never responded.`
    race.abort(Object.assign(captureError('CAPTURE_START_TIMEOUT', message), { captureKinds: kinds }))
  }
  const stopAsking = waitForMediaPermissionsGranted(kinds, () =>
    startVisibleTimer(CAPTURE_START_TIMEOUT_MS, giveUp, race.signal),
  )
  try {
    return await untilAborted(start(), race.signal, close)
  } finally {
    stopAsking()
    race.abort()
  }
}

/** Opens a device, and once more when it was busy for a moment or came back dead. */
export async function retryCaptureOnce<Track extends LocalTrack>(
  start: () => Promise<Track>,
): Promise<Track> {
  const attempt = async () => {
    const track = await start()
    if (isTrackLive(track)) return track
    closeTrackQuietly(track)
    throw captureEndedError('Media capture ended before Agora could use it')
  }
  try {
    return await attempt()
  } catch (error) {
    if (!isCaptureEndedError(error) && !isDeviceBusyError(error)) throw error
    await wait(CAPTURE_RETRY_DELAY_MS)
    return attempt()
  }
}

/** Waits until a capture that the system holds muted delivers or ends, at most `ms`. */
export async function waitForCaptureUnmute(track: LocalTrack, ms: number): Promise<void> {
  const capture = getOriginMediaStreamTrack(track)
  if (!capture?.muted || capture.readyState === 'ended') return
  const watch = new AbortController()
  const changed = new Promise((resolve) => {
    for (const event of ['unmute', 'ended'])
      capture.addEventListener(event, resolve, { signal: watch.signal })
  })
  await withDeadline(changed, ms)
  watch.abort()
}
