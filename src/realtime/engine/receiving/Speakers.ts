/*
 * Keeps a level for each uid and chooses the active speaker from them. The shown levels come from
 * the client's volume reports or, in native voice mode, from whoever calls show. A separate tick
 * measures the tracks itself, or reuses the shown levels in native voice mode, smooths the result
 * and lets chooseActiveSpeaker decide on the basis of the previous choice. Only a change of
 * speaker is then written to the state.
 */
import { isServiceUid, toBaseUid, toUidKey, type MediaUid } from '@protocol/mediaUids'
import { createLive, type Live } from '@/lib/live/Live'
import { logger } from '@/lib/logging/logger'
import { isMobileRuntime } from '@/lib/platform/device'
import { readSafely } from '@/realtime/local-media/surfaces/trackTools'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import type { ClientBinding, Engine } from '../core/Engine'
import { isMicMutedInRoom } from '../session/participantTiles'
import { ACTIVE_SPEAKER_TICK_MS, VOLUME_REPORT_MIN_GAP_MS } from '../timings'
import { chooseActiveSpeaker, NO_SPEAKER } from './chooseActiveSpeaker'

/** The share of a level that outlasts one tick, which bridges the gaps between words. */
const LEVEL_DECAY = 0.5

/**
 * A missing track counts as silence, and a track level of 0.42 becomes 42.
 */
const levelOf = (track: { getVolumeLevel(): number } | null) =>
  (readSafely(() => track?.getVolumeLevel()) ?? 0) * 100

/** How loud everybody is, and who is the active speaker. */
export class Speakers {
  /** One map for the engine's life, changed in place. */
  readonly volumes = new Map<string, number>()
  readonly #levels = createLive<ReadonlyMap<string, number>>(new Map())
  readonly #engine: Engine
  #smoothed = new Map<string, number>()
  #speaker = NO_SPEAKER
  /**
   * Lets the first report through, as any time is far enough from it.
   */
  #lastReportAt = -Infinity

  constructor(engine: Engine) {
    this.#engine = engine
  }

  get levels(): Live<ReadonlyMap<string, number>> {
    return this.#levels
  }

  /** `onReport` hears each accepted report of the client. */
  bind({ client, on, every }: ClientBinding, onReport: (levels: ReadonlyMap<string, number>) => void) {
    on('volume-indicator', (report) => {
      if (this.#engine.state.get().nativeVoiceMode) return
      if (Date.now() - this.#lastReportAt < VOLUME_REPORT_MIN_GAP_MS) return
      this.#lastReportAt = Date.now()
      this.show(this.#readReport(report))
      // The map was just refilled by show and will be again, so a listener that needs the levels
      // later has to copy them.
      onReport(this.volumes)
    })
    every(ACTIVE_SPEAKER_TICK_MS, () => this.#engine.life.isJoined && this.#tick())
    // Without the indicator the tick can still choose a speaker, because it measures the tracks
    // directly.
    try {
      client.enableAudioVolumeIndicator()
    } catch (error) {
      logger.warn('[Agora] Failed to enable audio volume indicator:', errorMessageOf(error))
    }
  }

  /** Forgets everybody else. */
  retain(uids: ReadonlySet<string>) {
    const { uid, candidate } = this.#speaker
    // A departed speaker takes the candidate along, while a departed candidate leaves the speaker
    // in place.
    if (uid !== null && !uids.has(uid)) this.#speaker = NO_SPEAKER
    else if (candidate && !uids.has(candidate.uid)) this.#speaker = { ...this.#speaker, candidate: null }
    this.#engine.state.patch({ activeSpeakerId: this.#speaker.uid })
    const kept = [...this.volumes].filter(([key]) => uids.has(key))
    if (kept.length < this.volumes.size) this.show(new Map(kept))
  }

  show(levels: ReadonlyMap<string, number>) {
    // The levels passed in must not be this same map, or clearing it would empty them before they
    // are copied.
    this.volumes.clear()
    for (const [uid, level] of levels) this.volumes.set(uid, level)
    this.#levels.set(levels)
  }

  #readReport(report: readonly { uid: MediaUid; level: number }[]): Map<string, number> {
    const engine = this.#engine
    const present = new Set(
      [engine.localUid(), ...(engine.client?.remoteUsers ?? []).map(({ uid }) => uid)].map(toUidKey),
    )
    const levels = new Map<string, number>()
    for (const { uid, level } of report) {
      const key = toUidKey(toBaseUid(uid))
      // Several uids can share one base uid, and the loudest counts: 20 and 60 give 60. A level of
      // NaN becomes 0.
      if (present.has(key) && !isServiceUid(key)) levels.set(key, Math.max(levels.get(key) ?? 0, level || 0))
    }
    return levels
  }

  #measure(): [uid: string, level: number][] {
    const { state, inputs, tracks, microphone } = this.#engine
    if (state.get().nativeVoiceMode) return [...this.volumes]
    const localUid = toUidKey(this.#engine.localUid())
    const heard = state.get().remoteUsers.flatMap(({ uid, hasAudio, audioTrack }): [string, number][] => {
      const key = toUidKey(toBaseUid(uid))
      const isPerson = key !== localUid && !isServiceUid(key)
      const isHeard = hasAudio && audioTrack && !isMicMutedInRoom(inputs.get().participants, key)
      return isPerson && isHeard ? [[key, levelOf(audioTrack)]] : []
    })
    // The own level takes part only while the microphone is wanted, even if its track still
    // exists.
    return tracks.audioTrack && microphone.isWanted()
      ? [[localUid, levelOf(tracks.audioTrack)], ...heard]
      : heard
  }

  #tick() {
    const smoothed = new Map<string, number>()
    for (const [uid, level] of this.#measure())
      smoothed.set(uid, Math.max(level, smoothed.get(uid) ?? 0, (this.#smoothed.get(uid) ?? 0) * LEVEL_DECAY))
    this.#smoothed = smoothed
    const before = this.#speaker
    this.#speaker = chooseActiveSpeaker(before, smoothed, Date.now())
    // A mere change of candidate is kept in the field for the next tick but not published.
    if (this.#speaker.uid === before.uid) return
    this.#engine.state.patch({ activeSpeakerId: this.#speaker.uid })
    if (!isMobileRuntime()) return
    const loudest = [...smoothed].toSorted(([, one], [, other]) => other - one).slice(0, 3)
    logger.warn('[ActiveSpeaker] change', {
      from: before.uid,
      to: this.#speaker.uid,
      self: toUidKey(this.#engine.localUid()),
      heldMs: before.uid === null ? null : Date.now() - before.since,
      levels: loudest.map(([uid, level]) => `${uid}:${Math.round(level)}`),
    })
  }
}
