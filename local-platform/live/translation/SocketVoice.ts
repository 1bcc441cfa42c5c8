import { TRANSLATION_SAMPLE_RATE, type TranslatedAudioChunk } from '@protocol/room/translation'
import { decodePcm, encodePcm, loudnessOf } from '@/realtime/speech/pcm'
import { VoiceShifter } from '@/realtime/speech/VoiceShifter'
import type { Platform } from '../../platform'
import type { RoomState } from '../rooms/roomState'
import type { RoomCaller } from '../socket/roomCaller'
import { listenersOf } from './translationChoices'

const QUIETEST_SPEECH = 0.004
const PAUSE_MS = 500
const MAX_CHUNKS = 50

type Chunk = Omit<TranslatedAudioChunk, 'speakerId' | 'targetLang'>

/** One speaker's voice in the legacy transport: their microphone frames, cut into segments at the pauses. */
class SocketVoice {
  readonly #platform: Platform
  readonly #send: (chunk: Chunk) => void
  readonly #shifter = new VoiceShifter('female', TRANSLATION_SAMPLE_RATE)
  #sequence = 0
  /** Zero between two segments. */
  #chunkCount = 0
  /** A test's switch holds a segment back until the next one has been sent. */
  #overtaken: Chunk[] = []
  #dropPause = () => {}

  constructor(platform: Platform, send: (chunk: Chunk) => void) {
    this.#platform = platform
    this.#send = send
  }

  hear(frame: Uint8Array): void {
    const samples = decodePcm(frame)
    if (loudnessOf(samples) >= QUIETEST_SPEECH) {
      this.#dropPause()
      this.#dropPause = this.#platform.clock.after(PAUSE_MS, () => this.#endSegment())
    } else if (this.#chunkCount === 0) return
    this.#sendChunk({ pcm: encodePcm(this.#shifter.shift(samples)), sampleRate: TRANSLATION_SAMPLE_RATE })
    if (this.#chunkCount >= MAX_CHUNKS) this.#endSegment()
  }

  /** The switch "translation.chunks" has the faults "swapped", "aborted" and "endless". */
  #fault = () => this.#platform.faults.switched('translation.chunks')?.fault

  #endSegment() {
    if (this.#chunkCount === 0) return
    const fault = this.#fault()
    if (fault !== 'endless') this.#sendChunk({ end: true, aborted: fault === 'aborted' })
    if (this.#sequence % 2 === 1) this.#overtaken.splice(0).forEach(this.#send)
    this.#sequence += 1
    this.#chunkCount = 0
  }

  #sendChunk(fields: Partial<Chunk>) {
    const chunk = { sequence: this.#sequence, chunkIndex: this.#chunkCount++, ...fields }
    if (this.#sequence % 2 === 0 && this.#fault() === 'swapped') this.#overtaken.push(chunk)
    else this.#send(chunk)
  }
}

const voices = new WeakMap<RoomState, Map<string, SocketVoice>>()

/** The voice of the person on this seat. Its segments are numbered on for as long as the session lasts. */
export function socketVoiceOf({ live, room, state, id: speakerId }: RoomCaller): SocketVoice {
  const send = (chunk: Chunk) => {
    const speaker = room.state === state && room.participantOf(speakerId)
    for (const { participant, language, audio } of speaker ? listenersOf(room, state, speaker) : [])
      if (audio)
        room.tellOne(participant, 'translation:audio', {
          meetingId: room.key,
          speakerId,
          targetLang: language,
          ...chunk,
        })
  }
  const ofSession = voices.get(state) ?? new Map<string, SocketVoice>()
  const voice = ofSession.get(speakerId) ?? new SocketVoice(live.platform, send)
  voices.set(state, ofSession.set(speakerId, voice))
  return voice
}
