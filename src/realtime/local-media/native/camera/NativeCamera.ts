import { BACKGROUND_FAILED_MESSAGE } from '@/components/backgrounds/backgroundChoice'
import { createStillWanted } from '@/lib/async/stillWanted'
import { logger } from '@/lib/logging/logger'
import { toast } from '@/lib/toasts/toast'
import type { ClientBinding, Engine } from '@/realtime/engine/core/Engine'
import type { CameraModule } from '@/realtime/engine/core/modules'
import { IDLE_ACTIONS } from '@/realtime/engine/session/defaultSession'
import type { CameraActions } from '@/realtime/engine/session/RealtimeSession'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import type { LocalVideoTrack } from '@/realtime/media/tracks'
import { proveMobileCameraPolicy } from '../../camera/phoneCameraPolicy'
import type { ThermalLevel } from '../../camera/thermalCaps'
import { releasePrejoinCamera } from '../../devices/prejoinHandOff'
import { releasePreviews } from '../../devices/previews'
import { areNativeCameraLooksEnabled } from '../../effects/nativeLooksSupport'
import { cameraTouchUp, touchUpStrength } from '../../effects/touchUp'
import { NativeRtcClient } from '../client/NativeRtcClient'
import { runAfterPictureInPicture } from '../tiles/nativeTiles'
import { resetNativeCameraControls } from './cameraControls'
import { CAMERA_LOOK_FAILED, describeCameraInterruption } from './cameraIssues'
import { applyCameraLook, setNativeCameraThermalLevel } from './cameraLooks'

/** The session's camera while the phone's engine drives it. */
export class NativeCamera implements CameraModule {
  readonly actions: CameraActions = {
    // The engine knows a front and a back camera, and no list of devices.
    ...IDLE_ACTIONS,
    changeCamera: async () => false,
    toggleCamera: async ({ keepOff = false } = {}) => {
      if (keepOff || this.#engine.life.isTornDown) return
      this.setWish(!this.#isWanted)
      if (this.#isWanted) await this.reconcile()
      else this.release()
    },
    forceDisableCamera: async () => this.#turnOff(),
    flipCamera: async () => {
      await this.#client?.camera
        .flip()
        .then(resetNativeCameraControls, (error: unknown) =>
          logger.warn('[Agora] native flipCamera failed:', errorMessageOf(error)),
        )
      return undefined
    },
  }
  readonly #engine: Engine
  readonly #onStuckOn: () => void
  readonly #stays = createStillWanted()
  #isWanted = false
  /** The client that has been asked for the camera. */
  #client: NativeRtcClient | null = null

  /** `onStuckOn` is called when the engine does not switch the camera off. It must end the call. */
  constructor(engine: Engine, onStuckOn: () => void) {
    this.#engine = engine
    this.#onStuckOn = onStuckOn
  }

  isWanted = () => this.#isWanted
  isBusy = () => this.#engine.state.get().cameraStarting

  setWish(isOn: boolean): void {
    this.#isWanted = isOn && !this.#engine.isAudience()
    this.#engine.state.patch({ isCameraOn: this.#isWanted })
  }

  /** Looks after the camera for as long as one native client lives. */
  follow({ on, signal }: ClientBinding): void {
    const { inputs, thermalLevel, events } = this.#engine
    on('camera-stopped', (error) => {
      this.#turnOff()
      runAfterPictureInPicture(() => toast(describeCameraInterruption(error)))
    })
    const stops = [
      inputs.subscribe(() => this.#followInputs()),
      thermalLevel.subscribe(() => setNativeCameraThermalLevel(thermalLevel.get())),
      events.teardown.subscribe(() => this.release()),
    ]
    signal.addEventListener('abort', () => stops.forEach((stop) => stop()))
  }

  async reconcile(): Promise<void> {
    const { client, life, state, inputs, thermalLevel } = this.#engine
    const isDue = this.#isWanted && life.isLive && !life.isTerminal && client !== this.#client
    // The page's own preview has to let go: a phone opens a camera only once.
    releasePrejoinCamera()
    if (!isDue || !(client instanceof NativeRtcClient) || inputs.get().background?.ready === false) return
    const stay = this.#stays.begin()
    this.#client = client
    // This track has all members that the stage and the thermal governor use.
    const track = client.camera.createCameraTrack() as unknown as LocalVideoTrack
    this.#show(track)
    state.patch({ cameraStarting: true })
    const resumePreviews = await releasePreviews('camera')
    try {
      await proveMobileCameraPolicy(track, () => thermalLevel.get() as ThermalLevel, 'encoder-setter')
      if (areNativeCameraLooksEnabled()) await this.#followLook(stay)
      if (!stay.aborted) await client.publish(track)
    } catch (error) {
      if (!stay.aborted) client.events.tell('camera-stopped', error)
    }
    resumePreviews()
    if (!stay.aborted) state.patch({ cameraStarting: false })
  }

  release(): void {
    const client = this.#client
    this.#client = null
    this.#stays.end()
    this.#show(null)
    this.#engine.state.patch({ cameraStarting: false })
    resetNativeCameraControls()
    client?.camera.track?.close()
    client?.unpublish().catch((error: unknown) => {
      logger.warn('[NativeClient] camera off failed', errorMessageOf(error))
      this.#onStuckOn()
    })
  }

  /** Switches the camera off for an audience, and starts one that has waited for its background. */
  #followInputs() {
    if (!this.#isWanted) return
    if (this.#engine.isAudience()) this.#turnOff()
    else if (!this.#client && this.#engine.life.isLive) void this.reconcile()
  }

  #turnOff() {
    this.setWish(false)
    this.release()
  }

  #show(track: LocalVideoTrack | null) {
    this.#engine.tracks.videoTrack = track
    this.#engine.showLocalTracks()
  }

  /** Settles when the camera wears the look of this moment, and follows every change until the signal aborts. */
  #followLook(signal: AbortSignal): Promise<void> {
    const { inputs, state } = this.#engine
    let applied = ''
    const apply = async () => {
      const { choice = null, revision = 0 } = inputs.get().background ?? {}
      const beauty = touchUpStrength(cameraTouchUp.get())
      const wanted = JSON.stringify([choice, revision, beauty])
      if (wanted === applied) return
      applied = wanted
      state.patch({ backgroundStatus: { pending: true, error: '' } })
      const { warning } = await applyCameraLook(choice, { retry: true, beauty })
      state.patch({ backgroundStatus: { pending: false, error: signal.aborted ? '' : warning } })
      if (choice && warning === BACKGROUND_FAILED_MESSAGE && !signal.aborted)
        this.#client?.events.tell('camera-stopped', { code: CAMERA_LOOK_FAILED })
    }
    for (const source of [inputs, cameraTouchUp])
      signal.addEventListener(
        'abort',
        source.subscribe(() => void apply()),
      )
    return apply()
  }
}
