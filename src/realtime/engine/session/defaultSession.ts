/*
 * Provides a complete session record for the time when no engine is attached: a state in which
 * nobody has joined, and actions that do nothing and mostly resolve at once. The default session
 * spreads both and adds the members that are otherwise worked out from them. The live record in
 * showSession starts from it, so an action that its caller leaves out falls back to the answer
 * given here. These are shared module constants, so their maps and arrays must not be changed in
 * place.
 */
import { createLive } from '@/lib/live/Live'
import { DESKTOP_SUBSCRIPTION_BUDGET } from '../subscriptions/budget'
import type { RealtimeSession, RealtimeActions, SessionState } from './RealtimeSession'

/** A session that has not joined. */
export const IDLE_STATE: SessionState = {
  joined: false,
  localUser: null,
  rtcClient: null,
  connectionState: 'DISCONNECTED',
  error: null,
  mediaConnectionLost: false,
  isConnectionRecovering: false,
  captureUnavailableReason: null,
  networkQualities: new Map(),

  remoteUsers: [],
  activeSpeakerId: null,
  subscriptionBudget: DESKTOP_SUBSCRIPTION_BUDGET,
  participantPlaybackVolumes: {},
  participantPlaybackChange: null,

  microphoneMutedByUser: false,
  microphonePendingOn: false,
  micPermissionDenied: false,
  micPermissionDeniedDeviceId: null,
  micTrackDied: false,
  micRestoring: false,
  micSilenceRecovery: false,
  micSilenceFailed: false,
  micRecoveryProven: false,

  isCameraOn: true,
  backgroundStatus: { pending: false, error: '' },
  cameraTrackDied: false,
  cameraStillOfflineAt: 0,
  cameraPermissionDenied: false,
  cameraRestoring: false,
  cameraStarting: false,
  captureDeviceIssue: null,

  isScreenSharing: false,
  isSharingComputerAudio: false,
  hasSharedAudio: false,
  screenShareReconnecting: false,
  screenShareEndedSignal: 0,
  screenShareRecoveredSignal: 0,
  sharedAudioEndedSignal: 0,
  screenTrack: null,
  screenShareUid: null,

  nativeVoiceMode: false,
  nativeVoiceState: 'off',
  nativeVoiceSession: 0,
  nativeVoiceNeedsReconnect: false,
  nativeVoiceInterrupted: false,
  nativeVoiceCallInterrupted: false,
  nativeVoiceSystemMuted: false,
  nativeVoiceFallbackReason: null,
  nativeAudioRoute: null,
}

/**
 * For actions whose callers do not wait for a promise.
 */
const nothing = () => undefined
/**
 * Makes an action that ignores its arguments and resolves to one fixed answer. For example,
 * `answers(false)` gives a function that returns a new promise of false at each call, so awaiting
 * and chaining work as they would with an engine.
 */
const answers =
  <Answer>(answer: Answer) =>
  () =>
    Promise.resolve(answer)
/**
 * Shared by the actions whose promise carries no value.
 */
const done = answers(undefined)

/** What the actions do where no engine is: nothing. */
export const IDLE_ACTIONS: RealtimeActions = {
  joinChannel: done,
  rejoinFromTerminal: answers(false),
  beginTeardown: nothing,
  leaveChannel: done,
  awaitNativeMeetingInactive: done,
  setDesiredVideoUids: nothing,
  setParticipantPlaybackVolume: nothing,
  // Built anew at each call, so a caller that adds to `remoteUsers` does not change the next
  // answer.
  getRecordingAudioPublicationState: () => ({
    localAudioTrack: null,
    localMuted: true,
    localAudioPublished: false,
    localScreenAudioTrack: null,
    localScreenAudioPublished: false,
    nativeVoice: false,
    nativeVoicePublished: false,
    nativeVoiceUsesVoiceUid: false,
    nativeVoiceOnStage: false,
    remoteUsers: [],
  }),
  restoreRecordingAudio: done,
  isPublishingPortraitVideo: () => null,

  toggleMute: done,
  // Rejects where its neighbours resolve, because a resolved promise would tell the caller that
  // the microphone is open. Callers need a catch even without an engine.
  unmuteMicrophone: () => Promise.reject(new Error('Microphone unmute did not complete')),
  forceMute: done,
  changeMicrophone: done,
  reconnectMicrophone: done,
  refreshAudioProcessing: answers(false),
  setNoiseSuppressionLevel: done,
  setExternalAudioFocusInterrupted: answers(false),
  dismissMicPermissionDenied: nothing,
  retryMicPermissionDenied: done,

  toggleCamera: done,
  forceDisableCamera: done,
  changeCamera: done,
  flipCamera: done,
  dismissCameraPermissionDenied: nothing,
  dismissCaptureDeviceIssue: nothing,
  retryCaptureDevice: done,

  startScreenShare: done,
  stopScreenShare: done,
  stopSharedAudio: answers(false),
  freezeScreenShare: done,

  flushPendingTranscript: done,

  setNativeVoiceRoute: answers(false),
  getNativeMicLevel: null,
}

/**
 * One empty map stands behind both the volumes and the live levels below, hence the read-only
 * type.
 */
const NO_LEVELS: ReadonlyMap<string, number> = new Map()

/** The session of a screen that has no provider above it; also the ground for sessions made up in tests. */
export const DEFAULT_SESSION: RealtimeSession = {
  ...IDLE_STATE,
  ...IDLE_ACTIONS,
  channelName: null,
  isMuted: false,
  participants: [],
  remoteAuxAudio: [],
  speakerVolumes: NO_LEVELS,
  speakerLevels: createLive(NO_LEVELS),
}
