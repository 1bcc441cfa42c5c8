/*
 * Turns heat readings into moves on a ladder of thermal levels and holds the camera to the level
 * reached. Readings come from the native side as they happen and from a periodic estimate, and
 * both end in `#handleThermalState`, which keeps the times that `decideThermalStep` needs. A move
 * is remembered first, then published through `engine.thermalLevel`, then applied to the camera in
 * a queue. The history belongs to the governor and not to a client, so a reconnect does not reset
 * the level or the cooldown.
 */
import { logger } from '@/lib/logging/logger'
import { toast } from '@/lib/toasts/toast'
import { getProvenPolicy } from '@/realtime/local-media/camera/cameraMarks'
import { proveMobileCameraPolicy } from '@/realtime/local-media/camera/phoneCameraPolicy'
import {
  getThermalCaptureCaps,
  THERMAL_LEVEL,
  type ThermalLevel,
} from '@/realtime/local-media/camera/thermalCaps'
import { buildPhoneSafeCameraNotice } from '@/realtime/local-media/publishing/deviceErrors'
import { readSafely } from '@/realtime/local-media/surfaces/trackTools'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import type { ClientBinding, Engine } from '../core/Engine'
import { getSubscriptionThermalLevel } from '../subscriptions/budget'
import { THERMAL_ESTIMATE_PERIOD_MS } from '../timings'
import { isSerious, rateEncodePerformance, rateRemoteFreezes, type FreezeCounters } from './ratings'
import { thermalNotice, type MoveFacts } from './thermalNotice'
import { decideThermalStep, getThermalStepUpCooldownMs, type ThermalMove } from './thermalRules'
import {
  readNativeThermalState,
  readThermalOverride,
  watchNativeThermalAndAudioRoute,
} from './thermalSources'

/** A step down within this time after a step up counts as a failed recovery. */
const STEP_UP_WATCH_MS = 300_000

/**
 * A `state` of null means that nothing could be told, and such a reading leaves the governor as it
 * is.
 */
interface Reading {
  state: number | null
  source: MoveFacts['source']
  /** How the encoder would fare one level better. */
  headroomSeverity?: number | null
}

/**
 * With null counters the next reading of remote videos merely sets a baseline, as freezes are
 * rated by the difference between two readings.
 */
const noRatings = () => ({ counters: null as FreezeCounters | null, remoteStreak: 0, localStreak: 0 })

/** Lowers a phone's video load when it runs hot or does not keep up, and restores it slowly. It outlives its clients. */
export class ThermalGovernor {
  readonly #engine: Engine
  #ratings = noRatings()
  /**
   * When the level last moved; 0 before the first move.
   */
  #lastChangeAt = 0
  /**
   * Since when readings have been calm without a break; 0 while they are not.
   */
  #nominalSince = 0
  /** When the step up happened that is still being watched. */
  #steppedUpAt: number | null = null
  /**
   * Steps down that came while a step up was still watched. The cooldown before the next step up
   * is worked out from it.
   */
  #failedRecoveries = 0
  /**
   * The tail of the queue in which camera changes wait for each other.
   */
  #applied: Promise<unknown> = Promise.resolve()

  constructor(engine: Engine) {
    this.#engine = engine
    engine.events.terminalRejoin.subscribe(() => {
      // Counters and streaks from before the rejoin are not compared with those after it. The calm
      // period starts again, and a step up under watch gets its full time anew, while the level
      // stays.
      this.#ratings = noRatings()
      this.#nominalSince = 0
      if (this.#steppedUpAt !== null) this.#steppedUpAt = Date.now()
    })
  }

  /** Governs for as long as one client lives. */
  follow({ signal, every }: ClientBinding): void {
    const { life, state } = this.#engine
    const estimate = async () => {
      // A hidden page or a session that is not live is not estimated. Native readings do not pass
      // this check.
      if (!document.hidden && life.isLive)
        this.#handleThermalState(await this.#estimateThermalState(), signal)
    }
    every(THERMAL_ESTIMATE_PERIOD_MS, estimate)
    watchNativeThermalAndAudioRoute(
      {
        onThermalStateChanged: (heat) => this.#handleThermalState({ state: heat, source: 'native' }, signal),
      },
      signal,
    )
    const estimateOnceJoined = () => {
      if (!state.get().joined) return
      stopWaiting()
      void estimate()
    }
    const stopWaiting = state.subscribe(estimateOnceJoined)
    signal.addEventListener('abort', stopWaiting)
    // Covers a session that has already joined. It has to follow the subscription, because
    // `estimateOnceJoined` calls `stopWaiting`, which has no value before that line.
    estimateOnceJoined()
  }

  get #level(): ThermalLevel {
    return this.#engine.thermalLevel.get() as ThermalLevel
  }

  async #estimateThermalState(): Promise<Reading> {
    // An override beats the native state, and statistics are the last resort.
    const forced = readThermalOverride()
    if (forced !== null) return { state: forced, source: 'estimate' }
    const native = await readNativeThermalState()
    return native === null ? this.#rateStatistics() : { state: native, source: 'native' }
  }

  #rateStatistics(): Reading {
    const { client, tracks } = this.#engine
    const { counters, remoteStreak, localStreak } = this.#ratings
    // A camera that is not published has no encoder to rate, so its figures are left out.
    const sendsCamera = tracks.videoTrack && client?.localTracks.includes(tracks.videoTrack)
    const encoder = sendsCamera ? readSafely(() => client?.getLocalVideoStats()) : null
    // The same encoder figures weigh more at a higher frame rate: a delay of 45 ms fills 0.675 of
    // the time per frame at 15 frames per second, but 1.35 of it at 30.
    const rateAt = (level: ThermalLevel) =>
      rateEncodePerformance({
        ...encoder,
        targetFrameRate: getThermalCaptureCaps(level).frameRate,
        streak: localStreak,
      })

    const local = rateAt(this.#level)
    const remote = rateRemoteFreezes({
      stats: readSafely(() => client?.getRemoteVideoStats()) ?? {},
      previous: counters,
      streak: remoteStreak,
    })
    this.#ratings = { counters: remote.counters, remoteStreak: remote.streak, localStreak: local.streak }
    // The worse of the two ratings counts; one without a verdict is dropped, so null and 1 give 1.
    const states = [local.state, remote.state].filter((state) => state !== null)
    const headroomSeverity =
      this.#level === THERMAL_LEVEL.NORMAL ? null : rateAt((this.#level - 1) as ThermalLevel).severity
    // A first serious reading has a severity but no state yet, and `#handleThermalState` may
    // return early on it. The calm period therefore has to be broken here.
    if (isSerious(local.severity) || isSerious(remote.severity)) this.#nominalSince = 0
    logger.debug('[Agora] Thermal estimate', { local, remote, headroomSeverity, level: this.#level })
    return { state: states.length > 0 ? Math.max(...states) : null, source: 'estimate', headroomSeverity }
  }

  #handleThermalState({ state, source, headroomSeverity = null }: Reading, signal: AbortSignal) {
    // The client may have ended while the estimate was awaited.
    if (signal.aborted || state === null) return
    const now = Date.now()
    // A step up that has held for 300 seconds counts as a success and clears the earlier failures.
    if (this.#steppedUpAt !== null && now - this.#steppedUpAt >= STEP_UP_WATCH_MS) {
      this.#steppedUpAt = null
      this.#failedRecoveries = 0
    }
    // Keeps the start of a calm period that is already running. Poor prospects one level better
    // also hold it at 0, even if the present level copes well.
    this.#nominalSince = isSerious(state) || isSerious(headroomSeverity) ? 0 : this.#nominalSince || now
    const move = decideThermalStep({
      currentLevel: this.#level,
      state,
      now,
      lastChangeAt: this.#lastChangeAt,
      nominalSince: this.#nominalSince,
      cooldownMs: getThermalStepUpCooldownMs(this.#failedRecoveries),
    })
    // The level can be unchanged while the camera is new, so the policy is checked on a calm
    // reading too.
    if (!move) return void this.#applyToCamera(signal)
    this.#remember(move, now)
    void this.#applyThermalLevel(move, source, signal)
  }

  #remember({ action }: ThermalMove, now: number) {
    this.#lastChangeAt = now
    if (action === 'step-up') this.#nominalSince = 0
    else if (this.#steppedUpAt !== null) {
      const failedRecoveries = ++this.#failedRecoveries
      const nextCooldownMs = getThermalStepUpCooldownMs(failedRecoveries)
      logger.warn('[Agora] Thermal governor: recovery failed, lengthening cooldown', {
        failedRecoveries,
        nextCooldownMs,
      })
    }
    this.#steppedUpAt = action === 'step-up' ? now : null
  }

  async #applyThermalLevel(move: ThermalMove, source: Reading['source'], signal: AbortSignal) {
    const { thermalLevel, tracks } = this.#engine
    // Read before the level is set, as the comparison below needs the old value.
    const levelBefore = getSubscriptionThermalLevel()
    thermalLevel.set(move.level)
    logger.info('[Agora] Thermal governor: ladder move', move)
    const changedBudget = getSubscriptionThermalLevel() !== levelBefore
    const notice = thermalNotice({ ...move, source, changedBudget, hasCamera: tracks.videoTrack !== null })
    // A changed budget is announced at once. Otherwise the notice waits until the camera has taken
    // the level, and is dropped if the level has moved on meanwhile.
    if (changedBudget) toast(notice)
    const isProven = await this.#applyToCamera(signal)
    if (!changedBudget && isProven && this.#level === move.level) toast(notice)
  }

  /** One application after the other. A camera that cannot be held to safe settings goes off. */
  #applyToCamera(signal: AbortSignal): Promise<boolean> {
    const { tracks, camera } = this.#engine
    const applying = this.#applied.then(async () => {
      // Track and level are read when the turn comes, so a waiting application uses the newest
      // ones.
      const track = tracks.videoTrack
      if (!track || signal.aborted) return false
      if (getProvenPolicy(track)?.level === this.#level) return true
      try {
        await proveMobileCameraPolicy(track, () => this.#level, 'thermal-governor')
        return true
      } catch (error) {
        // A failure on a track that has been replaced, or after the client has ended, must not
        // switch off the present camera.
        if (signal.aborted || tracks.videoTrack !== track) return false
        logger.warn(
          '[Agora] Camera released after thermal safety policy could not be applied:',
          errorMessageOf(error),
        )
        toast(buildPhoneSafeCameraNotice())
        await camera.actions.forceDisableCamera()
        return false
      }
    })
    // The tail swallows errors, or one rejection would keep later applications from running; the
    // caller still gets the result itself.
    this.#applied = applying.catch(() => {})
    return applying
  }
}
