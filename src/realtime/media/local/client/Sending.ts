import type { Handshake, SendState, SentMedia, Wish } from '@protocol/mediaSignaling'
import type { MediaUid } from '@protocol/mediaUids'
import { wait } from '@/lib/async/wait'
import { MediaError } from '../../mediaErrors'
import type { LocalTrack, MediaType } from '../../tracks'
import { soundContextEvents } from '../soundContext'
import { PictureTrack } from '../tracks/PictureTrack'
import type { SentTrack, TrackUser } from '../tracks/SentTrack'
import { SoundTrack } from '../tracks/SoundTrack'
import { encodeDetail, encodeFull, encodeLow, type LowStream } from './chooseEncoding'
import { type SentTracks, OutgoingLink, type SentPicture } from './OutgoingLink'
import { SoundMixer } from './SoundMixer'

interface SendingOptions {
  codec: 'vp8' | 'h264'
  ids: { readonly uid: MediaUid | null; readonly channel: string | null }
  tellState: () => Promise<void>
  handshake: (to: string, step: Handshake) => void
  /** The way to another page broke or came back, while this client stayed connected. */
  onMediaReconnect: (isBack: boolean) => void
}

const RETRY_AFTER_MS = 1_000

/** What this client publishes, and one connection for each of those who want it. */
export class Sending implements TrackUser {
  /** Exactly the tracks that the others were told of. */
  readonly published: SentTrack[] = []
  /** Published or about to be. */
  #tracks = new Set<SentTrack>()
  /** Tracks that are being unpublished, each with the call that does it. Publishing one again takes it out. */
  readonly leaving = new Map<SentTrack, symbol>()
  readonly #links = new Map<string, OutgoingLink>()
  readonly #wishes = new Map<string, Wish>()
  readonly #broken = new Set<string>()
  readonly #options: SendingOptions
  readonly #mixer = new SoundMixer()
  #lowStream: LowStream = { width: 320, height: 180, framerate: 15, bitrate: 140 }
  hasLowStream = false

  constructor(options: SendingOptions) {
    this.#options = options
  }

  get ids() {
    return this.#options.ids
  }

  get links(): readonly OutgoingLink[] {
    return [...this.#links.values()]
  }

  get pending(): SentTrack[] {
    return [...this.#tracks].filter((track) => !this.published.includes(track))
  }

  get state(): SentMedia {
    return { audio: this.#stateOf('audio'), video: this.#stateOf('video'), hasLowStream: this.hasLowStream }
  }

  /** Takes all of the tracks in, or none and says why they cannot be published. */
  add(given: readonly LocalTrack[]): SentTrack[] {
    const tracks = given.map(asSentTrack)
    const taken = new Set(this.#tracks)
    for (const track of tracks) {
      if (this.published.includes(track) && !this.leaving.has(track))
        throw new MediaError('TRACK_ALREADY_PUBLISHED', 'The track is already published.')
      checkPublishable(track, taken)
      taken.add(track)
    }
    this.#tracks = taken
    for (const track of tracks) {
      track.users.add(this)
      this.leaving.delete(track)
    }
    // The mix stops and starts with the audio graph.
    soundContextEvents.on('audio-context-state-changed', this.onTrackOutput)
    this.deliver()
    return tracks
  }

  /** Nobody hears or sees the track from now on; it counts as published until the others are told. */
  silence(track: SentTrack) {
    this.#tracks.delete(track)
    track.users.delete(this)
    this.deliver()
  }

  /** Call it once the others were told of the track's state. */
  settle(track: SentTrack) {
    const isSent = this.#tracks.has(track)
    const place = this.published.indexOf(track)
    if (isSent && place < 0) this.published.push(track)
    if (!isSent && place >= 0) this.published.splice(place, 1)
  }

  setLowStream(stream: LowStream) {
    this.#lowStream = { ...this.#lowStream, ...stream }
    this.deliver()
  }

  /** What somebody wants from now on; null when they are gone. */
  want(by: string, wish: Wish | null) {
    if (wish) this.#wishes.set(by, wish)
    else {
      this.#wishes.delete(by)
      this.#drop(by)
    }
    // Another page that wants the full picture lowers the bitrate for all.
    this.deliver()
  }

  take(from: string, step: Handshake) {
    const link = this.#links.get(from)
    if (link?.id === step.link) link.take(step)
  }

  deliver() {
    for (const [by, wish] of this.#wishes) this.#deliverTo(by, wish)
  }

  /** The connection to the platform is lost, and the media with it. */
  cut() {
    for (const by of this.#links.keys()) this.#drop(by)
    this.#wishes.clear()
    this.#broken.clear()
  }

  close() {
    this.cut()
    for (const track of this.#tracks) track.users.delete(this)
    this.#tracks.clear()
    this.leaving.clear()
    this.published.length = 0
    this.#mixer.close()
    soundContextEvents.off('audio-context-state-changed', this.onTrackOutput)
  }

  onTrackState = async (): Promise<void> => {
    this.deliver()
    await this.#options.tellState()
  }

  onTrackOutput = () => this.deliver()

  #tracksOf = (media: MediaType) => [...this.#tracks].filter((track) => track.trackMediaType === media)

  #stateOf(media: MediaType): SendState {
    const states = this.#tracksOf(media).map((track) => track.sendState)
    return (['on', 'muted', 'disabled'] as const).find((state) => states.includes(state)) ?? 'off'
  }

  /** A client that has asked for media keeps its connection, also while nothing is sent over it. */
  #deliverTo(by: string, { audio, video }: Wish) {
    const link = this.#links.get(by) ?? this.#open(by)
    link.deliver({ audio: audio ? this.#sound() : null, video: this.#picture(video) })
  }

  #sound(): SentTracks['audio'] {
    const sounds = this.#tracksOf('audio').filter((sound) => sound.sendState === 'on') as SoundTrack[]
    const track = this.#mixer.mix(sounds.map((sound) => sound.getMediaStreamTrack()))
    return track && { track, maxKbps: Math.max(...sounds.map((sound) => sound.maxKbps ?? 0)) || undefined }
  }

  #picture(quality: Wish['video']): SentPicture | null {
    const [picture] = this.#tracksOf('video') as PictureTrack[]
    if (!picture || picture.sendState !== 'on' || quality === 'off') return null
    const track = picture.getMediaStreamTrack()
    const captured = picture._originMediaStreamTrack.getSettings()
    const receivers = [...this.#wishes.values()].filter(({ video }) => video === 'high').length
    const encode = picture.optimizationMode === 'detail' ? encodeDetail : encodeFull
    const encoding =
      quality === 'low' && this.hasLowStream
        ? encodeLow(captured, this.#lowStream)
        : encode(captured, picture.encoding, receivers)
    return { track, ...encoding }
  }

  #open(by: string): OutgoingLink {
    const link: OutgoingLink = new OutgoingLink({
      codec: this.#options.codec,
      send: (step) => this.#options.handshake(by, step),
      onBroken: () => void this.#reopen(by, link),
      onConnected: () => {
        if (this.#broken.delete(by) && this.#broken.size === 0) this.#options.onMediaReconnect(true)
      },
    })
    this.#links.set(by, link)
    return link
  }

  async #reopen(by: string, link: OutgoingLink) {
    if (this.#links.get(by) !== link) return
    this.#drop(by)
    if (this.#broken.size === 0) this.#options.onMediaReconnect(false)
    this.#broken.add(by)
    await wait(RETRY_AFTER_MS)
    const wish = this.#wishes.get(by)
    if (wish && !this.#links.has(by)) this.#deliverTo(by, wish)
  }

  #drop(by: string) {
    this.#links.get(by)?.close()
    this.#links.delete(by)
  }
}

/** Whether the track can go out beside those that already do. */
function checkPublishable(track: SentTrack, taken: ReadonlySet<SentTrack>) {
  if (track._isClosed) throw new MediaError('INVALID_TRACK', 'The track is closed.')
  if (!track.enabled) throw new MediaError('TRACK_IS_DISABLED', 'The track is disabled.')
  const others = [...taken].filter(
    (other) => other !== track && other.trackMediaType === track.trackMediaType,
  )
  if (others.length === 0) return
  if (track instanceof PictureTrack)
    throw new MediaError('MULTIPLE_VIDEO_TRACKS', 'Another video track is published.')
  const bypassesGraph = (sound: SentTrack) => sound instanceof SoundTrack && sound._bypassWebAudio
  if ([track, ...others].some(bypassesGraph))
    throw new MediaError(
      'MULTIPLE_AUDIO_TRACKS',
      'Another audio track is published, and they cannot be mixed.',
    )
}

function asSentTrack(track: LocalTrack): SentTrack {
  if (track instanceof SoundTrack || track instanceof PictureTrack) return track
  throw new MediaError('INVALID_LOCAL_TRACK', 'This track belongs to another media network.')
}
