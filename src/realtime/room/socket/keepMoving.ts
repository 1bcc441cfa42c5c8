import { wait } from '@/lib/async/wait'
import { logger } from '@/lib/logging/logger'
import type { ReleaseMove } from './HandoffSocket'
import { handshakeRetryDelay } from './handshake'

const MOVE_DEADLINE_MS = 10_000

const upTo = (ms: number): number => Math.random() * ms

async function hasMoved({ attempt }: ReleaseMove): Promise<boolean> {
  try {
    return await attempt()
  } catch (error) {
    logger.warn('[RoomSocket] The move to another server failed:', error)
    return false
  }
}

/**
 * Tries to move until it succeeds or the signal aborts. `end` ends the move: it is called on success, before the
 * fallback, and when moving is no longer allowed and no fallback waits for its turn.
 */
export async function keepMoving(move: ReleaseMove, signal: AbortSignal, end: () => void): Promise<void> {
  const { allowed, fallback, retryDelay = (failures) => handshakeRetryDelay(failures) } = move
  if (fallback) {
    void wait(MOVE_DEADLINE_MS + upTo(2_000), signal).then((isOverdue) => {
      if (!isOverdue) return
      end()
      if (allowed()) fallback()
    })
  }
  // Many pages leave a draining server together: they spread their tries.
  let delayMs = 100 + upTo(400)
  for (let failures = 0; await wait(delayMs, signal); failures += 1) {
    const isDone = allowed() && (await hasMoved(move))
    if (signal.aborted) return
    if (isDone || (!allowed() && !fallback)) end()
    if (isDone || !allowed()) return
    delayMs = retryDelay(failures) + upTo(750)
  }
}
