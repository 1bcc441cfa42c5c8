/*
 * Gives a local audio capture an optional path through the audio graph: capture, then the piped
 * effect, then a gain node whose output is a track of its own. With no effect and volume 100 the
 * graph is left out and the capture itself is sent. Changes of effect, volume or capture end in
 * #connect, which rewires the source and tells the users to ask getMediaStreamTrack again. The
 * state of the shared audio context also decides which track that is, so its changes are passed on
 * too.
 */
import type { AudioProcessor } from '../../effects'
import type { AudioEncoding } from '../../MediaEngine'
import { MediaError } from '../../mediaErrors'
import type { LocalAudioTrack } from '../../tracks'
import { getSoundContext, isSoundRunning, resumeSound, soundContextEvents } from '../soundContext'
import { SoundMeter } from '../SoundMeter'
import { type OpenCapture, SentTrack } from './SentTrack'

/** A link of the sound's chain, with the node that takes what comes before it. */
export interface SoundStage extends AudioProcessor {
  readonly input: AudioNode
}

/** The end of the chain. Its output exists once something was piped into it. */
class SoundDestination implements SoundStage {
  #node: GainNode | null = null
  #output: MediaStreamTrack | null = null

  get input(): AudioNode {
    return this.gain
  }

  /**
   * Built on first use, so a track that never needs the graph creates no nodes. Reading this
   * getter is also what makes `output` exist.
   */
  get gain(): GainNode {
    if (this.#node) return this.#node
    const context = getSoundContext()
    const end = context.createMediaStreamDestination()
    this.#node = context.createGain()
    this.#node.connect(end)
    this.#output = end.stream.getAudioTracks()[0] ?? null
    return this.#node
  }

  get output(): MediaStreamTrack | null {
    return this.#output
  }

  pipe(): never {
    throw new MediaError('NOT_SUPPORTED', 'Nothing comes after the destination.')
  }

  unpipe() {}

  close() {
    this.#output?.stop()
    this.#node?.disconnect()
  }
}

/** Kilobits per second of the named profiles. */
const PROFILE_KBPS = {
  speech_standard: 18,
  music_standard: 40,
  standard_stereo: 64,
  high_quality: 128,
  high_quality_stereo: 192,
} as const

/**
 * No encoding gives 40, 'speech_standard' gives 18, and an object gives its own bitrate.
 */
const toKbps = (encoding: AudioEncoding = 'music_standard') =>
  typeof encoding === 'string' ? PROFILE_KBPS[encoding] : encoding.bitrate

interface SoundOptions {
  openCapture?: OpenCapture
  bypassWebAudio?: boolean
  encoding?: AudioEncoding | undefined
}

/** A microphone, or the sound of a shared screen. It is sent as captured, unless an effect or a volume needs the graph. */
export class SoundTrack extends SentTrack implements LocalAudioTrack {
  readonly trackMediaType = 'audio'
  readonly processorDestination = new SoundDestination()
  readonly maxKbps: number | undefined
  readonly _bypassWebAudio: boolean
  /** What the capture is piped into; the vendor's name. */
  processor: AudioProcessor | null = this.processorDestination
  #source: MediaStreamAudioSourceNode | null = null
  #volume = 100
  #meter: { track: MediaStreamTrack; meter: SoundMeter } | null = null
  #player: HTMLAudioElement | null = null

  constructor(
    capture: MediaStreamTrack,
    { openCapture, bypassWebAudio = false, encoding }: SoundOptions = {},
  ) {
    super(capture, openCapture ?? null)
    this._bypassWebAudio = bypassWebAudio
    this.maxKbps = toKbps(encoding)
    soundContextEvents.on('audio-context-state-changed', this.#onSoundState)
  }

  get isPlaying(): boolean {
    return this.#player !== null
  }

  /** While the browser stops the audio graph, the capture itself is sent, unless volume is 0. */
  getMediaStreamTrack(): MediaStreamTrack {
    // A suspended graph puts out nothing. At volume 50 the capture therefore replaces it, louder
    // than asked but audible; at volume 0 the silent output is right, and the capture would let
    // the person be heard.
    const hasGraph = this.#needsGraph && (isSoundRunning() || this.#volume === 0)
    const processed = hasGraph ? this.processorDestination.output : null
    return processed ?? this._originMediaStreamTrack
  }

  pipe(processor: AudioProcessor): AudioProcessor {
    // The track's own destination is allowed even here, since piping into it adds no effect.
    if (this._bypassWebAudio && processor !== this.processorDestination)
      throw new MediaError('NOT_SUPPORTED', 'A track that bypasses web audio takes no effect.')
    this.processor = processor
    this.#connect()
    return processor
  }

  unpipe() {
    this.processor = null
    this.#connect()
  }

  setVolume(volume: number) {
    this.#volume = Math.max(0, volume)
    // Set before #connect tells the users, and it also creates the output that they will then be
    // given.
    if (this.#needsGraph) this.processorDestination.gain.gain.value = this.#volume / 100
    this.#connect()
  }

  getVolumeLevel(): number {
    if (this.sendState !== 'on') return 0
    const track = this.getMediaStreamTrack()
    // A meter reads one track only. When the sent track changes between capture and graph output,
    // the old meter is closed and a new one made.
    if (this.#meter?.track !== track) {
      this.#meter?.meter.close()
      this.#meter = { track, meter: new SoundMeter(track) }
    }
    return this.#meter.meter.read()
  }

  /** To hear oneself. */
  play() {
    this.#player ??= new Audio()
    // Takes the track that is sent at this moment; a later change of it does not reach this
    // element.
    this.#player.srcObject = new MediaStream([this.getMediaStreamTrack()])
    void this.#player.play().catch(() => undefined)
  }

  stop() {
    if (this.#player) this.#player.srcObject = null
    this.#player = null
  }

  override close() {
    // The sound context outlives the track, so a listener left on it would keep a closed track
    // reachable.
    soundContextEvents.off('audio-context-state-changed', this.#onSoundState)
    super.close()
    this.#source?.disconnect()
    this.#meter?.meter.close()
    this.processorDestination.close()
  }

  protected onCapture() {
    this.#source?.disconnect()
    // The source node is bound to the former capture. Without null here, #connect would reuse it
    // and the new device would stay unheard.
    this.#source = null
    this.#connect()
  }

  get #needsGraph(): boolean {
    return !this._bypassWebAudio && (this.processor !== this.processorDestination || this.#volume !== 100)
  }

  #connect() {
    // Cuts the link to the former processor first; otherwise the capture would feed both after a
    // change of effect.
    this.#source?.disconnect()
    if (this.#needsGraph && this.processor) {
      resumeSound()
      // Reused when only the effect or the volume changes, and made anew after onCapture has
      // cleared it.
      this.#source ??= getSoundContext().createMediaStreamSource(
        new MediaStream([this._originMediaStreamTrack]),
      )
      this.#source.connect((this.processor as SoundStage).input)
    }
    this.tellOutput()
  }

  readonly #onSoundState = () => {
    // Without the graph the capture is sent whatever the context does, so the users need not be
    // told.
    if (this.#needsGraph) this.tellOutput()
  }
}
