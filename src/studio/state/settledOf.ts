import { createLive, type WritableLive } from '@/lib/live/Live'
import { studioPart } from './studioPart'

/** Chat, elements and the rest work without the media channel: they don't wait for it any longer than this. */
const LONGEST_WAIT_MS = 8_000

/** Joining and the first pictures come first; a page that stays busy is served all the same. */
function whenIdle(run: () => void): void {
  if (typeof requestIdleCallback === 'function') requestIdleCallback(run, { timeout: 1_500 })
  else setTimeout(run, 200)
}

/**
 * Turns true once the page is in its session and has come to rest: what nobody misses before is loaded then. The
 * recorder shows everything from its first picture on, and never waits. Whoever opens something that needs it sets it.
 */
export const settledOf = studioPart(({ room, media, session, role }): WritableLive<boolean> => {
  const settled = createLive(role.get().isRecorder)
  if (settled.get()) return settled
  const ends: (() => void)[] = []
  const settle = () => {
    for (const end of ends.splice(0)) end()
    whenIdle(() => settled.set(true))
  }
  const follow = () => {
    const isInside = room.get().isRoomJoinConfirmed && media.get().joined
    // After the end there is no join to wait for.
    if (isInside || session.get().isEnded) settle()
  }
  const longest = setTimeout(settle, LONGEST_WAIT_MS)
  ends.push(() => clearTimeout(longest), ...[room, media, session].map((source) => source.subscribe(follow)))
  follow()
  return settled
})
