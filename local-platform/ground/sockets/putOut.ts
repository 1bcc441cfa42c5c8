import type { Socket } from 'socket.io'

/** Ends a connection that floods the platform, and says why. */
export function putOut(socket: Socket) {
  if (!socket.connected) return
  socket.emit('meeting-state:force-disconnect', { reason: 'rate_limited' })
  socket.disconnect()
}
