import { translate } from '@/lib/language/translate'
import { easeBursts } from '@/lib/live/easeBursts'
import type { Live } from '@/lib/live/Live'
import type { ContractActions, RoomActions } from './actions/RoomActions'
import type { RoomClient } from './RoomClient'
import type { RoomSocket } from './RoomCore'
import { createMeetingStateReader, type MeetingState } from './state/MeetingState'
import { INITIAL_ROOM_STATE } from './state/RoomState'

type ActionInRoom =
  | 'bindCheckoutOrder'
  | 'markSttSkippedSeen'
  | 'emitSetMuteAttendees'
  | Exclude<keyof ContractActions, 'listDemoContractRecipients'>
type StateInRoom =
  | 'liveSessionId'
  | 'presenterKey'
  | 'chatClearedAt'
  | 'chatClearedRoomId'
  | 'contractProposalVersion'
/**
 * Defined by what is left over, so an action added to `RoomActions` lands here by default, and the
 * compiler then demands an answer for it in `DISCONNECTED_ACTIONS`.
 */
type ActionAnywhere = Exclude<keyof RoomActions, ActionInRoom | 'confirmMediaSeat'>

/** The room as screens know it: what is, and what can be done. Members that may be absent exist only in a room. */
export interface MeetingStateValue
  extends
    Omit<MeetingState, StateInRoom>,
    Partial<Pick<MeetingState, StateInRoom>>,
    Pick<RoomActions, ActionAnywhere>,
    Partial<Pick<RoomActions, ActionInRoom>> {
  socket?: RoomSocket
  meetingId?: string
  agoraUid?: string | number
  /** Null where there is no room to ask. */
  confirmMediaSeat: RoomActions['confirmMediaSeat'] | null
}

export function createMeetingStateSource(client: RoomClient): Live<MeetingStateValue> {
  const read = createMeetingStateReader()
  let last: { state: ReturnType<typeof client.store.get>; value: MeetingStateValue } | null = null
  return {
    get() {
      const state = client.store.get()
      // Readers that compare by identity see a change only when the store holds another state
      // object; building a value on each call would look like endless news to them. The inputs,
      // socket and actions are picked up at that same moment, so a changed `meetingId` shows here
      // only once the store state has changed too.
      if (last?.state !== state) {
        const { meetingId, agoraUid } = client.inputs
        const { socket, actions } = client
        last = { state, value: { ...read(state), ...actions, socket, meetingId, agoraUid } }
      }
      return last.value
    },
    subscribe: easeBursts(client.store.subscribe),
  }
}

const nothing = () => {}
const resolved =
  <Answer>(answer: Answer) =>
  () =>
    Promise.resolve(answer)
const notConnected = () => ({ reason: 'not_connected' })

/**
 * The text is translated at each call, not once at load as the fixed answers below are made, so it
 * follows what `translate` returns at that time.
 */
const noServer = () =>
  Promise.resolve({ ok: false, error: translate('Not connected to the meeting server.') })
const noRoom = () => Promise.resolve({ ok: false, error: translate('Meeting state is unavailable.') })
/**
 * `resolved` captures one answer object when the module loads, and each call wraps that same
 * object in a new promise. Callers must treat the answer as read-only.
 */
const notAllowed = resolved({ allowed: false, ...notConnected() })
const notDone = resolved({ success: false, ...notConnected() })

/** Actions for screens outside a room. They do nothing, or answer that there is no connection. */
const DISCONNECTED_ACTIONS: Pick<RoomActions, ActionAnywhere> = {
  emitChatMessage: nothing,
  retryChat: nothing,
  emitQaMessage: resolved({ ok: false, ...notConnected() }),
  emitPinMessage: noServer,
  emitFeatureComment: noServer,
  emitDeleteMessage: noServer,
  emitEditMessage: noServer,
  emitMessageReaction: nothing,
  showChatDesktopNotification: nothing,
  getCurrentChatReply: () => null,

  emitElementAdd: noServer,
  emitElementRemove: resolved(undefined),
  emitElementUpdate: nothing,
  emitElementRuntime: nothing,
  emitVideoRuntimeUpdate: nothing,
  emitAudioRuntimeUpdate: nothing,
  emitSpinWheelSpin: nothing,
  emitSceneChange: noServer,
  emitLayoutChange: noServer,
  emitStageLayout: noRoom,
  emitPrompterSync: noServer,
  emitPrompterRequest: nothing,
  emitWhiteboardSessionUpdate: nothing,
  emitBrandKitUpdate: nothing,
  renewWebOverlayToken: resolved(null),
  noteRoomCustomButton: nothing,

  emitScreenShareStart: notAllowed,
  emitScreenShareStop: notDone,
  emitScreenSharePause: notDone,
  emitLaserPointerClaim: notAllowed,
  emitLaserPointerRelease: notDone,
  emitLaserPointerForceRelease: notDone,
  emitLaserPointerDisable: notDone,
  emitLaserPointerMove: () => false,
  emitAnnotationStrokeStart: notAllowed,
  emitAnnotationPoint: nothing,
  emitAnnotationStrokeEnd: notDone,
  emitAnnotationErase: notDone,
  emitAnnotationClear: notDone,

  emitPollVote: noServer,
  emitProductClick: nothing,
  emitCtaClick: nothing,
  emitAuctionBid: resolved({ accepted: false, ...notConnected() }),
  emitReaction: nothing,
  emitEffect: nothing,
  // Gives a new empty array on each call, so a caller can loop over the result or change it
  // without affecting the next one.
  drainPendingReactions: () => [],
  drainPendingEffects: () => [],
  emitHandRaise: noServer,
  emitHandLower: noServer,
  emitHandsLowerAll: noServer,
  emitBRB: noServer,

  emitHostControlsUpdate: noServer,
  emitKickParticipant: noServer,
  emitBanParticipant: noServer,
  emitReportParticipant: noServer,
  emitForceMute: noServer,
  emitForceMuteAll: noServer,
  emitForceMuteAttendees: noServer,
  emitGrantUnmute: noServer,
  emitGrantUnmuteAll: noServer,
  emitForceDisableAllCameras: noServer,
  emitForceEnableAllCameras: noServer,
  emitCameraControl: noServer,
  emitSpotlight: noServer,
  emitGreenRoom: noServer,
  emitLockParticipant: noServer,
  emitShadowBanParticipant: noServer,
  emitCohostSet: noServer,
  emitRoleAssign: noServer,
  emitHostTransfer: noServer,
  emitParticipantRename: noRoom,
  emitCategoryAssign: noServer,
  getParticipantActionState: () => null,
  requestMeetingGuests: resolved(null),

  registerMuteCallbacks: nothing,
  clearSelfForceMute: nothing,
  voidSelfUnmuteRestore: nothing,
  getLocalMuteActions: () => ({ individual: 0, everyone: 0, attendees: 0 }),

  emitSessionUpdate: noServer,
  emitMeetingEnd: noServer,
  emitRecordingUpdate: nothing,
  emitLivestreamUpdate: nothing,
  emitBroadcastMessage: () => false,
  setTelehealthHandoff: nothing,
  clearMeetingGaveWay: nothing,
  clearTranscriptSegments: nothing,
  emitTranscriptSegment: noServer,
  emitMyLanguage: nothing,
  emitTranscriptMeetingEnded: noServer,
  emitGenerateNotes: nothing,

  emitBreakoutStart: () => false,
  emitBreakoutSetRoomTimer: () => false,
  emitBreakoutMoveParticipant: () => false,
  emitBreakoutAssign: nothing,
  emitBreakoutHostRoomTransition: () => false,
  requestBreakoutRoomLimit: () => false,
  emitBreakoutCloseRooms: () => false,
  emitBreakoutAddRoom: () => false,
  emitBreakoutRemoveRoom: () => false,
  emitBreakoutBroadcastMessage: () => false,
  listDemoContractRecipients: resolved(null),

  emitMediaState: nothing,
  emitParticipantPresence: nothing,
  reportLiveAgoraUid: nothing,
  confirmRtcEntry: nothing,
  reportLocalManagerEvidence: nothing,
  requestParticipantsSync: () => false,
  requestLiveSessionState: resolved(null),
  refreshSnapshot: resolved(false),
  retryJoinedState: () => false,
  beginDeliberateLeave: nothing,
  leaveMeetingStateSocket: resolved(undefined),
}

/**
 * Uses a reader of its own, so the memory of a room's reader is not involved. The wider type of
 * `state` marks the room-only members as optional, which is what lets TypeScript accept the
 * deletes below.
 */
function readDisconnected(): MeetingStateValue {
  const state: Partial<Pick<MeetingState, StateInRoom>> & Omit<MeetingState, StateInRoom> =
    createMeetingStateReader()(INITIAL_ROOM_STATE)
  // Takes the key away instead of setting it to undefined, so the spread below carries no trace of
  // it and a screen cannot take an initial value for one that a room gave.
  delete state.liveSessionId
  delete state.presenterKey
  delete state.chatClearedAt
  delete state.chatClearedRoomId
  delete state.contractProposalVersion
  return { ...state, ...DISCONNECTED_ACTIONS, confirmMediaSeat: null }
}

const DISCONNECTED_VALUE = readDisconnected()

/**
 * The value is one object for the life of the page and never changes, so `subscribe` has nothing
 * to report: it ignores the listener and returns an empty unsubscribe. Consumers can therefore
 * treat it like a real room without a special case.
 */
export const DISCONNECTED: Live<MeetingStateValue> = {
  get: () => DISCONNECTED_VALUE,
  subscribe: () => () => {},
}
