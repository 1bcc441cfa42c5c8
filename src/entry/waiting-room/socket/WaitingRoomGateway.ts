import { getAuthToken } from '@/lib/session/tokenStore'
import { openRoomConnection } from '@/realtime/room/socket/openRoomConnection'
import type { WaitingRoomConnection } from './createWaitingRoomSocket'

/**
 * How a guest or host connects, and with which account. Tests replace it, as they run several
 * people in one process.
 */
export interface WaitingRoomGateway {
  /** Opens a connection without credentials: joins bring their own. */
  open: () => WaitingRoomConnection
  getAuthToken: () => string | null
}

export const OWN_PAGE: WaitingRoomGateway = {
  open: () => openRoomConnection(),
  getAuthToken: () => getAuthToken() || null,
}
