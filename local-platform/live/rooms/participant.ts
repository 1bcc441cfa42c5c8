import type { Socket } from 'socket.io'
import type { RoomParticipant } from '@protocol/room/records'
import type { MeetingLink } from '../../events/schedule/showOfRoom'
import type { PersonKey } from '../people/personKey'
import type { Standing } from './roomRecords'

/** One person's place in a session, as it outlives a restart. */
export interface ParticipantRecord {
  /** As everybody in the room sees the person. */
  person: RoomParticipant & { participantId: string }
  /** Absent in sessions of earlier versions. */
  cameAt?: number
  /** Stays the same on every page of this person, unlike the participant id. */
  personKey: PersonKey
  email: string | null
  /** The sign-in by which the person's account came. */
  signInId?: string | null
  standing: Standing
  /** The event for which this host has come, while the room held something else. */
  cameFor?: string
  /** By which link this guest has come. */
  link?: MeetingLink
  /**
   * Runs the room only as a co-host of the present event. What was there before it is not for them.
   */
  isOfEventOnly?: boolean
  /**
   * Runs the room of a clinic, and may not see its patients. So they only read what comes while
   * everybody there sees them.
   */
  isKeptFromVisits?: boolean
  /** The page that holds the place: it keeps this id over all of its connections. */
  clientSessionId: string
  /** The latest join of that page that is stored. */
  joinAttemptId: number
  /** Tells the page that presents a deck from others of the same person. */
  presenterKey: string
  /** The mute that the person has not lifted yet; told again after each join. */
  forceMuteVersion: number | null
  /** A host lets this person speak though attendees are kept muted; told again after each join. */
  mayUnmute?: boolean
  /** The same for their camera while cameras are kept off. */
  mayShowCamera?: boolean
  /** While this person's controls are locked the camera stays off: it was off, or a host has switched it off. */
  isCameraHeld?: boolean
  /**
   * The connection is lost because the page was closed or reloaded, so it does not come back by
   * itself.
   */
  isPageClosed?: boolean
}

export interface Participant extends ParticipantRecord {
  socket: Socket | null
  /** Calls off the departure of somebody whose connection was lost. */
  cancelDeparture: (() => void) | null
  hasTakenPart?: boolean
}

export function participantRecordOf(participant: Participant): ParticipantRecord {
  const { socket: _, cancelDeparture: __, hasTakenPart: ___, ...record } = participant
  return record
}
