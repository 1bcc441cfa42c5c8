/*
 * Holds one remote video track in a MediaStream and shows that stream through a PicturePlayer.
 * Stream and player are made once and outlive a change of track, so a new connection needs no
 * second call to play. Listeners for the first decoded frame are told from outside, through
 * tellFirstFrame.
 */
import type { MediaUid } from '@protocol/mediaUids'
import { Listeners } from '../../Listeners'
import type { PlayOptions, RemoteVideoTrack } from '../../tracks'
import { PicturePlayer, setOnlyTrack } from './PicturePlayer'

/** Somebody else's picture, for as long as it is subscribed to. */
export class ReceivedPicture implements RemoteVideoTrack {
  readonly trackMediaType = 'video'
  readonly #uid: MediaUid
  readonly #events = new Listeners<{ 'first-frame-decoded': [] }>()
  readonly #stream: MediaStream
  readonly #player: PicturePlayer
  #track: MediaStreamTrack

  constructor(uid: MediaUid, track: MediaStreamTrack) {
    this.#uid = uid
    this.#track = track
    this.#stream = new MediaStream([track])
    this.#player = new PicturePlayer(this.#stream)
  }

  get isPlaying(): boolean {
    return this.#player.isPlaying
  }

  getUserId = () => this.#uid
  getMediaStreamTrack = () => this.#track

  /** The same picture over a new connection. */
  useTrack(track: MediaStreamTrack) {
    // Kept so that the old track is stopped last, once the stream has been handed the new one.
    const before = this.#track
    this.#track = track
    setOnlyTrack(this.#stream, track)
    before.stop()
  }

  play(element: HTMLElement, options?: PlayOptions) {
    this.#player.play(element, options)
  }

  stop() {
    this.#player.stop()
  }

  on(event: 'first-frame-decoded', listener: () => void) {
    this.#events.on(event, listener)
  }

  off(event: 'first-frame-decoded', listener: () => void) {
    this.#events.off(event, listener)
  }

  tellFirstFrame() {
    this.#events.tell('first-frame-decoded')
  }

  close() {
    // Ends the showing before the track itself, which cannot be started again.
    this.stop()
    this.#track.stop()
  }
}
