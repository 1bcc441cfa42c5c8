import { maskSecrets } from '../../../ground/secrets'
import { type CapturingBrowser, openCapturingBrowser } from './openCapturingBrowser'
import type { CapturedPacket, CaptureFormat } from './packets'

/** A page that never says that it is ready is captured as it is. */
const READY_FALLBACK_MS = 30_000
/** On a busy machine, a voice takes half a second through the page and its encoder. */
const BEHIND_MS = 1_000
/** Even a still and silent room gives packets several times a second. */
const LOST_AFTER_SILENCE_MS = 20_000

/** A recording or a stream. */
export interface CaptureListener {
  onPacket: (packet: CapturedPacket, format: CaptureFormat) => void
  /** No more packets will come. */
  onLost: () => void
}

/** Picture and sound of one room, encoded once for all who listen. It ends with its last listener. */
export class Capture {
  /** Whether the browser came to show the page. */
  readonly opened: Promise<boolean>
  readonly #browser: Promise<CapturingBrowser | null>
  readonly #listeners = new Set<CaptureListener>()
  /** While a listener has an entry here, it gets no packets. */
  readonly #skips = new Set<{ listener: CaptureListener }>()
  readonly #onEnd: (closed: Promise<void>) => void
  #at: 'waiting' | 'capturing' | 'ended' = 'waiting'
  #deadline = setTimeout(() => this.begin(), READY_FALLBACK_MS)

  constructor(page: { program: string; address: string }, onEnd: (closed: Promise<void>) => void) {
    this.#onEnd = onEnd
    this.#browser = openCapturingBrowser({
      ...page,
      onPackets: (packets, format) => this.#deliver(packets, format),
      onLost: this.#lose,
    }).catch((error: unknown) => {
      this.#lose(error)
      return null
    })
    this.opened = this.#browser.then((browser) => browser !== null)
  }

  /** Returns a function that stops listening. */
  listen(listener: CaptureListener): () => void {
    this.#listeners.add(listener)
    this.skipToNow(listener)
    return () => {
      this.#listeners.delete(listener)
      if (this.#listeners.size === 0) this.end()
    }
  }

  /** Called when the page shows the room. Packets are sent from now on. */
  begin(): void {
    if (this.#at !== 'waiting') return
    this.#at = 'capturing'
    clearTimeout(this.#deadline)
    this.#deadline = setTimeout(this.#lose, LOST_AFTER_SILENCE_MS, 'The browser sends nothing.')
    this.#browser.then((browser) => browser?.startCapturing()).catch(this.#lose)
  }

  /**
   * Skips packets that are older than this call. Picture and sound that are still on their way may
   * show somebody who has left, or contain what was said during a pause.
   */
  skipToNow(listener: CaptureListener, behindMs = BEHIND_MS): void {
    if (this.#at !== 'capturing') return
    const skip = { listener }
    const goOn = () => void this.#skips.delete(skip)
    this.#skips.add(skip)
    void this.#browser.then((browser) => browser?.catchUp(behindMs)).then(goOn, goOn)
  }

  end(): void {
    if (this.#at === 'ended') return
    this.#at = 'ended'
    clearTimeout(this.#deadline)
    const closed = this.#browser.then((browser) => browser?.close())
    this.#onEnd(closed.catch((error: unknown) => console.error('A capturing browser did not close:', error)))
  }

  #deliver(packets: CapturedPacket[], format: CaptureFormat) {
    if (this.#at !== 'capturing') return
    this.#deadline.refresh()
    const skipping = new Set(Array.from(this.#skips, ({ listener }) => listener))
    for (const packet of packets)
      for (const listener of this.#listeners) if (!skipping.has(listener)) listener.onPacket(packet, format)
  }

  readonly #lose = (reason: unknown) => {
    if (this.#at === 'ended') return
    // The reason may quote the page's address, with its tokens.
    console.error('The capture of a room was lost:', maskSecrets(String(reason)))
    this.end()
    for (const listener of this.#listeners) listener.onLost()
  }
}
