import type { LiveRoom } from '../../live/rooms/liveRoom'
import type { Platform } from '../../platform'

const PURPOSE = 'viewer-waiting-pass'
/** Pages ask every five seconds: whoever has missed three turns holds nobody up. Their pass still says since when. */
const GONE_AFTER_MS = 16_000

interface WaitingPass {
  roomId: string
  id: string
  since: number
}

/** Puts somebody into the queue for a seat, where their pass says; answers their pass and how many stand before them. */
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
