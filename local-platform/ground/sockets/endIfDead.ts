import type { Socket } from 'socket.io'
import type { Clock } from '../clock'

interface Line {
  ping(): void
  once(event: 'pong', listener: () => void): void
}

/** Longer than an answer takes over a poor line. */
const ANSWER_MS = 5_000

const asked = new WeakSet<Socket['conn']>()

/**
 * Ends a connection if the browser doesn't answer any more, for example after a change of network.
 * Regular pings need 45 seconds to notice this.
 */
export function endIfDead({ conn }: Socket, clock: Pick<Clock, 'after'>) {
  const { socket: line } = conn.transport as { socket?: Line }
  if (!line || asked.has(conn)) return
  asked.add(conn)
  const stay = clock.after(ANSWER_MS, () => conn.close(true))
  line.once('pong', () => {
    stay()
    asked.delete(conn)
  })
  line.ping()
}
