/*
 * Runs `PcmFramer` on the audio thread: the page sends mute messages through the port, and
 * finished frames go back the same way.
 */
import { workletScope } from '../workletScope'
import { PcmFramer } from './PcmFramer'

class TranslationTap extends workletScope.AudioWorkletProcessor {
  /**
   * The buffer is transferred, not copied, so it can't be used here afterwards.
   */
  readonly #framer = new PcmFramer((frame) => this.port.postMessage(frame, [frame]))

  constructor() {
    super()
    this.port.addEventListener('message', ({ data }: MessageEvent<{ type: string; muted: boolean }>) => {
      if (data.type === 'mute') this.#framer.setMuted(data.muted)
    })
    this.port.start()
  }

  process([input]: Float32Array[][]): boolean {
    // An input without a connection has no channels.
    if (input?.[0]) this.#framer.add(input[0])
    return true
  }
}

workletScope.registerProcessor('translation-tap', TranslationTap)
