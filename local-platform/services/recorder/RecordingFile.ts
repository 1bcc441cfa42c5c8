import { stat } from 'node:fs/promises'
import { FilePathTarget, Mp4OutputFormat, Output } from 'mediabunny'
import { runApart } from '../../ground/apart/runApart'
import { type CapturedPacket, type CaptureFormat, PacketWriter } from './capture/packets'
import { copyFragments } from './copyFragments'

const SHORT_BYTES = 10_000_000
const COPYING = {
  module: new URL('copyFragments.ts', import.meta.url),
  name: 'copyFragments',
  // Enough for a recording of a whole day on a busy machine. It has millions of frames.
  timeLimitMs: 60 * 60_000,
  memoryLimitMb: 2_500,
}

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

/**
 * Copies a recording's fragments into a file with a known length, in which players can seek. Throws
 * `BadFile` if there are none.
 * Short recordings are copied here, because starting a process would take longer. Long ones would
 * delay everybody.
 */
export async function makeSeekable(fragmentsPath: string, path: string, account: string | null = null) {
  const { size } = await stat(fragmentsPath)
  if (size <= SHORT_BYTES) await copyFragments(fragmentsPath, path)
  else await runApart<typeof copyFragments>({ ...COPYING, account }, fragmentsPath, path)
}
