export type HandoffStatus =
  | 'pending'
  | 'waiting'
  | 'hosting'
  | 'reconnecting'
  | 'patient_choice'
  | 'patient_retry'
  | 'patient_ending'
  | 'expired'
  | 'cancelled'
  | 'ended'

/** A doctor's request for a specialist, as the people in the visit see it. */
export interface WarmHandoff {
  handoffId: string
  status: HandoffStatus
  /** The mail to the specialists is not confirmed yet. */
  notificationPending?: boolean
  patientRequested?: boolean
  reopenCount?: number
  /** The specialist was let in, and has not arrived yet. */
  admitted?: boolean
  /** The doctor had left the patient alone by the time that the request ended. */
  doctorLeft?: boolean
}

/** Somebody in the call whom the doctor can name as the patient. */
export interface HandoffPatient {
  participantId: string
  name: string
  ambiguous: boolean
  ambiguousReason?: 'reconnecting' | 'same_name'
}

export interface HandoffPatients {
  patients: HandoffPatient[]
  sessionId: string
}

export const HANDOFF_OUTCOMES = [
  'Completed',
  'Claimed after a drop',
  'Cancelled',
  'Expired unclaimed',
  'Ended after a drop',
  'In progress',
] as const

export type HandoffOutcome = (typeof HANDOFF_OUTCOMES)[number]

export interface HandoffHistoryEvent {
  type: string
  at: string
  actorName?: string
  specialistName?: string
  reason?: string
  /** Only for the type "earlier_state". */
  status?: string
  claimedAt?: string
}

export interface HandoffHistoryRequest {
  id: string
  roomId: string
  roomName: string
  doctorId: string
  doctorName: string
  patientName: string
  specialistName: string
  sessionId: string
  requestedAt: string
  status: HandoffStatus
  outcome?: HandoffOutcome
  /** The request expired after a specialist had joined: nobody claimed it in their place. */
  replacementExpired: boolean
  /** False when earlier events were not recorded. */
  complete: boolean
  /** Oldest first. */
  events: readonly HandoffHistoryEvent[]
}

export interface HandoffFacets {
  doctors: { id: string; name: string }[]
  rooms: { id: string; name: string; doctorId: string }[]
  specialists: string[]
}

export interface HandoffHistoryPage {
  requests: HandoffHistoryRequest[]
  nextCursor?: string
  timezone?: string
  facets?: HandoffFacets
}

export type PatientChoice = 'telehealth:patient-request-specialist' | 'telehealth:patient-end-visit'

interface PatientChoiceRequest {
  payload: { requestId: string; handoffId: string }
  answer: { ok?: boolean; code?: string; retryable?: boolean }
}

export interface ClinicRoomRequests {
  'telehealth:patient-request-specialist': PatientChoiceRequest
  'telehealth:patient-end-visit': PatientChoiceRequest
  'telehealth:patient-eligibility': { payload: object; answer: { eligible?: boolean; code?: string } }
}

export interface ClinicRoomNotices {
  /** Tells pages to read the request again. */
  'telehealth:handoff-changed': undefined
}
