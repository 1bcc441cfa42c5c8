import type { HostControls, MeetingSnapshot, RoomParticipant } from '@protocol/room/records'
import type { RoomLinkState } from '../delivery/DeliverySocket'
import type { MediaSeatCheckState } from '../delivery/requestMediaSeatCheck'
import type { SocketAuthSource } from '../socket/createSocketAuthSource'
import type { SocketConnection, HandoffSocket } from '../socket/HandoffSocket'
import type { RoomNoticeHandlers } from './actions/RoomActions'
import type { SelfUnmute } from './connection/SelfUnmute'
import type { RoomInputs } from './RoomInputs'
import type { ForcedLeave, RoomState } from './state/RoomState'
import type { Moment, RoomStore } from './state/RoomStore'

export interface RoomSocket extends HandoffSocket, RoomLinkState, MediaSeatCheckState {
  /** This connection has entered the room's channel. */
  roomChannelJoined?: boolean
}

/** Where a room client gets what belongs to its page. Tests run several clients in one process. */
export interface RoomGateway {
  open: (authSource: SocketAuthSource) => SocketConnection
  getAuthToken: () => string | null
  getGrant: (meetingId: string, agoraUid: string | number) => string | null
  /** Asks for a new grant: the room's door has changed. */
  askDoor: (meetingId: string) => void
  /** Asks the API for the room's state. */
  readSnapshot: (room: RoomCore, signal: AbortSignal) => Promise<unknown>
}

export type RefreshReason =
  | 'manual'
  | 'reconnect'
  | 'realtime-degraded'
  | 'realtime-recovered'
  | 'role-evidence'
  | 'press-not-done'

/** Who this page is to the room right now. */
export interface OwnParticipant {
  readonly clientSessionId: string
  /** The uid with which the media engine joined. */
  agoraUid: string | number
  name: string
  namedAt: number
}

/** One person's entry in the room's list changed. */
export type RosterChange =
  | { readonly kind: 'joined'; readonly person: RoomParticipant }
  | { readonly kind: 'changed'; readonly agoraUid: string; readonly changes: Partial<RoomParticipant> }
  | { readonly kind: 'left'; readonly agoraUid: string }
  | {
      readonly kind: 'link-lost'
      readonly agoraUid: string
      readonly participantId: string | null
      readonly disconnectedAt: number | null
    }

export interface SnapshotOptions {
  /** The room's state at the time of the request. Later changes are newer than the snapshot. */
  since?: Moment<RoomState>
  isFirst?: boolean
  /** Leaves out elements and raised hands, because the room sends them after each join. */
  keepsStageAndHands?: boolean
}

/**
 * What the parts of a room client share. Each part (chat, people, stage) is an object or a set of
 * listeners of its own, and reaches the others only through this.
 */
export interface RoomCore {
  readonly inputs: RoomInputs
  readonly gateway: RoomGateway
  readonly store: RoomStore<RoomState>
  readonly socket: RoomSocket
  readonly authSource: SocketAuthSource
  readonly self: OwnParticipant
  /** Aborts when this page leaves the room or is put out. That ends all timers and requests. */
  readonly stay: AbortSignal
  readonly handlers: Partial<RoomNoticeHandlers>
  readonly selfUnmute: SelfUnmute

  /** Whether this page is in the room: it has neither left nor been put out. */
  isLive: () => boolean
  isOwn: (ids: { participantId?: unknown; agoraUid?: unknown; accountUserId?: unknown }) => boolean
  /** The running session; null while none is known, and once this page has left. */
  getSessionId: () => string | null
  noteSession: (startedAt: number | null | undefined, sessionId: unknown) => void
  forgetSession: () => void

  /** Sends a join now; false when it cannot. */
  sendJoin: () => boolean
  /** Joins again, once and a little later: the room lost this person, but the page is there. */
  joinAgainSoon: (why: string) => void
  changeRoster: (change: RosterChange) => void
  refreshSnapshot: (reason?: RefreshReason) => Promise<boolean>
  applySnapshot: (snapshot: Partial<MeetingSnapshot>, options?: SnapshotOptions) => void
  /** False when the copy is older than the held one. */
  applyHostControls: (
    controls: HostControls,
    session?: { sessionId?: unknown; sessionStartedAt?: unknown },
  ) => boolean
  /** Reads the stage that this page shows once more. */
  syncStage: () => void
  repeatMediaState: () => void
  /** Ends this page's stay because the room said so. */
  putOut: (details: ForcedLeave) => void
}
