/*
 * Turns calls about the running session into messages for the room, and into small changes of the
 * local store. Calls whose result matters go through emitRoomRequest and return its promise; plain
 * emits expect no answer. A refused end of the meeting also arrives as an event of its own, which
 * followEndRefusals turns into a toast.
 */
import { translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { emitRoomRequest } from '../../delivery/emitRoomRequest'
import type { RoomCore } from '../RoomCore'
import { isFirstNotice } from '../session/recordingNotices'
import type { SessionActions } from './RoomActions'

/** Ending asks the media network and the waiting room too. */
const END_WAIT_MS = 20_000

/** The texts for a clinic visit that could not be ended. */
function visitEndRefusalMessage(code: unknown, retryable: unknown): string {
  // The codes are matched exactly, and an unknown or absent one falls to the default text.
  switch (code) {
    case 'recording_stop_failed':
    case 'recording_stop_unverified':
      return translate('The recording did not stop yet. Try ending the visit again.')
    case 'channel_close_failed':
      return translate('The room did not close cleanly. Try ending the visit again.')
    case 'telehealth_disabled':
      return translate('Clinic visits are not enabled for this account.')
    case 'handoff_already_final':
      return translate('This visit was already closed.')
    default:
      // Only a literal true offers another try; an absent value counts as final.
      return retryable === true
        ? translate('The visit could not be ended safely. Try again.')
        : translate('The visit could not be ended.')
  }
}

export function followEndRefusals({ socket }: RoomCore): void {
  // The reason stands in for the code only when the code is null or undefined.
  socket.on('meeting-state:end-rejected', ({ code, reason, retryable }) =>
    toast.error(visitEndRefusalMessage(code ?? reason, retryable)),
  )
}

export function createSessionActions(room: RoomCore): SessionActions {
  const { socket, store, inputs } = room
  const { meetingId } = inputs

  return {
    emitSessionUpdate: (changes) =>
      emitRoomRequest(socket, 'meeting-state:session-update', { meetingId, ...changes }),
    emitMeetingEnd: (launchedAt) =>
      emitRoomRequest(socket, 'meeting-state:end', { meetingId, launchedAt }, END_WAIT_MS),
    // The details are spread first, so they cannot overwrite the meeting or the recording state
    // given here.
    emitRecordingUpdate: (isRecording, recordingMode = null, details = {}) =>
      socket.emit('meeting-state:recording-update', { ...details, meetingId, isRecording, recordingMode }),
    emitLivestreamUpdate: (isLiveStreaming) =>
      socket.emit('meeting-state:livestream-update', { meetingId, isLiveStreaming }),
    // A caller that repeats an announcement can pass its earlier messageId; without one, each call
    // makes a new id and so a new message.
    async emitBroadcastMessage(message, target = 'everyone', messageId = crypto.randomUUID()) {
      const announcement = { meetingId, message, target, messageId }
      const { ok } = await emitRoomRequest(socket, 'meeting-state:broadcast-message', announcement)
      return ok
    },
    markSttSkippedSeen: (skippedAt) => isFirstNotice(room, 'skipped-captions', skippedAt),
    setTelehealthHandoff: (telehealthHandoff) => store.set({ telehealthHandoff }),
    clearMeetingGaveWay: () => store.set({ meetingGaveWay: null }),
    clearTranscriptSegments: () => store.set({ transcriptSegments: [] }),
    // The session is read at the moment of the call, so a segment belongs to the session that is
    // current when it is sent.
    emitTranscriptSegment: (segment) =>
      emitRoomRequest(socket, 'meeting-state:transcript-segment', {
        meetingId,
        sessionId: room.getSessionId() ?? '',
        segment,
      }),
    emitMyLanguage: (language) => socket.emit('meeting-state:my-language', { meetingId, language }),
    // Here the caller names the session, unlike for a segment, so the message does not depend on
    // which session the room is in by now.
    emitTranscriptMeetingEnded: (sessionId, hostName, meetingTitle, userId, { launchedAt = null } = {}) =>
      emitRoomRequest(socket, 'meeting-state:transcript-ended', {
        meetingId,
        sessionId,
        hostName,
        meetingTitle,
        userId,
        launchedAt,
      }),
    emitGenerateNotes() {
      // The waiting state is shown before the message leaves, and an earlier error is cleared. The
      // emit gives no result here, so nothing in this method ends that state.
      store.set({ notesProcessing: true, notesError: null })
      socket.emit('meeting-state:generate-notes', { meetingId, sessionId: room.getSessionId() ?? '' })
    },
  }
}
