/*
 * Turns signs of lost audio into one pause state. Events from the page, the app and the native
 * meeting service all lead to #evaluate, which compares the new state with the old and then pauses
 * or resumes the session's media. A refused unmute takes a detour: it asks Android afresh and
 * feeds a usable answer into the same path. The signal ends it all, and replies that arrive late
 * are checked against it or against the current focus object.
 */
import { createStillWanted } from '@/lib/async/stillWanted'
import { text, translate } from '@/lib/language/translate'
import { captureDiagnosticMessage } from '@/lib/logging/diagnostics'
import { logger } from '@/lib/logging/logger'
import { isNativeApp } from '@/lib/platform/device'
import { APP_STATE_EVENT } from '@/lib/platform/phone/appStateEvents'
import { toast } from '@/lib/toasts/toast'
import { isAppInBackground } from '@/realtime/engine/camera/watchCamera'
import { NATIVE_NETWORK_CHANGE_EVENT } from '@/realtime/engine/recovery/followPageTriggers'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import {
  NATIVE_AUDIO_ROUTE_EVENT,
  NATIVE_ROUTE_CHANGED_EVENT,
  REMOTE_AUDIO_REPLAY_EVENT,
} from '@/realtime/playback/audioEvents'
import { isMicrophoneOff } from '../../media/toggleMicrophone'
import { isLeaving, type Studio } from '../../state/Studio'
import {
  getNativeAudioFocus,
  hasMeetingService,
  hearMeetingService,
  isFocusStranded,
  requestNativeAudioFocus,
  shouldRequestAudioFocus,
  stopNativeMeetingService,
  type AudioFocus,
} from './audioFocus'

const RECHECK_GAP_MS = 3_000
/** If checking again takes longer than this, the notice appears before the result. */
const RECHECK_NOTICE_AFTER_MS = 600
const MAX_REPORTS = 3
const TAP_TO_SPEAK = text("Tap the microphone when you're ready to speak again.")

/**
 * Counts across all guards of the page, so a remount doesn't allow further reports.
 */
let reportCount = 0
/**
 * After a remount, two guards exist for a moment. Only the newer one may stop the meeting service.
 */
let newestGuard: AbortSignal | null = null

/**
 * Passes one native event on under several names, so that listeners on the window needn't know the
 * native service.
 */
const announce = (names: string[]) => (detail: object) =>
  names.forEach((name) => window.dispatchEvent(new CustomEvent(name, { detail })))

const tell = (title: string, description: string) =>
  void toast(translate(title), { description: translate(description) })

/**
 * The order matters: a call explains the pause best, even if focus is lost too. Without a call or
 * an interruption, only the hidden page can be the cause.
 */
function pauseReason({ callMode, interrupted, focusLost }: AudioFocus, wasMicOn: boolean): string {
  if (callMode)
    return wasMicOn
      ? text('Another call took your audio. Your microphone will resume when the call ends.')
      : text('Another call took your audio. Return after it ends to unmute.')
  if (!interrupted) return text('The app is not active. Return to the meeting to unmute.')
  return focusLost
    ? text('Device audio is unavailable. Return when it is available to unmute.')
    : text('Microphone access could not be confirmed. Leave and rejoin the meeting to try again.')
}

function reportRefusedUnmute(before: AudioFocus, after: AudioFocus, wasRequested: boolean) {
  // The count goes up before the test, so the first three refusals are reported and the fourth is
  // not.
  if (++reportCount > MAX_REPORTS) return
  const states = { before: JSON.stringify(before), after: JSON.stringify(after) }
  captureDiagnosticMessage('Android unmute refused [audio-focus]', {
    level: 'warning',
    tags: {
      mobile_diag: 'unmute-refused',
      unmute_refused_recovered: String(!after.legacy && after.interrupted === false),
      unmute_refused_rerequested: String(wasRequested),
    },
    contexts: { mobile_diag: { ...states, visibility: document.visibilityState, event_index: reportCount } },
  })
}

/** On Android, pauses the microphone while a call, another app or the background has it, and says why. */
export class MicrophonePauseGuard {
  readonly #studio: Studio
  readonly #signal: AbortSignal
  /**
   * Pausing ends a resume that is still under way, so its late result brings no notice.
   */
  readonly #transitions = createStillWanted()
  /** Each event replaces this object, which shows whether an earlier answer is still current. */
  #focus: AudioFocus = {}
  /**
   * Null while nothing is paused. wasMicOn keeps the microphone's state from the moment the pause
   * began.
   */
  #pause: { wasMicOn: boolean } | null = null
  /**
   * Set once the focus listener stands. Without it there is no recheck, and the end leaves the
   * service alone.
   */
  #hearsService = false
  #hasRestartedService = false
  #nextRecheckAt = 0

  constructor(studio: Studio, signal: AbortSignal) {
    this.#studio = studio
    this.#signal = signal
  }

  /** Guards until the signal aborts. */
  start(): void {
    const signal = this.#signal
    document.addEventListener('visibilitychange', () => this.#evaluate('visibility'), { signal })
    window.addEventListener(APP_STATE_EVENT, () => this.#evaluate('app-state'), { signal })
    window.addEventListener('halvo:unmute-refused', (event) => void this.#onUnmuteRefused(event), { signal })
    signal.addEventListener('abort', () => this.#end())
    // The page may already be hidden, and no event would tell of that.
    this.#evaluate('initial')
    if (hasMeetingService()) void this.#hearService()
  }

  async #hearService() {
    // Claimed before the first await, so that an older guard ending meanwhile leaves the service
    // running.
    const signal = (newestGuard = this.#signal)
    const routeEvents = [NATIVE_AUDIO_ROUTE_EVENT, NATIVE_ROUTE_CHANGED_EVENT, REMOTE_AUDIO_REPLAY_EVENT]
    hearMeetingService('networkChanged', announce([NATIVE_NETWORK_CHANGE_EVENT]), signal).catch(
      (error: unknown) => logger.warn('[Studio] Native network listener unavailable:', errorMessageOf(error)),
    )
    hearMeetingService('audioRouteChanged', announce(routeEvents), signal).catch(() => {})
    const before = this.#focus
    try {
      await hearMeetingService('audioFocusChanged', (focus) => this.#take(focus, 'native-focus'), signal)
      // The signal may have aborted during registration; an ended guard must not ask for audio
      // focus.
      if (signal.aborted) return
      this.#hearsService = true
      const focus = await requestNativeAudioFocus()
      // If a focus event came in while this waited, #focus is another object and the event's newer
      // state stands.
      if (this.#focus === before) this.#take(focus, 'native-start')
    } catch (error) {
      logger.warn('[Studio] Android audio focus listener unavailable:', errorMessageOf(error))
      // Failure counts as an interruption. As focusLost is missing here, pauseReason advises to
      // leave and rejoin.
      this.#take({ interrupted: true }, 'native-listener-error')
    }
  }

  #take(focus: AudioFocus, trigger: string) {
    this.#focus = focus
    this.#evaluate(trigger)
  }

  #evaluate(trigger: string) {
    if (this.#signal.aborted) return
    // Only a plain true counts, so the empty focus at the start doesn't pause.
    const pausePlayback = this.#focus.interrupted === true
    // The app's calls go on in the background. A browser tab loses its microphone there.
    const isHidden = document.hidden || isAppInBackground()
    // A hidden browser tab pauses with pausePlayback false; a hidden native app pauses only if its
    // focus is interrupted.
    const isPaused = pausePlayback || (isHidden && !isNativeApp())
    const before = this.#pause
    if (isPaused !== (before !== null)) {
      const state = {
        trigger,
        interrupted: isPaused,
        visibilityState: document.visibilityState,
        nativeFocusState: this.#focus,
      }
      logger.warn(`[Studio] Android microphone pause state: ${JSON.stringify(state)}`)
    }
    // A running pause keeps its first record. Reading the microphone again would find it paused
    // and forget that it was on.
    this.#pause = isPaused ? (before ?? { wasMicOn: !isMicrophoneOff(this.#studio) }) : null
    if (!this.#pause) return before ? void this.#resume(before.wasMicOn) : undefined
    this.#transitions.end()
    // Sent on each evaluation during a pause, since pausePlayback can change: a hidden tab that
    // then loses focus goes from false to true.
    void this.#studio.media
      .get()
      .setExternalAudioFocusInterrupted(true, { ...this.#pause, pausePlayback, restoreMic: false })
    // Only the start of a pause is announced, not each later event.
    if (!before) this.#tellPaused()
  }

  async #resume(wasMicOn: boolean) {
    const { media } = this.#studio
    const transition = this.#transitions.begin()
    // A failed call counts as not restored, which leads to the notice that asks for a tap.
    const isBack = await media
      .get()
      .setExternalAudioFocusInterrupted(false, { restoreMic: wasMicOn })
      .catch(() => false)
    // The phone's own engine restores the microphone without this.
    if (transition.aborted || isBack === 'pending' || media.get().nativeVoiceMode || isLeaving(this.#studio))
      return
    if (isBack) return tell(text('Microphone restored'), text('Your microphone is back on.'))
    // Someone who may not publish has no microphone to turn on, so the notice would only confuse.
    if (!this.#studio.role.get().canPublish) return
    tell(
      text('Microphone is off'),
      wasMicOn
        ? text(
            "Could not restore your microphone automatically. Tap the microphone when you're ready to speak again.",
          )
        : TAP_TO_SPEAK,
    )
  }

  #tellPaused() {
    // A notice shown on a hidden page would go unseen.
    if (this.#pause && !document.hidden)
      tell(text('Microphone paused'), pauseReason(this.#focus, this.#pause.wasMicOn))
  }

  /**
   * Android doesn't always report that sound is available again. So if unmuting was refused, this
   * asks.
   */
  async #onUnmuteRefused(event: Event) {
    // Must run before the first await: the sender can then read the mark as soon as its dispatch
    // returns.
    Object.assign((event as CustomEvent<object>).detail, { handled: true })
    if (!this.#hearsService || Date.now() < this.#nextRecheckAt) return this.#tellPaused()
    const before = this.#focus
    // Blocks further rechecks while this one runs; refusals in that time only repeat the reason.
    this.#nextRecheckAt = Infinity
    const notice = setTimeout(() => this.#tellPaused(), RECHECK_NOTICE_AFTER_MS)
    const { focus, wasRequested } = await this.#recheck(before)
    // A quick answer cancels the early notice, so the reason is told once.
    clearTimeout(notice)
    this.#nextRecheckAt = Date.now() + RECHECK_GAP_MS
    // The recheck may have started the service again after #end had stopped it, so it has to be
    // stopped once more.
    if (this.#signal.aborted) return this.#stopService()
    reportRefusedUnmute(before, focus, wasRequested)
    // An answer is taken only if no event has overtaken it and it says clearly whether audio is
    // interrupted.
    if (this.#focus === before && !focus.legacy && focus.interrupted !== undefined)
      this.#take(focus, 'unmute-refused-recheck')
    // If the answer ended the pause, #pause is null by now and this says nothing.
    this.#tellPaused()
  }

  /**
   * Goes from the mildest means to the strongest: read the focus, request it, and only for a
   * stranded focus restart the service.
   */
  async #recheck(before: AudioFocus) {
    const focus = await getNativeAudioFocus()
    if (shouldRequestAudioFocus(focus)) return { focus: await requestNativeAudioFocus(), wasRequested: true }
    if (!isFocusStranded(focus) || this.#hasRestartedService) return { focus, wasRequested: false }
    // Set before waiting, so each guard restarts the service at most once, even if that fails.
    this.#hasRestartedService = true
    await stopNativeMeetingService()
    const fresh = await requestNativeAudioFocus()
    // After a restart only a granted focus counts. Otherwise the old state is returned, and the
    // pause goes on.
    return {
      focus: fresh.focusLost === false && fresh.focusResult === 'granted' ? fresh : before,
      wasRequested: true,
    }
  }

  #end() {
    this.#transitions.end()
    if (!this.#hearsService) return
    // Tells the media session that this is a teardown, not another pause to be resumed later.
    void this.#studio.media.get().setExternalAudioFocusInterrupted(true, { teardown: true })
    this.#stopService()
  }

  #stopService() {
    // After a remount the newer guard has taken this place, and stopping here would cut off its
    // service.
    if (newestGuard === this.#signal) void stopNativeMeetingService()
  }
}
