import { logger } from '@/lib/logging/logger'
import {
  createSilenceDetector,
  hasSignal,
  type SilenceDetector,
} from '@/realtime/local-media/microphone/createSilenceDetector'
import {
  getCaptureSettings,
  getOriginMediaStreamTrack,
  readSafely,
} from '@/realtime/local-media/surfaces/trackTools'
import type { LocalAudioTrack } from '@/realtime/media/tracks'

export const PROBE_INTERVAL_MS = 500
const MAX_GAP_MS = 1_500
const PROOF_MS = 1_000
const SILENCE_WINDOW_MS = 8_000
/** Until a graph has carried sound once, its silence may be the graph's own fault. */
const UNPROVEN_WINDOW_MS = 20_000
const FFT_SIZE = 2_048
const MAX_ERRORS = 3

interface ProbeListener {
  /** How often the microphone was opened anew already; each time lengthens the wait. */
  attempts: () => number
  onSound: () => void
  onSilence: () => void
}

interface Graph {
  capture: MediaStreamTrack
  source: MediaStreamAudioSourceNode
  analyser: AnalyserNode
  detector: SilenceDetector
  signalRun: { since: number; lastAt: number } | null
}

/** Listens to a microphone before any effect, and tells sound from exact digital silence. */
export class CaptureProbe {
  readonly #listener: ProbeListener
  readonly #samples = new Float32Array(FFT_SIZE)
  readonly #logged = new Set<string>()
  #context: AudioContext | null = null
  #graph: Graph | null = null
  #hasCarriedSound = false
  #errors = 0
  #pausedUntil = 0

  constructor(listener: ProbeListener) {
    this.#listener = listener
  }

  /** Looks at the track once; null while silence would be no fault. A failure never touches the microphone. */
  tick(track: LocalAudioTrack | null): void {
    const capture = getOriginMediaStreamTrack(track)
    if (!track || !capture || typeof AudioContext === 'undefined') return this.#rest()
    if (this.#errors >= MAX_ERRORS || Date.now() < this.#pausedUntil) return
    try {
      const context = (this.#context ??= new AudioContext())
      if (context.state !== 'running') this.resume()
      else if (this.#graph?.capture === capture) this.#judge(this.#graph, track, context.currentTime * 1_000)
      else this.#connect(context, capture)
    } catch (error) {
      this.close()
      this.#errors += 1
      this.#pausedUntil = Date.now() + 1_000 * 2 ** this.#errors
      this.#logOnce(this.#errors < MAX_ERRORS ? 'web-audio-error' : 'disabled-after-web-audio-errors', error)
    }
  }

  /** Browsers let a graph start only during a gesture. */
  resume(): void {
    if (this.#context?.state === 'suspended') this.#context.resume().catch(() => undefined)
  }

  close(): void {
    this.#disconnect()
    this.#context?.close().catch(() => undefined)
    this.#context = null
    this.#hasCarriedSound = false
  }

  #connect(context: AudioContext, capture: MediaStreamTrack) {
    this.#disconnect()
    const source = context.createMediaStreamSource(new MediaStream([capture]))
    const analyser = new AnalyserNode(context, { fftSize: FFT_SIZE })
    source.connect(analyser)
    const shortestMs = this.#hasCarriedSound ? 0 : UNPROVEN_WINDOW_MS
    const detector = createSilenceDetector({
      windowMs: Math.max(SILENCE_WINDOW_MS * (this.#listener.attempts() + 1), shortestMs),
      maxGapMs: MAX_GAP_MS,
      onSilence: this.#listener.onSilence,
    })
    this.#graph = { capture, source, analyser, detector, signalRun: null }
  }

  #judge(graph: Graph, track: LocalAudioTrack, now: number) {
    const samples = this.#samples
    graph.analyser.getFloatTimeDomainData(samples)
    const level = readSafely(() => track.getVolumeLevel())
    const run = graph.signalRun
    const since = run && now - run.lastAt <= MAX_GAP_MS ? run.since : now
    graph.signalRun = hasSignal(samples) && level !== null && level > 0 ? { since, lastAt: now } : null
    if (graph.signalRun && now - since >= PROOF_MS) {
      this.#hasCarriedSound = true
      this.#listener.onSound()
    }
    // Zeros prove nothing while the browser suppresses noise, or while the track's own meter hears
    // sound.
    const mayJudge = level === 0 && getCaptureSettings(graph.capture).noiseSuppression !== true
    if (!mayJudge || graph.detector.feed({ samples, now })) graph.detector.reset()
  }

  #rest() {
    this.#disconnect()
    if (this.#context?.state === 'running') this.#context.suspend().catch(() => undefined)
  }

  #disconnect() {
    readSafely(() => this.#graph?.source.disconnect())
    this.#graph = null
  }

  #logOnce(reason: string, error: unknown) {
    if (!this.#logged.has(reason)) logger.warn('[Agora] Mic silence probe:', reason, { error })
    this.#logged.add(reason)
  }
}
