/*
 * Plays the phone's side of the plugin bridge in a browser test. A method call enters through
 * `answer`, which notes the arguments and runs the matching entry of a table; the entries share
 * one current call and one captured screen, both kept here. The entries run one after another on a
 * single promise chain, and a phone call's change of the microphone waits in that same chain. The
 * public setters play what happens to a phone from outside: they change the shared state, then
 * tell the page through the callback given to the constructor.
 */
import type { FrameSize, NativeRouteReport } from '../bridge/nativeEvents'
import type { NativeJoin } from '../bridge/NativeVoiceClient'
import type { NativeTileGeometry } from '../tiles/tileGeometry'
import { StandInCall, type Tell } from './StandInCall'
import { StandInScreen, type ScreenCredentials } from './StandInScreen'

const GRANTED = { microphone: 'granted', camera: 'granted', bluetooth: 'granted' }
const CAPABILITIES = { zoomMax: 5, exposure: true, exposureStep: 0.1, torch: true }
/** Calls that are only noted, because nothing in the stand-in could react to them. */
const WITHOUT_EFFECT =
  /^(setPictureInPicture|setBluetoothRoutePreferred|setNoiseCleanup|setCameraControl|flipCamera|setTranslationAudio)$/

const failure = (code: string, message = code) => Object.assign(new Error(message), { code })

/** The plugins of the phone app, for browser tests, and what can happen to a phone. No part of a shipped build. */
export class StandInPhone {
  /** What each method was last given. */
  readonly given: Record<string, unknown> = {}
  readonly #tellPage: (event: string, details: object) => void
  /**
   * Stamps an event with the session of the current call. The details are spread last, so a
   * session named there wins.
   */
  readonly #tell: Tell = (event, details) =>
    this.#tellPage(event, { session: this.#call?.session, ...details })
  #call: StandInCall | null = null
  #screen: StandInScreen | null = null
  /** The engine does one thing at a time. */
  #work: Promise<unknown> = Promise.resolve()
  #route = 'speaker'
  #headset: string | null = null
  #isInPhoneCall = false
  /**
   * What the page last asked for, kept apart from what a phone call forces. If the page unmutes
   * during a phone call, the call stays muted while this turns false, and the end of the phone
   * call then opens the microphone.
   */
  #isMuted = true
  #heat = 0
  #interruptions = 0

  constructor(tellPage: (event: string, details: object) => void) {
    this.#tellPage = tellPage
  }

  answer(method: string, args: object): Promise<unknown> {
    // Noted before the turn comes and even for a method that is refused. `joinScreenShare` relies
    // on this to read the arguments of the last `join`.
    this.given[method] = args
    const run = this.#methods[method] as ((args: object) => unknown) | undefined
    if (!run)
      return WITHOUT_EFFECT.test(method) ? Promise.resolve({}) : Promise.reject(failure('UNIMPLEMENTED'))
    return this.#inTurn(() => run(args))
  }

  async setPhoneCall(isOn: boolean) {
    // Set at once, outside the queue, so a `join` or `setMuted` that is still waiting already sees
    // the phone call when its turn comes.
    this.#isInPhoneCall = isOn
    this.#call?.silence(isOn)
    // Waits for its turn: if the page opened the microphone at the same moment, one of the two
    // would stay open.
    await this.#inTurn(() => this.#call?.setMuted(isOn || this.#isMuted))
    this.#tell('interruption', {
      began: isOn,
      ownershipBegan: isOn,
      phoneCall: isOn,
      seq: ++this.#interruptions,
    })
  }

  setHeadset(label: string | null) {
    this.#headset = label
    this.#route = label ? 'bluetooth' : 'speaker'
    this.#tell('route', this.#describeRoute())
  }

  setHeat(state: number) {
    // Goes to the page directly, because heat belongs to the phone and not to a session.
    this.#heat = state
    this.#tellPage('thermalStateChanged', { state })
  }

  /** The person ends the capture in the system's own bar. */
  async endScreenCapture() {
    await this.#screen?.stop()
    this.#tellPage('screenShareEnded', {})
  }

  #inTurn<Result>(run: () => Result): Promise<Awaited<Result>> {
    // The caller gets the failure, while the chain continues from a copy that swallows it.
    // Otherwise one refused method would reject all that queue up after it.
    const answer = this.#work.then(run)
    this.#work = answer.catch(() => {})
    return answer as Promise<Awaited<Result>>
  }

  get #liveCall(): StandInCall {
    if (!this.#call) throw new Error('not joined')
    return this.#call
  }

  #describeRoute(): NativeRouteReport {
    // With a headset the choices are speaker and bluetooth, without one speaker and earpiece.
    const headset = this.#headset ? { kind: 'bluetooth', label: this.#headset } : null
    const available = ['speaker', headset?.kind ?? 'earpiece']
    return { kind: this.#route, headset, available, ownership: { phoneCall: this.#isInPhoneCall } }
  }

  /**
   * The parameter type `never` lets entries with different arguments share one table; `answer`
   * casts it back.
   */
  readonly #methods: Record<string, (args: never) => unknown> = {
    checkPermissions: () => GRANTED,
    getThermalState: () => ({ state: this.#heat }),
    getCameraCapabilities: () => CAPABILITIES,
    getRoute: () => this.#describeRoute(),
    setRoute: ({ kind, allowExternal }: { kind: string; allowExternal: boolean }) => {
      this.#route = allowExternal && this.#headset ? 'bluetooth' : kind
      return this.#describeRoute()
    },
    join: async (join: NativeJoin) => {
      // Checked before the old call is left, so a refused join leaves that call running.
      if (this.#isInPhoneCall) throw failure('PHONE_CALL_ACTIVE')
      await this.#call?.leave()
      this.#isMuted = true
      this.#call = await StandInCall.open(join, this.#tell)
      return { publishing: join.publish }
    },
    leave: async ({ session }: { session?: number }) => {
      // A late leave for an earlier session must not end the call that replaced it. Without a
      // session, whatever call there is ends.
      if (session !== undefined && session !== this.#call?.session) return
      await this.#call?.leave()
      this.#call = null
    },
    setMuted: async ({ muted }: { muted: boolean }) => {
      await this.#liveCall.setMuted(muted || this.#isInPhoneCall)
      // Reports the wish, not the forced state, and stores it after the call has taken the change.
      return { muted: (this.#isMuted = muted) }
    },
    setPublishing: ({ publish, token }: { publish: boolean; token?: string }) =>
      this.#liveCall.setPublishing(publish, token),
    renewToken: ({ token }: { token: string }) => this.#liveCall.renewToken(token),
    setPlaybackMuted: ({ muted }: { muted: boolean }) => this.#liveCall.silence(muted),
    setRemoteVolume: ({ uid, volume }: { uid: number; volume: number }) => {
      this.#liveCall.setVolume(uid, volume)
      return { uid }
    },
    setCamera: ({ on }: { on: boolean }) => this.#liveCall.setCamera(on),
    setVideoEncoder: (encoder: FrameSize & { fps: number }) => this.#liveCall.setVideoEncoder(encoder),
    setRemoteVideo: ({ uid, subscribed }: { uid: number; subscribed: boolean }) =>
      this.#liveCall.setRemoteVideo(uid, subscribed),
    startScreenCapture: () => void (this.#screen = new StandInScreen()),
    joinScreenShare: (credentials: ScreenCredentials) =>
      this.#screen?.join(this.given.join as NativeJoin, credentials),
    // Leaving keeps the capture running, so the screen can join again; stopping ends the capture
    // too.
    leaveScreenShare: () => this.#screen?.leave(),
    stopScreenCapture: () => this.#screen?.stop(),
    // The audio session, which routes the sound while the page carries it.
    getInfo: () => ({ speakerOn: this.#route === 'speaker' }),
    setSpeakerEnabled: ({ enabled }: { enabled: boolean }) => {
      // A connected headset keeps the sound, and the answer says so with `deferred`.
      if (!this.#headset) this.#route = enabled ? 'speaker' : 'earpiece'
      return { applied: true, deferred: this.#headset !== null }
    },
    setTiles: ({ tiles }: { tiles: NativeTileGeometry[] }) => this.#call?.setTiles(tiles),
  }
}
