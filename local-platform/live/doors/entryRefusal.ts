import { text } from '@/lib/language/text'

/** What the door knows of somebody who wants in. */
export interface EntrantFacts {
  isBanned: boolean
  /** How long a removal by the host still keeps them out. */
  removedForMs: number
  /** Another page is in the room under this identity. */
  isIdentityInUse: boolean
  /** Runs the room by account, or was made host or co-host in it. */
  isManager: boolean
  /** Was inside during this sitting, or was let in from the waiting room. */
  isAdmitted: boolean
  /** Was inside, and is back after too long or in a new tab: a host decides, also while the room is locked. */
  mayKnock?: boolean
  knowsPassword: boolean
  /** Is signed out before a private room. */
  lacksAccount?: boolean
  /** Came by a speaker's link, and so waits neither for the launch nor in the waiting room. */
  isSpeaker?: boolean
  /** Has a seat in a class, and a doctor may expect a patient in its room: whatever the door says, they knock. */
  mustKnock?: boolean
}

export interface Door {
  isOpen: boolean
  isLocked: boolean
  hasWaitingRoom: boolean
  /** An attendee of a webinar that has not been launched waits, too. */
  isBeforeBroadcast: boolean
  /** Everybody has left: the session stays for a moment, for those who come back. */
  isDeserted: boolean
}

export type EntryRefusal =
  | 'PARTICIPANT_BANNED'
  | 'PARTICIPANT_RECENTLY_REMOVED'
  | 'PARTICIPANT_ID_IN_USE'
  | 'PRIVACY_AUTH_REQUIRED'
  | 'ROOM_PASSWORD_REQUIRED'
  | 'ROOM_NOT_STARTED'
  | 'MEETING_LOCKED'
  | 'WAITING_ROOM_REQUIRED'
  | 'WEBINAR_BROADCAST_NOT_LIVE'

/** Why somebody may not come in now; null when the door is open for them. */
export function entryRefusal(entrant: EntrantFacts, door: Door): EntryRefusal | null {
  if (entrant.isIdentityInUse) return 'PARTICIPANT_ID_IN_USE'
  if (entrant.isBanned) return 'PARTICIPANT_BANNED'
  if (entrant.removedForMs > 0) return 'PARTICIPANT_RECENTLY_REMOVED'
  if (entrant.isManager) return null
  if (entrant.lacksAccount && !entrant.isAdmitted) return 'PRIVACY_AUTH_REQUIRED'
  if (!door.isOpen) return entrant.knowsPassword ? 'ROOM_NOT_STARTED' : 'ROOM_PASSWORD_REQUIRED'
  if (entrant.isAdmitted) return null
  if (!entrant.knowsPassword) return 'ROOM_PASSWORD_REQUIRED'
  if (door.isLocked) return entrant.mayKnock ? 'WAITING_ROOM_REQUIRED' : 'MEETING_LOCKED'
  if (entrant.isSpeaker) return null
  if (door.isBeforeBroadcast) return 'WEBINAR_BROADCAST_NOT_LIVE'
  if (door.hasWaitingRoom || entrant.mustKnock) return 'WAITING_ROOM_REQUIRED'
  // Newcomers come for the host's next meeting, and must not read the chat of the last one.
  return door.isDeserted ? 'ROOM_NOT_STARTED' : null
}

/** What people read when the page has no sentence of its own. */
export const REFUSAL_TEXTS: Record<EntryRefusal, string> = {
  PARTICIPANT_BANNED: text('The host has banned you from this room.'),
  PARTICIPANT_RECENTLY_REMOVED: text('The host has removed you from this room. Try again in a few minutes.'),
  PARTICIPANT_ID_IN_USE: text('You are already in this room on another page.'),
  PRIVACY_AUTH_REQUIRED: text('Sign in required for this private room.'),
  ROOM_PASSWORD_REQUIRED: text('This room needs a password.'),
  ROOM_NOT_STARTED: text('The host has not started this room yet.'),
  MEETING_LOCKED: text('The host has locked this room.'),
  WAITING_ROOM_REQUIRED: text('The host lets people in from the waiting room.'),
  WEBINAR_BROADCAST_NOT_LIVE: text('The webinar has not started yet.'),
}
