/*
 * Samples how translated voices play, at most once in ten seconds, and passes on what looks
 * abnormal. A sample joins the client's statistics with each row's state, compares them with the
 * row's previous values and leaves a breadcrumb. Kinds of anomaly that weren't reported before
 * then go out together in one message, with the latest samples as its run-up. Subscribes and
 * unsubscribes are noted by the caller in between. All memory belongs to the instance, so a new
 * one starts from nothing.
 */
import { numberOrNull, recordOf } from '@protocol/fields'
import { addDiagnosticBreadcrumb, captureDiagnosticMessage } from '@/lib/logging/diagnostics'
import { readSafely } from '@/realtime/local-media/surfaces/trackTools'
import type { MediaClient } from '@/realtime/media/MediaClient'

const TRACK_HEALTH_SAMPLE_INTERVAL_MS = 10_000
const TRACK_HEALTH_RUN_UP = 6
/**
 * Counts messages, not anomalies: one message can carry several kinds.
 */
const TRACK_HEALTH_MAX_ALERTS = 5
const TRACK_HEALTH_REPLAY_STEP = 3
const TRACK_HEALTH_RESUBSCRIBE_STEP = 3
const TRACK_HEALTH_CATEGORY = 'translation.playback'
const TRACK_HEALTH_STAT_KEYS = [
  'receivePacketsDiscarded',
  'totalFreezeTime',
  'receiveLevel',
  'receiveBitrate',
  'packetLossRate',
] as const

interface VoiceRow {
  sourceUid: string
  track: { isPlaying: boolean }
  plays: number
}

interface Alert {
  layer: 'replay' | 'discard' | 'freeze' | 'resubscribe' | 'duplicate-speaker'
  uid?: string
}

type Statistics = Partial<Record<(typeof TRACK_HEALTH_STAT_KEYS)[number], number>>
type StatisticsSource = Pick<MediaClient, 'connectionState' | 'getRemoteAudioStats'>

function readStatistics(reported: unknown): Statistics {
  const known = TRACK_HEALTH_STAT_KEYS.flatMap((key) => {
    const value = numberOrNull(recordOf(reported)[key])
    // A key without a number is left out instead of becoming 0, so that `#compareWithLast` can
    // fall back on the previous value. The rest is rounded to two decimals: 0.1267 becomes 0.13.
    return value === null ? [] : [[key, Math.round(value * 100) / 100] as const]
  })
  return Object.fromEntries(known)
}

/** Leaves a trace of how the translated voices play, and reports each kind of anomaly once. Nobody sees any of it. */
export class TranslatedTrackHealth {
  readonly #counts = { subscribes: 0, resubscribes: 0, unsubscribes: 0 }
  readonly #everSubscribed = new Set<string>()
  /**
   * Keyed by the row object, not by uid: a voice that was subscribed anew is another object and is
   * compared with zeros.
   */
  readonly #lastSeen = new WeakMap<VoiceRow, { plays: number; discarded: number; frozen: number }>()
  readonly #reportedLayers = new Set<string>()
  #runUp: object[] = []
  #resubscribesBefore = 0
  #sampledAt = -Infinity
  #messages = 0

  noteSubscribe(uid: string): void {
    this.#counts.subscribes += 1
    // Uids are never taken out of the set, so a second subscribe counts as a resubscribe however
    // long the voice was gone.
    if (this.#everSubscribed.has(uid)) this.#counts.resubscribes += 1
    this.#everSubscribed.add(uid)
  }

  noteUnsubscribe(): void {
    this.#counts.unsubscribes += 1
  }

  /** Takes a sample when one is due. `rows` are keyed by the voices' uids. */
  tick(rows: ReadonlyMap<string, VoiceRow>, client: StatisticsSource, now = Date.now()): void {
    if (now - this.#sampledAt < TRACK_HEALTH_SAMPLE_INTERVAL_MS) return
    // Without voices the clock isn't moved, so the first voice to come can be sampled at once. The
    // resubscribe baseline below moves all the same, so what happened while there were none isn't
    // held against the next sample.
    if (rows.size > 0) {
      this.#sampledAt = now
      readSafely(() => this.#sample(rows, client))
    }
    this.#resubscribesBefore = this.#counts.resubscribes
  }

  #sample(rows: ReadonlyMap<string, VoiceRow>, client: StatisticsSource) {
    const reported =
      client.connectionState === 'CONNECTED' ? readSafely(() => client.getRemoteAudioStats()) : null
    const alerts: Alert[] = []
    const entries = [...rows].map(([uid, row]) => {
      const statistics = readStatistics(reported?.[uid])
      alerts.push(...this.#compareWithLast(row, statistics).map((layer) => ({ layer, uid })))
      return { uid, src: row.sourceUid, playing: row.track.isPlaying, plays: row.plays, ...statistics }
    })
    const sources = entries.map(({ src }) => src)
    // Counts speakers, not surplus rows: sources 7, 7, 7 and 8 give 1.
    const duplicateSpeakers = new Set(sources.filter((src, index) => sources.indexOf(src) !== index)).size
    if (this.#counts.resubscribes - this.#resubscribesBefore >= TRACK_HEALTH_RESUBSCRIBE_STEP)
      alerts.push({ layer: 'resubscribe' })
    if (duplicateSpeakers > 0) alerts.push({ layer: 'duplicate-speaker' })

    const data = { tracks: rows.size, duplicateSpeakers, ...this.#counts, detail: JSON.stringify(entries) }
    const level = alerts.length > 0 ? 'warning' : 'info'
    this.#runUp = [...this.#runUp, data].slice(-TRACK_HEALTH_RUN_UP)
    addDiagnosticBreadcrumb({
      category: TRACK_HEALTH_CATEGORY,
      level,
      message: 'translated track sample',
      data,
    })
    this.#report(
      alerts.filter(({ layer }) => !this.#reportedLayers.has(layer)),
      data,
    )
  }

  #compareWithLast(row: VoiceRow, statistics: Statistics): Alert['layer'][] {
    const last = this.#lastSeen.get(row) ?? { plays: 0, discarded: 0, frozen: 0 }
    // A missing statistic keeps its last value and so is no rise. After 5, a gap gives 5 again and
    // no alert, and a following 6 does give one. A counter that falls back to 0 raises nothing and
    // becomes the new baseline.
    const { receivePacketsDiscarded: discarded = last.discarded, totalFreezeTime: frozen = last.frozen } =
      statistics
    this.#lastSeen.set(row, { plays: row.plays, discarded, frozen })
    const hasRisen = {
      replay: row.plays - last.plays >= TRACK_HEALTH_REPLAY_STEP,
      discard: discarded > last.discarded,
      freeze: frozen > last.frozen,
    }
    return (['replay', 'discard', 'freeze'] as const).filter((layer) => hasRisen[layer])
  }

  #report(alerts: Alert[], sample: object) {
    if (alerts.length === 0 || this.#messages >= TRACK_HEALTH_MAX_ALERTS) return
    this.#messages += 1
    for (const { layer } of alerts) this.#reportedLayers.add(layer)
    // Two voices with the same trouble name the layer once here, while `alerts` keeps an entry
    // with the uid of each.
    const layers = [...new Set(alerts.map(({ layer }) => layer))].join(',')
    captureDiagnosticMessage(`translated track alert [${layers}]`, {
      level: 'warning',
      tags: { translation_playback: 'alert', translation_playback_layer: layers },
      contexts: {
        translation_playback: { alerts: JSON.stringify(alerts), ...sample },
        translation_playback_run_up: { samples: JSON.stringify(this.#runUp) },
      },
    })
  }
}
