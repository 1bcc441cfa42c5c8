import { TIMED_OUT, withDeadline } from '@/lib/async/withDeadline'
import type { ShareTracks } from './shareTracks'

const FIRST_FRAME_WAIT_MS = 3_000
/** The still is sent again and again, so that whoever joins later gets it, too. */
const REPAINT_MS = 500

interface Still {
  track: MediaStreamTrack
  stop: () => void
}

async function takeStill(capture: MediaStreamTrack): Promise<Still> {
  const video = document.createElement('video')
  video.muted = true
  video.srcObject = new MediaStream([capture])
  const canvas = document.createElement('canvas')
  const context = canvas.getContext('2d')
  try {
    if ((await withDeadline(video.play(), FIRST_FRAME_WAIT_MS)) === TIMED_OUT)
      throw new Error('The screen gave no picture.')
    Object.assign(canvas, { width: video.videoWidth, height: video.videoHeight })
    context?.drawImage(video, 0, 0)
  } finally {
    video.srcObject = null
  }
  const [track] = canvas.captureStream().getVideoTracks()
  if (!track) throw new Error('The still gave no picture.')
  const repaint = setInterval(() => context?.drawImage(canvas, 0, 0), REPAINT_MS)
  return {
    track,
    stop() {
      clearInterval(repaint)
      track.stop()
    },
  }
}

/** Sends a still in place of the shared screen, so that what happens there meanwhile reaches nobody. */
export class PictureFreeze {
  readonly #tracks: ShareTracks
  readonly #signal: AbortSignal
  #still: Still | null = null
  #lastChange: Promise<unknown> = Promise.resolve()

  constructor(tracks: ShareTracks, signal: AbortSignal) {
    this.#tracks = tracks
    this.#signal = signal
    signal.addEventListener('abort', () => this.#still?.stop())
  }

  /** Changes run one after the other. Rejects when the picture could not be exchanged. */
  set(isFrozen: boolean): Promise<void> {
    const change = this.#lastChange.then(() => this.#change(isFrozen))
    this.#lastChange = change.catch(() => {})
    return change
  }

  async #change(isFrozen: boolean) {
    const { picture } = this.#tracks
    const capture = this.#tracks.captured('video')
    if (!picture || !capture || isFrozen === (this.#still !== null)) return
    const still = isFrozen ? await takeStill(capture) : null
    try {
      this.#signal.throwIfAborted()
      await picture.replaceTrack(still?.track ?? capture, false)
      this.#signal.throwIfAborted()
    } catch (error) {
      still?.stop()
      throw error
    }
    this.#still?.stop()
    this.#still = still
  }
}
