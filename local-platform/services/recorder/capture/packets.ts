import {
  type AudioCodec,
  EncodedAudioPacketSource,
  EncodedPacket,
  EncodedVideoPacketSource,
  type Output,
  type VideoCodec,
} from 'mediabunny'

/** One encoded frame, or some milliseconds of encoded sound. Times count from the start of the capture. */
export interface CapturedPacket {
  track: 'video' | 'audio'
  isKey: boolean
  atMs: number
  durationMs: number
  data: Uint8Array
}

/** The data that a player needs to decode the packets of a capture. */
export interface CaptureFormat {
  video: { codec: VideoCodec; decoderConfig: VideoDecoderConfig }
  audio: { codec: AudioCodec; decoderConfig: AudioDecoderConfig }
}

/** Writes packets into a file or stream as they are, in the order in which they are handed over. */
export class PacketWriter {
  readonly #output: Output
  readonly #format: CaptureFormat
  readonly #tracks
  #written: Promise<unknown>

  constructor(output: Output, format: CaptureFormat, onFailure: (error: unknown) => void) {
    this.#output = output
    this.#format = format
    this.#tracks = {
      video: new EncodedVideoPacketSource(format.video.codec),
      audio: new EncodedAudioPacketSource(format.audio.codec),
    }
    output.addVideoTrack(this.#tracks.video)
    output.addAudioTrack(this.#tracks.audio)
    this.#written = output.start()
    this.#onFailure = onFailure
  }

  readonly #onFailure: (error: unknown) => void

  write({ track, isKey, atMs, durationMs, data }: CapturedPacket): void {
    const packet = new EncodedPacket(data, isKey ? 'key' : 'delta', atMs / 1000, durationMs / 1000)
    const { video, audio } = this.#tracks
    const add = () =>
      track === 'video' ? video.add(packet, this.#format.video) : audio.add(packet, this.#format.audio)
    this.#written = this.#written.then(add)
    this.#written.catch(this.#onFailure)
  }

  /** Completes the output, or closes it where a packet could not be written. */
  async finish(): Promise<void> {
    try {
      await this.#written
      await this.#output.finalize()
    } catch (error) {
      await this.#output.cancel().catch(() => {})
      throw error
    }
  }
}
