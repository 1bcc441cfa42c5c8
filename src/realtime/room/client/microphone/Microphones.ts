import { logger } from '@/lib/logging/logger'
import type { MuteActionCounts, RoomNoticeHandlers } from '../actions/RoomActions'
import type { Room } from '../Room'

type Queued = 'onForceMuted' | 'onForceMuteAll'
type Notice<Name extends Queued> = Parameters<RoomNoticeHandlers[Name]>[0]

/** The log names each queue as it always has. */
const QUEUE_NAMES: Record<Queued, string> = {
  onForceMuted: 'force-muted',
  onForceMuteAll: 'force-mute-attendees',
}

/** What hosts do to microphones and cameras. A mute that comes before the Studio listens is kept until it does. */
export class Microphones {
  readonly counts: MuteActionCounts = { individual: 0, everyone: 0, attendees: 0 }
  readonly #room: Room
  readonly #queues: { [Name in Queued]: Notice<Name>[] } = { onForceMuted: [], onForceMuteAll: [] }

  constructor(room: Room) {
    this.#room = room
  }

  readonly register = (handlers: Partial<RoomNoticeHandlers>): void => {
    const given = Object.entries(handlers).filter(([, handler]) => typeof handler === 'function')
    Object.assign(this.#room.handlers, Object.fromEntries(given))
    if (handlers.onForceMuted) this.#flush('onForceMuted', handlers.onForceMuted)
    if (handlers.onForceMuteAll) this.#flush('onForceMuteAll', handlers.onForceMuteAll)
  }

  deliver<Name extends Queued>(name: Name, notice: Notice<Name>): void {
    const handler = this.#room.handlers[name] as ((notice: Notice<Name>) => void) | undefined
    if (handler) handler(notice)
    else (this.#queues[name] as Notice<Name>[]).push(notice)
  }

  #flush<Name extends Queued>(name: Name, handler: (notice: Notice<Name>) => void): void {
    for (const notice of this.#queues[name].splice(0) as Notice<Name>[]) {
      try {
        handler(notice)
      } catch (error) {
        logger.error(`[MeetingState] Error flushing pending ${QUEUE_NAMES[name]}:`, error)
      }
    }
  }
}
