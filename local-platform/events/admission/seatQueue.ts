import type { LiveRoom } from '../../live/rooms/liveRoom'
import type { Platform } from '../../platform'

const PURPOSE = 'viewer-waiting-pass'
/**
 * Pages ask every five seconds. After three missed requests, nobody waits behind them any more.
 * Their pass keeps their place if they come back.
 */
const GONE_AFTER_MS = 16_000

interface WaitingPass {
  roomId: string
  id: string
  since: number
}

/**
 * Adds somebody to the queue for a seat. Their pass says since when they wait. Returns the new pass
 * and the number of people before them.
 */
export function joinQueue({ seals, clock }: Platform, room: LiveRoom, id: string, sentPass: string) {
  const { queue } = room.audience
  const now = clock.now()
  const pass = seals.open<WaitingPass>(PURPOSE, sentPass)
  const since = pass?.roomId === room.id && pass.id === id ? pass.since : now
  let ahead = 0
  for (const [otherId, other] of queue) {
    if (other.askedAt < now - GONE_AFTER_MS) queue.delete(otherId)
    else if (other.since < since) ahead += 1
  }
  queue.set(id, { since, askedAt: now })
  return { ahead, waitingPass: seals.seal(PURPOSE, { roomId: room.id, id, since } satisfies WaitingPass) }
}
