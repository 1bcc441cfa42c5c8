/*
 * Turns a listener's wish into playing voices and publishes how they do. `follow` stores the wish
 * and, for a new client, attaches subscriptions to it; after that, publish events and a tick every
 * half second ask them to reconcile. The wanted rows are computed from the current wish at every
 * call, so pausing needs no more than an empty list. Each tick also works out which voices are
 * confirmed to play, who was heard lately and which streams the echo detector should compare. A
 * detected echo mutes its voice until `onRoomEcho` has answered.
 */
import { isSameUid, isTranslationVoiceUid, toBaseUid } from '@protocol/mediaUids'
import type { TranslationTrack } from '@protocol/room/translation'
import { createStillWanted, type StillWanted } from '@/lib/async/stillWanted'
import { createLiveRecord, type Live } from '@/lib/live/Live'
import type { MediaClient, RemoteUser } from '@/realtime/media/MediaClient'
import type { MediaEngine } from '@/realtime/media/MediaEngine'
import { isExternalAudioInterrupted, unlockStageAudio } from '@/realtime/playback/stageAudio'
import { repeat } from '../../TranslationClient'
import { createRoomEchoComparer } from '../echo/createRoomEchoComparer'
import { type EchoStream, RoomEchoDetector } from '../echo/RoomEchoDetector'
import type { RoomEcho } from '../echo/RoomEchoReports'
import type { SubscribedVoice } from './SubscribedVoice'
import { VoiceSubscriptions } from './VoiceSubscriptions'

const TICK_MS = 500
const AUDIBLE_LEVEL = 0.003
/** Six ticks without sound: after that, a speaker no longer counts as heard. */
const HEARD_FOR_MS = 6 * TICK_MS

/** What a listener wants to hear. */
export interface VoicesWish {
  client: MediaClient | null
  tracks: readonly TranslationTrack[]
  language: string | null
  enabled: boolean
  participantId: string | null
  /** From 0 to 1. */
  volume: number
}

export interface VoicesState {
  /** The wanted voices that are confirmed to play, sorted. */
  subscribedUids: readonly number[]
  /** A wanted voice could not be subscribed or played. */
  failed: boolean
  /** Every wanted voice plays. */
  ready: boolean
}

interface VoicesOptions {
  engine: Pick<MediaEngine, 'on' | 'off' | 'resumeAudioContext'>
  signal: AbortSignal
  /** Returns whether all voices must stop. */
  onRoomEcho: (echo: RoomEcho) => Promise<boolean>
}

const NO_WISH: VoicesWish = {
  client: null,
  tracks: [],
  language: null,
  enabled: false,
  participantId: null,
  volume: 0,
}

/** Plays the translated voices of one language, says which of them are really heard, and watches for their echo. */
export class TranslatedVoiceTracks implements Live<VoicesState> {
  /** When each speaker's voice was last audible, by participant id and by media uid. */
  readonly playingSpeakers = new Map<string, number>()
  readonly #state = createLiveRecord<VoicesState>({ subscribedUids: [], failed: false, ready: false })
  readonly #comparer = createRoomEchoComparer()
  readonly #detector = new RoomEchoDetector((_, farId) => void this.#holdEcho(farId), this.#comparer.compare)
  readonly #options: VoicesOptions
  readonly #attachments: StillWanted
  #wish = NO_WISH
  #subscriptions: VoiceSubscriptions | null = null
  #isPaused = false
  /**
   * Taken as running until the engine reports another state.
   */
  #isAudioRunning = true

  readonly get = this.#state.get
  readonly subscribe = this.#state.subscribe

  constructor(options: VoicesOptions) {
    const { engine, signal } = options
    this.#options = options
    this.#attachments = createStillWanted(signal)
    const onAudioState = (state: string) => void (this.#isAudioRunning = state === 'running')
    engine.on('audio-context-state-changed', onAudioState)
    signal.addEventListener('abort', () => {
      engine.off('audio-context-state-changed', onAudioState)
      this.stopNow()
      this.#comparer.close()
    })
  }

  follow(wish: VoicesWish): void {
    const before = this.#wish
    this.#wish = wish
    if (
      (['client', 'language', 'enabled', 'participantId'] as const).some((key) => wish[key] !== before[key])
    ) {
      // A new client, language, listener or switch starts afresh: the old voices fall silent at
      // once, and a pause from before, such as one after an echo, doesn't carry over. A change of
      // only the rows or the volume skips this, so voices that play go on.
      this.stopNow()
      this.#isPaused = false
    }
    if (wish.client !== before.client) this.#attach(wish.client)
    for (const voice of this.#voices) voice.setVolume(wish.volume)
    this.#reconcile()
  }

  /** Silences every voice at once, until `resume` or another language, client or listener. */
  stopNow(): void {
    // Set first, so that `#wanted` is empty from here on and a pass in progress can't start a
    // voice again. The subscriptions themselves are released by a later reconcile.
    this.#isPaused = true
    this.#detector.stop()
    for (const voice of this.#voices) voice.stop()
    this.playingSpeakers.clear()
    this.#state.patch({ subscribedUids: [], ready: false })
  }

  resume(): void {
    this.#isPaused = false
    this.#reconcile()
  }

  /** Call it inside a gesture: the browser allows sound then. */
  unlock(): void {
    unlockStageAudio()
    this.#options.engine.resumeAudioContext()
    this.#wish.client?.retryTranslationAudio?.()
    if (this.#wish.volume === 0) return
    for (const { uid } of this.#wanted()) this.#subscriptions?.voices.get(String(uid))?.play()
  }

  rearmEcho(): void {
    this.#detector.stop()
    this.#watchForEcho()
  }

  get #voices(): SubscribedVoice[] {
    return [...(this.#subscriptions?.voices.values() ?? [])]
  }

  /** Whether a voice that plays would be heard. */
  get #canSound(): boolean {
    // The state of the page's audio context doesn't count for a native engine client.
    const isRunning = this.#isAudioRunning || this.#wish.client?.isNativeEngineClient === true
    return (
      isRunning &&
      !isExternalAudioInterrupted() &&
      this.#subscriptions?.isConnected === true &&
      this.#wish.volume > 0
    )
  }

  readonly #wanted = (): TranslationTrack[] => {
    const { enabled, tracks, language, participantId, client } = this.#wish
    if (!enabled || this.#isPaused) return []
    // Nobody hears their own translation. Either match is enough: the participant id, or the
    // source's base uid against the client's own.
    const isOwn = (row: TranslationTrack) =>
      row.participantId === participantId || isSameUid(toBaseUid(row.sourceUid), client?.uid)
    return tracks.filter((row) => row.language === language && !isOwn(row) && isTranslationVoiceUid(row.uid))
  }

  readonly #reconcile = () => void this.#subscriptions?.reconcile()

  #attach(client: MediaClient | null) {
    // Begun before the client is checked, so that a change to null also ends the old attachment.
    // Its abort removes the listeners, ends the tick and lets the old `VoiceSubscriptions` stop
    // its voices, which is why dropping the reference is enough.
    const signal = this.#attachments.begin()
    this.#subscriptions = null
    this.#state.patch({ failed: false })
    if (!client || signal.aborted) return
    // Wish and volume are handed over as functions, because a pass can outlast the wish it began
    // with.
    const listener = {
      wanted: this.#wanted,
      volume: () => this.#wish.volume,
      onHoldEnded: () => this.#detector.stop(),
      onPassEnded: (hasFailed: boolean) => {
        this.#watchForEcho()
        this.#state.patch({ failed: hasFailed || client.hasTranslationAudioFailure?.() === true })
      },
    }
    const subscriptions = (this.#subscriptions = new VoiceSubscriptions(client, listener, signal))
    const onVoiceChange = ({ uid }: RemoteUser) => {
      if (isTranslationVoiceUid(uid)) this.#reconcile()
    }
    // Shown at once, but not for good: the next pass to end sets `failed` from its own result and
    // the client's answer.
    const onFailure = () => this.#state.patch({ failed: true })
    client.on('user-published', onVoiceChange)
    client.on('user-unpublished', onVoiceChange)
    client.on('translation-audio-failed', onFailure)
    signal.addEventListener('abort', () => {
      client.off('user-published', onVoiceChange)
      client.off('user-unpublished', onVoiceChange)
      client.off('translation-audio-failed', onFailure)
    })
    repeat(TICK_MS, () => this.#tick(subscriptions), signal)
  }

  #tick({ voices, health, client }: VoiceSubscriptions) {
    const wanted = this.#wanted().map(({ uid }) => uid)
    const playing = wanted
      .filter((uid) => this.#canSound && voices.get(String(uid))?.isConfirmedPlaying)
      .toSorted((one, other) => one - other)
    // The old array is kept while its content is the same, so its identity changes only with the
    // voices. Sorting makes the comparison independent of the order of the rows. With nothing
    // wanted both lengths are 0, and `ready` depends on `#canSound` alone.
    const { subscribedUids } = this.#state.get()
    this.#state.patch({
      subscribedUids: playing.join() === subscribedUids.join() ? subscribedUids : playing,
      ready: this.#canSound && playing.length === wanted.length,
    })
    this.#noteAudible(playing.flatMap((uid) => voices.get(String(uid)) ?? []))
    health.tick(voices, client)
    this.#watchForEcho()
    this.#reconcile()
  }

  #noteAudible(playing: SubscribedVoice[]) {
    const now = Date.now()
    for (const { track, participantId, sourceUid } of playing)
      if (track.getVolumeLevel() > AUDIBLE_LEVEL)
        this.playingSpeakers.set(participantId, now).set(sourceUid, now)
    // Goes through the whole map, so speakers whose voice has ended expire too. Somebody last
    // heard at 0 ms still counts at 2,500 and is dropped at 3,000, which bridges short pauses in
    // speech.
    for (const [speaker, heardAt] of this.playingSpeakers)
      if (now - heardAt >= HEARD_FOR_MS) this.playingSpeakers.delete(speaker)
  }

  #watchForEcho() {
    const playing = this.#voices.filter(({ isConfirmedPlaying }) => isConfirmedPlaying)
    const canWatch = this.#canSound && !this.#wish.client?.isNativeEngineClient && !this.#comparer.failed()
    // The detector gets streams only while something can be heard. Native engine clients and a
    // failed comparer are left out altogether.
    if (!canWatch || playing.length === 0) return this.#detector.stop()
    const streams = new Map<string, EchoStream>()
    for (const { user, track, sourceUid: source } of playing) {
      // The speaker's own microphone is the near side to compare with, if this page receives it.
      // Two voices of one speaker share the key, so it is listed once.
      const microphone = this.#subscriptions?.findUser(source)?.audioTrack
      streams.set(`voice:${user.uid}`, { kind: 'far', track, source })
      if (microphone) streams.set(`mic:${source}`, { kind: 'near', track: microphone, source })
    }
    this.#detector.watch(streams)
  }

  /** The voice stays silent until the room has said what the echo means. */
  async #holdEcho(farId: string) {
    // The id must have the form that `#watchForEcho` gives to far streams.
    const row = this.#wanted().find(({ uid }) => farId === `voice:${uid}`)
    const voice = row && this.#subscriptions?.voices.get(String(row.uid))
    // The voice went away between detection and this call, so there is nothing to hold and the
    // detector starts over.
    if (!row || !voice) return this.rearmEcho()
    // A fresh symbol marks this one hold. `stop` clears it and a newer echo replaces it, so a late
    // answer to an old report can't unmute the voice. While it is set, `setVolume` gives 0 even
    // when `follow` passes on a new volume.
    const hold = (voice.hold = Symbol('echo'))
    const isHeld = () => voice.hold === hold
    voice.setVolume(0)
    const stopsAll = await this.#options.onRoomEcho({ row, isHeld })
    if (!isHeld()) return
    // Must come before `setVolume`, which would otherwise keep the voice at 0.
    voice.hold = null
    if (stopsAll) this.stopNow()
    else voice.setVolume(this.#wish.volume)
  }
}
