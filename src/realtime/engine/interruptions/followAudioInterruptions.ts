/*
 * Holds the microphone back while something else has the phone's sound, and restores playback,
 * speaker route and microphone when that ends. Browser audio session events and native route
 * changes feed one guard, which calls back into the devices. The 'audio-interruption' entry in
 * microphone.heldBy is the shared record of an interruption: the guard's callbacks set and clear
 * it, and the stale check and route listener read it. Because the end of an interruption may not
 * be announced, a timer and each return to the page look for one that has outlasted its limit. On
 * runtimes that are not mobile none of this is set up.
 */
import { MINUTE_MS } from '@protocol/durations'
import { createStillWanted } from '@/lib/async/stillWanted'
import { wait } from '@/lib/async/wait'
import { withDeadline } from '@/lib/async/withDeadline'
import { createSignal } from '@/lib/live/Live'
import { logger } from '@/lib/logging/logger'
import { getAudioSessionInfo, repairIosReceiverRouting } from '@/lib/platform/audioSession'
import { isMobileRuntime, isNativeApp } from '@/lib/platform/device'
import { isTrackLive } from '@/realtime/local-media/surfaces/trackTools'
import { announceAudioEvent, NATIVE_ROUTE_CHANGED_EVENT } from '@/realtime/playback/audioEvents'
import type { BrowserAudioSession } from '@/realtime/playback/InterruptionWatch'
import {
  cancelAudioResumeRetries,
  isExternalAudioInterrupted,
  unlockStageAudio,
  watchAudioSessionInterruptions,
} from '@/realtime/playback/stageAudio'
import type { Devices } from '../devices/installDevices'
import { AudioInterruptionGuard } from '../health/createAudioInterruptionGuard'
import { readPhoneCallOwnership } from '../health/readPhoneCallOwnership'
import { replayRemoteAudio } from '../microphone/captureMicrophoneTrack'

/**
 * Each pause comes before its attempt, so the first try starts 1.5 s after recovery is scheduled.
 * With every attempt running to its 15 s deadline, the ladder takes 1.5 + 15 + 5 + 15 + 5 + 15 =
 * 56.5 s.
 */
const LADDER_PAUSES_MS = [1_500, 5_000, 5_000]
const LADDER_ATTEMPT_MS = 15_000
const SECOND_ROUTE_PASS_MS = 1_500
const STALE_CHECK_MS = 120_000

/** Whoever listens to the phone's audio route reports each change here. */
export const nativeAudioRouteChanges = createSignal<[change: { kind: string; reason?: number }]>()

/** How long an interruption may last without an end, by whether the phone says that a call holds the sound. */
function staleAfterMs(isInCall: boolean | null): number {
  // Null means that it is unknown whether a call is on, so the limit lies between the other two:
  // 30 minutes, against 240 during a call and none at all without one.
  if (isInCall === null) return 30 * MINUTE_MS
  return isInCall ? 240 * MINUTE_MS : 0
}

/** The system frees the microphone a moment after it says so, so opening it anew takes a few tries. */
async function reacquireMicrophone({ microphone }: Devices, isWanted: () => boolean, signal: AbortSignal) {
  // Success is a live track other than this one. The old track may still report itself live, so
  // that alone does not end the ladder.
  const before = microphone.slot.track
  for (const [index, pauseMs] of LADDER_PAUSES_MS.entries()) {
    // Asked again after every pause, because a new interruption or an abort may have come in the
    // meantime.
    if (!(await wait(pauseMs, signal)) || !isWanted()) return
    if (microphone.slot.track !== before && isTrackLive(microphone.slot.track)) return
    logger.warn('[Agora] Interruption recovery: re-acquiring mic', { attempt: index + 1 })
    await withDeadline(microphone.recover(), LADDER_ATTEMPT_MS)
  }
}

/** iOS may leave the sound on the earpiece after an interruption, at once or a moment later. */
async function reapplySpeakerRoute({ engine, microphone }: Devices, signal: AbortSignal) {
  // Passed into the repair as well, so that a repair under way can see a new interruption, not
  // just the loop between passes.
  const shouldAbort = () => signal.aborted || !engine.life.isLive || microphone.isInterrupted
  for (const pauseMs of [0, SECOND_ROUTE_PASS_MS]) {
    if (!(await wait(pauseMs, signal)) || shouldAbort()) return
    const repair = await repairIosReceiverRouting({ shouldAbort })
    if (repair.attempted) logger.warn('[MobileDiag] speaker route re-applied after interruption', repair)
  }
}

function createGuard(devices: Devices, signal: AbortSignal): AudioInterruptionGuard {
  const { engine, microphone } = devices
  const ladders = createStillWanted(signal)
  // The type is written out because scheduleMicRecovery refers to guard inside guard's own
  // initializer, where TypeScript could not infer it.
  const guard: AudioInterruptionGuard = new AudioInterruptionGuard({
    // Built anew on each call, so the guard sees the current track and wish. An engine that is
    // still joining counts as joined.
    getState: () => ({
      joined: engine.life.isJoined || engine.life.isJoining,
      leaving: engine.life.isLeaving,
      hasMicTrack: microphone.slot.track !== null,
      micTrack: microphone.slot.track,
      recoveryRequired: microphone.opener.hasWaiting,
      micOn: microphone.isWanted(),
    }),
    // The speaker route is repaired in the background; its second pass comes at least 1.5 s later,
    // and playback does not wait for it.
    restorePlayback: () => {
      replayRemoteAudio()
      void reapplySpeakerRoute(devices, signal)
    },
    scheduleMicRecovery: () =>
      void reacquireMicrophone(devices, () => guard.shouldRetryMic(), ladders.begin()),
    // Besides marking the microphone as held, this stops work left from an earlier recovery: a
    // waiting opener, a running ladder and playback retries would otherwise go on during the new
    // interruption.
    onInterruptionStart: () => {
      microphone.heldBy.add('audio-interruption')
      microphone.opener.postpone()
      ladders.end()
      cancelAudioResumeRetries()
    },
    onInterruptionEnd: () => microphone.heldBy.delete('audio-interruption'),
  })
  return guard
}

/** Keeps off the microphone during a call, an alarm or a voice assistant, and brings all sound back afterwards. */
export function followAudioInterruptions(devices: Devices, signal: AbortSignal): void {
  if (!isMobileRuntime()) return
  const { engine, microphone } = devices
  const guard = createGuard(devices, signal)
  const isActive = () => microphone.heldBy.has('audio-interruption')

  async function releaseIfStale() {
    // Checked before and after the audio session is read, since the interruption may end, or the
    // page be hidden, during that await. A hidden page releases nothing; its return triggers
    // another check.
    const mayRelease = () =>
      !signal.aborted && isActive() && !isExternalAudioInterrupted() && !document.hidden
    if (!mayRelease()) return
    const isInCall = readPhoneCallOwnership(await getAudioSessionInfo())
    if (!mayRelease() || !guard.canReleaseStale(staleAfterMs(isInCall))) return
    logger.warn('[Agora] Interruption end never arrived; releasing the call guard')
    guard.release()
  }

  const { audioSession } = navigator as { audioSession?: BrowserAudioSession }
  const staleTimer = setInterval(() => void releaseIfStale(), STALE_CHECK_MS)
  // In the native app the watcher gets null for the browser's audio session.
  const stops = [
    watchAudioSessionInterruptions({
      audioSession: isNativeApp() ? null : audioSession,
      onInterruptionStart: guard.onWebkitStart,
      onInterruptionEnd: guard.onWebkitEnd,
    }),
    nativeAudioRouteChanges.subscribe((change) => {
      if (engine.state.get().nativeVoiceMode) return
      // The guard must hear of the change first, because it may start or end an interruption, and
      // isActive() then reads the result. Changes that the guard turns down, or that leave an
      // interruption active, are not announced.
      if (!guard.onNativeRoute(change.kind) || isActive()) return
      announceAudioEvent(NATIVE_ROUTE_CHANGED_EVENT, change)
      unlockStageAudio()
    }),
    engine.events.pageReturned.subscribe(() => void releaseIfStale()),
  ]
  // The hold is removed here too, because with the listeners and the timer gone nothing in this
  // function would lift it later.
  signal.addEventListener('abort', () => {
    for (const stop of stops) stop()
    clearInterval(staleTimer)
    microphone.heldBy.delete('audio-interruption')
  })
}
