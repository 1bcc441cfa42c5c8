import type { IncomingMessage, Server, ServerResponse } from 'node:http'
import type { Socket } from 'node:net'

/** Browsers send a connection's next request after the answer to the last one. */
const MAX_WAITING = 3

/**
 * Closes connections that send many requests without waiting for the answers. One could send
 * thousands within a second. They would fill the memory, and everybody behind the same address would
 * wait for them.
 */
export function limitWaiting(server: Server) {
  const waiting = new WeakMap<Socket, number>()
  const count = (connection: Socket, more: number) => {
    const sum = (waiting.get(connection) ?? 0) + more
    waiting.set(connection, sum)
    return sum
  }
  server.on('request', ({ socket }: IncomingMessage, answer: ServerResponse) => {
    answer.once('close', () => count(socket, -1))
    if (count(socket, 1) > MAX_WAITING) socket.destroy()
  })
}
