/*
 * Plays one remote audio track through an audio element made on the first play. Up to volume 100
 * the element plays the stream directly; above that it plays the output of a gain node, because an
 * element cannot go beyond its own full volume. Meter and amplifier are built on demand and
 * dropped together on stop or on a change of track. Volume and output device are kept in fields,
 * so they carry over to the element that a later play creates.
 */
import type { MediaUid } from '@protocol/mediaUids'
import type { RemoteAudioTrack } from '../../tracks'
import { getSoundContext, resumeSound } from '../soundContext'
import { SoundMeter } from '../SoundMeter'
import { setOnlyTrack } from './PicturePlayer'

interface Amplifier {
  source: MediaStreamAudioSourceNode
  gain: GainNode
  output: MediaStream
}

/** Somebody else's sound, for as long as it is subscribed to. */
export class ReceivedSound implements RemoteAudioTrack {
  readonly trackMediaType = 'audio'
  readonly #uid: MediaUid
  readonly #onAutoplayFailed: () => void
  readonly #stream: MediaStream
  #track: MediaStreamTrack
  #player: HTMLAudioElement | null = null
  /** Browsers let a remote track flow into the audio graph only while an element plays it. */
  #pump: HTMLAudioElement | null = null
  #amplifier: Amplifier | null = null
  #meter: SoundMeter | null = null
  #frames: { node: ScriptProcessorNode; source: MediaStreamAudioSourceNode } | null = null
  /**
   * Percent, kept between 0 and 200 by setVolume.
   */
  #volume = 100
  #deviceId = ''

  constructor(uid: MediaUid, track: MediaStreamTrack, onAutoplayFailed: () => void) {
    this.#uid = uid
    this.#track = track
    this.#stream = new MediaStream([track])
    this.#onAutoplayFailed = onAutoplayFailed
  }

  get isPlaying(): boolean {
    return this.#player !== null
  }

  getUserId = () => this.#uid
  getMediaStreamTrack = () => this.#track

  /** The same sound over a new connection. */
  useTrack(track: MediaStreamTrack) {
    const before = this.#track
    this.#track = track
    setOnlyTrack(this.#stream, track)
    // The meter and the amplifier's source node were made for the old track, so both must go; they
    // are built again when next needed.
    this.#closeGraph()
    before.stop()
    if (!this.#player) return
    // The stream is still the same object, so play() would find nothing to load. Clearing the
    // source first forces the load.
    this.#player.srcObject = null
    this.play()
  }

  play() {
    const player = (this.#player ??= new Audio())
    const source = this.#volume > 100 ? this.#amplify().output : this.#stream
    // Even the same stream would be loaded again, with a gap in the sound.
    if (player.srcObject !== source) player.srcObject = source
    // At 150 the element stays at 1 and the gain node does the rest with 1.5; at 80 the element
    // alone plays at 0.8.
    player.volume = Math.min(1, this.#volume / 100)
    void this.#setSink(player)
    player.play().catch((error: unknown) => {
      // This name means that the browser wants a user gesture first. Other rejections, such as a
      // load interrupted by a newer one, are dropped.
      if (error instanceof DOMException && error.name === 'NotAllowedError') this.#onAutoplayFailed()
    })
  }

  stop() {
    this.#closeGraph()
    if (this.#player) this.#player.srcObject = null
    this.#player = null
  }

  setVolume(volume: number) {
    const wasAmplified = this.#volume > 100
    this.#volume = Math.min(200, Math.max(0, volume))
    const isAmplified = this.#volume > 100
    if (this.#amplifier) this.#amplifier.gain.gain.value = this.#volume / 100
    if (this.#player) this.#player.volume = Math.min(1, this.#volume / 100)
    // Only crossing 100 changes what the element plays. Going from 120 to 150 just moves the gain,
    // without a reload.
    if (wasAmplified !== isAmplified && this.#player) this.play()
  }

  async setPlaybackDevice(deviceId: string): Promise<void> {
    this.#deviceId = deviceId === 'default' ? '' : deviceId
    if (this.#player) await this.#setSink(this.#player, true)
  }

  getVolumeLevel(): number {
    if (!this.#player) return 0
    this.#meter ??= new SoundMeter(this.#track)
    return this.#meter.read()
  }

  setAudioFrameCallback(callback: ((buffer: AudioBuffer) => void) | null, frameSize = 4096) {
    // At most one callback is connected at a time: a new one replaces the former, and null only
    // removes it.
    this.#frames?.source.disconnect()
    this.#frames?.node.disconnect()
    this.#frames = null
    if (!callback) return
    const context = getSoundContext()
    resumeSound()
    const source = context.createMediaStreamSource(this.#stream)
    const node = context.createScriptProcessor(frameSize, 1, 1)
    node.onaudioprocess = ({ inputBuffer }) => callback(inputBuffer)
    // Script processors may stay idle unless they lead to the destination. The output buffer is
    // never written here, so this path adds silence.
    source.connect(node).connect(context.destination)
    this.#frames = { node, source }
  }

  close() {
    // The frame callback does not depend on the player, and stop() leaves it running, so it is
    // ended separately.
    this.setAudioFrameCallback(null)
    this.stop()
    this.#track.stop()
  }

  #amplify(): Amplifier {
    if (this.#amplifier) return this.#amplifier
    const context = getSoundContext()
    resumeSound()
    this.#pump = new Audio()
    this.#pump.muted = true
    this.#pump.srcObject = this.#stream
    void this.#pump.play().catch(() => undefined)
    const source = context.createMediaStreamSource(this.#stream)
    const gain = new GainNode(context, { gain: this.#volume / 100 })
    const end = context.createMediaStreamDestination()
    source.connect(gain).connect(end)
    this.#amplifier = { source, gain, output: end.stream }
    return this.#amplifier
  }

  #closeGraph() {
    this.#meter?.close()
    this.#meter = null
    this.#amplifier?.source.disconnect()
    this.#amplifier = null
    if (this.#pump) this.#pump.srcObject = null
    this.#pump = null
  }

  async #setSink(player: HTMLAudioElement, mustTell = false) {
    if (!('setSinkId' in player) || player.sinkId === this.#deviceId) return
    try {
      await player.setSinkId(this.#deviceId)
    } catch (error) {
      // Only an explicit choice of device reports the failure. play() does not await this call, so
      // an error there would be an unhandled rejection.
      if (mustTell) throw error
    }
  }
}
