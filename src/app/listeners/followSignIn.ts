import { io } from 'socket.io-client'
import { ACCESS_CHANGED_NOTICE } from '@protocol/teamRoles'
import { accessMayHaveChanged } from '@/lib/session/accessChanges'
import { getAuthToken } from '@/lib/session/tokenStore'
import { handleAccountForceDisconnect } from '@/realtime/room/socket/handleAccountForceDisconnect'
import { isTerminalSocketCredentialError, socketHandshakeOptions } from '@/realtime/room/socket/handshake'
import { roomServerOrigin } from '@/realtime/room/socket/openRoomConnection'

/**
 * Hears when somebody else ends this session or changes this user's rights, until the signal aborts.
 * `onRefused` runs when the session turns out to have ended while there was no connection.
 */
export function followSignIn(onRefused: () => void, signal: AbortSignal): void {
  if (signal.aborted) return
  const socket = io(roomServerOrigin(), {
    ...socketHandshakeOptions(),
    auth: (send) => send({ token: getAuthToken() }),
    forceNew: true,
  })
  handleAccountForceDisconnect(socket)
  socket.on('connect_error', (error) => isTerminalSocketCredentialError(error) && onRefused())
  socket.on(ACCESS_CHANGED_NOTICE, () => accessMayHaveChanged.emit(true))
  // A notice may have been missed while there was no connection.
  socket.on('connect', () => accessMayHaveChanged.emit())
  signal.addEventListener('abort', () => socket.disconnect())
}
