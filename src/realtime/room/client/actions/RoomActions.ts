import type { RequestAnswer, RoomAnswer, RoomNotices, ShareAnswer } from '@protocol/room/events'
import type {
  BreakoutRoom,
  HostControlChanges,
  RecordingState,
  SharedStageLayout,
  StageElement,
  StageLayoutId,
  WhiteboardState,
} from '@protocol/room/records'
import type { SceneTransitionStyle } from '@protocol/room/sceneTransitions'
import type { Ballot } from '@/elements/records/poll'
import type { PressOutcome } from '../../delivery/sendPressWithDelivery'
import type { HostTransferOutcome } from '../../delivery/transferHostWithConfirmation'
import type { RoomChatMessage } from '../../records/chat/chatMessages'
import type { RefreshReason } from '../RoomCore'
import type { ParticipantActionState, RoomEffect, RoomReaction } from '../state/RoomState'

type Id = string | number
type MaybeId = Id | null | undefined
type Fields = Record<string, unknown>
type Pressed = Promise<PressOutcome>

/** Why a request did not reach the room, or what the room said. */
export type RequestOutcome = Partial<RequestAnswer>

export interface ShareRequest {
  presenterId?: string
  presenterName?: string
  audioOnly?: boolean
  /** Those who run the room may end somebody else's share for their own. */
  takeOver?: boolean
  /** The second step: the reserved share is published. */
  reservationId?: string
  screenShareAgoraUid?: Id | null
  expectedStartedAt?: number | null
  stageScope?: string
  sessionId?: string
  /** Whether the page still wants the share. */
  isCurrent?: () => boolean
}

export interface ShareStopRequest {
  stageScope?: string
  presenterId?: string | null
  presenterAgoraUid?: MaybeId
  screenShareAgoraUid?: MaybeId
  expectedStartedAt?: number | null
  reservationId?: string
  sessionId?: string
  /** An answer that does not mention the share counts as a failure. */
  strictAck?: boolean
}

export interface LaserAim {
  targetShareId?: string | null
  page?: number | null
  x: number | null
  y: number | null
  visible?: boolean
  color?: string
  participantId?: string
  agoraUid?: MaybeId
  /** Shows the pointer before anybody has moved it; never over somebody else's. */
  seed?: boolean
}

export interface BreakoutPerson {
  odId?: MaybeId
  rawUid?: MaybeId
  uid?: MaybeId
  id?: MaybeId
  name?: string
  full_name?: string
  role?: string
}

export interface BreakoutPlan {
  rooms: readonly { name: string; timerMinutes?: number; participants?: readonly BreakoutPerson[] }[]
  timerEnabled?: boolean
  timerMinutes?: number
  useIndividualTimers?: boolean
  autoCloseEnabled?: boolean
  notifyBeforeEnd?: boolean
  notifyMinutes?: number
}

export type BreakoutFailure = RequestAnswer & { limit?: number; rooms?: readonly BreakoutRoom[] }

/** What the room tells the page's microphone, camera and notices. */
export interface RoomNoticeHandlers {
  onForceMuted: (notice: RoomNotices['meeting-state:force-muted']) => void
  onForceMuteAll: (notice: {
    attendeesOnly?: boolean
    presentersToo?: boolean
    forceMuteVersion?: number
    muteAllVersion?: number
  }) => void
  /** Switches the microphone on again, after the room repeated a mute that was already lifted. */
  onSelfUnmuteRestore: () => void
  onUnmuteGranted: (notice: RoomNotices['meeting-state:unmute-granted']) => void
  onUnmuteGrantedAll: () => void
  onForceDisableAllCameras: () => void
  onForceEnableAllCameras: () => void
  onCameraControl: (notice: RoomNotices['meeting-state:camera-control']) => void
  isMicLive: () => boolean
  onSpotlightChanged: (spotlighted: readonly Fields[]) => void
  onHostRewardEarned: (reward: Fields) => void
  onBroadcastMessage: (notice: RoomNotices['meeting-state:broadcast-message']) => void
  onBreakoutBroadcast: (notice: RoomNotices['breakout:broadcast-message']) => void
  onHostChanged: (notice: RoomNotices['meeting-state:host-changed']) => void
  onParticipantReported: (notice: RoomNotices['meeting-state:participant-reported']) => void
  onBrandKitUpdated: (brandKit: Fields) => void
}

export interface MuteActionCounts {
  individual: number
  everyone: number
  attendees: number
}

export type MediaSeatAnswer = { holder: boolean | null; reason?: string }

export interface ContractProposalPage {
  proposals: Fields[]
  unreadCount: number
  nextCursor: unknown
}

export interface ChatActions {
  /** Takes over the delivery of a message, and shows it until the room's copy replaces it. */
  emitChatMessage: (message: RoomChatMessage) => void
  retryChat: (messageId: string) => void
  /** Sends a private answer to who asked a question. */
  emitQaMessage: (
    questionId: string,
    text: string,
    attempt: { clientMessageId: string; issuedAt: number; sessionId: string },
  ) => Promise<RequestOutcome>
  emitPinMessage: (messageId: string, isPinned: boolean) => Promise<RequestOutcome>
  emitFeatureComment: (comment: { id: string } | null) => Promise<RequestOutcome>
  emitDeleteMessage: (messageId: string) => Promise<RequestOutcome>
  emitEditMessage: (message: { id: string; message: string; mentions?: unknown[] }) => Promise<RequestOutcome>
  /** `onAnswer` gets nothing when the room did not confirm it. */
  emitMessageReaction: (
    messageId: string,
    emoji: string,
    actorId: string,
    action: 'add' | 'remove',
    onAnswer?: (answer?: RoomAnswer<'meeting-state:message-reaction'>) => void,
  ) => void
  showChatDesktopNotification: (message: RoomChatMessage) => void
  getCurrentChatReply: () => RoomChatMessage | null
}

export interface StageActions {
  emitElementAdd: (element: StageElement, options?: { takeOver?: boolean }) => Pressed
  /**
   * "removed", "already_off", or nothing when the room did not confirm it. `isOver` is for an element
   * whose time is up, without a press: the room checks that, and nobody hears of a failure.
   */
  emitElementRemove: (
    elementId: string,
    elementType?: string,
    options?: { isOver?: boolean },
  ) => Promise<'removed' | 'already_off' | undefined>
  emitElementUpdate: (elementId: string, config: Fields) => void
  /** Changes running slots of an element, such as `_timerRuntime`. */
  emitElementRuntime: (elementId: string, slots: Fields) => void
  /** What runs in a video: its place, whether it plays. */
  emitVideoRuntimeUpdate: (elementId: string, runtime: Fields) => void
  emitAudioRuntimeUpdate: (elementId: string, runtime: Fields) => void
  emitSpinWheelSpin: (elementId: string, spin: Fields) => void
  emitSceneChange: (
    sceneId: string | null,
    layout?: string,
    canvasItems?: unknown[] | null,
    backgroundUrl?: string | null,
    transition?: SceneTransitionStyle,
  ) => Pressed
  emitLayoutChange: (layout: string) => Pressed
  emitStageLayout: (layout: StageLayoutId | Partial<SharedStageLayout> | null) => Pressed
  emitPrompterSync: (prompter: Fields | null, options?: { quiet?: boolean }) => Pressed
  emitPrompterRequest: () => void
  emitWhiteboardSessionUpdate: (session: WhiteboardState, stageScope?: string) => void
  /** Replaces the room's brand, or only the named fields of it. */
  emitBrandKitUpdate: (brandKit: Fields, changedFields?: string[]) => void
  renewWebOverlayToken: (elementId: string, pageUrl: string) => Promise<string | null>
  noteRoomCustomButton: (button: Fields | null) => void
}

export interface SurfaceActions {
  emitScreenShareStart: (request: ShareRequest) => Promise<Partial<ShareAnswer>>
  emitScreenShareStop: (request?: ShareStopRequest) => Promise<Partial<ShareAnswer>>
  emitScreenSharePause: (isPaused: boolean) => Promise<RequestOutcome>
  emitLaserPointerClaim: (claim?: {
    target?: 'screen' | 'contract'
    targetShareId?: string | null
    color?: string
    name?: string
  }) => Promise<RequestOutcome>
  emitLaserPointerRelease: () => Promise<RequestOutcome>
  emitLaserPointerForceRelease: () => Promise<RequestOutcome>
  emitLaserPointerDisable: (disabled?: boolean) => Promise<RequestOutcome>
  emitLaserPointerMove: (aim: LaserAim) => boolean
  emitAnnotationStrokeStart: (stroke: Fields & { shareId?: string | null }) => Promise<RequestOutcome>
  emitAnnotationPoint: (strokeId: string, point: unknown) => void
  emitAnnotationStrokeEnd: (strokeId: string) => Promise<RequestOutcome>
  emitAnnotationErase: (strokeId: string) => Promise<RequestOutcome>
  emitAnnotationClear: () => Promise<RequestOutcome>
}

export interface AudienceActions {
  emitPollVote: (elementId: string, ballot: Ballot) => Promise<RequestOutcome>
  emitProductClick: (productId: string | null, elementId: string | null) => void
  emitCtaClick: (elementId: string) => void
  emitAuctionBid: (amount: number, sessionId?: string) => Promise<RoomAnswer<'meeting-state:auction-bid'>>
  emitReaction: (reaction: unknown) => void
  emitEffect: (effectId: string) => void
  drainPendingReactions: () => readonly { seq: number; reaction: RoomReaction }[]
  drainPendingEffects: () => readonly { seq: number; effect: RoomEffect }[]
  emitHandRaise: () => Pressed
  emitHandLower: (participantId: string) => Pressed
  emitHandsLowerAll: () => Pressed
  emitBRB: (isAway: boolean) => Pressed
  bindCheckoutOrder: (orderId: string) => void
}

export interface PeopleActions {
  emitHostControlsUpdate: (changes: HostControlChanges) => Pressed
  emitSetMuteAttendees: (isOn: boolean, muteAttendeesVersion: number) => Pressed
  emitKickParticipant: (participantId: string, agoraUid?: MaybeId) => Pressed
  emitBanParticipant: (participantId: string, agoraUid?: MaybeId) => Pressed
  emitReportParticipant: (participantId: string, reason?: string) => Pressed
  emitForceMute: (participantId: string, agoraUid?: MaybeId) => Pressed
  emitForceMuteAll: () => Pressed
  emitForceMuteAttendees: (options?: { presentersToo?: boolean }) => Pressed
  emitGrantUnmute: (participantId: string, agoraUid?: MaybeId) => Pressed
  emitGrantUnmuteAll: () => Pressed
  emitForceDisableAllCameras: () => Pressed
  emitForceEnableAllCameras: () => Pressed
  emitCameraControl: (
    participantId: string,
    action: 'force-off' | 'request-on',
    agoraUid?: MaybeId,
  ) => Pressed
  emitSpotlight: (participantId: string, name: string, action: 'spotlight' | 'unspotlight') => Pressed
  emitGreenRoom: (participantId: string, inGreenRoom: boolean) => Pressed
  emitLockParticipant: (participantId: string, locked: boolean) => Pressed
  emitShadowBanParticipant: (participantId: string, banned: boolean, name?: string) => Pressed
  emitCohostSet: (participantId: string, isCohost: boolean) => Pressed
  emitRoleAssign: (participantId: string, role: string) => Pressed
  emitHostTransfer: (participantId: string, agoraUid?: MaybeId) => Promise<HostTransferOutcome>
  emitParticipantRename: (participant: { participantId: string; agoraUid?: MaybeId }, name: string) => Pressed
  emitCategoryAssign: (participantId: string, category: string | null) => Pressed
  /** The host action on its way for a person, or null. */
  getParticipantActionState: (participantId: MaybeId, agoraUid?: MaybeId) => ParticipantActionState | null
  requestMeetingGuests: () => Promise<Fields[] | null>
}

interface MicrophoneActions {
  registerMuteCallbacks: (handlers: Partial<RoomNoticeHandlers>) => void
  /** Call it when the user has switched the microphone on again: the room then forgets its mute. */
  clearSelfForceMute: () => void
  /** From now on the microphone does not come back by itself. */
  voidSelfUnmuteRestore: () => void
  getLocalMuteActions: () => MuteActionCounts
}

export interface SessionActions {
  emitSessionUpdate: (changes: {
    sessionName?: string
    expectedSessionName?: string
    webinarStarted?: boolean
  }) => Promise<RequestOutcome & { notSwitchedOff?: unknown }>
  /** Ends the meeting for everyone; `launchedAt` names the run of a webinar that is meant. */
  emitMeetingEnd: (launchedAt: number | null) => Promise<RequestOutcome & { ended?: boolean }>
  emitRecordingUpdate: (isRecording: boolean, mode?: string | null, details?: Partial<RecordingState>) => void
  emitLivestreamUpdate: (isLiveStreaming: boolean) => void
  /** False when it did not go out. */
  emitBroadcastMessage: (message: string, target?: string, messageId?: string) => boolean | Promise<boolean>
  /** Returns true once for each time that captions could not start: the notice is due then. */
  markSttSkippedSeen: (skippedAt: Id) => boolean
  setTelehealthHandoff: (handoff: Fields | null) => void
  clearMeetingGaveWay: () => void
  clearTranscriptSegments: () => void
  emitTranscriptSegment: (segment: Fields & { id: string }) => Promise<RequestOutcome>
  emitMyLanguage: (language: string) => void
  emitTranscriptMeetingEnded: (
    sessionId: string,
    hostName: string,
    meetingTitle: string,
    userId: string,
    options?: { awaitFence?: boolean; launchedAt?: number | null },
  ) => Promise<RequestOutcome & { segments?: number }>
  emitGenerateNotes: () => void
}

/** Is called once for every request that was sent, without `success` when no answer came in time. */
export type OnBreakoutAnswer = (answer: BreakoutFailure) => void

export interface BreakoutActions {
  emitBreakoutStart: (
    plan: BreakoutPlan,
    options?: { onFailed?: (answer?: BreakoutFailure) => void },
  ) => boolean
  emitBreakoutSetRoomTimer: (roomId: string, minutes: number) => boolean
  emitBreakoutMoveParticipant: (
    participant: BreakoutPerson | null | undefined,
    roomId: string,
    sessionStartedAt?: number,
  ) => boolean | Promise<RequestOutcome>
  emitBreakoutAssign: (participant: BreakoutPerson | null | undefined, roomId: string) => void
  emitBreakoutHostRoomTransition: (roomId: string | null) => boolean
  requestBreakoutRoomLimit: () => boolean
  emitBreakoutCloseRooms: () => boolean
  emitBreakoutAddRoom: (name: string, onAnswer?: OnBreakoutAnswer) => boolean
  emitBreakoutRemoveRoom: (roomId: string, onAnswer?: OnBreakoutAnswer) => boolean
  emitBreakoutBroadcastMessage: (message: string, roomIds?: string[], onAnswer?: OnBreakoutAnswer) => boolean
}

/** Those that fail reject with words that can be shown. */
export interface ContractActions {
  emitContractSignature: (contractId: string, signature: Fields, contractRunId?: string) => Promise<Fields>
  emitDemoContractUpdate: (
    contractId: string,
    contractRunId: string,
    changes: { content?: string; send?: boolean; recipientParticipantId?: string },
  ) => Promise<Fields>
  emitContractProposal: (contractId: string, message: string, requestId?: string) => Promise<RequestOutcome>
  listContractProposals: (contractId: string | null, cursor: unknown) => Promise<ContractProposalPage>
  markContractProposalsRead: (contractId: string | null, ids: string[]) => Promise<void>
  listDemoContractRecipients: () => Promise<{ participantId: string; name: string }[] | null>
}

export interface ConnectionActions {
  emitMediaState: (state: {
    cameraOn?: boolean
    micMuted?: boolean
    speakerUid?: string | null
    portrait?: boolean
  }) => void
  emitParticipantPresence: (
    overrides?: {
      agoraUid?: Id
      participantId?: string
      participantName?: string
      isHost?: boolean
      role?: string | null
    },
    onAnswer?: () => void,
  ) => void
  /** The uid with which the media engine really joined. */
  reportLiveAgoraUid: (agoraUid: Id) => void
  confirmRtcEntry: (admissionSessionId: string) => void
  /** Asks the room whether this page still holds the participant's media seat. */
  confirmMediaSeat: () => Promise<MediaSeatAnswer>
  /** Call it when something shows that this person runs the room, to read its state again. */
  reportLocalManagerEvidence: (evidence?: unknown) => void
  requestParticipantsSync: () => boolean
  requestLiveSessionState: () => Promise<RoomAnswer<'meeting-state:request-live-session-state'>>
  refreshSnapshot: (reason?: RefreshReason) => Promise<boolean>
  /** Joins again unless a join is on its way. */
  retryJoinedState: (options?: { force?: boolean }) => boolean
  beginDeliberateLeave: () => void
  leaveMeetingStateSocket: (options?: { leftOnPurpose?: boolean }) => Promise<void>
}

/** Everything that a page can do in its room. The functions are the same as long as the room is. */
export interface RoomActions
  extends
    ChatActions,
    StageActions,
    SurfaceActions,
    AudienceActions,
    PeopleActions,
    MicrophoneActions,
    SessionActions,
    BreakoutActions,
    ContractActions,
    ConnectionActions {}
