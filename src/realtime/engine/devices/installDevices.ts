import { createStillWanted } from '@/lib/async/stillWanted'
import { createSignal } from '@/lib/live/Live'
import {
  releasePrejoinDevices,
  releasePrejoinMicrophone,
} from '@/realtime/local-media/devices/prejoinHandOff'
import { cleanupAiDenoiserGlobals } from '@/realtime/local-media/microphone/denoiser/aiDenoiser'
import type { StudioSettings } from '@/realtime/settings/studioSettings'
import { studioSettings } from '@/realtime/settings/studioSettingsStore'
import { Camera } from '../camera/Camera'
import type { Engine } from '../core/Engine'
import { followWith } from '../core/followWith'
import { Microphone } from '../microphone/Microphone'
import { CaptureIssues } from './CaptureIssues'

/** An engine with its two devices, for the modules that look after both. */
export interface Devices {
  engine: Engine
  microphone: Microphone
  camera: Camera
}

/** One stay in the channel, with the settings that its devices were opened with. */
export interface JoinedPeriod {
  signal: AbortSignal
  settings: StudioSettings
}

/** Gives an engine its microphone and camera, with everything that keeps them working while it is joined. */
export function installDevices(engine: Engine): void {
  const issues = new CaptureIssues(engine)
  const microphone = (engine.microphone = new Microphone(engine, issues))
  const camera = (engine.camera = new Camera(engine, issues))
  const stays = createStillWanted()
  const stayBegun = createSignal<[JoinedPeriod]>()
  let stay: AbortSignal | null = null

  followWith(stayBegun, async () => {
    const { careForDevices } = await import('../care')
    return (begun) => careForDevices({ engine, microphone, camera }, begun)
  })

  engine.state.subscribe(() => {
    const { joined } = engine.state.get()
    if (joined === (stay !== null)) return
    stay = joined ? stays.begin() : null
    if (!stay) return stays.end()
    if (engine.state.get().captureUnavailableReason)
      for (const device of [microphone, camera]) device.setWish(false)
    if (!microphone.isWanted()) releasePrejoinMicrophone()
    stayBegun.emit({ signal: stay, settings: studioSettings.get() })
  })

  // A user who may no longer send loses microphone and camera, even if other steps fail.
  engine.inputs.subscribe(() => {
    const isOnItsWay = microphone.isWanted() || microphone.isMissing || microphone.isBusy()
    const hasMicrophone = isOnItsWay || microphone.slot.track !== null
    if (hasMicrophone && !microphone.isAllowed) void microphone.turnOff({ keepCapture: false })
    if (camera.isWanted() && engine.isAudience()) camera.turnOff()
  })

  /** Makes the next join try a missing microphone again, and report it if it is still missing. */
  const tryLostOneAnew = () => {
    if (!microphone.isWanted()) microphone.setWish(microphone.isMissing)
  }
  engine.events.joinStarting.subscribe(tryLostOneAnew)

  engine.events.teardown.subscribe(() => {
    stays.end()
    microphone.opener.cancel()
    if (camera.isBusy()) camera.release()
  })

  engine.events.sessionEnded.subscribe((cause) => {
    if (cause !== 'changed') releasePrejoinDevices()
    tryLostOneAnew()
    microphone.release()
    camera.release()
    engine.state.patch({ micTrackDied: false, micPermissionDenied: false, micPermissionDeniedDeviceId: null })
    if (engine.media && engine.inputs.get().ownsPage) cleanupAiDenoiserGlobals(engine.media)
  })
}
