/*
 * Paints a canvas and sends its video track into a channel, in place of a phone's captured screen.
 * Painting starts with the object; `join` publishes the track, `leave` ends just the sending, and
 * `stop` ends painting and track for good.
 */
import { loadMediaEngine } from '@/realtime/media/loadMediaEngine'
import type { MediaClient } from '@/realtime/media/MediaClient'
import type { NativeJoin } from '../bridge/NativeVoiceClient'

export interface ScreenCredentials {
  token: string
  channel: string
  uid: number
}

const REPAINT_MS = 200

/** The stand-in phone's captured screen: upright and green, sent by a client of its own. */
export class StandInScreen {
  readonly #canvas = Object.assign(document.createElement('canvas'), { width: 180, height: 390 })
  readonly #capture = this.#canvas.captureStream().getVideoTracks()[0]!
  /**
   * A canvas stream delivers a new frame when the canvas is painted, so even an unchanging picture
   * has to be drawn again.
   */
  readonly #painting = setInterval(() => this.#paint(), REPAINT_MS)
  #client: MediaClient | null = null

  async join(call: NativeJoin, { token, channel, uid }: ScreenCredentials) {
    const media = await loadMediaEngine(call)
    const client = (this.#client = media.createClient({ mode: 'rtc', codec: 'vp8' }))
    await client.join(call.appId, channel, token, uid)
    await client.publish(media.createCustomVideoTrack({ mediaStreamTrack: this.#capture }))
  }

  async leave() {
    const client = this.#client
    // Forgotten before the wait, so a second `leave` meanwhile finds nothing to do.
    this.#client = null
    await client?.leave()
  }

  async stop() {
    clearInterval(this.#painting)
    this.#capture.stop()
    await this.leave()
  }

  #paint() {
    const pen = this.#canvas.getContext('2d')!
    pen.fillStyle = '#15803d'
    pen.fillRect(0, 0, this.#canvas.width, this.#canvas.height)
  }
}
