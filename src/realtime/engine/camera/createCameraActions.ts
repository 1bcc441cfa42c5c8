/*
 * Turns presses on screen into calls on `Camera`, and answers the notices about missing cameras
 * and microphones. The wish in `Camera` decides what a press means, while the engine's state tells
 * whether a camera is dead or being restored. Results matter to callers: `changeCamera` gives true
 * or false for an attempt and undefined when the camera is off, and the retry functions return
 * undefined on success.
 */
import { translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import type { Facing } from '@/realtime/local-media/camera/createCameraTrack'
import { mergeTabDevices } from '@/realtime/local-media/devices/memory/deviceMemory'
import {
  getCaptureSettings,
  getOriginMediaStreamTrack,
  getTrackDeviceId,
  isTrackLive,
} from '@/realtime/local-media/surfaces/trackTools'
import type { Engine } from '../core/Engine'
import type { CaptureIssues } from '../devices/CaptureIssues'
import type { CameraActions } from '../session/RealtimeSession'
import type { Camera } from './Camera'
import { findCameraId } from './captureCameraTrack'

type RetryOutcome = ReturnType<CameraActions['retryCaptureDevice']>

/** What screens can do with the camera, and with the notices of both devices. */
export function createCameraActions(engine: Engine, camera: Camera, issues: CaptureIssues): CameraActions {
  const { state, life } = engine
  const { slot } = camera
  /** For cameras that do not tell which way they face. */
  let facing: Facing = 'user'

  // A live track is not enough; it must also be published.
  const isHealthy = () => isTrackLive(slot.track) && slot.isPublished
  const captureSettings = () => getCaptureSettings(getOriginMediaStreamTrack(slot.track))

  function cancelRecovery() {
    camera.turnOff()
    toast(translate('Camera recovery canceled'), {
      description: translate('Tap the camera again when you want to turn it on.'),
    })
  }

  const toggleCamera: CameraActions['toggleCamera'] = async ({ keepOff = false } = {}) => {
    const { cameraTrackDied, cameraRestoring } = state.get()
    // With `keepOff` nothing is ever turned on: it only cancels the recovery of a dead camera.
    if (keepOff) return cameraTrackDied ? cancelRecovery() : undefined
    if (life.isTornDown) return undefined
    if (!camera.isWanted()) {
      issues.undismiss('camera')
      return camera.turnOn()
    }
    if (!cameraTrackDied) return cameraRestoring ? cancelRecovery() : camera.turnOff()
    // A dead camera shows as off, so the press means "try now".
    await camera.recover()
    // The press brought no camera back, and a new time tells screens so even when the state is
    // otherwise unchanged.
    if (state.get().cameraTrackDied) state.patch({ cameraStillOfflineAt: Date.now() })
    return undefined
  }

  const changeCamera: CameraActions['changeCamera'] = async (
    deviceId,
    { deliberate = true, preferredId } = {},
  ) => {
    if (!deviceId) return false
    if (!camera.isWanted()) {
      // Nothing is opened while the camera is off. The label is emptied so that the old camera's
      // label is not paired with the new id.
      mergeTabDevices({ camera: deviceId, cameraLabel: '' })
      return undefined
    }
    if (!camera.running && isHealthy() && getTrackDeviceId(slot.track) === deviceId) {
      if (deliberate) issues.set('camera', null)
      return true
    }
    // An automatic change keeps naming the camera it replaces, so its notice stays; a deliberate
    // choice replaces nothing.
    const standsInFor = deliberate ? null : (preferredId ?? issues.missingDevice('camera'))
    return camera.open({ cause: 'switch', deviceId, standsInFor })
  }

  async function flipCamera() {
    if (!slot.track || camera.isBusy()) return undefined
    // The track's own report comes first. If it gives none and `facing` is "user", the flip asks
    // for "environment".
    const facingMode = (captureSettings().facingMode || facing) === 'environment' ? 'user' : 'environment'
    if (!(await camera.open({ cause: 'flip', facingMode }))) return undefined
    // Updated only after a successful flip, so the next one starts from the camera really in use.
    facing = facingMode
    return captureSettings()
  }

  async function retryCamera(missingId: string | null): RetryOutcome {
    if (!isHealthy()) {
      // Covers a camera that is off, dead or unpublished; the missing device matters only once a
      // camera is working.
      await camera.turnOn()
      return isHealthy() ? undefined : 'failed'
    }
    if (!missingId) {
      issues.set('camera', null)
      return undefined
    }
    const deviceId = await findCameraId(missingId)
    if (!deviceId) return 'still-missing'
    if (!(await changeCamera(deviceId))) return 'failed'
    // The change can succeed with a fallback camera, so the notice is checked again.
    return issues.missingDevice('camera') ? 'still-missing' : undefined
  }

  async function retryMicrophone(missingId: string | null): RetryOutcome {
    const { actions } = engine.microphone
    if (!isTrackLive(engine.tracks.audioTrack)) await actions.reconnectMicrophone()
    else if (missingId) await actions.changeMicrophone(missingId)
    else issues.set('microphone', null)
    // Judged by the track itself, not by what the actions above returned.
    if (!isTrackLive(engine.tracks.audioTrack)) return 'failed'
    return issues.missingDevice('microphone') ? 'still-missing' : undefined
  }

  return {
    toggleCamera,
    changeCamera,
    flipCamera,
    forceDisableCamera: async () => camera.turnOff(),
    dismissCameraPermissionDenied: () => state.patch({ cameraPermissionDenied: false }),
    dismissCaptureDeviceIssue() {
      const { microphone } = engine
      // The user goes on without a microphone: plugging one in later must not unmute them.
      if (state.get().captureDeviceIssue?.kind === 'microphone' && !microphone.isWanted())
        microphone.setWish(false)
      issues.dismissShown()
    },
    async retryCaptureDevice(kind) {
      if (!life.isLive) return undefined
      // A null id means that no particular device is missing, and then a healthy device only has
      // its notice cleared.
      const missingId = issues.missingDevice(kind)
      issues.undismiss(kind)
      return kind === 'camera' ? retryCamera(missingId) : retryMicrophone(missingId)
    },
  }
}
