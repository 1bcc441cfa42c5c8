import { logger } from '@/lib/logging/logger'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import { nativeCodeOf, NativeVoiceClient } from '../bridge/NativeVoiceClient'
import type { NativeVoice } from './NativeVoice'
import { showMicrophoneBlocked, VOICE_ERRORS } from './voiceNotices'

/**
 * "pending": there is no call yet, and its start applies the wish. "told": it failed, and the person has been told.
 * "resuming": the engine is asking the system for the sound.
 */
export type MuteOutcome = 'live' | 'muted' | 'pending' | 'resuming' | 'failed' | 'told'

interface Wish {
  muted: boolean
  /** Also asks for the sound back after an interruption. */
  resume: boolean
  /** The page asks by itself; the user pressed nothing. */
  auto: boolean
}

interface Request extends Wish {
  session: number
  outcome?: Promise<MuteOutcome>
}

const hasNoCall = (error: unknown) =>
  nativeCodeOf(error) === 'JOIN_SUPERSEDED' || /^not joined$/i.test(errorMessageOf(error))

/** The microphone of the phone's call. It is shown as the engine reports it; a mute never waits behind an unmute. */
export class VoiceMute {
  readonly #voice: NativeVoice
  #lastRequest: Request | null = null

  constructor(voice: NativeVoice) {
    this.#voice = voice
  }

  async setNativeVoiceMuted(asked: boolean, { resume = false, auto = false } = {}): Promise<MuteOutcome> {
    const voice = this.#voice
    const { state } = voice.engine
    const muted = asked || !voice.mayTalk
    if (!asked && !resume && voice.facts.nativeVoiceInterrupted) {
      state.patch({ microphonePendingOn: false })
      return 'muted'
    }
    if (!asked && voice.facts.nativeVoiceNeedsReconnect) {
      voice.showMicrophoneOff()
      void voice.starter.startNativeVoice()
      return 'muted'
    }
    if (!asked && voice.isMicDenied && !auto) showMicrophoneBlocked()
    if (auto && this.#latest) return 'muted'
    state.patch({ microphonePendingOn: !muted && !resume })
    if (muted || !voice.call) voice.isMicWanted = !muted
    if (voice.call) return this.#request({ muted, resume, auto })
    // The old call may still be sending while a start replaces it.
    if (muted && voice.requestedSession !== null) NativeVoiceClient.setMuted(true).catch(() => {})
    state.patch({ microphoneMutedByUser: true })
    return 'pending'
  }

  /** Takes what the engine reports, but never an unmute that is not allowed or no longer wanted. */
  async applyNativeMuteState(reported: boolean): Promise<void> {
    const voice = this.#voice
    const isCurrent = voice.guard()
    const mustLock = !reported && (!voice.mayTalk || this.#latest?.muted === true)
    if (mustLock && !(await this.#lock(isCurrent))) return
    const muted = reported || mustLock
    const isComing = muted && this.#latest?.muted === false && !this.#latest.resume
    voice.isMicWanted = !muted
    voice.engine.state.patch({ microphoneMutedByUser: muted, microphonePendingOn: isComing })
  }

  get #latest(): Request | null {
    return this.#lastRequest?.session === this.#voice.session ? this.#lastRequest : null
  }

  async #lock(isCurrent: () => boolean): Promise<boolean> {
    try {
      if ((await NativeVoiceClient.setMuted(true))?.muted === false)
        throw new Error('Native microphone lock refused')
      return isCurrent()
    } catch (error) {
      logger.warn('[NativeVoice] setMuted failed', errorMessageOf(error))
      if (isCurrent()) await this.#voice.shutDownForMicrophonePrivacy()
      return false
    }
  }

  #request(wish: Wish): Promise<MuteOutcome> {
    const before = this.#latest
    if (
      before?.outcome &&
      before.muted === wish.muted &&
      before.resume === wish.resume &&
      before.auto === wish.auto
    )
      return before.outcome
    const request: Request = (this.#lastRequest = { ...wish, session: this.#voice.session })
    request.outcome = this.#run(request, before).finally(() => {
      if (this.#latest !== request) return
      this.#lastRequest = null
      this.#voice.engine.state.patch({ microphonePendingOn: false })
    })
    return request.outcome
  }

  async #run(request: Request, before: Request | null): Promise<MuteOutcome> {
    const voice = this.#voice
    const isSameSession = voice.guard()
    const isValid = () =>
      isSameSession() && voice.call !== null && (request.muted || this.#latest === request)
    if (!request.muted && before) await before.outcome
    const isUnmutePress = !request.muted && !request.resume
    if (!isValid() || (isUnmutePress && voice.facts.nativeVoiceInterrupted)) return 'muted'
    request.muted ||= !voice.mayTalk
    voice.isMicWanted = !request.muted
    try {
      const answer = await NativeVoiceClient.setMuted(request.muted, request)
      if (isValid()) await this.applyNativeMuteState(answer?.muted ?? request.muted)
      if (answer?.resumeRequested) return 'resuming'
      return isValid() && !voice.facts.microphoneMutedByUser ? 'live' : 'muted'
    } catch (error) {
      return isValid() ? this.#recover(request, error) : 'muted'
    }
  }

  async #recover({ muted, resume }: Request, error: unknown): Promise<MuteOutcome> {
    const voice = this.#voice
    const wasLive = !voice.facts.microphoneMutedByUser
    logger.warn('[NativeVoice] setMuted failed', errorMessageOf(error))
    const mayStillSend = muted && wasLive && !hasNoCall(error)
    if (resume && !mayStillSend) return 'failed'
    if (muted) {
      await voice.shutDownForMicrophonePrivacy()
      return 'told'
    }
    voice.isMicWanted = wasLive
    if (nativeCodeOf(error) === 'MIC_PERMISSION_DENIED') voice.noteMicrophoneDenied()
    else voice.engine.state.patch({ error: VOICE_ERRORS.notUnmuted })
    // An unmute that timed out may still take effect later, while the button says "muted".
    if (!wasLive && errorMessageOf(error).endsWith('timed out')) await this.#lock(voice.guard())
    return 'told'
  }
}
