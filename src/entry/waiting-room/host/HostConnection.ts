import type { RoomStore } from '@/realtime/room/client/state/RoomStore'
import type { WaitingRoomConnection, WaitingRoomSocket } from '../socket/createWaitingRoomSocket'
import type { WaitingRoomArrival } from './Arrivals'
import type { WaitingChats } from './waitingChats'
import type { WaitingRoomEntry } from './waitingList'

/** What a host's screen shows of the waiting room. */
export interface HostState {
  isConnected: boolean
  roomServiceUnavailable: boolean
  /** The server took this person for a manager and has sent the whole list. */
  hasReceivedList: boolean
  waitingParticipants: readonly WaitingRoomEntry[]
  chatsByParticipant: WaitingChats
  waitingRoomArrivals: readonly WaitingRoomArrival[]
  /** The server's rate limiter cut the connection: only the host's press brings it back. */
  rateLimited: boolean
  rateLimitRecovering: boolean
  rateLimitRecoveryError: string | null
}

export const INITIAL_HOST_STATE: HostState = {
  isConnected: false,
  roomServiceUnavailable: false,
  hasReceivedList: false,
  waitingParticipants: [],
  chatsByParticipant: {},
  waitingRoomArrivals: [],
  rateLimited: false,
  rateLimitRecovering: false,
  rateLimitRecoveryError: null,
}

export interface HostTarget {
  meetingId: string
  hostId: string
}

/** The connection of a manager, from opening the screen until it is gone. */
export interface HostConnection {
  readonly target: HostTarget
  readonly store: RoomStore<HostState>
  readonly socket: WaitingRoomSocket
  /** Aborts when the host stops managing. */
  readonly life: AbortSignal
  /** Asks the server to accept this person as a manager. It says yes by sending the whole list. */
  readonly join: (connection?: Pick<WaitingRoomConnection, 'emit'> | WaitingRoomSocket) => void
}
