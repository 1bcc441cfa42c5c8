/*
 * Keeps a short history of stream readings and derives alerts and an output profile from it. Each
 * reading enters through take, which stores it, checks it against every alert rule and then, in
 * adaptive mode, may change the profile. The state sits in one live record that views subscribe
 * to; the counters behind the alerts stay private. A null reading ends a run of readings, and
 * reset also forgets when alerts were last raised.
 */
import { text, type TranslationValues } from '@/lib/language/translate'
import { createLiveRecord, type Live } from '@/lib/live/Live'
import {
  adaptiveProfileFor,
  EMPTY_SAMPLE,
  HIGH_LATENCY_MS,
  isTrusted,
  STREAM_PROFILES,
  type StreamFigures,
  type StreamHealthSample,
  type StreamProfile,
  toHundredths,
} from './streamQuality'

/**
 * About a minute at one reading a second.
 */
const KEPT_SAMPLES = 60
const KEPT_ALERTS = 10
/**
 * A single bad reading raises nothing; the run has to be unbroken.
 */
const SAMPLES_IN_A_ROW = 5
const ALERT_COOLDOWN_MS = 10_000
const SEVERE_LATENCY_MS = 1000

export interface StreamHealthAlert {
  id: string
  type: 'latency' | 'packet_loss' | 'bitrate' | 'jitter' | 'info'
  severity: 'high' | 'medium' | 'low'
  messageKey: string
  messageVars: TranslationValues
  /** What the host can do about it. */
  action?: string
}

interface AlertRule extends Pick<StreamHealthAlert, 'type' | 'messageKey' | 'action'> {
  figure: keyof StreamFigures
  isBad: (value: number) => boolean
  isSevere: (value: number) => boolean
}

/**
 * The limits themselves are still fine: a packet loss of exactly 5 is not bad. Low bitrate is
 * rated high whenever it alerts, and jitter stays at medium.
 */
const ALERT_RULES: readonly AlertRule[] = [
  {
    type: 'latency',
    figure: 'latency',
    isBad: (ms) => ms > HIGH_LATENCY_MS,
    isSevere: (ms) => ms > SEVERE_LATENCY_MS,
    messageKey: text('High latency detected: {value}ms'),
    action: text(
      'This may be due to distance to the streaming server. Audio and video will still flow, but you may notice a slight delay.',
    ),
  },
  {
    type: 'packet_loss',
    figure: 'packetLoss',
    isBad: (percent) => percent > 5,
    isSevere: (percent) => percent > 10,
    messageKey: text('Packet loss detected: {value}%'),
    action: text('Stream quality may be affected. Check network stability.'),
  },
  {
    type: 'bitrate',
    figure: 'bitrate',
    isBad: (kbps) => kbps < 1000,
    isSevere: () => true,
    messageKey: text('Low bitrate: {value} kbps'),
    action: text('Stream may appear low quality to viewers'),
  },
  {
    type: 'jitter',
    figure: 'jitter',
    isBad: (ms) => ms > 30,
    isSevere: () => false,
    messageKey: text('High jitter: {value}ms'),
    action: text('Stream may appear choppy to viewers'),
  },
]

interface HealthState {
  /** Oldest first. */
  statsHistory: readonly StreamHealthSample[]
  alerts: readonly StreamHealthAlert[]
  currentProfile: StreamProfile
  isAdaptive: boolean
}

export const latestSample = ({ statsHistory }: HealthState): StreamHealthSample =>
  statsHistory.at(-1) ?? EMPTY_SAMPLE

/** The average of a figure over the latest samples that have it. */
export function averageOf(
  { statsHistory }: HealthState,
  figure: keyof StreamFigures,
  count = 10,
): number | null {
  // Samples without the figure drop out instead of counting as zero: 40, null and 50 average to
  // 45. They still use up a place among the latest samples.
  const values = statsHistory.slice(-count).flatMap((sample) => sample[figure] ?? [])
  // The check for length also guards reduce, which throws on an empty array without a start value.
  return values.length > 0 ? toHundredths(values.reduce((sum, value) => sum + value) / values.length) : null
}

/** Turns one reading a second into alerts and an output profile. */
export class StreamHealth implements Live<HealthState> {
  readonly #state = createLiveRecord<HealthState>({
    statsHistory: [],
    alerts: [],
    currentProfile: 'high',
    isAdaptive: true,
  })
  /**
   * Both maps use the rule objects as keys, so the rules must stay the same objects between
   * readings.
   */
  readonly #badInARow = new Map<AlertRule, number>()
  readonly #alertedAt = new Map<AlertRule, number>()
  readonly get = this.#state.get
  readonly subscribe = this.#state.subscribe

  /** Null means that no media flows, so earlier readings no longer count. */
  take(sample: StreamHealthSample | null): void {
    if (!sample) {
      this.#badInARow.clear()
      // Alerts are raised only after a sample has been stored, so an empty history means there are
      // none to clear, and subscribers are spared a needless change.
      if (this.get().statsHistory.length > 0) this.#state.patch({ statsHistory: [], alerts: [] })
      return
    }
    // The sample is stored before the checks, and the oldest one drops out once there are more
    // than sixty.
    this.#state.patch({ statsHistory: [...this.get().statsHistory, sample].slice(-KEPT_SAMPLES) })
    for (const rule of ALERT_RULES) this.#check(rule, sample)
    if (this.get().isAdaptive) this.#adapt(sample)
  }

  /** Call this when the stream has ended. The profile stays. */
  reset(): void {
    // A null reading alone keeps these times, so a short gap in the media doesn't cut the
    // cool-down short. A new stream starts without them.
    this.#alertedAt.clear()
    this.take(null)
  }

  /**
   * An arrow function, as are the others below, so that views can pass it on as a handler without
   * losing this.
   */
  readonly dismissAlert = (id: string): void =>
    this.#state.patch({ alerts: this.get().alerts.filter((alert) => alert.id !== id) })

  readonly clearAllAlerts = (): void => this.#state.patch({ alerts: [] })

  readonly setManualProfile = (currentProfile: StreamProfile): void =>
    this.#state.patch({ currentProfile, isAdaptive: false })

  readonly enableAdaptive = (): void => this.#state.patch({ isAdaptive: true })

  #check(rule: AlertRule, sample: StreamHealthSample) {
    const value = isTrusted(sample) ? sample[rule.figure] : null
    // A good, missing or untrusted value sets the count back to 0.
    const count = value !== null && rule.isBad(value) ? (this.#badInARow.get(rule) ?? 0) + 1 : 0
    this.#badInARow.set(rule, count)
    // A rule that has not alerted yet counts as cooled down, because the difference is then
    // infinite.
    const hasCooledDown = sample.lastUpdate - (this.#alertedAt.get(rule) ?? -Infinity) > ALERT_COOLDOWN_MS
    if (value === null || count < SAMPLES_IN_A_ROW || !hasCooledDown) return
    // The count runs on after an alert. With 7% loss each second from second 1, the fifth reading
    // alerts at second 5 as medium; at second 15 exactly ten seconds have passed, which isn't
    // enough, so the next alert comes at second 16.
    this.#alertedAt.set(rule, sample.lastUpdate)
    const { type, messageKey, action } = rule
    const severity = rule.isSevere(value) ? 'high' : 'medium'
    this.#raise({
      id: `${type}-${sample.lastUpdate}`,
      type,
      severity,
      messageKey,
      messageVars: { value },
      action,
    })
  }

  #adapt(sample: StreamHealthSample) {
    const profile = adaptiveProfileFor(sample)
    // No suggestion, or the profile already in use, changes nothing and so raises no alert.
    if (!profile || profile === this.get().currentProfile) return
    this.#state.patch({ currentProfile: profile })
    this.#raise({
      id: `profile-${sample.lastUpdate}`,
      type: 'info',
      severity: 'low',
      messageKey: text('Stream quality adjusted to {profile} ({resolution})'),
      messageVars: { profile, resolution: STREAM_PROFILES[profile].resolution },
    })
  }

  #raise(alert: StreamHealthAlert) {
    // Keeps the ten newest alerts; an eleventh pushes out the oldest.
    this.#state.patch({ alerts: [...this.get().alerts, alert].slice(-KEPT_ALERTS) })
  }
}
