import type { ClientToServerEvents, RequestAnswer, ServerToClientEvents } from './events'

export interface WaitingGuest {
  odId: string
  odName: string
  odAvatar?: string | null
  isRegistered: boolean
  isHandoffClaimant?: boolean
  requiresHostDecision?: boolean
  /** In a clinic, when the appointment begins by whose link the patient came. */
  appointmentAt?: number
  /** "joining" from the admission until the person is in the room. */
  admissionStatus?: 'waiting' | 'joining'
  joinedAt: number
}

export interface WaitingRoomMessage {
  id: string
  odId: string
  message: string
  senderName: string
  fromHost: boolean
  /** An ISO time: messages are ordered by it as text. */
  sentAt: string
}

export interface WaitingList {
  waitingList: WaitingGuest[]
  revision: number
  confirmed?: boolean
}

export interface AdmissionResponse {
  admitted: boolean
  /** A fresh id per decision; the same when it is sent again. */
  eventId?: string
  reason?: string
  code?: string
  /** Whether registrants hear by email how it goes on. */
  registrationEmailsEnabled?: boolean
}

/**
 * The server's time when the host pressed the button. A repeated command keeps it, and takes effect
 * once.
 */
interface Stamped {
  issuedAt: number
}

interface Command extends Stamped {
  meetingId: string
  hostId: string
}

type CommandAnswer = RequestAnswer & { message?: string }

/** What the waiting room's guests and managers send; a connection of its own, without handshake credentials. */
export interface WaitingRoomRequests {
  'join-waiting-room': {
    payload: {
      meetingId: string
      odId: string
      odName: string
      odAvatar?: string | null
      odEmail?: string | null
      registrationDevice?: string
      admissionGrant?: string | null
      visitInvite?: string | null
      visitAdmissionSecret?: string | null
      retryDeniedEventId?: string | null
      webinarId?: string | null
      registrationToken?: string | null
      authToken?: string | null
      warmHandoff?: { handoffId: string; claimSecret: string } | null
      lobbyMove?: { from: string; attempt: number }
      cancelLobbyMovesThrough?: number
    }
    answer: void
  }
  'get-waiting-room-host-status': {
    payload: { meetingId: string }
    answer: { meetingId: string; online: boolean; meetingLocked: boolean }
  }
  'get-waiting-room-chat': { payload: { meetingId: string; odId: string }; answer: WaitingRoomMessage[] }
  'waiting-room-chat-to-host': {
    payload: { meetingId: string; odId: string; odName: string; message: string }
    answer: { ok: true; message: WaitingRoomMessage } | { ok: false; message?: string }
  }
  'waiting-room-admission-ack': {
    payload: { meetingId: string; odId: string; eventId: string }
    answer: void
  }
  'leave-waiting-room': { payload: { meetingId: string; odId: string }; answer: void }

  'host-join': {
    payload: {
      meetingId: string
      hostId: string
      authToken?: string | null
      admissionGrant?: string | null
      warmHandoff?: { handoffId: string; claimSecret: string } | null
    }
    answer: void
  }
  'get-waiting-list': { payload: { meetingId: string; withRevision: true }; answer: WaitingList }
  'admit-participant': { payload: Command & { odId: string }; answer: CommandAnswer }
  'admit-all-participants': { payload: Command & { odIds?: string[] }; answer: CommandAnswer }
  /** With `wasPending`, the host has seen a guest who waits, and not one who is on the way in. */
  'deny-participant': {
    payload: Command & { odId: string; reason?: string; wasPending: boolean }
    answer: CommandAnswer
  }
  'send-message-to-waiting': {
    payload: Stamped & { meetingId: string; odId?: string; message: string; senderName: string }
    answer: CommandAnswer
  }
  'auto-admit-registered': { payload: { meetingId: string; hostId: string }; answer: void }
}

export interface WaitingRoomNotices {
  'waiting-room-session-pending': { meetingId: string }
  'waiting-room-join-complete': { meetingId: string }
  'waiting-room-policy-unavailable': { meetingId: string }
  'waiting-room-join-failed': { meetingId: string; reason?: string }
  'waiting-room-closed': { meetingId: string }
  'admission-response': AdmissionResponse
  'host-status': { meetingId: string; online: boolean }
  'waiting-room-chat': WaitingRoomMessage
  'waiting-room-chat-from-participant': WaitingRoomMessage & { senderId: string }
  'waiting-room-chat-from-host': WaitingRoomMessage & { targetOdId: string }
  'waiting-room-update': WaitingList & {
    type: 'initial-list' | 'changed'
    chatsByParticipant?: Record<string, WaitingRoomMessage[]>
  }
  'waiting-room-access-denied': { retryable: boolean; reason?: string }
}

type Request<Name extends keyof WaitingRoomRequests> = WaitingRoomRequests[Name]

export type WaitingRoomClientEvents = {
  [Name in keyof WaitingRoomRequests]: [Request<Name>['answer']] extends [void]
    ? (payload: Request<Name>['payload']) => void
    : (payload: Request<Name>['payload'], answer?: (reply: Request<Name>['answer']) => void) => void
} & Pick<ClientToServerEvents, 'halvo:ping'>

export type WaitingRoomServerEvents = {
  [Name in keyof WaitingRoomNotices]: (notice: WaitingRoomNotices[Name]) => void
} & Pick<
  ServerToClientEvents,
  | 'halvo:pong'
  | 'server:draining'
  | 'realtime:status'
  | 'meeting-state:force-disconnect'
  | 'meeting-state:broadcast-message'
>
