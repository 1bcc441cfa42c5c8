import type { TranslationTrack } from '@protocol/room/translation'
import { chosenSpeaker, sinkIdOf } from '@/realtime/local-media/devices/memory/speaker'
import { readSafely } from '@/realtime/local-media/surfaces/trackTools'
import type { MediaClient, RemoteUser } from '@/realtime/media/MediaClient'
import type { RemoteAudioTrack } from '@/realtime/media/tracks'
import { isExternalAudioInterrupted } from '@/realtime/playback/stageAudio'
import { RemoteSound } from '@/stage/audio/RemoteSound'

/** One translated voice that this page receives, and its playback. */
export class SubscribedVoice {
  readonly user: RemoteUser
  readonly track: RemoteAudioTrack
  readonly sourceUid: string
  readonly participantId: string
  /** How often its playback has been started. */
  plays = 0
  /** Set while the voice is muted because its echo is being reported. */
  hold: symbol | null = null
  readonly #client: MediaClient
  /** In a browser it plays as every remote sound does: on the chosen speaker, through calls and route changes. */
  #sound: RemoteSound | null = null
  #volume = 0

  constructor(client: MediaClient, user: RemoteUser, track: RemoteAudioTrack, row: TranslationTrack) {
    this.#client = client
    this.user = user
    this.track = track
    this.sourceUid = String(row.sourceUid)
    this.participantId = row.participantId
  }

  /** Whether the sound that was subscribed still comes. After a rejoin the same uid has another track. */
  get isSent(): boolean {
    const present = this.#client.remoteUsers.find(({ uid }) => String(uid) === String(this.user.uid))
    if (!present?.hasAudio) return false
    return this.#client.isNativeEngineClient ? present === this.user : present.audioTrack === this.track
  }

  get isConfirmedPlaying(): boolean {
    return this.track.isPlaying && this.track.isPlaybackConfirmed?.() !== false && this.isSent
  }

  /** `volume` is a factor from 0 to 1. */
  setVolume(volume: number): void {
    this.#volume = this.hold ? 0 : Math.round(volume * 100)
    if (this.#sound) this.#sound.setOutput(this.#output)
    else readSafely(() => this.track.setVolume(this.#volume))
  }

  /** Starts the playback, also one that seems to run. Returns false when that has failed. */
  play(): boolean {
    if (isExternalAudioInterrupted()) return true
    this.plays += 1
    if (this.#client.isNativeEngineClient) readSafely(() => this.track.play())
    else {
      this.#sound?.close()
      this.#sound = new RemoteSound(this.track, String(this.user.uid), this.#output)
    }
    return this.track.isPlaying
  }

  stop(): void {
    this.hold = null
    this.#sound?.close()
    this.#sound = null
    readSafely(() => this.track.stop())
  }

  get #output() {
    return { volume: this.#volume, speakerId: sinkIdOf(chosenSpeaker.get()) }
  }
}
