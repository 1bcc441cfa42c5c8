/*
 * Shifts the first channel of the incoming audio with one VoiceShifter kept for the node's whole
 * life.
 */
import type { TranslationVoice } from '@protocol/room/translation'
import { VoiceShifter } from '@/realtime/speech/VoiceShifter'
import { workletScope } from '../workletScope'

class LocalVoice extends workletScope.AudioWorkletProcessor {
  readonly #shifter: VoiceShifter

  constructor({ processorOptions }: { processorOptions: { voice: TranslationVoice } }) {
    super()
    this.#shifter = new VoiceShifter(processorOptions.voice, workletScope.sampleRate)
  }

  process([input]: Float32Array[][], [output]: Float32Array[][]): boolean {
    // Without a connected input the output keeps its initial zeros, which is silence.
    if (input?.[0]) output?.[0]?.set(this.#shifter.shift(input[0]))
    // Returning true keeps the processor alive while the microphone is disconnected by a mute.
    return true
  }
}

workletScope.registerProcessor('halvo-local-voice', LocalVoice)
