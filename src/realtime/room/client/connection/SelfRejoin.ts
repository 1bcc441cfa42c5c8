import { logger } from '@/lib/logging/logger'
import { admissionRefusalRetryDelay } from '../../records/admission'
import type { RoomCore } from '../RoomCore'
import { Timer } from './Timer'

const FLOOR_MS = 2_000
const SPREAD_MS = 1_000
const SPACING_MS = 5_000

/** Joins again when the room has lost a page that is still there: a little later, and more slowly each time. */
export class SelfRejoin {
  readonly #room: RoomCore
  readonly #join: () => void
  readonly #timer: Timer
  #count = 0
  #lastAt = Number.NEGATIVE_INFINITY

  constructor(room: RoomCore, join: () => void) {
    this.#room = room
    this.#join = join
    this.#timer = new Timer(room.stay)
  }

  get isDue(): boolean {
    return this.#timer.isRunning
  }

  schedule(why: string): void {
    const delayMs = Math.max(
      FLOOR_MS + Math.random() * SPREAD_MS,
      this.#count > 0 ? admissionRefusalRetryDelay(this.#count) : 0,
      SPACING_MS - (performance.now() - this.#lastAt),
    )
    this.#timer.start(delayMs, () => this.#run(why))
  }

  cancel(): void {
    this.#timer.stop()
  }

  /** The page is in the room: the next loss starts with the shortest wait. */
  reset(): void {
    this.#count = 0
    this.cancel()
  }

  #run(why: string): void {
    const { socket, inputs } = this.#room
    if (socket.roomLinkPaused || !socket.connected) return
    this.#lastAt = performance.now()
    this.#count += 1
    const { meetingId, participantId } = inputs
    const details = { meetingId, participantId, why, attempt: this.#count }
    logger.warn('[MeetingState] Server roster no longer has this participant, rejoining', details)
    this.#join()
  }
}
