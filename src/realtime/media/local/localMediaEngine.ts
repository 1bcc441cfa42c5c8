/*
 * Assembles the media engine from the browser's own capture, peer connections and audio graph.
 * Devices are opened first and their tracks wrapped, so a refused device rejects the call before
 * any wrapper exists. Effects are fetched on demand. The engine object holds little state itself;
 * the audio graph and the armed faults live in their own modules.
 */
import type { MediaEngine } from '../MediaEngine'
import { LocalNetworkClient } from './client/LocalNetworkClient'
import { openCamera, openMicrophone, openScreen } from './openDevices'
import { askForFaults } from './pageFaults'
import { closeSound, resumeSound, soundContextEvents } from './soundContext'
import { CameraTrack, PictureTrack } from './tracks/PictureTrack'
import { SoundTrack } from './tracks/SoundTrack'
import { waitForPicture } from './waitForPicture'

/** The media network of the local platform: pages connect to each other, and the platform tells them of each other. */
export function createLocalMediaEngine(): MediaEngine {
  // Not awaited, but it has to run before the first effect is loaded: `findFault` waits for the
  // answer once it is asked for, and finds nothing before that.
  askForFaults()
  const engine: MediaEngine = {
    // The handler is looked up on `engine` when playback fails, so one that is set after the
    // client was made is still called.
    createClient: (options) =>
      new LocalNetworkClient({ ...options, onAutoplayFailed: () => engine.onAutoplayFailed?.() }),
    checkSystemRequirements: () =>
      'RTCPeerConnection' in window && 'getSenders' in RTCPeerConnection.prototype,

    async createMicrophoneAudioTrack(options = {}) {
      // Handed to the track as well, so that it can open another device later with the same
      // options. Without an id, the one from the options counts.
      const openCapture = (deviceId = options.microphoneId) => openMicrophone(options, deviceId)
      const { bypassWebAudio = false, encoderConfig: encoding } = options
      return new SoundTrack(await openCapture(), { openCapture, bypassWebAudio, encoding })
    },
    async createCameraVideoTrack(options = {}) {
      const openCapture = (deviceId = options.cameraId) => openCamera(options, deviceId)
      const camera = new CameraTrack(await openCapture(), { openCapture, encoding: options.encoderConfig })
      // Awaited before the track is handed out, so that its content hint is already set.
      await camera.setOptimizationMode(options.optimizationMode ?? 'balanced')
      return camera
    },
    // No `openCapture` here: the track belongs to the caller, and there is no device to open
    // again.
    createCustomAudioTrack: ({ mediaStreamTrack, encoderConfig: encoding }) =>
      new SoundTrack(mediaStreamTrack, { encoding }),
    createCustomVideoTrack: ({ mediaStreamTrack }) => new PictureTrack(mediaStreamTrack),
    // Gives a pair only if sound was really captured. Even with 'auto' a lone screen track can
    // come back, so callers have to check for an array.
    async createScreenVideoTrack(options, withAudio = 'disable') {
      const { picture, sound, encoding } = await openScreen(options, withAudio)
      const screen = new PictureTrack(picture, { encoding })
      await screen.setOptimizationMode(options.optimizationMode ?? 'detail')
      return sound ? [screen, new SoundTrack(sound, { encoding: 'high_quality_stereo' })] : screen
    },
    checkVideoTrackIsActive: waitForPicture,

    // The import keeps the effect's code out of the first load; later calls get the same module.
    loadNoiseSuppression: () => import('./effects/noiseSuppression').then((m) => m.loadNoiseSuppression()),
    loadVirtualBackground: () => import('./effects/virtualBackground').then((m) => m.loadVirtualBackground()),
    loadTouchUp: () => import('./effects/touchUp').then((m) => m.loadTouchUp()),
    // The effects here need no preparation; the vendor's do.
    registerExtensions: () => undefined,
    setParameter: () => undefined,
    setLogLevel: () => undefined,
    resumeAudioContext: resumeSound,
    closeAudioContext: closeSound,
    // Wrapped, because a bare method would lose the object it belongs to.
    on: (event, listener) => soundContextEvents.on(event, listener),
    off: (event, listener) => soundContextEvents.off(event, listener),
  }
  return engine
}
