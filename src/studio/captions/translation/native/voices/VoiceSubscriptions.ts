/*
 * Brings the subscribed voices in line with the wanted ones, in passes that don't overlap. A pass
 * first releases voices that are no longer sent or wanted, then goes through the wanted rows one
 * by one, subscribes where needed, starts the playback and tells the listener whether any failed.
 * What is wanted can change during a subscribe, so it is asked again afterwards. Places are
 * counted in a set shared through the client, and a voice takes its place before it is requested.
 */
import type { TranslationTrack } from '@protocol/room/translation'
import { wait } from '@/lib/async/wait'
import { getSubscriptionBudget } from '@/realtime/engine/subscriptions/budget'
import { sharedPlacesOf } from '@/realtime/engine/subscriptions/translationVoices'
import { readSafely } from '@/realtime/local-media/surfaces/trackTools'
import type { MediaClient, RemoteUser } from '@/realtime/media/MediaClient'
import { isRetiring, retireTranslationSubscription, unsubscribeVoice } from './retireTranslationSubscription'
import { SubscribedVoice } from './SubscribedVoice'
import { TranslatedTrackHealth } from './TranslatedTrackHealth'

/** A subscribe that never settles must not keep the other voices waiting. */
const SUBSCRIBE_WITHIN_MS = 10_000

interface Listener {
  wanted: () => readonly TranslationTrack[]
  volume: () => number
  /** Called when a voice ends while its echo is being reported. */
  onHoldEnded: () => void
  onPassEnded: (hasFailed: boolean) => void
}

/**
 * Subscribes to exactly the wanted voices. Voices and people share the media client's limit of
 * subscriptions.
 */
export class VoiceSubscriptions {
  readonly client: MediaClient
  /** By the voice's uid. */
  readonly voices = new Map<string, SubscribedVoice>()
  readonly health = new TranslatedTrackHealth()
  readonly #listener: Listener
  readonly #signal: AbortSignal
  #phase: 'idle' | 'passing' | 'asked-again' = 'idle'

  constructor(client: MediaClient, listener: Listener, signal: AbortSignal) {
    this.client = client
    this.#listener = listener
    this.#signal = signal
    signal.addEventListener('abort', () => {
      for (const voice of this.voices.values()) {
        voice.stop()
        retireTranslationSubscription(client, voice.user)
      }
      this.voices.clear()
    })
  }

  get isConnected(): boolean {
    return this.client.connectionState === 'CONNECTED'
  }

  findUser = (uid: string | number): RemoteUser | undefined =>
    this.client.remoteUsers.find((user) => String(user.uid) === String(uid) && user.hasAudio)

  /** One pass runs at a time; asking during it makes one more. */
  async reconcile(): Promise<void> {
    const isPassing = this.#phase !== 'idle'
    // Set before the return: a caller that comes during a pass leaves its mark here, and the loop
    // sees it when the pass ends. Three such calls still make one more pass. Their promises don't
    // wait for it.
    this.#phase = 'asked-again'
    if (isPassing) return
    while (this.#phase === 'asked-again' && !this.#signal.aborted) {
      this.#phase = 'passing'
      await this.#pass()
    }
    this.#phase = 'idle'
  }

  async #pass() {
    for (const [uid, voice] of this.voices)
      if (!voice.isSent || !this.#isWanted(uid) || !this.isConnected) await this.#release(uid, voice)
    // Without a connection every voice was just released. The listener isn't told of a finished
    // pass, so this doesn't count as a failure.
    if (!this.isConnected) return
    let hasFailed = false
    for (const row of this.#listener.wanted()) if (!(await this.#playWanted(row))) hasFailed = true
    if (!this.#signal.aborted) this.#listener.onPassEnded(hasFailed)
  }

  #isWanted = (uid: string | number) =>
    !this.#signal.aborted && this.#listener.wanted().some((row) => String(row.uid) === String(uid))

  async #release(uid: string, voice: SubscribedVoice) {
    if (voice.hold) this.#listener.onHoldEnded()
    voice.stop()
    const isOnItsWay = ['CONNECTING', 'RECONNECTING'].includes(this.client.connectionState)
    // The voice stays in the map when it can't be unsubscribed now, so a later pass finds it and
    // tries again, or plays it if it is wanted once more.
    if (isOnItsWay || !(await unsubscribeVoice(this.client, voice.user))) return
    this.voices.delete(uid)
    this.health.noteUnsubscribe()
  }

  /** False if the voice can't be played. A voice that isn't published yet is no failure. */
  async #playWanted(row: TranslationTrack): Promise<boolean> {
    const user = this.findUser(row.uid)
    if (!user || !this.#isWanted(row.uid)) return true
    const voice = this.voices.get(String(row.uid)) ?? (await this.#subscribe(user, row))
    if (!this.#isWanted(row.uid)) return true
    voice?.setVolume(this.#listener.volume())
    // A track that already plays is left alone, so `plays` doesn't grow with every pass.
    return voice !== null && (voice.track.isPlaying || voice.play())
  }

  async #subscribe(user: RemoteUser, row: TranslationTrack): Promise<SubscribedVoice | null> {
    const uid = String(row.uid)
    const { translationSubscriptions: taken, ordinarySubscriptionCount } = sharedPlacesOf(this.client)
    const ordinary = ordinarySubscriptionCount()
    if (ordinary === null || isRetiring(this.client, uid)) return null
    // Both kinds count together: with a ceiling of 10, 7 ordinary subscriptions and 3 taken places
    // leave no room. The row then counts as failed, and the next pass tries again.
    if (ordinary + taken.size >= getSubscriptionBudget().HARD_CEILING) return null
    taken.add(uid)
    // The rejection becomes a value, so it can be told from the time-out's null, and one that
    // comes after the time-out is still handled.
    const subscribed = this.client.subscribe(user, 'audio').catch(() => 'failed' as const)
    const track = await Promise.race([subscribed, wait(SUBSCRIBE_WITHIN_MS).then(() => null)])
    if (track === 'failed') {
      taken.delete(uid)
      return null
    }
    // Timed out, or unwanted by now. The subscription may exist or still arrive, so the place
    // isn't freed here as it is after a failure; the subscription is handed over to be retired.
    if (!track || !this.#isWanted(uid)) {
      readSafely(() => track?.stop())
      retireTranslationSubscription(this.client, user)
      return null
    }
    const voice = new SubscribedVoice(this.client, user, track, row)
    this.voices.set(uid, voice)
    this.health.noteSubscribe(uid)
    return voice
  }
}
