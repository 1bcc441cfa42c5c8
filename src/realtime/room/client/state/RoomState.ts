import {
  DEFAULT_HOST_CONTROLS,
  type BreakoutSession,
  type HostControls,
  type MeetingSnapshot,
  type RaisedHand,
  type RecordingState,
  type SharedStageLayout,
  type StageElement,
  type StageSurface,
} from '@protocol/room/records'
import type { SceneTransitionStyle } from '@protocol/room/sceneTransitions'
import type { RoomChatMessage } from '../../records/chat/chatMessages'
import { NO_ANNOTATION, normalizeWhiteboardSession } from '../../records/stage/drawingSurfaces'
import { NO_LASER_POINTER } from '../../records/stage/laserPointer'
import { NO_SCREEN_SHARE } from '../../records/stage/screenShare'
import { EMPTY_SHARED_STAGE_LAYOUT } from '../../records/stage/sharedStageLayout'
import type { RoomInputs } from '../RoomInputs'

/** How this page stands with the room. `again`: it was in the room before, and people may be told so. */
type RoomLink =
  | { readonly at: 'connecting'; readonly again: boolean }
  | { readonly at: 'joining'; readonly again: boolean }
  | { readonly at: 'joined' }
  | { readonly at: 'left' }

/** Why this page was put out of the room. */
export interface ForcedLeave {
  reason: string
  targetParticipantId: string | null
  userId?: string | null
  targetAgoraUid?: string | null
  maxAttendees?: number | null
  currentAttendees?: number | null
  /** The room is full, but this person may watch. */
  viewOnlyOverflowAllowed?: boolean
  viewerRoomId?: string | null
  clientSessionId?: string | null
  webinarId?: string | null
  registrationPresented?: boolean
}

/** What one stage shows. */
export interface RoomStage extends StageSurface {
  readonly elements: readonly StageElement[]
}

export const EMPTY_STAGE: RoomStage = Object.freeze({
  elements: [],
  screenShare: NO_SCREEN_SHARE,
  contractShare: null,
  laserPointer: NO_LASER_POINTER,
  annotation: NO_ANNOTATION,
  whiteboardSession: normalizeWhiteboardSession(null),
})

/** The session and its people. Everything else that a snapshot brings stands beside it, once. */
export type RoomSnapshot = Pick<
  MeetingSnapshot,
  | 'meetingId'
  | 'sessionId'
  | 'meetingStartedAt'
  | 'sessionName'
  | 'isLaunchedStream'
  | 'webinarLaunchedAt'
  | 'webinarEndedAt'
  | 'lastWebinarEndedAt'
  | 'talkSince'
  | 'participants'
  | 'hostId'
  | 'hostAgoraUid'
  | 'hostName'
  | 'cohostIds'
  | 'roleAssignments'
> & { readonly sessionType: MeetingSnapshot['sessionType'] | null }

export interface RoomReaction {
  reaction: unknown
  agoraUid: string | null
  userId: string | null
  userName: string | null
}

export interface RoomEffect extends Omit<RoomReaction, 'reaction'> {
  effectId: string
  _ts: number
}

interface TranscriptSegment {
  id: string
  text: string
  [field: string]: unknown
}

/** A host action on its way for one person. */
export interface ParticipantActionState {
  action: string
  /** What happens right now, in English. */
  label: string
  /** The role that somebody gets, so that only its button shows progress. */
  roleButton: string | null
}

/** The parts of a snapshot that are kept under their own names. */
type Kept = Pick<
  MeetingSnapshot,
  | 'lockedParticipants'
  | 'greenRoomParticipants'
  | 'shadowBannedParticipants'
  | 'bannedParticipants'
  | 'watching'
  | 'categoryAssignments'
  | 'spotlightedParticipants'
  | 'brbParticipants'
  | 'activeSceneId'
  | 'activeSceneSince'
  | 'activeLayout'
  | 'activeSceneCanvasItems'
  | 'activeSceneBackgroundUrl'
  | 'isLiveStreaming'
  | 'breakoutAssignments'
>

/** Everything that a page knows about its room, each fact once. */
export interface RoomState extends Kept {
  /** Null outside of a room. */
  readonly about: RoomInputs | null
  readonly link: RoomLink
  /** Stages by scope; the main one has the empty scope. */
  readonly stages: Readonly<Record<string, RoomStage>>
  /** The breakout room that this host visits. */
  readonly visitedRoomId: string | null
  readonly snapshot: RoomSnapshot

  roomServiceUnavailable: boolean
  /** Why the room refuses this page's identity, once it has done so for long enough to be shown. */
  admissionBlockedReason: string | null
  accountSignInLapsed: boolean
  roomFinishing: boolean
  /** Whether a list of the room's people has already included this page's person. */
  rosterIncludesSelf: boolean
  isSnapshotLoaded: boolean
  isMeetingEnded: boolean
  isMeetingNotStarted: boolean
  forceDisconnectDetails: ForcedLeave | null
  meetingStartedAt: number | null
  /** The latest session start that the room announced. */
  socketStartedAt: number | null
  liveSessionId: string
  presenterKey: string | undefined
  /** Whether the assistant is allowed here. */
  oxaOn: boolean
  meetingGaveWay: Record<string, unknown> | null
  waitingRoomHoldSignal: { count: number; nonce: number }
  telehealthHandoff: Record<string, unknown> | null

  hostControls: HostControls
  hostControlsSnapshotReady: boolean
  raisedHands: readonly RaisedHand[]

  stageLayout: Readonly<SharedStageLayout>
  localScreenShareBlocked: boolean
  screenShareAccessReady: boolean
  sharedPrompter: Record<string, unknown> | null
  prompterRequestNonce: number
  /** How the scene on stage came on. */
  sceneTransition: SceneTransitionStyle
  liveBrandKit: Record<string, unknown> | null
  roomCustomButton: Record<string, unknown> | null
  recording: RecordingState & { recordingStateDroppedReason?: string | null }

  chatHistory: readonly RoomChatMessage[]
  /** The whole chat, as the room last sent it. */
  chatHistoryReplay: { messages: readonly RoomChatMessage[] } | null
  socketChatMessages: readonly RoomChatMessage[]
  pinnedMessages: readonly RoomChatMessage[]
  featuredComment: RoomChatMessage | null
  featuredCommentUpdatedAt: number
  chatClearedAt: number | undefined
  chatClearedRoomId: string | undefined

  lastReceivedReaction: RoomReaction | null
  lastReceivedEffect: RoomEffect | null
  pendingReactions: readonly { seq: number; reaction: RoomReaction }[]
  pendingEffects: readonly { seq: number; effect: RoomEffect }[]
  serverReactionCount: number | null
  serverEffectCount: number | null

  breakoutSession: BreakoutSession | null
  breakoutRoomLimit: number | null

  meetingNotes: unknown
  notesProcessing: boolean
  notesError: string | null
  transcriptSegments: readonly TranscriptSegment[]
  contractProposalVersion: number | undefined

  /** Host actions on their way, by participant id. */
  participantActions: Readonly<Record<string, ParticipantActionState>>
}

export const EMPTY_SNAPSHOT: RoomSnapshot = Object.freeze({
  meetingId: '',
  sessionId: '',
  meetingStartedAt: 0,
  sessionName: '',
  sessionType: null,
  isLaunchedStream: false,
  webinarLaunchedAt: null,
  webinarEndedAt: null,
  lastWebinarEndedAt: null,
  participants: {},
  hostId: null,
  hostAgoraUid: null,
  hostName: null,
  cohostIds: [],
  roleAssignments: {},
})

export const NO_RECORDING: RecordingState = Object.freeze({
  isRecording: false,
  recordingMode: null,
  startedAt: null,
})

export const INITIAL_ROOM_STATE: RoomState = Object.freeze<RoomState>({
  about: null,
  link: { at: 'connecting', again: false },
  stages: {},
  visitedRoomId: null,
  snapshot: EMPTY_SNAPSHOT,

  roomServiceUnavailable: false,
  admissionBlockedReason: null,
  accountSignInLapsed: false,
  roomFinishing: false,
  rosterIncludesSelf: false,
  isSnapshotLoaded: false,
  isMeetingEnded: false,
  isMeetingNotStarted: false,
  forceDisconnectDetails: null,
  meetingStartedAt: null,
  socketStartedAt: null,
  liveSessionId: '',
  presenterKey: undefined,
  oxaOn: false,
  meetingGaveWay: null,
  waitingRoomHoldSignal: { count: 0, nonce: 0 },
  telehealthHandoff: null,

  hostControls: DEFAULT_HOST_CONTROLS,
  hostControlsSnapshotReady: false,
  lockedParticipants: [],
  greenRoomParticipants: [],
  shadowBannedParticipants: [],
  bannedParticipants: [],
  watching: 0,
  categoryAssignments: {},
  spotlightedParticipants: [],
  raisedHands: [],
  brbParticipants: [],

  activeSceneId: null,
  activeLayout: 'gallery',
  activeSceneCanvasItems: [],
  activeSceneBackgroundUrl: '',
  stageLayout: EMPTY_SHARED_STAGE_LAYOUT,
  localScreenShareBlocked: false,
  screenShareAccessReady: false,
  sharedPrompter: null,
  prompterRequestNonce: 0,
  sceneTransition: 'cut',
  liveBrandKit: null,
  roomCustomButton: null,
  isLiveStreaming: false,
  recording: NO_RECORDING,

  chatHistory: [],
  chatHistoryReplay: null,
  socketChatMessages: [],
  pinnedMessages: [],
  featuredComment: null,
  featuredCommentUpdatedAt: 0,
  chatClearedAt: undefined,
  chatClearedRoomId: undefined,

  lastReceivedReaction: null,
  lastReceivedEffect: null,
  pendingReactions: [],
  pendingEffects: [],
  serverReactionCount: null,
  serverEffectCount: null,

  breakoutAssignments: {},
  breakoutSession: null,
  breakoutRoomLimit: null,

  meetingNotes: null,
  notesProcessing: false,
  notesError: null,
  transcriptSegments: [],
  contractProposalVersion: undefined,

  participantActions: {},
})
