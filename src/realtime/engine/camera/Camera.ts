/*
 * Opens, replaces, recovers and closes the session's camera. Requests meet in `open`, which ends
 * the work before it and lets `#replace` capture a track, dress it and hand it to the slot; errors
 * go to `#restoreFacing` or `#fail`. The wish, the running or waiting opening and the retry time
 * are shared by these steps, while the engine's state only mirrors them for screens. `reconcile`
 * is the way back: it compares the wish with the slot and takes the next step that is due, so a
 * failure only has to leave these fields right.
 */
import { createStillWanted } from '@/lib/async/stillWanted'
import { TIMED_OUT, untilAborted, withDeadline } from '@/lib/async/withDeadline'
import { logger } from '@/lib/logging/logger'
import { isMobileRuntime } from '@/lib/platform/device'
import { toast } from '@/lib/toasts/toast'
import {
  applyCameraResolution,
  configureCamera,
  warnIfInactive,
} from '@/realtime/local-media/camera/configureCamera'
import { closeCameraTrack, type Facing } from '@/realtime/local-media/camera/createCameraTrack'
import type { ThermalLevel } from '@/realtime/local-media/camera/thermalCaps'
import { cameraChanges } from '@/realtime/local-media/devices/cameraChanges'
import { mergeTabDevices, readTabDevices } from '@/realtime/local-media/devices/memory/deviceMemory'
import { releasePrejoinCamera } from '@/realtime/local-media/devices/prejoinHandOff'
import {
  captureEndedError,
  captureError,
  waitForCaptureUnmute,
} from '@/realtime/local-media/publishing/boundedCapture'
import { describeCameraError } from '@/realtime/local-media/publishing/deviceErrors'
import {
  getOriginMediaStreamTrack,
  getTrackDeviceId,
  isTrackLive,
} from '@/realtime/local-media/surfaces/trackTools'
import type { MediaEngine } from '@/realtime/media/MediaEngine'
import { errorMessageOf, isDeviceNotFoundError, isPermissionDeniedError } from '@/realtime/media/mediaErrors'
import type { LocalVideoTrack } from '@/realtime/media/tracks'
import { cameraLongEdge } from '@/realtime/settings/studioSettings'
import { studioSettings } from '@/realtime/settings/studioSettingsStore'
import type { Engine } from '../core/Engine'
import type { CameraModule } from '../core/modules'
import type { CaptureIssues } from '../devices/CaptureIssues'
import { canSend, TrackSlot } from '../devices/TrackSlot'
import type { CameraActions } from '../session/RealtimeSession'
import { CAMERA_ERRORS, type CameraCause, cameraFailureToast, judgeCameraFailure } from './cameraFailures'
import { CameraLook } from './CameraLook'
import { captureCameraTrack, type OpenedCamera } from './captureCameraTrack'
import { createCameraActions } from './createCameraActions'
import { CAMERA_MUTE_RECHECK_MS, watchCamera } from './watchCamera'

/** A camera that keeps failing is not opened by itself more often than this. */
const RETRY_PAUSE_MS = 30_000

/** How each opening is named in logs, and how long one that nobody asked for may take. */
const CAUSES: Record<CameraCause, { label: string; limitMs?: number }> = {
  join: { label: 'join' },
  toggle: { label: 'camera-enable' },
  switch: { label: 'camera-switch' },
  flip: { label: 'camera-flip' },
  restore: { label: 'camera-flip-restore' },
  recovery: { label: 'camera-died-reacquire', limitMs: 8_000 },
  resume: { label: 'native-camera-resume', limitMs: 20_000 },
}

export interface CameraOpening {
  cause: CameraCause
  /** The user's choice. With neither device nor facing, the preferred camera is opened. */
  deviceId?: string
  /**
   * Wins over `deviceId`: when it is set, no device id reaches the capture.
   */
  facingMode?: Facing
  /** The wanted camera that could not be opened, while `deviceId` only replaces it. */
  standsInFor?: string | null
}

/** The session's camera. It holds one wish, on or off, and follows it; every new opening ends the one before. */
export class Camera implements CameraModule {
  readonly slot: TrackSlot<'videoTrack'>
  readonly actions: CameraActions
  readonly #engine: Engine
  readonly #issues: CaptureIssues
  readonly #look: CameraLook
  readonly #work = createStillWanted()
  /**
   * The wish outlives the camera. When a track dies, `isCameraOn` in the state turns false but
   * this stays true, and that is what allows recovery.
   */
  #isWanted = false
  #running: CameraOpening | null = null
  /** An opening that was asked for while the connection was down. */
  #waiting: CameraOpening | null = null
  /**
   * Time in milliseconds before which a repeated death is not answered by itself; 0 means no
   * pause.
   */
  #retryAt = 0
  #wasNotThere = false

  constructor(engine: Engine, issues: CaptureIssues) {
    this.#engine = engine
    this.#issues = issues
    this.#look = new CameraLook(engine)
    this.slot = new TrackSlot(engine, 'videoTrack', {
      watch: (track, signal) => this.#watch(track, signal),
      close: closeCameraTrack,
    })
    this.actions = createCameraActions(engine, this, issues)
  }

  get running(): CameraOpening | null {
    return this.#running
  }

  /** Whether the user wanted the camera on, none was found, and that notice is still open. */
  get isMissing(): boolean {
    return this.#wasNotThere && this.#issues.isOpen('camera')
  }

  isWanted(): boolean {
    return this.#isWanted
  }

  isBusy(): boolean {
    return this.#running !== null || this.slot.isPublishing
  }

  /**
   * Records the wish without opening or closing anything. For an audience member it always ends up
   * off.
   */
  setWish(isOn: boolean): void {
    this.#isWanted = isOn && !this.#engine.isAudience()
    this.#engine.state.patch({ isCameraOn: this.#isWanted })
  }

  async turnOn(): Promise<void> {
    const { life, state } = this.#engine
    // Before joining, only the wish is kept; `reconcile` opens the camera later, with the cause
    // "join".
    if (!life.isJoined || life.isTerminal || this.#engine.isAudience()) return this.setWish(true)
    this.#isWanted = true
    state.patch({ cameraTrackDied: false, cameraStarting: true })
    await this.open({ cause: 'toggle' })
  }

  turnOff(): void {
    // "Another camera is in use" must not stand beside a camera that is off.
    if (this.slot.track) this.#issues.set('camera', null)
    this.setWish(false)
    this.release()
    releasePrejoinCamera()
  }

  /**
   * Closes the camera and drops all pending work but leaves the wish alone, so `reconcile` may
   * open it again. `turnOff` is the one that also ends the wish.
   */
  release(): void {
    this.#work.end()
    // Has to be cleared here, because an aborted `open` returns without touching these fields.
    this.#running = this.#waiting = null
    this.#retryAt = 0
    this.#wasNotThere = false
    this.slot.release()
    this.#look.clearStatus()
    this.#engine.state.patch({ cameraStarting: false, cameraRestoring: false, cameraTrackDied: false })
  }

  /** Replaces a camera that has died. A second death soon after waits for the next retry. */
  async recover({ expectedInterruption = false } = {}): Promise<void> {
    if (!this.#isWanted || this.#running || !this.#engine.life.isLive) return
    // Read before the slot is released. With an empty slot this is a retry, not a new death, so a
    // user's press is not held back by the pause.
    const isFreshDeath = this.slot.track !== null && !expectedInterruption
    if (isFreshDeath) logger.warn('[Agora] Camera track ended unexpectedly - attempting recovery')
    this.slot.release()
    // If a recovery starts at second 100, `#retryAt` is second 130: a death at 110 waits for
    // `reconcile`, one at 140 is answered at once.
    const isTooSoon = isFreshDeath && Date.now() < this.#retryAt
    this.#engine.state.patch({
      isCameraOn: false,
      cameraTrackDied: !expectedInterruption,
      cameraRestoring: !isTooSoon,
    })
    if (isTooSoon) return
    this.#retryAt = Date.now() + RETRY_PAUSE_MS
    await this.open({ cause: expectedInterruption ? 'resume' : 'recovery' })
  }

  async reconcile(reason: string): Promise<void> {
    if (!this.#isWanted) return releasePrejoinCamera()
    // From here at most one step is taken, in this order: the waiting opening, a first opening,
    // recovery of a dead or missing camera, and publishing a live track that is not yet sent.
    if (!canSend(this.#engine) || this.isBusy()) return
    const { track } = this.slot
    if (this.#waiting) await this.open(this.#waiting)
    else if (!track && !this.#engine.state.get().cameraTrackDied) await this.open({ cause: 'join' })
    else if (track ? !isTrackLive(track) : Date.now() >= this.#retryAt) await this.recover()
    else if (track && !this.slot.isPublished) {
      await this.slot
        .publish(`reconcile:${reason}`)
        .catch((error: unknown) =>
          logger.error('[Agora] local-publish reconcile failed:', errorMessageOf(error)),
        )
    }
  }

  /** Opens a camera in place of the current one, and says whether it is being sent. */
  async open(opening: CameraOpening): Promise<boolean> {
    const { media, state } = this.#engine
    // Begins before the check below, so even an opening that must wait ends the one before it.
    const signal = this.#work.begin()
    this.#wasNotThere = false
    const isPossible = media !== null && canSend(this.#engine)
    this.#running = isPossible ? opening : null
    // Kept for `reconcile`, which opens it once sending is possible. Only the latest one is held.
    this.#waiting = isPossible ? null : opening
    if (!isPossible) return false
    if (opening.cause === 'join') state.patch({ cameraStarting: true })
    try {
      await this.#replace(media, opening, signal)
      this.#running = null
      return true
    } catch (error) {
      // Whoever aborted this opening has already set `#running`, so it must neither clear that
      // field nor report a failure.
      if (signal.aborted) return false
      this.#running = null
      logger.warn(`[Agora] Camera unavailable (${CAUSES[opening.cause].label}):`, errorMessageOf(error))
      if (!(await this.#restoreFacing(opening, error))) this.#fail(opening, error)
      return false
    }
  }

  async #replace(media: MediaEngine, opening: CameraOpening, signal: AbortSignal) {
    // On a computer the old camera runs until the new one is ready; a phone opens one at a time.
    if (isMobileRuntime() || !isTrackLive(this.slot.track)) await untilAborted(this.slot.clear(), signal)
    // A facing rules out any id; otherwise the requested camera counts, then the one remembered
    // for this tab, then none.
    const deviceId = opening.facingMode ? null : opening.deviceId || readTabDevices().camera || null
    const { track, usedFallback } = await this.#capture(media, opening, deviceId, signal)
    // Applies the look again: it may have changed while the old camera was released.
    await this.slot.replace(track, CAUSES[opening.cause].label, signal, () => this.#look.putOn(track, signal))

    const liveId = getTrackDeviceId(track)
    const wantedId = usedFallback ? deviceId : opening.standsInFor
    // Example: B is opened in place of the missing A. B is live and differs from A, so the notice
    // names A. Had A itself become live, the notice would be cleared.
    const isStandIn = !!wantedId && (usedFallback || wantedId !== liveId)
    this.#issues.set('camera', isStandIn ? 'fallback' : null, wantedId)
    if (liveId && isStandIn) cameraChanges.emit({ liveId, isStandIn: true })
    else if (liveId && (opening.deviceId || opening.facingMode)) {
      mergeTabDevices({ camera: liveId, cameraLabel: getOriginMediaStreamTrack(track)?.label ?? '' })
      cameraChanges.emit({ liveId })
    }
    this.#engine.state.patch({
      isCameraOn: true,
      cameraStarting: false,
      cameraRestoring: false,
      cameraTrackDied: false,
      cameraPermissionDenied: false,
      ...(CAMERA_ERRORS[opening.cause] && { error: null }),
    })
  }

  /** Opens a camera that delivers pictures, and applies its look and its encoder settings. */
  async #capture(media: MediaEngine, opening: CameraOpening, deviceId: string | null, signal: AbortSignal) {
    const { label, limitMs } = CAUSES[opening.cause]
    const capturing = captureCameraTrack(media, { deviceId, facingMode: opening.facingMode, label, signal })
    const closeLate = (late: OpenedCamera) => closeCameraTrack(late.track)
    // A camera that arrives after the deadline is closed, since nobody would own it.
    const opened = await (limitMs ? withDeadline(capturing, limitMs, closeLate) : capturing)
    if (opened === TIMED_OUT)
      throw captureError('CAMERA_RECOVERY_CAPTURE_TIMEOUT', 'Camera recovery capture timed out.')
    const { track } = opened
    try {
      // Only openings with a limit, "recovery" and "resume", check for a muted source. The error
      // thrown here leads to a later retry.
      if (limitMs) {
        await untilAborted(waitForCaptureUnmute(track, CAMERA_MUTE_RECHECK_MS), signal)
        if (getOriginMediaStreamTrack(track)?.muted) throw new Error('Camera is still in use by another app')
      }
      await this.#look.putOn(track, signal)
      await untilAborted(
        configureCamera(track, () => this.#engine.thermalLevel.get() as ThermalLevel),
        signal,
      )
      // The track can end during the waits above, and a dead one must not reach the slot.
      if (!isTrackLive(track)) throw captureEndedError('Camera capture ended during configuration')
      void warnIfInactive(media, track)
      return opened
    } catch (error) {
      // The slot does not hold this track yet, so nothing else would close it.
      closeCameraTrack(track)
      throw error
    }
  }

  /** A flip closes a phone's camera first. When the flip fails, this opens the camera again. */
  async #restoreFacing({ cause, facingMode }: CameraOpening, error: unknown): Promise<boolean> {
    // A track still in the slot means the old camera kept running, as on a computer, and there is
    // nothing to restore.
    if (cause !== 'flip' || this.slot.track || !canSend(this.#engine)) return false
    if (await this.open({ cause: 'restore', facingMode: facingMode === 'user' ? 'environment' : 'user' })) {
      toast(describeCameraError(error, { action: 'switch', restored: true }))
    }
    // Also true when the restore failed: the inner `open` handled that failure, and a second
    // report would repeat it.
    return true
  }

  #fail(opening: CameraOpening, error: unknown) {
    const { cause, deviceId = readTabDevices().camera } = opening
    const { state } = this.#engine
    const outcome = judgeCameraFailure(cause, error, this.#engine.isConnected())
    // The toast can be pressed much later, so it looks at the wish and the slot as they are then.
    // A wanted camera without a track is left to the automatic retries.
    const retry = () => {
      if (!this.#isWanted) void this.turnOn()
      else if (this.slot.track) void this.open(opening)
    }
    const notice = this.#engine.isConnected() && cameraFailureToast(cause, error, retry)
    if (notice) toast(notice)
    if (outcome === 'retry-soon') {
      // Without a track the opening becomes "resume", which has a time limit and normally shows no
      // toast. It also drops nothing else of the request, such as the device.
      this.#waiting = this.slot.track ? opening : { ...opening, cause: 'resume' }
      if (!this.slot.track) state.patch({ isCameraOn: false, cameraStarting: false, cameraRestoring: true })
      return
    }
    const liveId = getTrackDeviceId(this.slot.track)
    if (liveId && opening.deviceId) cameraChanges.emit({ failedId: opening.deviceId, liveId })
    if (CAMERA_ERRORS[cause]) state.patch({ error: CAMERA_ERRORS[cause] })
    if (isPermissionDeniedError(error)) state.patch({ cameraPermissionDenied: true })
    if (isDeviceNotFoundError(error))
      this.#issues.set('camera', this.slot.track ? 'fallback' : 'unavailable', deviceId || null)
    // The earlier camera is still there, so the failed change leaves it on.
    if (this.slot.track) return
    if (outcome === 'off') {
      this.turnOff()
      // Set after `turnOff`, whose `release` resets it.
      this.#wasNotThere = isDeviceNotFoundError(error)
      return
    }
    // The wish stays on, and `reconcile` tries again once the pause is over.
    this.#retryAt = Date.now() + RETRY_PAUSE_MS
    state.patch({ isCameraOn: false, cameraStarting: false, cameraRestoring: false, cameraTrackDied: true })
  }

  #watch(track: LocalVideoTrack, signal: AbortSignal) {
    watchCamera(track, signal, {
      canRecover: () => canSend(this.#engine) && !this.isBusy(),
      recover: (options) => void this.recover(options),
    })
    this.#look.follow(track, signal)
    let longEdge = cameraLongEdge(studioSettings.get())
    const stopFollowing = studioSettings.subscribe(() => {
      const before = longEdge
      longEdge = cameraLongEdge(studioSettings.get())
      // Other studio settings also trigger this listener; only a changed long edge is worth a new
      // resolution.
      if (longEdge !== before) void applyCameraResolution(track)
    })
    signal.addEventListener('abort', stopFollowing)
  }
}
