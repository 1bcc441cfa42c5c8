/*
 * Hands mute and unmute notices to the Studio's handlers and keeps those that arrive before their
 * handler does. register adds handlers to the room's shared object, then sends the waiting notices
 * through deliver again, in the order they came.
 */
import { logger } from '@/lib/logging/logger'
import type { MuteActionCounts, RoomNoticeHandlers } from '../actions/RoomActions'
import type { RoomCore } from '../RoomCore'

type Queued = 'onForceMuted' | 'onForceMuteAll' | 'onUnmuteGranted'
type Notice<Name extends Queued> = Parameters<RoomNoticeHandlers[Name]>[0]
type Deliver = <Name extends Queued>(name: Name, notice: Notice<Name>) => void

/** What the log calls them. */
const NOTICE_NAMES: Record<Queued, string> = {
  onForceMuted: 'force-muted',
  onForceMuteAll: 'force-mute-attendees',
  onUnmuteGranted: 'unmute-granted',
}

/** Tells the Studio what hosts do to microphones and cameras, once the Studio listens. */
export class Microphones {
  readonly counts: MuteActionCounts = { individual: 0, everyone: 0, attendees: 0 }
  readonly #room: RoomCore
  readonly #waiting: Parameters<Deliver>[] = []

  constructor(room: RoomCore) {
    this.#room = room
  }

  readonly register = (handlers: Partial<RoomNoticeHandlers>): void => {
    // Entries that are not functions are left out, so an undefined one does not wipe out a handler
    // given earlier.
    const given = Object.entries(handlers).filter(([, handler]) => typeof handler === 'function')
    Object.assign(this.#room.handlers, Object.fromEntries(given))
    // The queue is emptied before the loop. A notice that still has no handler is queued again by
    // deliver and waits for the next register.
    for (const [name, notice] of this.#waiting.splice(0)) {
      try {
        // Caught for each notice, so a handler that throws does not hold up the rest.
        this.deliver(name, notice)
      } catch (error) {
        logger.error(`[MeetingState] Error flushing pending ${NOTICE_NAMES[name]}:`, error)
      }
    }
  }

  readonly deliver: Deliver = (name, notice) => {
    const handler = this.#room.handlers[name] as ((notice: unknown) => void) | undefined
    if (handler) handler(notice)
    else this.#waiting.push([name, notice])
  }
}
