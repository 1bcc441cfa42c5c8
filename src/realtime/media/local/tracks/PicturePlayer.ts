import type { PlayOptions } from '../../tracks'

/** Shows a stream in a place of the page, with a video element of its own unless the place is one. */
export class PicturePlayer {
  readonly #stream: MediaStream
  #video: HTMLVideoElement | null = null

  constructor(stream: MediaStream) {
    this.#stream = stream
  }

  get isPlaying(): boolean {
    return this.#video !== null
  }

  play(container: HTMLElement, { fit = 'cover', mirror = false }: PlayOptions = {}) {
    const video = this.#videoIn(container)
    video.style.objectFit = fit
    video.style.transform = mirror ? 'rotateY(180deg)' : ''
    if (video.srcObject !== this.#stream) video.srcObject = this.#stream
    // A place that is not shown yet interrupts this; `autoplay` then starts the picture.
    void video.play().catch(() => undefined)
  }

  stop() {
    const video = this.#video
    this.#video = null
    if (!video) return
    video.srcObject = null
    if (video.dataset.mediaPlayer) video.remove()
  }

  #videoIn(container: HTMLElement): HTMLVideoElement {
    const current = this.#video
    if (current && (current === container || current.parentElement === container)) return current
    this.stop()
    const video = container instanceof HTMLVideoElement ? container : document.createElement('video')
    Object.assign(video, { muted: true, autoplay: true, playsInline: true })
    if (video !== container) {
      video.dataset.mediaPlayer = 'true'
      Object.assign(video.style, { width: '100%', height: '100%', display: 'block' })
      container.append(video)
    }
    this.#video = video
    return video
  }
}

/** Puts another track into a stream that may be playing. */
export function setOnlyTrack(stream: MediaStream, track: MediaStreamTrack | null) {
  for (const old of stream.getTracks()) if (old !== track) stream.removeTrack(old)
  if (track) stream.addTrack(track)
}
