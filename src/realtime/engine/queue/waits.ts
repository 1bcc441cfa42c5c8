import { TIMED_OUT, withDeadline } from '@/lib/async/withDeadline'
import type { ConnectionState, MediaClient } from '@/realtime/media/MediaClient'

/** The work's outcome, or `late` when it takes too long. The work itself goes on. */
export async function withinTime<Result, const Late>(
  work: Promise<Result>,
  timeoutMs: number,
  late: Late,
): Promise<Result | Late> {
  const outcome = await withDeadline(work, timeoutMs)
  return outcome === TIMED_OUT ? late : outcome
}

/** True as soon as the client is "CONNECTED", false when the time runs out. */
export async function waitForClientConnected(client: MediaClient, timeoutMs: number): Promise<boolean> {
  if (client.connectionState === 'CONNECTED') return true
  let listener = (_state: ConnectionState) => {}
  const connected = new Promise<boolean>((resolve) => {
    listener = (state) => state === 'CONNECTED' && resolve(true)
  })
  client.on('connection-state-change', listener)
  const isConnected = await withinTime(connected, timeoutMs, false)
  client.off('connection-state-change', listener)
  return isConnected
}
