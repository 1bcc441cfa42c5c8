/*
 * Gives the session its microphone actions and module on top of the phone's call. A tap is sorted
 * by the state of the call: no native mode, a lost call, an interruption by another call, one by
 * the system, or normal running. Most paths end in the voice's mute part, whose outcome decides
 * whether a notice is shown or an error thrown. The wish for the microphone lives on the shared
 * voice object, so it outlasts a single call.
 */
import { translate } from '@/lib/language/translate'
import { showToast, type ToastHandle, toast } from '@/lib/toasts/toast'
import type { MicrophoneModule } from '@/realtime/engine/core/modules'
import { IDLE_ACTIONS } from '@/realtime/engine/session/defaultSession'
import type { MicrophoneActions } from '@/realtime/engine/session/RealtimeSession'
import { studioSettings } from '@/realtime/settings/studioSettingsStore'
import { NativeVoiceClient } from '../bridge/NativeVoiceClient'
import type { NativeVoice } from './NativeVoice'
import { describeStillPaused } from './voiceNotices'

/** A tap during another call asks for the sound back, and says so when it does not come. */
function createResuming(voice: NativeVoice): () => Promise<void> {
  // One notice is kept and reworded on later taps. It goes away as soon as the other call no
  // longer interrupts or the meeting is no longer joined.
  let notice: ToastHandle | null = null
  voice.engine.state.subscribe(() => {
    if (voice.facts.nativeVoiceCallInterrupted && voice.facts.joined) return
    notice?.dismiss()
    notice = null
  })
  return async () => {
    const isCurrent = voice.guard()
    const outcome = await voice.mute.setNativeVoiceMuted(!voice.isMicWanted, { resume: true })
    // "told" means that the person already knows, and "resuming" that the answer is still to come.
    if (!isCurrent() || outcome === 'told' || outcome === 'resuming' || !voice.facts.nativeVoiceInterrupted)
      return
    const words = describeStillPaused(outcome === 'failed')
    if (notice) return notice.update(words)
    const shown = showToast({ ...words, onDismiss: () => (notice = null) })
    // A deduplicated toast gives no handle worth keeping, so the next tap asks for a new one.
    notice = shown.id === 'deduped' ? null : shown
  }
}

/** The microphone's button while the system, not a call, holds the sound. */
async function toggleWhileInterrupted(voice: NativeVoice, muted: boolean | undefined) {
  // Without a value the tap is a toggle, and a wanted microphone is turned off.
  if (muted || (muted === undefined && voice.isMicWanted)) {
    await voice.mute.setNativeVoiceMuted(true)
    toast(translate('Your microphone will stay off when audio returns.'))
  } else if (voice.facts.nativeVoiceSystemMuted) {
    toast(translate('Unmute in your phone’s call controls'))
  } else {
    // An unmute without resume would just be answered "muted" during an interruption, so a new
    // call is started with the wish already set.
    voice.isMicWanted = true
    void voice.starter.startNativeVoice()
  }
}

function createActions(voice: NativeVoice, retryEngine: () => void): MicrophoneActions {
  const { engine, mute } = voice
  const resume = createResuming(voice)

  const toggleMute: MicrophoneActions['toggleMute'] = async ({ muted } = {}) => {
    const { facts } = voice
    if (engine.life.isTornDown) return
    if (!facts.nativeVoiceMode) {
      // There is no native call to mute here. The wish is recorded, and only a wish for "on"
      // brings the engine back.
      voice.isMicWanted = !muted && voice.mayTalk
      return voice.isMicWanted ? retryEngine() : undefined
    }
    engine.state.patch({ error: null })
    // The order matters, as a lost call needs a new start whatever else is set. In the last case a
    // tap during a pending unmute mutes, so a second tap takes back the first.
    if (facts.nativeVoiceNeedsReconnect) await mute.setNativeVoiceMuted(muted ?? false)
    else if (facts.nativeVoiceCallInterrupted)
      await (muted === undefined ? resume() : mute.setNativeVoiceMuted(muted))
    else if (facts.nativeVoiceInterrupted) await toggleWhileInterrupted(voice, muted)
    else await mute.setNativeVoiceMuted(muted ?? (facts.microphonePendingOn || !facts.microphoneMutedByUser))
  }

  return {
    // The engine chooses its device by the route, and looks after interruptions and permissions by itself.
    ...IDLE_ACTIONS,
    toggleMute,
    reconnectMicrophone: () => voice.starter.startNativeVoice(),
    refreshAudioProcessing: () => NativeVoiceClient.setNoiseCleanup(studioSettings.get().noiseSuppression),

    async unmuteMicrophone() {
      if (!voice.mayTalk) throw new Error('Microphone permission is unavailable')
      // Outside native mode the outcome is false and the next line throws. "pending" is passed to
      // the caller as it is, because the start of the call applies the wish later.
      const outcome = voice.facts.nativeVoiceMode && (await mute.setNativeVoiceMuted(false))
      if (outcome !== 'live' && outcome !== 'pending') throw new Error('Microphone unmute did not complete')
      return outcome === 'live' || outcome
    },
    async forceMute() {
      const isCurrent = voice.guard()
      await mute.setNativeVoiceMuted(true)
      // Throws only if the call is still there and shown as live although nobody wants the
      // microphone, as after a failed privacy shutdown. A newer wish for "on" is no failure.
      if (isCurrent() && voice.call && !voice.isMicWanted && !voice.facts.microphoneMutedByUser)
        throw Object.assign(new Error('Microphone mute did not complete'), { code: 'MIC_MUTE_FAILED' })
    },
  }
}

/** The microphone of the phone's engine. After the engine gave up, a tap calls `retryEngine`. */
export function createNativeMicrophone(voice: NativeVoice, retryEngine: () => void): MicrophoneModule {
  const { state } = voice.engine
  return {
    actions: createActions(voice, retryEngine),
    isWanted: () => voice.isMicWanted,
    isBusy: () => voice.facts.microphonePendingOn,
    reconcile: () => voice.starter.startIfDue(),
    // Changes the wish and what is shown, and sends nothing to the engine.
    setWish(isOn) {
      voice.isMicWanted = isOn && voice.mayTalk
      state.patch({ microphoneMutedByUser: !voice.isMicWanted })
    },
    release() {
      // The leave is not awaited, but hangUp makes the session stale and clears the interruption
      // before its first wait, so the patch below comes after those changes.
      void voice.hangUp()
      state.patch({ nativeVoiceState: 'off', nativeVoiceNeedsReconnect: false, microphonePendingOn: false })
    },
  }
}
