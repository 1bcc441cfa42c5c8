/*
 * Turns the engine's loudness reports into one map of percentages that the page can watch. Each
 * report is stored with its time of arrival, voices that are stale, absent or not wanted are
 * dropped, and the rest is published as a new map. Between reports nothing fades by itself, so
 * expire has to be called for a level to go once it is older than 1,500 ms.
 */
import { isServiceUid, toBaseUid, toUidKey } from '@protocol/mediaUids'
import { createLive } from '@/lib/live/Live'
import { NATIVE_AUDIO_LEVEL_MAX, NATIVE_LOCAL_UID, type NativeSpeakers } from '../bridge/nativeEvents'
import type { NativeVoice } from './NativeVoice'

const LEVEL_LIFE_MS = 1_500

/** How loud everybody is. The engine reports the own voice and the others apart, so each kind replaces only its own. */
export class VoiceLevels {
  /** From 0 to 100, by uid. */
  readonly shown = createLive<ReadonlyMap<string, number>>(new Map())
  readonly #voice: NativeVoice
  readonly #heard = new Map<string, { level: number; at: number }>()

  constructor(voice: NativeVoice) {
    this.#voice = voice
  }

  get own(): number {
    return this.shown.get().get(this.#ownKey) ?? 0
  }

  hear(speakers: NativeSpeakers): void {
    const hasOwn = speakers.some(({ uid }) => uid === NATIVE_LOCAL_UID)
    // An empty report counts as one about the others and clears them. A report of the own voice
    // alone leaves them, as its length of 1 equals Number(true).
    const hasOthers = speakers.length !== Number(hasOwn) || !hasOwn
    for (const key of this.#heard.keys())
      if (key === this.#ownKey ? hasOwn : hasOthers) this.#heard.delete(key)
    for (const { uid, level } of speakers) {
      const key = uid === NATIVE_LOCAL_UID ? this.#ownKey : toUidKey(toBaseUid(uid))
      // A level that is not a number ends as 0, one above the maximum as 100.
      const percent = 100 * Math.min(1, Math.max(0, level / NATIVE_AUDIO_LEVEL_MAX) || 0)
      // If several entries come down to the same key, the loudest stands.
      this.#heard.set(key, { level: Math.max(percent, this.#heard.get(key)?.level ?? 0), at: Date.now() })
    }
    this.#dropStale()
    this.#show()
  }

  /** The engine says nothing of a voice that has stopped. */
  expire(): void {
    if (this.#dropStale()) this.#show()
  }

  clear(): void {
    this.#heard.clear()
    this.#show()
  }

  get #ownKey(): string {
    return toUidKey(this.#voice.engine.localUid())
  }

  #dropStale(): boolean {
    const { engine, isMicWanted, facts } = this.#voice
    // Without a client this set is empty, so all voices but the own one are dropped.
    const present = new Set(engine.client?.remoteUsers.map(({ uid }) => toUidKey(toBaseUid(uid))))
    const before = this.#heard.size
    for (const [key, { at }] of this.#heard) {
      const isAudible =
        key === this.#ownKey
          ? isMicWanted && !facts.nativeVoiceInterrupted
          : present.has(key) && !isServiceUid(key)
      if (!isAudible || Date.now() - at > LEVEL_LIFE_MS) this.#heard.delete(key)
    }
    return this.#heard.size < before
  }

  #show() {
    this.shown.set(new Map([...this.#heard].map(([key, { level }]) => [key, level])))
  }
}
