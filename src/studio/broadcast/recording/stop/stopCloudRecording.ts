/*
 * Sends the command to stop the recording and writes the outcome back to the shared recording
 * state. A stop is kept as a pending command, so a retry repeats the same id until a reply decides
 * it. The reply is weighed against the state as it is after the wait, since the recording may have
 * changed meanwhile. An open outcome is also queued as feedback, and a fresh status check follows
 * each reply.
 */
import { refusalIn } from '@/lib/api/ApiError'
import { logger } from '@/lib/logging/logger'
import { getLiveAdmissionGrant } from '@/realtime/room/credentials/admissionGrants'
import type { Studio } from '../../../state/Studio'
import { askAsManager, roomKeyOf } from '../../roomRequests'
import { type PendingStopCommand, recheckOf, recordingOf } from '../recordingState'
import { queueStopFeedback } from './stopFeedback'
import { stopGrantFor } from './stopGrants'
import { isDecided, stopOutcome, type StopReply } from './stopOutcome'

const RECORDING_STOP_TIMEOUT_MS = 20_000
const RECORDING_FORCE_STOP_TIMEOUT_MS = 30_000

async function sendStop(
  studio: Studio,
  { sid, commandId }: PendingStopCommand,
  isRetry: boolean,
): Promise<StopReply> {
  const room = roomKeyOf(studio)
  const grant = stopGrantFor(studio, sid)
  // Without a grant, a first stop of `s1` takes the ordinary route, while its retry, or a stop
  // with no known id, takes the forced one with the longer timeout and the list of remote users. A
  // grant keeps the ordinary route in each case.
  const isForced = !grant && (sid === null || isRetry)
  try {
    const answer = await askAsManager(studio, isForced ? '/recording/force-stop' : '/recording/stop', {
      headers: { 'X-Recording-Stop-Id': commandId, ...(grant && { 'X-Recording-Stop-Grant': grant }) },
      body: {
        meetingId: room,
        channelName: room,
        sid: sid ?? undefined,
        admissionGrant: getLiveAdmissionGrant(room) ?? undefined,
        recorderUids: isForced ? studio.media.get().remoteUsers.map(({ uid }) => uid) : undefined,
      },
      failsOn: 'unconfirmed',
      fallbackText: 'Could not stop recording',
      timeoutMs: isForced ? RECORDING_FORCE_STOP_TIMEOUT_MS : RECORDING_STOP_TIMEOUT_MS,
    })
    return { status: 200, answer }
  } catch (error) {
    logger.error('[Studio] Recording stop error:', error)
    const refusal = refusalIn(error)
    // A failure without a refusal from the server becomes status 0 with an empty answer, so the
    // caller handles it as a reply and still clears its in-flight flag.
    return { status: refusal?.status ?? 0, answer: refusal?.payload ?? {} }
  }
}

/** Stops the recording. Until the server has decided, every further call sends the same command again. */
export async function stopCloudRecording(studio: Studio): Promise<void> {
  const recording = recordingOf(studio)
  const { sid, startCount, pendingStop, canRetryStop, isStopInFlight } = recording.get()
  if (isStopInFlight) return
  // The pending command is reused only for the same recording. With none pending the left side is
  // undefined, which differs even from a null `sid`, so a new id is made.
  const command =
    pendingStop?.sid === sid ? pendingStop : { sid, commandId: crypto.randomUUID(), at: Date.now() }
  // This is set before the first wait, so a second call meets the check above and sends nothing.
  recording.patch({ pendingStop: command, isStopInFlight: true, canRetryStop: false })

  const reply = await sendStop(studio, command, canRetryStop)
  const now = recording.get()
  // A status may have told the outcome before this answer did.
  const isCurrent = now.sid === sid && now.startCount === startCount && now.pendingStop === command
  const { changes, isOpen } = stopOutcome(reply, command, Date.now())
  // The flag is cleared even for an outdated reply, as otherwise no further stop could be sent.
  // The other changes apply only if recording, start count and command are still the same.
  recording.patch({
    isStopInFlight: false,
    ...(isDecided(reply) && { pendingStop: null }),
    ...(isCurrent && changes),
  })
  if (isCurrent && isOpen)
    queueStopFeedback({ commandId: command.commandId, meetingId: roomKeyOf(studio), sid })
  recheckOf(studio).emit()
}

/** The press on "Stop recording". */
export function handleStopRecording(studio: Studio): Promise<void> {
  const recording = recordingOf(studio)
  // During a stop in flight the call below returns at once, so the message on screen is left
  // alone.
  if (!recording.get().isStopInFlight) recording.patch({ notice: null })
  return stopCloudRecording(studio)
}
