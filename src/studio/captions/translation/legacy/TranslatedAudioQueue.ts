import { type Pcm, TRANSLATION_SAMPLE_RATE, type TranslatedAudioChunk } from '@protocol/room/translation'
import { readSafely } from '@/realtime/local-media/surfaces/trackTools'
import { decodePcm } from '@/realtime/speech/pcm'
import { type OrderLimits, SegmentOrder } from './SegmentOrder'

interface QueueLimits extends OrderLimits {
  /** Chunks are refused while more than this is waiting to be heard. */
  maxQueueSeconds: number
}

const DEFAULT_LIMITS: QueueLimits = {
  maxQueueSeconds: 6,
  reorderWindowMs: 400,
  maxPendingPerSpeaker: 16,
  maxPendingBytes: 4 * 1024 * 1024,
  segmentIdleMs: 9_500,
}

type PlayOptions = Partial<Omit<TranslatedAudioChunk, 'pcm'>> & { volume?: number }

const ignore = () => {}

/** Plays the translated speech of the legacy transport without gaps, on one timeline for all speakers. */
export class TranslatedAudioQueue {
  readonly context = new AudioContext({ sampleRate: TRANSLATION_SAMPLE_RATE })
  readonly #limits: QueueLimits
  readonly #speakers = new Map<string, SegmentOrder>()
  readonly #sources = new Map<AudioBufferSourceNode, PlayOptions>()
  /** The time of the context at which the next chunk starts. */
  #playhead = 0

  constructor(limits: QueueLimits) {
    this.#limits = limits
    this.unlock()
  }

  /** Plays a chunk in its turn. Returns false when it is refused, late or takes its segment back. */
  play(pcm: Pcm | undefined, options: PlayOptions = {}): boolean {
    const { speakerId, sequence, chunkIndex, end, aborted } = options
    if (speakerId === undefined || sequence === undefined) return this.playImmediate(pcm, options)
    if (end && aborted) {
      this.cancelSegment(speakerId, sequence)
      return false
    }
    const isLast = end ?? chunkIndex === undefined
    return this.#orderOf(speakerId).take({
      sequence,
      pcm,
      isLast,
      play: () => this.playImmediate(pcm, options),
    })
  }

  /** Plays a chunk directly after everything that is scheduled. */
  playImmediate(pcm: Pcm | undefined, options: PlayOptions = {}): boolean {
    const { context } = this
    const samples = pcm && decodePcm(pcm)
    if (!samples?.length) return false
    this.unlock()
    this.#playhead = Math.max(this.#playhead, context.currentTime)
    if (this.#playhead - context.currentTime > this.#limits.maxQueueSeconds) return false
    const source = context.createBufferSource()
    const buffer = context.createBuffer(1, samples.length, options.sampleRate ?? TRANSLATION_SAMPLE_RATE)
    buffer.copyToChannel(samples, 0)
    source.buffer = buffer
    const gain = context.createGain()
    gain.gain.value = options.volume ?? 1
    source.connect(gain).connect(context.destination)
    source.addEventListener('ended', () => this.#sources.delete(source))
    source.start(this.#playhead)
    this.#playhead += buffer.duration
    this.#sources.set(source, options)
    return true
  }

  /** Silences a segment at once, also what is scheduled of it. */
  cancelSegment(speakerId: string, sequence: number): void {
    this.#stop((playing) => playing.speakerId === speakerId && playing.sequence === sequence)
    if (this.#sources.size === 0) this.#playhead = this.context.currentTime
    this.#orderOf(speakerId).end(sequence)
  }

  /** Stops everything, and accepts segments from any number on. */
  cancel(): void {
    this.#stop(() => true)
    for (const order of this.#speakers.values()) order.close()
    this.#speakers.clear()
    this.#playhead = 0
  }

  /** Call it inside a gesture: the browser allows sound then. */
  unlock(): void {
    if (this.context.state === 'suspended') this.context.resume().catch(ignore)
  }

  close(): Promise<void> {
    this.cancel()
    return this.context.close().catch(ignore)
  }

  #orderOf(speakerId: string): SegmentOrder {
    const order = this.#speakers.get(speakerId) ?? new SegmentOrder(this.#limits)
    this.#speakers.set(speakerId, order)
    return order
  }

  #stop(isMeant: (playing: PlayOptions) => boolean) {
    for (const [source, playing] of this.#sources) {
      if (!isMeant(playing)) continue
      readSafely(() => source.stop())
      this.#sources.delete(source)
    }
  }
}

/** Null on a page without an audio context. */
export const createTranslatedAudioQueue = (limits: Partial<QueueLimits> = {}): TranslatedAudioQueue | null =>
  typeof AudioContext === 'undefined' ? null : new TranslatedAudioQueue({ ...DEFAULT_LIMITS, ...limits })
