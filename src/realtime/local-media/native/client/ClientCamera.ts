/*
 * Keeps the camera intent, track and encoder size of one native client and brings the engine in
 * line with them. Switching on goes through preparing, sizing and starting, and each step first
 * checks that the request and its session still count. Intent and size are also kept while no
 * session is live. A camera that stops unasked clears the intent and is told to the owner through
 * a callback.
 */
import { createStillWanted } from '@/lib/async/stillWanted'
import { logger } from '@/lib/logging/logger'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import type { EncoderConfiguration } from '@/realtime/media/tracks'
import { nativeCodeOf, NativeVoiceClient } from '../bridge/NativeVoiceClient'
import { reportPhoneCameraIssue } from '../camera/cameraIssues'
import { NativeCameraTrack } from './nativeTracks'

const NATIVE_ENCODER_HD_EDGE = 854
const DEFAULT_FPS = 24

/** The engine's encoder is always given upright sizes. Null when the size is not known. */
export function toNativeEncoderConfig({ width = 0, height = 0, frameRate }: EncoderConfiguration) {
  if (!(width > 0 && height > 0)) return null
  const [short, long] = [Math.round(Math.min(width, height)), Math.round(Math.max(width, height))]
  // A 1280 by 720 request at 30 frames becomes 720 by 1280 at 24; the asked rate is not used here.
  // A 640 by 480 request becomes 480 by 640 and keeps its rate.
  if (long >= NATIVE_ENCODER_HD_EDGE) return { width: 720, height: 1280, fps: DEFAULT_FPS }
  return { width: short, height: long, fps: frameRate || DEFAULT_FPS }
}

/** The camera of a native client: one intent, which the engine follows whenever it is live. */
export class ClientCamera {
  isWanted = false
  facesUser = true
  track: NativeCameraTrack | null = null
  readonly #liveSession: () => number | null
  readonly #onStopped: (error: unknown) => void
  readonly #requests = createStillWanted()
  #encoder: ReturnType<typeof toNativeEncoderConfig> = null

  constructor(liveSession: () => number | null, onStopped: (error: unknown) => void) {
    this.#liveSession = liveSession
    this.#onStopped = onStopped
  }

  createCameraTrack(): NativeCameraTrack {
    // A track that has ended cannot go live again, so only a live one is reused.
    if (this.track?.getMediaStreamTrack().readyState !== 'live') this.track = new NativeCameraTrack(this)
    return this.track
  }

  /** Returns whether the camera is wanted afterwards. Throws when it could not be switched off. */
  async setNativeCamera(isOn: boolean): Promise<boolean> {
    // Set before any waiting, so the wish is kept even when there is no session to send it to.
    this.isWanted = isOn
    const request = this.#requests.begin()
    const session = this.#liveSession()
    const isCurrent = () => session !== null && session === this.#liveSession() && !request.aborted
    try {
      if (isOn && isCurrent()) await NativeVoiceClient.prepareCamera()
      if (isOn && isCurrent() && this.#encoder) await NativeVoiceClient.setVideoEncoder(this.#encoder)
      if (isCurrent()) await NativeVoiceClient.setCamera(isOn)
    } catch (error) {
      // A failure of an outdated request is dropped, and the answer is the wish as it stands now.
      if (!isCurrent()) return this.isWanted
      // A failed switch-off must reach the caller, because the camera may still be running.
      if (!isOn) throw error
      logger.warn('[NativeClient] camera refused', nativeCodeOf(error) || errorMessageOf(error))
      this.noteStopped(error)
    }
    return this.isWanted
  }

  /** Kept for an engine that is not live yet, or starts anew. */
  async setNativeEncoder(configuration: EncoderConfiguration): Promise<void> {
    // An unknown size leaves the last known one in place.
    this.#encoder = toNativeEncoderConfig(configuration) ?? this.#encoder
    if (this.#encoder && this.isWanted && this.#liveSession() !== null)
      await NativeVoiceClient.setVideoEncoder(this.#encoder)
  }

  async flip(): Promise<void> {
    await NativeVoiceClient.flipCamera()
    // Changes only after the engine has flipped, so a refusal leaves it as it was.
    this.facesUser = !this.facesUser
  }

  focusNativeCamera(focusX: number, focusY: number): void {
    NativeVoiceClient.setCameraControl({ focusX, focusY }).catch((error: unknown) =>
      logger.warn('[NativeClient] focus failed', errorMessageOf(error)),
    )
  }

  noteStopped(error: unknown): void {
    if (!this.isWanted) return
    // Cleared before the callback runs, so a second stop for the same camera is ignored.
    this.isWanted = false
    reportPhoneCameraIssue('Phone camera did not start', error)
    this.#onStopped(error)
  }
}
