/*
 * Asks the engine for a sound route, publishes the one it reports, and on iOS works to get sound
 * and loudspeaker back after an interruption. An interruption event starts a series of timed
 * tries, which go through the mute part with its resume option; the event that ends it stops them
 * and may restore the loudspeaker. Each wait on the engine is followed by a check of the session
 * and of an abort signal, so that a late answer cannot undo a newer choice.
 */
import { createStillWanted } from '@/lib/async/stillWanted'
import { wait } from '@/lib/async/wait'
import { logger } from '@/lib/logging/logger'
import { getNativePlatform } from '@/lib/platform/device'
import { APP_STATE_EVENT } from '@/lib/platform/phone/appStateEvents'
import { isAppInBackground } from '@/realtime/engine/camera/watchCamera'
import { readPhoneCallOwnership } from '@/realtime/engine/health/readPhoneCallOwnership'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import type { NativeInterruption, NativeRouteReport } from '../bridge/nativeEvents'
import { NativeVoiceClient } from '../bridge/NativeVoiceClient'
import type { NativeVoice } from './NativeVoice'

const NATIVE_AUDIO_RESUME_DELAYS_MS = [300, 1_500, 4_000]
const EXTERNAL_ROUTES = ['bluetooth', 'wired', 'car']

const isIos = () => getNativePlatform() === 'ios'
const isInFront = () => !document.hidden && !isAppInBackground()

/** Where the call's sound goes. On iOS it also asks for the sound, and the loudspeaker, back after an interruption. */
export class VoiceRoutes {
  prefersSpeaker = true
  readonly #voice: NativeVoice
  readonly #restores = createStillWanted()
  readonly #ownershipReads = createStillWanted()
  readonly #resumes = createStillWanted()
  /** The tries for the running interruption; they are not begun twice. */
  #resuming: AbortSignal | null = null
  /**
   * A count and not a flag, because a second choice can begin before the first is answered.
   */
  #pendingChoices = 0

  constructor(voice: NativeVoice) {
    this.#voice = voice
  }

  /**
   * Returns whether the route took effect. With `allowExternal` a headset counts as "not the
   * loudspeaker".
   */
  async setNativeVoiceRoute(kind: string, { allowExternal = false } = {}): Promise<boolean> {
    if (!this.#voice.facts.nativeVoiceMode) return false
    // A restore that still waits for its route must not override this choice, and the count below
    // keeps a new one from starting meanwhile.
    this.#restores.end()
    this.#pendingChoices += 1
    try {
      const route = await NativeVoiceClient.setRoute(kind, { allowExternal })
      const taken = route?.kind ?? ''
      const isExternal = EXTERNAL_ROUTES.includes(taken)
      // Only a switch between the phone's own outputs changes the preference. Asking for
      // "earpiece" with allowExternal and getting "bluetooth" returns true, yet a wish for the
      // loudspeaker outlives the headset.
      if (taken === kind && !isExternal) this.prefersSpeaker = kind === 'speaker'
      this.show(route)
      return taken === kind || (kind === 'earpiece' && allowExternal && isExternal)
    } catch (error) {
      logger.warn('[NativeVoice] setRoute failed', errorMessageOf(error))
      return false
    } finally {
      this.#pendingChoices -= 1
    }
  }

  show(route: NativeRouteReport | null): void {
    if (!route?.kind) return
    const { kind, label, headset = null, available } = route
    this.#voice.engine.state.patch({ nativeAudioRoute: { kind, label, headset, available } })
  }

  async readFirstRoute(): Promise<void> {
    const isCurrent = this.#voice.guard()
    const route = await NativeVoiceClient.getRoute()
    if (!isCurrent()) return
    this.show(route)
    await this.#restorePreferredSpeaker()
  }

  onInterruption(event: NativeInterruption, wasInterrupted: boolean): void {
    void this.#reportOwnership(event)
    if (event.began || event.systemMuted) {
      // A repeated report leaves a running series alone, since a restart would begin again at the
      // first delay.
      if (!wasInterrupted || this.#resuming?.aborted !== false) void this.#resumeAudio()
      return
    }
    this.#resumes.end()
    if (wasInterrupted && event.sdkState === undefined) void this.#restorePreferredSpeaker()
  }

  /** Tries to resume whenever the app comes to the front, until the signal aborts. */
  followPage(signal: AbortSignal): void {
    // Going to the back ends the tries; coming to the front begins a new series from the shortest
    // delay.
    const onChange = () => (isInFront() ? void this.#resumeAudio() : this.#resumes.end())
    document.addEventListener('visibilitychange', onChange, { signal })
    window.addEventListener(APP_STATE_EVENT, onChange, { signal })
    signal.addEventListener('abort', this.#resumes.end)
  }

  async #reportOwnership({ phoneCall, ownershipBegan }: NativeInterruption) {
    // Begun even if no read follows, so that an answer still awaited for an earlier event cannot
    // overwrite this one.
    const read = this.#ownershipReads.begin()
    const isCurrent = this.#voice.guard()
    // An explicit phoneCall wins, even false over a true ownershipBegan. The route is asked only
    // when iOS reports a beginning without saying whether it is a phone call.
    if (phoneCall !== undefined || !ownershipBegan || !isIos())
      return this.#voice.reportCallOwnership(phoneCall ?? ownershipBegan === true)
    // An unclear answer counts as not held here, while the resume below needs a plain false before
    // it takes the sound.
    const isHeld = readPhoneCallOwnership(await NativeVoiceClient.getRoute())
    if (!read.aborted && isCurrent()) this.#voice.reportCallOwnership(isHeld === true)
  }

  /** iOS leaves the sound on the earpiece after a call. Whatever the person chooses meanwhile wins. */
  async #restorePreferredSpeaker() {
    const voice = this.#voice
    // A choice still on its way will settle the route itself.
    if (!isIos() || !voice.call || !this.prefersSpeaker || this.#pendingChoices > 0) return
    const restore = this.#restores.begin()
    const isCurrent = voice.guard()
    const route = await NativeVoiceClient.getRoute()
    const isWanted = !restore.aborted && isCurrent() && !voice.facts.nativeVoiceInterrupted
    if (isWanted && route?.kind === 'earpiece' && !route.headset) await this.setNativeVoiceRoute('speaker')
  }

  /** iOS does not always say when an interruption is over. The sound is never taken from another call. */
  async #resumeAudio() {
    const voice = this.#voice
    const isCurrent = voice.guard()
    const isDue = () => isIos() && isCurrent() && voice.call !== null && voice.facts.nativeVoiceInterrupted
    if (!isDue()) return
    const signal = (this.#resuming = this.#resumes.begin())
    for (const delayMs of NATIVE_AUDIO_RESUME_DELAYS_MS) {
      // The delays follow one another: the tries come about 300, 1,800 and 5,800 ms after the
      // start, plus the time the calls take. The series stops once the interruption is over.
      if (!(await wait(delayMs, signal)) || !isDue()) return
      const isFree = isInFront() && readPhoneCallOwnership(await NativeVoiceClient.getRoute()) === false
      // Reading the route takes time, so everything is checked again. The microphone's wish is
      // passed on unchanged, and as an automatic request it gives way to one that is already
      // running.
      if (isFree && !signal.aborted && isDue())
        await voice.mute.setNativeVoiceMuted(!voice.isMicWanted, { resume: true, auto: true })
    }
  }
}
