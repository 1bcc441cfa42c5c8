import type { OxaMessagePart } from '../oxa/records'

/**
 * The shared state of one live room, as the room server keeps it and as pages hold it.
 * Times are milliseconds since 1970; a media uid travels as text wherever it is a key.
 */

export type MeetingType = 'meeting' | 'webinar' | 'livestream'
type RecordingMode = string

export interface RoomParticipant {
  participantId: string | null
  agoraUid: string
  name: string
  displayName: string
  /** When the person was last renamed; 0 when never. The later name wins. */
  nameUpdatedAt?: number
  isHost: boolean
  role: string | null
  accountUserId: string | null
  avatar: string | null
  /** When the person came into the room, by the platform's clock: the order in which all pages know them. */
  joinedAt?: number
  micMuted: boolean
  callInterrupted: boolean
  connectionState: 'connected' | 'disconnected'
  disconnectedAt: number | null
}

export interface HostControls {
  muteAll: boolean
  meetingLocked: boolean
  waitingRoomEnabled: boolean
  autoAdmitRegistered: boolean
  guestCanMute: boolean
  allowGuestChat: boolean
  chatDisabledForAll: boolean
  allowGuestScreenShare: boolean
  allowGuestRaiseHand: boolean
  allowGuestReactions: boolean
  allowGuestWhiteboard: boolean
  allowGuestLaserPointer: boolean
  allowGuestAnnotate: boolean
  muteAttendees?: boolean
  camerasOff?: boolean
  transcriptionOff?: boolean
  /** This session can't be recorded. */
  recordingOff?: boolean
  /** The running event is recorded automatically from its start. */
  recordsByItself?: boolean
  /** When the patient or client came who is recorded automatically. Those before them had recordings of their own. */
  recordsSince?: number
  /** Only the host may record, co-hosts may not. */
  recordingByHostOnly?: boolean
  /** Only those who run the room have the list of people. */
  peopleListHidden?: boolean
  /** The session takes no questions from its attendees. */
  questionsOff?: boolean
  /** No polls can be put on stage. */
  pollsOff?: boolean
  /** Only those who run the room see how many people are there. */
  headCountHidden?: boolean
  /** The host alone brings people on and off the stage, and decides on the spotlights. */
  cohostStageOff?: boolean
  /** Nobody from the audience can come on stage. */
  stageAccessOff?: boolean
  /** The stage opens in the layout that follows the speaker. */
  speakerLayout?: boolean
  /** How many people fit into the room; without it, any number. */
  maxParticipants?: number
  /** These versions grow with each mute of this kind within a session. */
  muteAllVersion?: number
  muteAttendeesVersion?: number
  forceMuteVersion?: number
  /** These fields give the order of the server's changes. A page keeps the newer copy. */
  __policySessionId?: string
  __policySessionStartedAt?: number
  __policyRevision?: number
  __waitingRoomPolicyRevision?: number
}

export const DEFAULT_HOST_CONTROLS: Readonly<HostControls> = Object.freeze({
  muteAll: false,
  meetingLocked: false,
  waitingRoomEnabled: false,
  autoAdmitRegistered: false,
  guestCanMute: true,
  allowGuestChat: true,
  chatDisabledForAll: false,
  allowGuestScreenShare: true,
  allowGuestRaiseHand: true,
  allowGuestReactions: true,
  allowGuestWhiteboard: false,
  allowGuestLaserPointer: true,
  allowGuestAnnotate: true,
})

/** The settings a manager may change; marks and versions belong to the server. */
export type HostControlChanges = Partial<
  Omit<
    HostControls,
    | 'muteAllVersion'
    | 'muteAttendeesVersion'
    | 'forceMuteVersion'
    | '__policySessionId'
    | '__policySessionStartedAt'
    | '__policyRevision'
    | '__waitingRoomPolicyRevision'
  >
>

/** An element on stage. `data` holds its settings; its keys that begin with "_" are what runs right now. */
export interface StageElement {
  id: string
  type: string
  name?: string
  folder_id?: string | null
  folderId?: string | null
  data: Record<string, unknown>
  config?: Record<string, unknown>
  /**
   * The press that put the element on stage. The page that sent it recognizes the room's answer by
   * this.
   */
  _pressId?: string
  _presenterKey?: string
  /** When the element came on stage. A screen that is shared later covers it. */
  _shownAt?: number
  _notesVersion?: number
  _notesOpen?: boolean
  [field: string]: unknown
}

export interface ChatReaction {
  emoji: string
  count: number
  users: string[]
}

export interface ChatRecord {
  id: string
  userId: string
  userName?: string
  recipientId?: string | null
  /** "Everyone", or "dm:" with the other person's participant id. */
  channel: string
  message: string
  mentions?: unknown[]
  edited?: boolean
  editedAt?: number | null
  revision?: number
  /** Only the assistant's messages have it. */
  oxa?: OxaMessagePart
  reactions?: ChatReaction[]
  reactionRevision?: number
  isPinned?: boolean
  isDeleted?: boolean
  replyTo?: { id: string; isDeleted?: boolean; [field: string]: unknown } | null
  /** Above 0 once the room has accepted the message. */
  serverTs?: number
  clientMsgId?: string
  [field: string]: unknown
}

export interface RecordingState {
  isRecording: boolean
  recordingMode: RecordingMode | null
  startedAt: number | null
  sid?: string | null
  recordingStatus?: 'starting' | 'paused' | 'stopping' | null
  pausedMs?: number
  pausedAt?: number | null
  recordedAt?: number | null
  updatedAt?: number | null
}

export interface ScreenShareState {
  isSharing: boolean
  audioOnly: boolean
  isPaused: boolean
  presenterId: string | null
  presenterAgoraUid: string | null
  screenShareAgoraUid: string | null
  presenterName: string | null
  startedAt: number | null
  /** Nobody shares, because the next patient must not see what was shared with the one before. */
  hasEndedForNext?: true
}

export interface LaserPointerState {
  isActive: boolean
  disabled: boolean
  visible: boolean
  ownerParticipantId: string | null
  ownerAgoraUid: string | null
  ownerName: string | null
  target: 'contract' | 'screen' | null
  targetShareId: string | null
  page: number | null
  x: number | null
  y: number | null
  color: string
  startedAt: number | null
  updatedAt: number | null
}

export interface AnnotationState {
  shareId: string | null
  strokes: AnnotationStroke[]
}

export interface AnnotationStroke {
  id: string
  participantId: string
  color?: string
  width?: number
  points: unknown[]
  [field: string]: unknown
}

export interface WhiteboardState {
  roomUUID: string | null
  isOpen: boolean
  interactive?: boolean
  /** Since when it is open, by the room's clock. */
  _shownAt?: number
  [field: string]: unknown
}

export type StageLayoutId = 'gallery' | 'speaker_top' | 'focus' | 'speaker_side'

export interface SharedStageLayout {
  layoutId: StageLayoutId | null
  version: number
  /**
   * The layout for a shared screen beside people. It has its own version, so that a change of one
   * layout doesn't undo the other.
   */
  shareLayoutId?: string | null
  shareLayoutVersion?: number
  setByParticipantId: string | null
  setAt: number | null
}

export interface RaisedHand {
  participantId: string
  agoraUid: string | null
  name?: string
  raisedAt: number
  [field: string]: unknown
}

/** What one stage shows beside its elements; the main stage has the empty scope. */
export interface StageSurface {
  screenShare: ScreenShareState
  contractShare: Record<string, unknown> | null
  laserPointer: LaserPointerState
  annotation: AnnotationState
  whiteboardSession: WhiteboardState
}

export interface BreakoutMember {
  /** The person's media uid. */
  odId: string
  odName: string
  role?: string
  joinedAt?: number
  helpRequestedAt?: number | null
}

export interface BreakoutRoom {
  roomId: string
  roomName: string
  isActive: boolean
  endsAt: number | null
  timerDuration: number | null
  sourceRoomId: string | null
  moderatorId: string | null
  visitingHostUids: string[]
  participants: BreakoutMember[]
}

export interface BreakoutSettings {
  timerEnabled?: boolean
  /** Seconds. */
  timerDuration?: number
  individualTimers?: boolean
  autoCloseOnTimerEnd?: boolean
  endNotificationEnabled?: boolean
  endNotificationMinutes?: number
  [field: string]: unknown
}

export interface BreakoutSession {
  meetingId: string
  status: 'idle' | 'active' | 'closed'
  startedAt: number | null
  endsAt: number | null
  settings: BreakoutSettings
  rooms: BreakoutRoom[]
}

/** The room as one participant may see it. */
export interface MeetingSnapshot extends StageSurface {
  meetingId: string
  sessionId: string
  meetingStartedAt: number
  sessionName: string
  sessionType: MeetingType
  /** The session was launched as a live stream. Its `sessionType` is 'webinar' since then. */
  isLaunchedStream: boolean
  webinarLaunchedAt: number | null
  webinarEndedAt: number | null
  lastWebinarEndedAt: number | null
  /**
   * When hosts who see one guest after the other began to see the present ones. Null with the first
   * ones, and while several hosts go on with a meeting of their own.
   */
  talkSince?: number | null
  participants: Record<string, RoomParticipant>
  hostId: string | null
  hostAgoraUid: string | null
  hostName: string | null
  cohostIds: string[]
  roleAssignments: Record<string, string>
  hostControls: HostControls
  lockedParticipants: string[]
  greenRoomParticipants: string[]
  /** For those who run the room; others get an empty list. */
  shadowBannedParticipants: string[]
  bannedParticipants: string[]
  /** How many people watch a meeting without being in it. Always 0 in sessions with an audience. */
  watching: number
  categoryAssignments: Record<string, string>
  raisedHands: RaisedHand[]
  brbParticipants: Record<string, unknown>[]
  spotlightedParticipants: Record<string, unknown>[]
  activeSceneId: string | null
  /** When the scene came on stage. */
  activeSceneSince?: number | null
  activeLayout: string
  activeSceneCanvasItems: unknown[]
  activeSceneBackgroundUrl: string
  stageLayout: SharedStageLayout
  activeElements: StageElement[]
  roomStages: Record<string, StageElement[]>
  chatMessages: ChatRecord[]
  pinnedMessages: ChatRecord[]
  featuredComment: ChatRecord | null
  featuredCommentUpdatedAt: number
  recording: RecordingState
  /** Why the last recording ended by itself, and when. `isPlanned` if nothing went wrong. */
  recordingFailure?: { at: number; message?: string; isPlanned?: true } | null
  /** When live captions could not start with the recording. */
  sttSkipped?: { at: number } | null
  isLiveStreaming: boolean
  brandKit?: Record<string, unknown>
  /** Whether the assistant is allowed here. */
  oxa: boolean
  reactionTotals: { total: number; boosted: number }
  breakoutSession: BreakoutSession | null
  breakoutAssignments: Record<string, { roomId: string; roomName: string }>
}

/** Answer of the snapshot request. */
export interface SnapshotReply {
  exists: boolean
  snapshot?: MeetingSnapshot
  serverNow: number
  presenterKey?: string
  controlEvent?: { type: string } | null
  localScreenShareBlocked?: boolean
}

export const SESSION_ID_PATTERN = /^[A-Za-z0-9:_-]{1,128}$/

/** The media channel of a breakout room. */
export const breakoutChannelName = (meetingId: string, roomId: string) => `${meetingId}-breakout-${roomId}`
