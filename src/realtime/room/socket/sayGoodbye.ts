/** A server that does not answer is not waited for longer. */
const PATIENCE_MS = 1_000

interface LeavingSocket {
  readonly connected: boolean
  readonly timeout: (ms: number) => { readonly emit: (...values: never) => unknown }
  readonly disconnect: () => void
}

interface TimedSocket {
  emit(event: string, payload: unknown, onHeard: () => void): unknown
}

/**
 * Sends a last event, and closes the connection once the server has answered. Closing at once would
 * lose the event: a server drops what it reads together with the end of a connection.
 */
export async function sayGoodbye(socket: LeavingSocket, event: string, payload: unknown): Promise<void> {
  if (socket.connected) {
    await new Promise<void>((resolve) => {
      const timed = socket.timeout(PATIENCE_MS) as TimedSocket
      timed.emit(event, payload, () => resolve())
    })
  }
  socket.disconnect()
}
