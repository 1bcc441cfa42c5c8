import { createSignal } from '@/lib/live/Live'
import { logger } from '@/lib/logging/logger'
import type { Engine } from '@/realtime/engine/core/Engine'
import type { NativeVoiceFallbackReason } from '@/realtime/engine/session/RealtimeSession'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import { setNativeCallInterrupted } from '@/realtime/room/client/connection/callInterruptions'
import { NativeVoiceClient } from '../bridge/NativeVoiceClient'
import { NativeRtcClient } from '../client/NativeRtcClient'
import { CallStarter } from './CallStarter'
import { VoiceLevels } from './VoiceLevels'
import { VoiceMute } from './VoiceMute'
import { showMicrophoneBlocked, VOICE_ERRORS } from './voiceNotices'
import { VoiceRoutes } from './VoiceRoutes'

/** The meeting's sound as a call of the phone's own engine: what its parts share, and the ways in which a call ends. */
export class NativeVoice {
  readonly engine: Engine
  readonly starter = new CallStarter(this)
  readonly mute = new VoiceMute(this)
  readonly routes = new VoiceRoutes(this)
  readonly levels = new VoiceLevels(this)
  /** The engine has let go of the sound; the page has to carry it. */
  readonly fellBack = createSignal<[reason: NativeVoiceFallbackReason]>()
  session = 0
  /** The session that the engine was last asked to join, and which a leave has to name. */
  requestedSession: number | null = null
  /** Null until the engine has joined. */
  call: { isPublishing: boolean } | null = null
  isMicWanted = false
  isMicDenied = false

  constructor(engine: Engine) {
    this.engine = engine
  }

  get facts() {
    return this.engine.state.get()
  }

  /** The session's client, when the phone also carries the pictures. */
  get mediaClient(): NativeRtcClient | null {
    return this.engine.client instanceof NativeRtcClient ? this.engine.client : null
  }

  get canPublish(): boolean {
    return !this.engine.isAudience() && !this.isMicDenied
  }

  get mayTalk(): boolean {
    return this.canPublish && this.engine.inputs.get().microphoneAllowed
  }

  /** Makes all that belongs to an earlier session stale. */
  nextSession(): number {
    this.session = NativeVoiceClient.nextSession()
    this.call = null
    this.engine.state.patch({ nativeVoiceSession: this.session })
    return this.session
  }

  /** Take it before a wait. It tells whether the session is still the same and nobody is leaving. */
  guard(): () => boolean {
    const { session } = this
    return () => NativeVoiceClient.isCurrentSession(session) && !this.engine.life.isLeaving
  }

  showMicrophoneOff(): void {
    this.isMicWanted = false
    this.engine.state.patch({ microphoneMutedByUser: true, microphonePendingOn: false })
  }

  noteMicrophoneDenied(): void {
    this.isMicDenied = true
    this.showMicrophoneOff()
    showMicrophoneBlocked()
  }

  /** Lets the room know, when this page next joins it, that a phone call has its sound. */
  reportCallOwnership(isInterrupted: boolean): void {
    setNativeCallInterrupted(this, isInterrupted, this.engine.inputs.get().meetingId ?? undefined)
  }

  clearInterruption(): void {
    this.engine.state.patch({
      nativeVoiceInterrupted: false,
      nativeVoiceCallInterrupted: false,
      nativeVoiceSystemMuted: false,
    })
    this.reportCallOwnership(false)
  }

  /** Nothing is sent until a tap on the microphone starts a new call. */
  awaitReconnect(error: string): void {
    this.showMicrophoneOff()
    this.engine.state.patch({ nativeVoiceNeedsReconnect: true, error })
  }

  fail(error: string): void {
    this.clearInterruption()
    this.awaitReconnect(error)
    this.engine.state.patch({ nativeVoiceState: 'failed' })
  }

  /** Ends the call and any running start, not the wish for the microphone. Rejects if `strict`. */
  async hangUp({
    strict = false,
    ...options
  }: { release?: boolean; strict?: boolean; onReleased?: () => void } = {}): Promise<void> {
    const session = this.requestedSession
    this.starter.cancel()
    this.nextSession()
    this.clearInterruption()
    this.levels.clear()
    if (session === null) return options.onReleased?.()
    if (!strict) this.requestedSession = null
    try {
      await NativeVoiceClient.leave({ ...options, session, strict: true })
      if (this.requestedSession === session) this.requestedSession = null
    } catch (error) {
      logger.warn('[NativeVoice] leave failed:', errorMessageOf(error))
      // Silences a call that could not be ended, unless a newer call has taken its place.
      if ((this.requestedSession ?? session) === session) NativeVoiceClient.setMuted(true).catch(() => {})
      if (strict) throw error
    }
  }

  /** The page takes the sound over, but only once the engine has let go of it. */
  async fallbackToWebAudio(reason: NativeVoiceFallbackReason): Promise<void> {
    this.showMicrophoneOff()
    const leaving = this.hangUp({ strict: true })
    const isCurrent = this.guard()
    try {
      await leaving
    } catch (error) {
      logger.warn('[NativeVoice] audio handover failed', errorMessageOf(error))
      return isCurrent() ? this.fail(VOICE_ERRORS.notStarted) : undefined
    }
    if (!isCurrent()) return
    logger.warn('[NativeVoice] falling back to web audio', { reason })
    this.fellBack.emit(reason)
  }

  /** A microphone that cannot be muted must not stay live, so the whole call ends. */
  async shutDownForMicrophonePrivacy(): Promise<void> {
    const isCurrent = this.guard()
    try {
      await NativeVoiceClient.leave({ strict: true, session: this.requestedSession ?? undefined })
    } catch (error) {
      logger.error('[NativeVoice] microphone privacy shutdown failed', errorMessageOf(error))
      const failed = { nativeVoiceState: 'failed', error: VOICE_ERRORS.notLocked } as const
      // The microphone may still be live, so it is shown as live.
      if (isCurrent())
        this.engine.state.patch({ ...failed, microphoneMutedByUser: false, microphonePendingOn: false })
      return
    }
    if (!isCurrent()) return
    this.requestedSession = null
    await this.fallbackToWebAudio('microphone-lock-failed')
  }
}
