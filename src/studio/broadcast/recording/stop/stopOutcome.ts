import type { AnyRecord } from '@protocol/fields'
import { text } from '@/lib/language/translate'
import type { CloudRecordingState, PendingStopCommand, RecordingStopNotice } from '../recordingState'

/** Counted from the first time that a command was sent. */
export const STOP_UNCONFIRMED_AFTER_MS = 45_000

export const STOP_TEXTS = {
  stopped: text('Recording stopped.'),
  saving: text('Recording stopped. Your video is being saved.'),
  forced: text('Recording stopped. Any captured footage is being saved to Recordings.'),
  superseded: text('A newer recording is running. Use Stop recording here to stop it.'),
  automatic: text('Recording has not stopped yet. We are stopping it automatically.'),
  needsRefresh: text('Refresh Studio before stopping this recording.'),
  stillSaving: text('Your recording is still saving. Retry stop will appear here if needed.'),
  checking: text('Checking whether recording stopped. Keep this page open.'),
  rejected: text(
    'The stop request was rejected. Recording may still be running. Press Stop recording again.',
  ),
  unconfirmed: text(
    'We cannot confirm recording has stopped. It may still be recording. We are continuing to stop it and recover your video. The recording may not be available yet.',
  ),
}

const STOPPED = {
  isRecording: false,
  sid: null,
  startedAt: null,
  isLocallyConfirmed: false,
  recoveryReason: null,
} as const

/** Status 0 means that there was no answer. */
export interface StopReply {
  status: number
  answer: AnyRecord
}

interface StopOutcome {
  changes: Partial<CloudRecordingState>
  /** The stop isn't confirmed. The page reports that to the server. */
  isOpen?: boolean
}

/** With a status below 500 the server has decided, and the command is not sent again. */
export const isDecided = ({ status }: StopReply): boolean => status > 0 && status < 500

/** What the host reads while a command has no outcome. */
export const openStopNotice = ({ sid, at }: PendingStopCommand, now: number): RecordingStopNotice =>
  now - at < STOP_UNCONFIRMED_AFTER_MS
    ? { kind: 'checking', sid, message: STOP_TEXTS.checking }
    : { kind: 'unconfirmed', sid, message: STOP_TEXTS.unconfirmed }

function stoppedNotice({ captureStopped, finalizePending, forced }: AnyRecord): RecordingStopNotice | null {
  if (captureStopped || finalizePending) return { kind: 'stopped', message: STOP_TEXTS.saving }
  return forced ? { kind: 'stopped', message: STOP_TEXTS.forced } : null
}

/** What the answer to a stop means. The first rule that fits wins. */
export function stopOutcome(reply: StopReply, command: PendingStopCommand, now: number): StopOutcome {
  const { status, answer } = reply
  const { sid } = command
  const says = (notice: RecordingStopNotice) => ({ changes: { notice } })
  if (answer.success && answer.supersededByNewerSession)
    return says({ message: STOP_TEXTS.superseded, canStop: true })
  if (answer.automaticStopPending) return { ...says({ sid, message: STOP_TEXTS.automatic }), isOpen: true }
  if (answer.success) return { changes: { ...STOPPED, notice: stoppedNotice(answer) } }
  if (status === 404) return { changes: { ...STOPPED, notice: null } }
  if (answer.code === 'recording_sid_required') return says({ message: STOP_TEXTS.needsRefresh })
  if (status === 409) return says({ sid, message: STOP_TEXTS.stillSaving })
  const rejected = { kind: 'rejected', sid, canStop: true, message: STOP_TEXTS.rejected } as const
  return { ...says(isDecided(reply) ? rejected : openStopNotice(command, now)), isOpen: true }
}
