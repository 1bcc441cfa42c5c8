/*
 * Turns captured packets into a live HLS stream whose files stay in memory. The first video key
 * frame opens the writer, and each file that the output finalizes is stored under its path, where
 * file() finds it. Once enough segments exist, the stream reports a single time that it can be
 * played.
 */
import { BufferTarget, CmafOutputFormat, HlsOutputFormat, Output, PathedTarget } from 'mediabunny'
import { type CapturedPacket, type CaptureFormat, PacketWriter } from '../recorder/capture/packets'

export const MASTER_PLAYLIST = 'master.m3u8'

const SEGMENT_SECONDS = 2
/** A player that starts with only one runs dry before it hears of the next. */
const SEGMENTS_TO_START = 2
const LISTED_SEGMENTS = 8
/** A player may still fetch a segment that has just left the playlist. */
const KEPT_UNLISTED_SEGMENTS = 8

/** The playlists and latest segments of a live stream, in memory. */
export class HlsStream {
  readonly #files = new Map<string, Buffer>()
  readonly #unlisted: string[] = []
  readonly #onPlayable: () => void
  readonly #onFailure: (error: unknown) => void
  #writer: PacketWriter | null = null
  #fromMs = Infinity
  #segments = 0
  #isPlayable = false

  constructor(events: { onPlayable: () => void; onFailure: (error: unknown) => void }) {
    this.#onPlayable = events.onPlayable
    this.#onFailure = events.onFailure
  }

  get isPlayable(): boolean {
    return this.#isPlayable
  }

  file = (name: string): Buffer | undefined => this.#files.get(name)

  add(packet: CapturedPacket, format: CaptureFormat): void {
    if (!this.#writer && packet.track === 'video' && packet.isKey) {
      this.#writer = new PacketWriter(this.#openOutput(), format, this.#onFailure)
      this.#fromMs = packet.atMs
    }
    // Drops packets from before the key frame, even if they arrive after it. With a key frame at
    // 1200 ms, audio from 1180 ms is left out.
    if (packet.atMs >= this.#fromMs) this.#writer?.write(packet)
  }

  #openOutput(): Output {
    const format = new HlsOutputFormat({
      segmentFormat: new CmafOutputFormat(),
      targetDuration: SEGMENT_SECONDS,
      live: true,
      maxLiveSegmentCount: LISTED_SEGMENTS,
      onSegment: () => (this.#segments += 1),
      onSegmentPopped: (name) => {
        // push returns the new length, so the ninth unlisted name removes the oldest one's file.
        if (this.#unlisted.push(name) > KEPT_UNLISTED_SEGMENTS)
          this.#files.delete(this.#unlisted.shift() ?? '')
      },
    })
    const targetFor = ({ path }: { path: string }) =>
      new BufferTarget({ onFinalize: (bytes) => this.#keep(path, bytes) })
    return new Output({ format, target: new PathedTarget(MASTER_PLAYLIST, targetFor) })
  }

  #keep(name: string, bytes: ArrayBuffer) {
    this.#files.set(name, Buffer.from(bytes))
    // A master playlist written after only one segment is stored but announces nothing; a later
    // write of it does.
    if (this.#isPlayable || name !== MASTER_PLAYLIST || this.#segments < SEGMENTS_TO_START) return
    this.#isPlayable = true
    this.#onPlayable()
  }
}
