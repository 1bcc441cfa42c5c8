/*
 * Switches a session's microphone and camera between the page's modules and those of the phone's
 * engine, carrying the user's wish for each device along. The choice is made once per enabled
 * period; a fallback undoes it through the same two setters, one for the voice mode and one for
 * video. Teardown only takes the user off the air, and the session's end then hangs up. The shared
 * engine state holds the current mode, which the stage audio gate reads.
 */
import { createStillWanted } from '@/lib/async/stillWanted'
import { getNativePlatform } from '@/lib/platform/device'
import { isNativeVideoEnabled } from '@/lib/platform/nativeVoice'
import type { ClientBinding, Engine, SessionEndCause } from '@/realtime/engine/core/Engine'
import type {
  CameraModule,
  DeviceModule,
  MicrophoneModule,
  NativeMediaModule,
} from '@/realtime/engine/core/modules'
import type { NativeVoiceFallbackReason } from '@/realtime/engine/session/RealtimeSession'
import { registerStageAudioGate } from '@/realtime/playback/stageAudio'
import { releasePrejoinMicrophone } from '../devices/prejoinHandOff'
import { NativeVoiceClient } from './bridge/NativeVoiceClient'
import { followCameraHandBack } from './camera/followCameraHandBack'
import { NativeCamera } from './camera/NativeCamera'
import { NativeRtcClient } from './client/NativeRtcClient'
import { createNativeScreenClient } from './screen/createNativeScreenClient'
import { createNativeMicrophone } from './voice/createNativeMicrophone'
import { silenceTranslatedVoices } from './voice/hearCall'
import { keepCallInOrder } from './voice/keepCallInOrder'
import { NativeVoice } from './voice/NativeVoice'
import { VOICE_ERRORS } from './voice/voiceNotices'

/** What the phone's media need of the session, besides its shared state. */
export interface SessionHooks {
  showLevels: (levels: ReadonlyMap<string, number>) => void
  /** Leaves the channel and joins it with whichever client is due. */
  rejoinWithNewClient: () => void
}

/** Moves the wish for a device from its old module to its new one. */
function handOver<Module extends DeviceModule>(from: Module, to: Module, isOn = from.isWanted()): Module {
  // Without this return, a module handed to itself would be switched off and on again.
  if (from === to) return to
  // The default for isOn was read on entry, so clearing the old module's wish does not lose it.
  from.setWish(false)
  to.setWish(isOn)
  return to
}

/** Puts the phone's own engine in the place of a session's microphone and camera, and the page's back when it fails. */
export class NativeMedia implements NativeMediaModule {
  carriesVideo = false
  readonly #engine: Engine
  readonly #hooks: SessionHooks
  readonly #voice: NativeVoice
  readonly #web: { microphone: MicrophoneModule; camera: CameraModule }
  readonly #microphone: MicrophoneModule
  readonly #camera: NativeCamera
  readonly #modes = createStillWanted()
  /**
   * Stays true until the inputs say the session is disabled, so a rejoin in between keeps the
   * earlier choice.
   */
  #hasChosen = false
  /**
   * Already resolved until a session ends, so nobody waits for a capture that was never held.
   */
  #released: Promise<void> = Promise.resolve()
  #dropGate = () => {}

  constructor(engine: Engine, hooks: SessionHooks) {
    const { events, inputs, microphone, camera } = engine
    const voice = new NativeVoice(engine)
    this.#engine = engine
    this.#hooks = hooks
    this.#voice = voice
    // Kept from the start, because engine.microphone and engine.camera are overwritten later and a
    // fallback needs the page's own modules back.
    this.#web = { microphone, camera }
    this.#microphone = createNativeMicrophone(voice, () => this.#retryEngine())
    this.#camera = new NativeCamera(engine, () => void voice.fallbackToWebAudio('camera-lock-failed'))
    voice.fellBack.subscribe((reason) => this.#fallBack(reason))
    voice.levels.shown.subscribe(() => hooks.showLevels(voice.levels.shown.get()))
    // Can only clear the flag: while it is false, the right side is not evaluated and nothing is
    // assigned. Setting it is left to choose().
    inputs.subscribe(() => (this.#hasChosen &&= inputs.get().enabled))
    events.clientBound.subscribe((binding) => this.#bind(binding))
    events.teardown.subscribe(() => this.#goOffAir())
    events.sessionEnded.subscribe((cause, waitFor) => waitFor(this.#end(cause)))
  }

  /** Tries the phone's engine once each time the session is enabled, if there are voice tokens. */
  choose(): void {
    const engine = this.#engine
    if (!this.#hasChosen) {
      // Decides for voice and video together: without a token both stay with the page, whatever
      // isNativeVideoEnabled says.
      const isEligible = engine.inputs.get().nativeVoiceToken !== null
      this.#hasChosen = true
      this.#voice.routes.prefersSpeaker = true
      engine.state.patch({ nativeVoiceFallbackReason: null })
      engine.microphone = handOver(engine.microphone, isEligible ? this.#microphone : this.#web.microphone)
      this.#setVideo(isEligible && isNativeVideoEnabled())
      this.#setMode(isEligible)
    } else this.#setMode(this.#voice.facts.nativeVoiceMode)
  }

  createClient = () => new NativeRtcClient(this.#engine.inputs.get().mode)
  createScreenClient = () => createNativeScreenClient((uid) => this.#voice.mediaClient?.setOwnShareUid(uid))
  whenCaptureReleased = () => this.#released
  setRoute: NativeMediaModule['setRoute'] = (kind, options) =>
    this.#voice.routes.setNativeVoiceRoute(kind, options)
  isOnStage = () => this.#voice.call?.isPublishing === true

  /**
   * The order of the checks matters: a muted user whose call is interrupted reads as
   * 'unavailable', not as 'muted'.
   */
  readMicLevel(): 'unavailable' | 'muted' | number {
    const { facts, mayTalk, isMicWanted, levels } = this.#voice
    if (!this.isOnStage() || facts.nativeVoiceInterrupted || !mayTalk) return 'unavailable'
    return isMicWanted ? levels.own : 'muted'
  }

  #setMode(isNative: boolean) {
    const { state } = this.#engine
    // Begun for the page's mode too, so that a switch away from the phone's engine also replaces
    // the previous mode.
    const mode = this.#modes.begin()
    state.patch({ nativeVoiceMode: isNative, nativeVoiceState: 'off', nativeAudioRoute: null })
    this.#dropGate()
    // The gate looks up the mode each time it is asked, so it follows later changes of the state.
    // The previous gate is dropped first, which leaves one registered at a time.
    this.#dropGate = registerStageAudioGate(() => !state.get().nativeVoiceMode)
    if (!isNative) return
    releasePrejoinMicrophone()
    keepCallInOrder(this.#voice, mode)
  }

  #setVideo(isNative: boolean) {
    const engine = this.#engine
    this.carriesVideo = isNative
    // The phone's camera is released only while it is the one in use; a session that has the
    // page's camera skips this.
    if (!isNative && engine.camera === this.#camera) this.#camera.release()
    engine.camera = handOver(engine.camera, isNative ? this.#camera : this.#web.camera)
  }

  #bind(binding: ClientBinding) {
    // A client of the phone's engine concerns the camera alone. The two steps below are for the
    // page's client.
    if (binding.client.isNativeEngineClient) return this.#camera.follow(binding)
    binding.on('user-joined', () => silenceTranslatedVoices(this.#voice))
    followCameraHandBack(binding, this.#engine)
  }

  /** On Android a page cannot use its own microphone beside a call: the next tap tries again. */
  #fallBack(reason: NativeVoiceFallbackReason) {
    const engine = this.#engine
    const isListenOnly = getNativePlatform() === 'android'
    // Read before #setVideo(false) clears carriesVideo, since the choice between rejoining and
    // reconciling below depends on the old value.
    const needsWebClient = this.carriesVideo
    const backup = isListenOnly ? VOICE_ERRORS.listenOnly : VOICE_ERRORS.backupMode
    if (needsWebClient) this.#hooks.rejoinWithNewClient()
    this.#setMode(false)
    this.#setVideo(false)
    engine.state.patch({ nativeVoiceFallbackReason: reason, nativeVoiceNeedsReconnect: false })
    // On Android the phone's microphone module stays in place, because its retry callback is what
    // leads back to #retryEngine.
    if (!isListenOnly) engine.microphone = handOver(engine.microphone, this.#web.microphone)
    // Without video the client stays the same and no new join happens, so the remote users are
    // reconciled here.
    if (!needsWebClient) void engine.reconcileRemoteUsers('native-fallback')
    this.#tellOnceJoined(reason === 'microphone-lock-failed' ? VOICE_ERRORS.lockedOff : backup)
  }

  /** A join wipes the session's error. */
  #tellOnceJoined(error: string) {
    const { state } = this.#engine
    // Unsubscribes before it patches, so its own change of the state does not call it again.
    const tell = () => {
      if (!state.get().joined) return
      stopWaiting()
      state.patch({ error })
    }
    // Subscribing comes first because tell uses stopWaiting; the direct call then covers a session
    // that has already joined.
    const stopWaiting = state.subscribe(tell)
    tell()
  }

  #retryEngine() {
    // Brings back the voice only: carriesVideo is left as it is, so after a fallback the camera
    // remains with the page.
    this.#setMode(true)
    void this.#engine.reconcileRemoteUsers('native-retry')
    void this.#voice.starter.startNativeVoice()
  }

  /** Whoever has pressed Leave is no longer heard, while the page does its last work. */
  #goOffAir() {
    const voice = this.#voice
    voice.starter.cancel()
    // A session that was never requested has nothing to mute. If muting fails, hanging up is the
    // other way to silence the user.
    if (voice.requestedSession !== null)
      NativeVoiceClient.setMuted(true).catch(() => voice.hangUp({ release: true }))
  }

  #end(cause: SessionEndCause): Promise<void> {
    this.#modes.end()
    this.#dropGate()
    let onReleased = () => {}
    // A promise runs its executor at once, so onReleased is already the real resolver when hangUp
    // receives it.
    this.#released = new Promise((resolve) => (onReleased = resolve))
    // The caller waits for the hang-up, while whenCaptureReleased waits for onReleased, which may
    // come later. A session that ends because it 'changed' does not ask for a release.
    return this.#voice.hangUp({ release: cause !== 'changed', onReleased })
  }
}
