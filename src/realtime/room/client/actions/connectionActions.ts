/*
 * Reports this participant's presence, media and entry to the room, and asks the server about the
 * seat and session it holds. Joining, leaving and refreshing are passed on to the room itself.
 * Questions wait a limited time, and a missing answer becomes null or a null holder instead of an
 * error. The Agora uid is kept on the shared self object, where later calls read it.
 */
import { sendWithAnswer } from '../../delivery/sendWithAnswer'
import { describeOwnParticipant } from '../connection/joinPayload'
import { listSeenRemovals } from '../connection/seenRemovals'
import type { RoomClient } from '../RoomClient'
import type { RoomCore } from '../RoomCore'
import type { ConnectionActions } from './RoomActions'

const ANSWER_WAIT_MS = 5_000

/**
 * noteMediaState, announceLeave and leave are handed out as bare functions, so they must work
 * without the room as their this.
 */
type Lifecycle = Pick<RoomClient, 'ensureJoined' | 'announceLeave' | 'leave' | 'noteMediaState'>

/** What the page tells the room about itself, and asks about its own place in it. */
export function createConnectionActions(room: RoomCore & Lifecycle): ConnectionActions {
  const { socket, inputs, self } = room
  const { meetingId, participantId } = inputs

  return {
    emitMediaState: room.noteMediaState,
    emitParticipantPresence({ role = null, ...overrides } = {}, onAnswer) {
      // The overrides replace the described values, but role and meetingId come last. A caller
      // that gives no role therefore sends null, even if the description holds one.
      const presence = { ...describeOwnParticipant(room), ...overrides, role, meetingId }
      if (onAnswer) socket.emit('meeting-state:presence-update', presence, onAnswer)
      else socket.emit('meeting-state:presence-update', presence)
    },
    reportLiveAgoraUid(agoraUid) {
      // Changes the shared object in place, so a seat check made after this call asks about the
      // new uid.
      self.agoraUid = agoraUid
    },
    confirmRtcEntry: (admissionSessionId) =>
      socket.emit('meeting-state:rtc-entry', { meetingId, admissionSessionId }),
    async confirmMediaSeat() {
      // Before its join, a new connection has no seat, so the answer would say nothing about the
      // old one.
      const canAsk =
        socket.connected && socket.mediaSeatCheckSupported && socket.mediaSeatCheckOn === socket.id
      // A question that was not asked and one that got no answer look the same to the caller: a
      // null holder with no reason. Null is therefore no proof that the seat is free.
      if (!canAsk) return { holder: null }
      const { agoraUid, clientSessionId } = self
      const question = { meetingId, participantId, agoraUid, clientSessionId }
      const answer = await sendWithAnswer(socket, 'meeting-state:media-seat-check', question, ANSWER_WAIT_MS)
      const { holder = null, reason } = answer ?? {}
      return { holder, ...(reason ? { reason } : {}) }
    },
    reportLocalManagerEvidence: () => void room.refreshSnapshot('role-evidence'),
    requestParticipantsSync() {
      if (!meetingId || !socket.connected) return false
      // The removals already seen on this client go along with the request.
      const seenRemovalIds = listSeenRemovals(meetingId)
      socket.emit('meeting-state:request-participants-sync', { meetingId, seenRemovalIds })
      return true
    },
    async requestLiveSessionState() {
      const question = { meetingId }
      const event = 'meeting-state:request-live-session-state'
      const answer = await sendWithAnswer(socket, event, question, ANSWER_WAIT_MS)
      const { sessionId, meetingStartedAt, webinarLaunchedAt = null } = answer ?? {}
      // Both the session id and the start time are needed. If one is missing, the whole answer
      // counts as null and no half-filled state is returned.
      return sessionId && meetingStartedAt ? { sessionId, meetingStartedAt, webinarLaunchedAt } : null
    },
    refreshSnapshot: (reason) => room.refreshSnapshot(reason),
    retryJoinedState: (options) => room.ensureJoined(options),
    beginDeliberateLeave: room.announceLeave,
    leaveMeetingStateSocket: room.leave,
  }
}
