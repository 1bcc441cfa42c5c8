/*
 * Keeps the engine in step with the page during a call, and restarts it when it hangs. It compares
 * chosen values at each change of the inputs, the state or the studio settings, and acts only when
 * one differs. Role changes and stalls run as longer tasks, each under a signal of its own, and
 * check after every wait whether their call still counts. Aborting the outer signal ends the
 * subscriptions and the level timer.
 */
import { createStillWanted } from '@/lib/async/stillWanted'
import { wait } from '@/lib/async/wait'
import { captureDiagnosticMessage } from '@/lib/logging/diagnostics'
import { logger } from '@/lib/logging/logger'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import { studioSettings } from '@/realtime/settings/studioSettingsStore'
import { nativeCodeOf, NativeVoiceClient } from '../bridge/NativeVoiceClient'
import { hearCall } from './hearCall'
import type { NativeVoice } from './NativeVoice'
import { fetchNativeVoiceCredentials } from './voiceCredentials'
import { VOICE_ERRORS } from './voiceNotices'

const NATIVE_VOICE_STALL_CHECK_MS = 20_000
const NATIVE_VOICE_STALL_RESTART_GAP_MS = 60_000
const STALLING_STATES = ['connecting', 'permissions', 'reconnecting']
/**
 * The waits before the tries are 0, 1, 2, 3 and 4 seconds, so a late token has about ten seconds
 * to arrive.
 */
const PUBLISHING_TRIES = 5
const LEVEL_CHECK_MS = 500

/** All that runs beside a call for as long as the phone carries the sound, which is until the signal aborts. */
export function keepCallInOrder(voice: NativeVoice, signal: AbortSignal): void {
  const { inputs, state } = voice.engine
  // Does nothing at the start, only on a change. The comparison is by `!==`, so `read` must return
  // a plain value; a new object each time would look like a change at every update. `last` is set
  // before `onChange` runs, so an update made inside it does not report the same value again.
  const follow = <Value>(read: () => Value, onChange: (value: Value) => unknown) => {
    let last = read()
    const look = () => {
      if (read() !== last) onChange((last = read()))
    }
    for (const source of [inputs, state, studioSettings])
      signal.addEventListener('abort', source.subscribe(look))
  }
  const switches = createStillWanted(signal)
  const watches = createStillWanted(signal)
  // Kept outside the watch, because every change of state begins a new one and the time of the
  // last restart must outlast it. With -Infinity the first stall always gets its restart.
  const stalls = { lastRestartAt: -Infinity }
  const levelTimer = setInterval(() => voice.levels.expire(), LEVEL_CHECK_MS)
  signal.addEventListener('abort', () => clearInterval(levelTimer))
  hearCall(voice, signal)
  voice.routes.followPage(signal)

  follow(
    () => voice.mayTalk,
    (mayTalk) => mayTalk || voice.isMicDenied || voice.mute.setNativeVoiceMuted(true),
  )
  follow(
    () => inputs.get().speakerMuted,
    (isMuted) => voice.call && NativeVoiceClient.setPlaybackMuted(isMuted),
  )
  follow(
    () => studioSettings.get().noiseSuppression,
    (isOn) => voice.call && NativeVoiceClient.setNoiseCleanup(isOn),
  )
  // Two facts in one string, so that a change of either starts a switch: `live false` to `live
  // true`, for instance.
  follow(
    () => `${state.get().nativeVoiceState} ${voice.engine.isAudience()}`,
    () => switchPublishing(voice, switches.begin()),
  )
  follow(
    () => state.get().nativeVoiceState,
    () => watchForStall(voice, stalls, watches.begin()),
  )
}

/** Lets the call send, or only listen, as the person's role allows. The token for a new role may still be on its way. */
async function switchPublishing(voice: NativeVoice, signal: AbortSignal) {
  const { call, canPublish } = voice
  const isWanted = () => !signal.aborted && voice.call === call
  if (!call || call.isPublishing === canPublish || voice.facts.nativeVoiceNeedsReconnect) return
  for (let attempt = 0; attempt < PUBLISHING_TRIES; attempt += 1) {
    await wait(1_000 * attempt, signal)
    const credentials = isWanted() && (await fetchNativeVoiceCredentials(voice))
    if (!credentials || !isWanted()) return
    // Only sending needs a token that permits it. A step down to listening goes ahead even with a
    // null token.
    if (canPublish && (credentials.token === null || !credentials.mayPublish)) continue
    try {
      // Set before the call, so that a newer switch sees that there is something to undo.
      call.isPublishing = canPublish
      await NativeVoiceClient.setPublishing(canPublish, credentials.token)
      if (isWanted()) await voice.mute.setNativeVoiceMuted(!voice.isMicWanted)
      return
    } catch (error) {
      const code = nativeCodeOf(error)
      // The flag stays as it is here, since it may already belong to a newer switch. The other
      // errors put it back, so that the next try or switch finds a difference to act on.
      if (!isWanted() || code === 'PUBLISH_SUPERSEDED') return
      call.isPublishing = !canPublish
      if (code === 'CALL_ACCESS_UNAVAILABLE') return
      if (code === 'MIC_PERMISSION_DENIED') return voice.noteMicrophoneDenied()
      logger.warn('[NativeVoice] role switch failed', { attempt, err: errorMessageOf(error) })
    }
  }
}

/** Restarts a call that joined but does not go live; gives up when that soon happens again. */
async function watchForStall(voice: NativeVoice, stalls: { lastRestartAt: number }, signal: AbortSignal) {
  const { engine } = voice
  if (!STALLING_STATES.includes(voice.facts.nativeVoiceState)) return
  // `session` is read again before each wait, so a call that was replaced during the 20 seconds
  // gets a full period of its own.
  for (let { session } = voice; await wait(NATIVE_VOICE_STALL_CHECK_MS, signal); { session } = voice) {
    if (!engine.life.isLive) return
    // An interrupted or offline call is not stalled; the watch goes on and looks again later.
    if (
      session !== voice.session ||
      !voice.call ||
      voice.facts.nativeVoiceInterrupted ||
      !engine.isConnected()
    )
      continue
    // A restart at 20 s and a stall at 41 s are 21 s apart, under the 60 s gap, so the second one
    // hangs up and asks for a tap.
    const restart = Date.now() - stalls.lastRestartAt > NATIVE_VOICE_STALL_RESTART_GAP_MS
    const details = { state: voice.facts.nativeVoiceState, restart, session }
    logger.warn('[NativeVoice] engine stalled before live', details)
    captureDiagnosticMessage('Native voice stalled', { level: 'warning', extra: details })
    if (restart) {
      stalls.lastRestartAt = Date.now()
      void voice.starter.startNativeVoice()
    } else {
      void voice.hangUp()
      voice.fail(VOICE_ERRORS.stalled)
    }
  }
}
