import type { Socket } from 'socket.io-client'
import type { SocketHandoff } from './HandoffSocket'

const HANDOFF_TIMEOUT_MS = 8_000

/** Any of these on the fresh connection says that its server does not take us. */
const HANDOFF_ABORT_EVENTS: readonly string[] = [
  'server:draining',
  'meeting-state:admission-required',
  'meeting-state:force-disconnect',
  'waiting-room-access-denied',
]

export interface ReceivedEvent {
  readonly event: string
  readonly values: readonly unknown[]
}

const keyOf = (event: string, values: readonly unknown[]): string => JSON.stringify([event, values])

/**
 * Joins on the fresh connection while the old one serves. Calls `end` once: with the events that
 * only the fresh connection has received when its join is confirmed, with null when it failed.
 * Returns the function that aborts it.
 */
export function followHandoff(
  old: Socket,
  fresh: Socket,
  { allowed = () => true, join, ready, replay = () => true, refused = () => false }: SocketHandoff,
  end: (missed: readonly ReceivedEvent[] | null) => void,
): () => void {
  const deliveredByOld = new Map<string, number>()
  const received: ReceivedEvent[] = []
  let isOver = false

  const countDelivered = (event: string, ...values: unknown[]) => {
    const key = keyOf(event, values)
    deliveredByOld.set(key, (deliveredByOld.get(key) ?? 0) + 1)
  }
  const wasDelivered = ({ event, values }: ReceivedEvent): boolean => {
    const key = keyOf(event, values)
    const times = deliveredByOld.get(key) ?? 0
    if (times > 0) deliveredByOld.set(key, times - 1)
    return times > 0
  }
  const follow = (event: string, ...values: unknown[]) => {
    if (HANDOFF_ABORT_EVENTS.includes(event) || refused(event)) {
      abort()
      return
    }
    if (event !== 'halvo:pong') received.push({ event, values })
    // Not at once: a listener that this very event adds must move as well.
    if (ready(event, values[0])) queueMicrotask(takeOver)
  }
  const sendJoin = () => join(fresh)

  const finish = () => {
    isOver = true
    clearTimeout(timer)
    old.offAny(countDelivered)
    fresh.offAny(follow)
    fresh.off('connect', sendJoin).off('connect_error', abort).off('disconnect', abort)
  }
  const abort = () => {
    if (isOver) return
    finish()
    fresh.disconnect()
    end(null)
  }
  const takeOver = () => {
    if (isOver) return
    if (!allowed()) {
      abort()
      return
    }
    finish()
    end(received.filter((entry) => replay(entry.event, entry.values[0]) && !wasDelivered(entry)))
  }

  const timer = setTimeout(abort, HANDOFF_TIMEOUT_MS)
  old.onAny(countDelivered)
  fresh.onAny(follow)
  fresh.on('connect', sendJoin).on('connect_error', abort).on('disconnect', abort)
  fresh.connect()
  return abort
}
