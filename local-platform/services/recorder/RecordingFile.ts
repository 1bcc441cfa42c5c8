import { Conversion, FilePathSource, FilePathTarget, Input, MP4, Mp4OutputFormat, Output } from 'mediabunny'
import { readingFile } from '../../ground/apart/BadFile'
import { type CapturedPacket, type CaptureFormat, PacketWriter } from './capture/packets'

/** Each stretch between two pauses begins with a key frame, and follows the one before without a gap. */
type Stretch = { at: 'paused' } | { at: 'awaiting-key' } | { at: 'running'; fromMs: number; shiftMs: number }

/** A recording while it grows. It is written in fragments, so that a crash costs only its last seconds. */
export class RecordingFile {
  readonly #writer: PacketWriter
  #stretch: Stretch = { at: 'awaiting-key' }
  #lengthMs = 0

  constructor(path: string, format: CaptureFormat, onFailure: (error: unknown) => void) {
    const output = new Output({
      format: new Mp4OutputFormat({ fastStart: 'fragmented' }),
      target: new FilePathTarget(path, { chunked: false }),
    })
    this.#writer = new PacketWriter(output, format, onFailure)
  }

  add(packet: CapturedPacket): void {
    if (this.#stretch.at === 'awaiting-key' && packet.track === 'video' && packet.isKey) {
      this.#stretch = { at: 'running', fromMs: packet.atMs, shiftMs: this.#lengthMs - packet.atMs }
    }
    const stretch = this.#stretch
    if (stretch.at !== 'running' || packet.atMs < stretch.fromMs) return
    const atMs = Math.max(0, packet.atMs + stretch.shiftMs)
    this.#lengthMs = Math.max(this.#lengthMs, atMs + packet.durationMs)
    this.#writer.write({ ...packet, atMs })
  }

  pause(): void {
    this.#stretch = { at: 'paused' }
  }

  resume(): void {
    this.#stretch = { at: 'awaiting-key' }
  }

  finish = (): Promise<void> => this.#writer.finish()
}

/** Copies the fragments of a recording into a file that knows its length and can be sought. `BadFile` if there are none. */
export const makeSeekable = (fragmentsPath: string, path: string): Promise<void> =>
  readingFile(() => copyFragments(fragmentsPath, path))

async function copyFragments(fragmentsPath: string, path: string): Promise<void> {
  const input = new Input({ formats: [MP4], source: new FilePathSource(fragmentsPath) })
  try {
    const output = new Output({
      format: new Mp4OutputFormat({ fastStart: false }),
      target: new FilePathTarget(path),
    })
    await (await Conversion.init({ input, output })).execute()
  } finally {
    input.dispose()
  }
}
