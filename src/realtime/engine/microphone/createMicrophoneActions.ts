/*
 * Builds the microphone commands that screens call. `toggleMute` is the common path for muting and
 * unmuting, and while a phone call holds the microphone it hands the wish to the phone-call part
 * instead of touching the device. That part remembers in one shared flag whether the microphone
 * comes back on after the call; a mute in the meantime or a lost permission clears it. Changing
 * the device and refreshing the processing both go through the microphone's opener, which they
 * leave alone when the live track already fits, unless the caller forces it.
 */
import { text } from '@/lib/language/text'
import { mergeTabDevices } from '@/realtime/local-media/devices/memory/deviceMemory'
import { isAndroidApp } from '@/realtime/local-media/devices/microphoneChoice'
import { setAiDenoiserStrength } from '@/realtime/local-media/microphone/denoiser/aiDenoiser'
import { getTrackDeviceId, isTrackLive } from '@/realtime/local-media/surfaces/trackTools'
import { setExternalAudioInterruption } from '@/realtime/playback/stageAudio'
import type { Engine } from '../core/Engine'
import type { CaptureIssues } from '../devices/CaptureIssues'
import type { MicrophoneActions } from '../session/RealtimeSession'
import { hasWantedProcessing, replayRemoteAudio } from './captureMicrophoneTrack'
import type { Microphone } from './Microphone'

const CALL_HAS_MICROPHONE = text(
  'Your phone call has the microphone. Return to Studio after the call to unmute.',
)

/**
 * Turning on can finish without a track, so callers check this afterwards instead of relying on
 * the awaited call.
 */
const isHeard = (engine: Engine, microphone: Microphone) =>
  microphone.slot.track !== null && !engine.state.get().microphoneMutedByUser

/** A phone call takes the microphone, and gives it back as it was. */
function createPhoneCall(engine: Engine, microphone: Microphone) {
  let restoresMicrophone = false
  // Whoever may no longer speak comes back muted, even if they may again by the end of the call.
  engine.inputs.subscribe(() => void (restoresMicrophone &&= microphone.isAllowed))

  const setInterrupted: MicrophoneActions['setExternalAudioFocusInterrupted'] = async (
    interrupted,
    options = {},
  ) => {
    const { pausePlayback = true, teardown = false, restoreMic = true, wasMicOn } = options
    // Keeps playback paused even when the call is reported as over, for as long as Android itself
    // still mutes the microphone.
    const isHeldByAndroid = isAndroidApp() && microphone.systemMutedSince.get() !== null
    const mustPause = (interrupted && pausePlayback) || isHeldByAndroid
    // Comes before the check for repeats, so a second report with other options still updates the
    // playback.
    setExternalAudioInterruption(mustPause && !teardown)
    // A repeated start must not go further: the microphone has been turned off by then, and
    // reading its state again could overwrite what was remembered.
    if (interrupted === microphone.heldBy.has('phone-call')) return false
    if (interrupted) {
      // Must be read before the microphone is turned off. Outside a joined session the caller's
      // `wasMicOn` counts first, and an explicit false is kept because `??` only replaces null or
      // undefined.
      restoresMicrophone = engine.life.isJoined ? microphone.isWanted() : (wasMicOn ?? microphone.isWanted())
      // Marked before the wait below, so a mute or unmute that arrives while the microphone is
      // turning off is already treated as one during a call.
      microphone.heldBy.add('phone-call')
      await microphone.turnOff({ keepCapture: false })
      return false
    }
    // The hold goes first and remote sound is replayed in any case, also when the microphone then
    // stays off.
    microphone.heldBy.delete('phone-call')
    replayRemoteAudio()
    if (!restoresMicrophone || !restoreMic || teardown || engine.life.isTornDown || !microphone.isAllowed)
      return false
    await microphone.turnOn()
    // True when the microphone is on, 'pending' when it is wanted but not yet there, false
    // otherwise.
    return isHeard(engine, microphone) || (microphone.isWanted() && 'pending')
  }

  return {
    setInterrupted,
    keepMutedAfterwards: () => void (restoresMicrophone = false),
    /** The Studio may handle the refusal itself. */
    refuseUnmute() {
      // Listeners run before `dispatchEvent` returns, so one that sets `handled` suppresses the
      // error message below.
      const detail = { handled: false }
      window.dispatchEvent(new CustomEvent('halvo:unmute-refused', { detail }))
      if (!detail.handled) engine.state.patch({ error: CALL_HAS_MICROPHONE })
    },
  }
}

/** What screens can do with the microphone. */
export function createMicrophoneActions(
  engine: Engine,
  microphone: Microphone,
  issues: CaptureIssues,
): MicrophoneActions {
  const { state, life } = engine
  const call = createPhoneCall(engine, microphone)

  const toggleMute: MicrophoneActions['toggleMute'] = async (wish) => {
    if (life.isTornDown) return undefined
    // Without permission any wish, even to unmute, ends in turning off and giving up the capture.
    if (!microphone.isAllowed) return microphone.turnOff({ keepCapture: false })
    // Without an explicit wish this flips the state: a wanted microphone gives true, so it is
    // muted.
    const muted = wish?.muted ?? microphone.isWanted()
    if (microphone.heldBy.has('phone-call')) return muted ? call.keepMutedAfterwards() : call.refuseUnmute()
    if (!muted) issues.undismiss('microphone')
    await (muted ? microphone.turnOff() : microphone.turnOn())
    return state.get().microphonePendingOn ? 'pending' : undefined
  }

  const changeMicrophone: MicrophoneActions['changeMicrophone'] = async (
    deviceId,
    { force = false } = {},
  ) => {
    const { slot, opener } = microphone
    if (!deviceId || life.isTornDown) return
    // Nothing is open, opening or wanted, so the choice is only stored for the tab and no device
    // is started.
    if (!slot.track && !opener.running && !microphone.isWanted())
      return mergeTabDevices({ microphone: deviceId })
    // A running or waiting request may still replace the track, so its device id can be compared
    // only once the opener is idle.
    const isSettled = !opener.running && !opener.hasWaiting && isTrackLive(slot.track)
    if (!force && isSettled && getTrackDeviceId(slot.track) === deviceId)
      return issues.set('microphone', null)
    issues.undismiss('microphone')
    microphone.silence.restart()
    await opener.request({ cause: 'switch', deviceId })
  }

  const refreshAudioProcessing: MicrophoneActions['refreshAudioProcessing'] = async ({
    anew = false,
  } = {}) => {
    const { slot, opener } = microphone
    // With `anew` the present track never counts as fresh, even if its processing matches, so only
    // a different track can satisfy the check.
    const outdated = anew ? slot.track : null
    const isFresh = () => {
      if (!engine.media || !slot.track || slot.track === outdated) return false
      return hasWantedProcessing(engine.media, slot.track)
    }
    // A microphone that is being opened may already have the new settings.
    while (opener.running) await opener.runWaiting()
    // Asks for the device already in use, so that new processing does not also switch the
    // microphone.
    if (slot.track && !isFresh())
      await opener.request({ cause: 'refresh', deviceId: getTrackDeviceId(slot.track) })
    // Checked again after the request, since that may have failed; false also when there is no
    // track.
    return isFresh()
  }

  const dismissMicPermissionDenied = () =>
    state.patch({ micPermissionDenied: false, micPermissionDeniedDeviceId: null })

  return {
    toggleMute,
    changeMicrophone,
    refreshAudioProcessing,
    dismissMicPermissionDenied,
    setExternalAudioFocusInterrupted: call.setInterrupted,
    reconnectMicrophone: () => microphone.recover({ userInitiated: true }),

    async unmuteMicrophone() {
      // Unlike `toggleMute`, this throws when the microphone is not on at the end, for example
      // after a refusal during a phone call.
      if (!microphone.isAllowed) throw new Error('Microphone permission is unavailable')
      await toggleMute({ muted: false })
      if (!isHeard(engine, microphone)) throw new Error('Microphone unmute did not complete')
      return true
    },
    async forceMute({ preserveRestoreIntent = false, keepCapture = false } = {}) {
      // Otherwise the end of a phone call could undo this mute.
      if (!preserveRestoreIntent) call.keepMutedAfterwards()
      // Whoever mutes while the server has ended their media comes back muted.
      if (!preserveRestoreIntent && life.endedByServer) life.endedByServer.microphone = false
      await microphone.turnOff({ keepCapture })
    },
    async setNoiseSuppressionLevel(level) {
      const { track } = microphone.slot
      return track !== null && setAiDenoiserStrength(track, level)
    },
    async retryMicPermissionDenied() {
      // Read before the dismissal, which sets the stored id to null.
      const deviceId = state.get().micPermissionDeniedDeviceId
      dismissMicPermissionDenied()
      if (!microphone.slot.track) await microphone.recover({ userInitiated: true })
      else if (deviceId) await changeMicrophone(deviceId)
    },
  }
}
