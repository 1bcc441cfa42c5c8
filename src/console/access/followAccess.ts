import { ACCESS_CHANGED_NOTICE } from '@protocol/teamRoles'
import { io } from 'socket.io-client'
import { getAuthToken } from '@/lib/session/tokenStore'
import { socketHandshakeOptions } from '@/realtime/room/socket/handshake'
import { roomServerOrigin } from '@/realtime/room/socket/openRoomConnection'

/** Calls back whenever somebody else may have changed this user's rights or ended their session, until the signal aborts. */
export function followAccess(onChange: () => void, signal: AbortSignal): void {
  if (signal.aborted) return
  const socket = io(roomServerOrigin(), {
    ...socketHandshakeOptions(),
    auth: { token: getAuthToken() },
    forceNew: true,
  })
  socket.on(ACCESS_CHANGED_NOTICE, onChange)
  socket.on('meeting-state:force-disconnect', onChange)
  // A notice may have been missed while there was no connection.
  socket.on('connect', onChange)
  signal.addEventListener('abort', () => socket.disconnect())
}
