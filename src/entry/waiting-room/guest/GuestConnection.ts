import type { WaitingRoomMessage, WaitingRoomRequests } from '@protocol/room/waitingRoom'
import type { RoomStore } from '@/realtime/room/client/state/RoomStore'
import type { WaitingRoomSocket } from '../socket/createWaitingRoomSocket'
import type { AdmissionVerdict } from './judgeAdmission'

/** What the guest's screen shows. */
export interface GuestState extends AdmissionVerdict {
  messages: readonly WaitingRoomMessage[]
  /** Null while nobody knows. */
  hostOnline: boolean | null
  /** The guest was waiting in a session that has ended since. */
  isBetweenSessions: boolean
  /** The server has been unable to check the guest for a while. */
  policyDelayed: boolean
  roomServiceUnavailable: boolean
  /** The server knows no room of this name, for example because its link was changed. */
  isRoomUnknown: boolean
  /** The guest's id is that of somebody else, who has used this tab before. */
  isIdInUse: boolean
  /** The guest has just asked again. */
  retryCoolingDown: boolean
}

export const INITIAL_GUEST_STATE: GuestState = {
  status: 'idle',
  denial: null,
  registrationEmailsEnabled: null,
  messages: [],
  hostOnline: null,
  isBetweenSessions: false,
  policyDelayed: false,
  roomServiceUnavailable: false,
  isRoomUnknown: false,
  isIdInUse: false,
  retryCoolingDown: false,
}

/** Where a guest waits. When one of these changes, the guest joins anew. */
export interface GuestTarget {
  meetingId: string
  odId: string
  webinarId?: string | null
  registrationToken?: string | null
}

/** The guest's details. They are read again for each join. */
export interface GuestPerson {
  odName: string
  odAvatar?: string | null
  odEmail?: string | null
  warmHandoff?: { handoffId: string; claimSecret: string } | null
  /**
   * They come without the account that is signed in here, as a colleague does by a link for guests. The
   * room's door isn't told of it either, and would send back whom the waiting room has let pass.
   */
  isGuest?: boolean
  /** What they come for is hours or days away: the session that runs now may end without them. */
  isLater?: boolean
}

type JoinPayload = WaitingRoomRequests['join-waiting-room']['payload']
export type MoveFields = Pick<JoinPayload, 'lobbyMove' | 'cancelLobbyMovesThrough'>

interface JoinSender {
  emit: (event: 'join-waiting-room', payload: JoinPayload) => unknown
}

/** A guest's connection to the waiting room, from opening the screen until the guest is gone. */
export interface GuestConnection {
  readonly target: GuestTarget
  readonly person: () => GuestPerson
  readonly store: RoomStore<GuestState>
  readonly socket: WaitingRoomSocket
  /** Aborts when the guest leaves. */
  readonly life: AbortSignal
  /** Whether the guest is there and still wants in. */
  readonly isWaiting: () => boolean
  /** Takes the place, or confirms it: joining again is harmless. */
  readonly join: (move?: MoveFields, connection?: JoinSender) => void
  /** Whether a notice is about this room; those that name none are. */
  readonly isOurs: (notice: { meetingId?: string } | undefined) => boolean
}
