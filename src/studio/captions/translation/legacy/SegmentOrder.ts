import type { Pcm } from '@protocol/room/translation'

const REMEMBERED_DROPS = 32

export interface OrderLimits {
  /** How long to wait for a missing segment before the next one plays. */
  reorderWindowMs: number
  maxPendingPerSpeaker: number
  maxPendingBytes: number
  /** A playing segment without a chunk for this long has ended. */
  segmentIdleMs: number
}

/** A piece of a segment. `play` puts it on the timeline, and returns false when that is too full. */
interface Chunk {
  sequence: number
  pcm: Pcm | undefined
  isLast: boolean
  play: () => boolean
}

interface HeldSegment {
  chunks: Chunk[]
  bytes: number
  isWhole: boolean
}

const sizeOf = (chunk: Chunk) => chunk.pcm?.byteLength ?? 0
const isRefused = (chunk: Chunk) => sizeOf(chunk) > 0 && !chunk.play()

/** Plays one speaker's segments whole and in their order, however their chunks arrive. */
export class SegmentOrder {
  readonly #limits: OrderLimits
  readonly #held = new Map<number, HeldSegment>()
  /** Segments that must not play any more. */
  readonly #dropped = new Set<number>()
  #open: number | null = null
  #lastPlayed = -Infinity
  #reorderTimer: ReturnType<typeof setTimeout> | undefined
  #idleTimer: ReturnType<typeof setTimeout> | undefined

  constructor(limits: OrderLimits) {
    this.#limits = limits
  }

  /** Returns false for a chunk that is refused or late. */
  take(chunk: Chunk): boolean {
    const { sequence } = chunk
    if (sequence <= this.#lastPlayed) return false
    if (this.#dropped.has(sequence)) {
      if (chunk.isLast) this.end(sequence)
      return false
    }
    if (sequence === this.#open) return this.#playOn(chunk)
    const isNext = (sequence === 0 || sequence === this.#lastPlayed + 1) && sequence < this.#firstHeld
    if (this.#open === null && isNext) return this.#playOn(chunk) && (sizeOf(chunk) > 0 || chunk.isLast)
    this.#hold(chunk)
    if (this.#open === null)
      this.#reorderTimer ??= setTimeout(() => this.#pump(), this.#limits.reorderWindowMs)
    return true
  }

  /** Nothing more of this segment is played. */
  end(sequence: number): void {
    this.#held.delete(sequence)
    const wasOpen = sequence === this.#open
    if (wasOpen) this.#setOpen(null)
    if (Math.min(this.#open ?? Infinity, this.#firstHeld) < sequence) {
      this.#drop(sequence)
      if (!wasOpen) return
    } else {
      this.#dropped.delete(sequence)
      this.#lastPlayed = Math.max(this.#lastPlayed, sequence)
    }
    this.#pump()
  }

  close(): void {
    clearTimeout(this.#reorderTimer)
    clearTimeout(this.#idleTimer)
  }

  get #firstHeld(): number {
    return Math.min(...this.#held.keys())
  }

  #playOn(chunk: Chunk): boolean {
    const hasFailed = isRefused(chunk)
    if (hasFailed) this.#drop(chunk.sequence)
    else if (chunk.isLast) this.#lastPlayed = Math.max(this.#lastPlayed, chunk.sequence)
    this.#setOpen(hasFailed || chunk.isLast ? null : chunk.sequence)
    this.#pump()
    return !hasFailed
  }

  #setOpen(sequence: number | null) {
    clearTimeout(this.#idleTimer)
    this.#open = sequence
    if (sequence === null) return
    this.#idleTimer = setTimeout(() => {
      this.#lastPlayed = Math.max(this.#lastPlayed, sequence)
      this.#open = null
      this.#pump()
    }, this.#limits.segmentIdleMs)
  }

  /**
   * Plays the waiting segments in order and skips missing numbers. It stops at the first incomplete
   * one.
   */
  #pump() {
    clearTimeout(this.#reorderTimer)
    this.#reorderTimer = undefined
    for (const [sequence, { chunks, isWhole }] of [...this.#held].toSorted(([one], [other]) => one - other)) {
      if (this.#open !== null) return
      this.#held.delete(sequence)
      if (sequence <= this.#lastPlayed || this.#dropped.has(sequence)) continue
      if (chunks.some(isRefused)) this.#drop(sequence)
      else if (isWhole) this.#lastPlayed = sequence
      else this.#setOpen(sequence)
    }
  }

  #hold(chunk: Chunk) {
    const { maxPendingBytes, maxPendingPerSpeaker } = this.#limits
    const segment = this.#held.get(chunk.sequence) ?? { chunks: [], bytes: 0, isWhole: false }
    this.#held.set(chunk.sequence, segment)
    if (sizeOf(chunk) > 0) segment.chunks.push(chunk)
    segment.bytes += sizeOf(chunk)
    segment.isWhole ||= chunk.isLast
    if (segment.bytes > maxPendingBytes) this.#drop(chunk.sequence)
    const heldBytes = () => [...this.#held.values()].reduce((sum, { bytes }) => sum + bytes, 0)
    while (this.#held.size > 1 && (this.#held.size > maxPendingPerSpeaker || heldBytes() > maxPendingBytes))
      this.#drop(this.#firstHeld)
  }

  #drop(sequence: number) {
    this.#held.delete(sequence)
    this.#dropped.add(sequence)
    if (this.#dropped.size <= REMEMBERED_DROPS) return
    const oldest = Math.min(...this.#dropped)
    this.#dropped.delete(oldest)
    this.#lastPlayed = Math.max(this.#lastPlayed, oldest)
  }
}
