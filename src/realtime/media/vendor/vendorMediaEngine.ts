/*
 * Puts the Agora SDK behind the `MediaEngine` boundary. Loading fetches the SDK on demand and
 * hands it to `createVendorMediaEngine`, which can be given any object of the same shape. The
 * engine keeps no state: it forwards to the SDK, wraps each new client in a `VendorClient` and
 * leaves effects to `loadVendorEffect`.
 */
import type { IAgoraRTC, ILocalVideoTrack } from 'agora-rtc-sdk-ng'
import { silenceMediaStatistics } from '@/lib/guards/mediaStatistics'
import { loadSanitizer } from '@/lib/safety/trustedTypes'
import type { MediaEngine } from '../MediaEngine'
import { loadVendorEffect } from './loadVendorEffect'
import { VendorClient } from './VendorClient'

/** The part of the vendor's SDK that stands behind the boundary. */
export type VendorSdk = Pick<
  IAgoraRTC,
  | 'createClient'
  | 'checkSystemRequirements'
  | 'createMicrophoneAudioTrack'
  | 'createCameraVideoTrack'
  | 'createCustomAudioTrack'
  | 'createCustomVideoTrack'
  | 'createScreenVideoTrack'
  | 'checkVideoTrackIsActive'
  | 'registerExtensions'
  | 'setLogLevel'
  | 'resumeAudioContext'
  | 'on'
  | 'off'
  | 'onAutoplayFailed'
>

/** Loads the vendor's SDK, which is as large as the rest of the live room. */
export async function loadVendorMediaEngine(): Promise<MediaEngine> {
  // Called before the import begins, and so before any of the SDK's own code runs.
  silenceMediaStatistics()
  // Both load side by side, but the engine is made only once both are there; if either fails, the
  // whole load rejects.
  const [{ default: sdk }] = await Promise.all([import('agora-rtc-sdk-ng'), loadSanitizer()])
  return createVendorMediaEngine(sdk)
}

export function createVendorMediaEngine(sdk: VendorSdk): MediaEngine {
  return {
    createClient: (options) => new VendorClient(sdk.createClient(options)),
    checkSystemRequirements: () => sdk.checkSystemRequirements(),
    createMicrophoneAudioTrack: (options) => sdk.createMicrophoneAudioTrack(options),
    createCameraVideoTrack: (options) => sdk.createCameraVideoTrack(options),
    createCustomAudioTrack: (options) => sdk.createCustomAudioTrack(options),
    createCustomVideoTrack: (options) => sdk.createCustomVideoTrack(options),
    createScreenVideoTrack: (options, withAudio) => sdk.createScreenVideoTrack(options, withAudio),
    checkVideoTrackIsActive: (track, timeoutMs) =>
      sdk.checkVideoTrackIsActive(track as ILocalVideoTrack, timeoutMs),

    // Nothing is fetched until one of these is called, and each call builds a new extension.
    loadNoiseSuppression: () => loadVendorEffect('noise-suppression'),
    loadVirtualBackground: () => loadVendorEffect('virtual-background'),
    loadTouchUp: () => loadVendorEffect('touch-up'),
    registerExtensions: (extensions) => sdk.registerExtensions(extensions),
    // The SDK has it, but its types do not tell.
    setParameter: (name, value) => void Reflect.get(sdk, 'setParameter')?.call(sdk, name, value),

    setLogLevel: (level) => sdk.setLogLevel(level),
    resumeAudioContext: () => sdk.resumeAudioContext(),
    // An accessor pair, because the SDK looks at its own field. Spreading the engine into another
    // object would copy the present value and cut this link.
    get onAutoplayFailed() {
      return sdk.onAutoplayFailed
    },
    set onAutoplayFailed(listener) {
      // Undefined is written through as well, which takes the hook away.
      Object.assign(sdk, { onAutoplayFailed: listener })
    },
    on: (event, listener) => sdk.on(event, listener),
    off: (event, listener) => sdk.off(event, listener),
  }
}
