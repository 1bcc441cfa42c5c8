/*
 * Boils what is known of a meeting down to the session that contracts are tied to, or to null when
 * there is none or it has ended.
 */
import { trimmedTextOf } from '@protocol/fields'

/** The running session that contracts are launched in. */
export interface ContractLiveSession {
  roomId: string
  sessionId: string
  participantId: string | null
  meetingName: string
  /** Empty for the main stage. */
  stageScope: string
}

interface MeetingFacts extends Pick<ContractLiveSession, 'roomId' | 'participantId' | 'stageScope'> {
  liveSessionId?: string | null
  snapshot: { sessionId?: string | null; ended?: boolean; sessionName?: unknown } | null
  roomName?: string
}

/** Null while no session runs. */
export function buildContractLiveSession(facts: MeetingFacts): ContractLiveSession | null {
  const { roomId, participantId, stageScope, snapshot } = facts
  const sessionId = facts.liveSessionId || snapshot?.sessionId
  // A snapshot of another session must not count: if it says that "a" ended while `liveSessionId`
  // is "b", "b" still runs, named after the room.
  const own = snapshot?.sessionId === sessionId ? snapshot : null
  if (!sessionId || own?.ended) return null
  const meetingName = trimmedTextOf(own?.sessionName) || trimmedTextOf(facts.roomName) || roomId
  return { roomId, sessionId, participantId, meetingName, stageScope }
}
