import { createLive, type WritableLive } from '@/lib/live/Live'
import { studioPart } from './studioPart'

/** The longest wait for the media channel. Chat, elements and others work without it. */
const LONGEST_WAIT_MS = 8_000

/**
 * Waits until the browser is idle, so that joining and the first pictures come first. On a busy
 * page it runs after a time limit.
 */
function whenIdle(run: () => void): void {
  if (typeof requestIdleCallback === 'function') requestIdleCallback(run, { timeout: 1_500 })
  else setTimeout(run, 200)
}

/**
 * Turns true when the page has joined and is idle. Parts that people don't miss before are then
 * loaded. For the recorder it is true from the start, because it must show everything at once.
 * Opening something that needs such a part sets it, too.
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
    // A session that has ended can't be joined any more.
    if (isInside || session.get().isEnded) settle()
  }
  const longest = setTimeout(settle, LONGEST_WAIT_MS)
  ends.push(() => clearTimeout(longest), ...[room, media, session].map((source) => source.subscribe(follow)))
  follow()
  return settled
})
