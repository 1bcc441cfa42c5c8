import { createLiveRecord, createSignal } from '@/lib/live/Live'
import { studioPart } from '../../state/studioPart'

/** The one message about the recording. Its text is English, and translated when it is shown. */
export interface RecordingStopNotice {
  kind?: 'stopped' | 'checking' | 'unconfirmed' | 'rejected' | 'retry'
  sid?: string | null
  message: string
  /** It offers "Stop recording". */
  canStop?: boolean
}

/** A stop whose outcome is open. Every try of it carries the same id, so that the server carries it out once. */
export interface PendingStopCommand {
  sid: string | null
  commandId: string
  /** When it was first sent. */
  at: number
}

/** What a page that may record knows of the cloud recording. */
export interface CloudRecordingState {
  isRecording: boolean
  /** Null also for a recording whose id is not known yet. */
  sid: string | null
  startedAt: number | string | null
  /** The start was answered, and no status has shown the recording yet. */
  isLocallyConfirmed: boolean
  /** "uncertain" after a start that got no answer: the recording may yet turn out to run. */
  start: 'asking' | 'uncertain' | null
  /** How many starts have succeeded. Answers to what was asked before the latest one are dropped. */
  startCount: number
  isStopInFlight: boolean
  /** The server says that it is stopping. */
  isServerStopping: boolean
  canRetryStop: boolean
  pendingStop: PendingStopCommand | null
  notice: RecordingStopNotice | null
  /** Why the server is recovering an earlier recording; null when it is not. */
  recoveryReason: string | null
  isAvailable: boolean
  /** A status has been read for the running meeting. */
  isStatusChecked: boolean
  isTogglingPause: boolean
  audioWarning: { localMuted: boolean } | null
}

const NOT_RECORDING: CloudRecordingState = {
  isRecording: false,
  sid: null,
  startedAt: null,
  isLocallyConfirmed: false,
  start: null,
  startCount: 0,
  isStopInFlight: false,
  isServerStopping: false,
  canRetryStop: false,
  pendingStop: null,
  notice: null,
  recoveryReason: null,
  isAvailable: true,
  isStatusChecked: false,
  isTogglingPause: false,
  audioWarning: null,
}

export const isRecordingStopping = (state: CloudRecordingState): boolean =>
  state.isStopInFlight || state.isServerStopping

export const recordingOf = studioPart(() => createLiveRecord(NOT_RECORDING))

/** Emit it to have the server's status read at once. */
export const recheckOf = studioPart(() => createSignal())
