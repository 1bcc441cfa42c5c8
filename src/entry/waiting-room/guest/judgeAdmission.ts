import type { AdmissionResponse } from '@protocol/room/waitingRoom'
import { text } from '@/lib/language/translate'

/** The state of a guest who wants in. */
export type WaitingRoomGuestStatus =
  | 'idle'
  | 'connecting'
  | 'waiting-for-session'
  | 'waiting'
  | 'locked'
  | 'moved'
  | 'registration-pending'
  | 'registration-waitlisted'
  | 'admitted'
  | 'denied'
  | 'visit-ended'
  | 'visit-proof-mismatch'
  | 'closed'
  | 'rate_limited'

const ENDS: readonly WaitingRoomGuestStatus[] = [
  'admitted',
  'denied',
  'visit-ended',
  'visit-proof-mismatch',
  'closed',
  'rate_limited',
]

/** Whether the waiting is over, one way or another. */
export const isWaitingOver = (status: WaitingRoomGuestStatus): boolean => ENDS.includes(status)

/** Refusals that may lift by themselves: the guest goes on asking. */
const HOLDS: Readonly<Record<string, WaitingRoomGuestStatus>> = {
  MEETING_LOCKED: 'locked',
  meeting_moved: 'moved',
  registration_pending: 'registration-pending',
  registration_waitlisted: 'registration-waitlisted',
}

const VISIT_ENDS: Readonly<Record<string, WaitingRoomGuestStatus>> = {
  visit_ended: 'visit-ended',
  visit_proof_mismatch: 'visit-proof-mismatch',
}

interface Denial {
  reason: string
  code: string | null
  /** The id of the refusal. The guest sends it when asking again. */
  eventId: string | null
}

export interface AdmissionVerdict {
  status: WaitingRoomGuestStatus
  denial: Denial | null
  registrationEmailsEnabled: boolean | null
}

/** What an answer of the host, or of the door, means for the guest. */
export function judgeAdmission(response: AdmissionResponse): AdmissionVerdict {
  const { admitted, code = '', reason, eventId } = response
  const { registrationEmailsEnabled = null } = response
  const visitEnd = VISIT_ENDS[code]
  if (visitEnd) return { status: visitEnd, denial: null, registrationEmailsEnabled: null }
  if (admitted) return { status: 'admitted', denial: null, registrationEmailsEnabled: null }
  const hold = HOLDS[code]
  if (hold) return { status: hold, denial: null, registrationEmailsEnabled }
  const denial = {
    reason: reason || text('The host has denied your request to join.'),
    code: code || null,
    eventId: eventId || null,
  }
  return { status: 'denied', denial, registrationEmailsEnabled }
}
