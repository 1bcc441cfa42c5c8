import { readSafely } from '@/realtime/local-media/surfaces/trackTools'
import type { RemoteAudioTrack } from '@/realtime/media/tracks'
import { loudnessOf } from '@/realtime/speech/pcm'
import type { CompareEcho } from './createRoomEchoComparer'
import { ECHO_MAX_LAG, type EchoComparison } from './echoAnalysis'
import { SoundRing } from './SoundRing'

// Lengths are numbers of samples at the analysis rate, 4000 a second.
const ECHO_WINDOW_SAMPLES = 8_000
const ECHO_CHECK_INTERVAL = 4_000
const ECHO_DELAY_TOLERANCE = 40
const ECHO_RUN_SPAN = 60_000
const ECHO_RUNS_REQUIRED = 3
const ECHO_FRAME_SIZE = 4_096
const ECHO_MIN_FAR_LEVEL = 0.005
/** Unrelated speech reaches scores of about 11. */
const ECHO_MIN_SCORE = 14
const ECHO_MIN_LEVEL = 0.001
const ECHO_MIN_FRESH_LEVEL = 0.0005
const ECHO_MIN_FRESH_CORRELATION = 0.1

/**
 * "far": a translated voice that plays here. "near": the microphone of its speaker. `source` is the
 * speaker for both.
 */
export interface EchoStream {
  kind: 'far' | 'near'
  track: Pick<RemoteAudioTrack, 'setAudioFrameCallback'>
  source: string
}

/** The comparison of two sounds. It starts anew when either of them is interrupted. */
interface Pair {
  comparedAt: number
  isComparing: boolean
  run: { delay: number; first: number; count: number } | null
}

interface Watched extends EchoStream {
  id: string
  sound: { ring: SoundRing; checkAt: number; pairs: WeakMap<SoundRing, Pair> } | null
}

const isMatch = ({ score, level, freshLevel, freshCorrelation }: EchoComparison) =>
  score >= ECHO_MIN_SCORE &&
  level >= ECHO_MIN_LEVEL &&
  freshLevel >= ECHO_MIN_FRESH_LEVEL &&
  freshCorrelation >= ECHO_MIN_FRESH_CORRELATION

/** Finds a translated voice in its own speaker's microphone: the listener sits beside them without headphones. */
export class RoomEchoDetector {
  readonly #streams = new Map<string, Watched>()
  readonly #onEcho: (nearId: string, farId: string) => void
  readonly #compare: CompareEcho
  #hasReported = false

  /** `onEcho` is called at most once between two calls of `stop`. */
  constructor(onEcho: (nearId: string, farId: string) => void, compare: CompareEcho) {
    this.#onEcho = onEcho
    this.#compare = compare
  }

  /** Takes all streams that are to be watched from now on, by their ids. */
  watch(wanted: ReadonlyMap<string, EchoStream>): void {
    for (const [id, stream] of this.#streams) {
      if (wanted.get(id)?.track === stream.track && wanted.get(id)?.source === stream.source) continue
      readSafely(() => stream.track.setAudioFrameCallback?.(null))
      stream.sound = null
      this.#streams.delete(id)
    }
    for (const [id, given] of wanted) {
      if (this.#streams.has(id)) continue
      const stream: Watched = { ...given, id, sound: null }
      readSafely(() => {
        given.track.setAudioFrameCallback?.((frame) => this.#takeFrame(stream, frame), ECHO_FRAME_SIZE)
        this.#streams.set(id, stream)
      })
    }
  }

  stop(): void {
    this.watch(new Map())
    this.#hasReported = false
  }

  #takeFrame(stream: Watched, frame: AudioBuffer) {
    if (this.#hasReported || this.#streams.get(stream.id) !== stream || frame.numberOfChannels === 0) return
    if (!stream.sound?.ring.isContinuedBy(frame)) {
      const ring = new SoundRing(frame)
      stream.sound = { ring, checkAt: ring.end + ECHO_CHECK_INTERVAL, pairs: new WeakMap() }
    }
    const { sound } = stream
    sound.ring.add(frame)
    if (stream.kind === 'far' || sound.ring.end < sound.checkAt) return
    sound.checkAt += ECHO_CHECK_INTERVAL
    for (const far of this.#streams.values())
      if (far.kind === 'far' && far.source === stream.source) void this.#check(stream, far)
  }

  async #check(near: Watched, far: Watched) {
    const [heardSound, playedSound] = [near.sound, far.sound]
    if (!heardSound || !playedSound) return
    const pair = heardSound.pairs.get(playedSound.ring) ?? {
      comparedAt: -Infinity,
      isComparing: false,
      run: null,
    }
    heardSound.pairs.set(playedSound.ring, pair)
    const end = Math.min(heardSound.ring.end, playedSound.ring.end)
    // Frames do not end on the interval, so two checks may lie a little less than one apart.
    if (pair.isComparing || end - pair.comparedAt < ECHO_CHECK_INTERVAL * 0.75) return
    const played = playedSound.ring.window(ECHO_WINDOW_SAMPLES + ECHO_MAX_LAG, end)
    const heard = heardSound.ring.window(ECHO_WINDOW_SAMPLES, end)
    if (!played || !heard || loudnessOf(played) < ECHO_MIN_FAR_LEVEL) return
    pair.comparedAt = end
    pair.isComparing = true
    const answer = await this.#compare(played, heard)
    pair.isComparing = false
    const isOutdated = near.sound !== heardSound || far.sound !== playedSound || this.#hasReported
    if (!answer || isOutdated || !isMatch(answer) || countRun(pair, answer.delay, end) < ECHO_RUNS_REQUIRED)
      return
    this.#hasReported = true
    this.#onEcho(near.id, far.id)
  }
}

/**
 * Counts how often this delay was found in a row. A real echo keeps its delay; chance matches
 * don't.
 */
function countRun(pair: Pair, delay: number, end: number): number {
  const { run } = pair
  const goesOn =
    run && Math.abs(run.delay - delay) <= ECHO_DELAY_TOLERANCE && end - run.first <= ECHO_RUN_SPAN
  pair.run = goesOn ? { ...run, count: run.count + 1 } : { delay, first: end, count: 1 }
  return pair.run.count
}
