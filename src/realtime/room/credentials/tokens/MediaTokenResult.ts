import type { MediaUid } from '@protocol/mediaUids'

/** Refusals that callers act on. The server may send others. */
type MediaTokenRefusalCode =
  | 'ROOM_NOT_STARTED'
  | 'ADMISSION_GRANT_REQUIRED'
  | 'WAITING_ROOM_REQUIRED'
  | 'WEBINAR_BROADCAST_NOT_LIVE'
  | 'WEBINAR_OCCURRENCE_ACTIVE'
  | 'MEETING_LOCKED'
  | 'ROOM_DELETED'
  | 'ROOM_PASSWORD_REQUIRED'
  | 'PARTICIPANT_ID_IN_USE'
  | 'REGISTRATION_SEAT_IN_USE'
  | 'visit_identity_unknown'
  | 'visit_identity_unknown_manager'
  | 'visit_presence_pending'
  | 'WEBINAR_REGISTRATION_NOT_APPROVED'
  | 'WEBINAR_REGISTRATION_REQUIRED'
  | 'PARTICIPANT_BANNED'
  | 'PARTICIPANT_RECENTLY_REMOVED'
  | 'visit_ended'
  | 'ACCOUNT_SESSION_ENDED'

export interface MediaToken {
  token: string
  appId: string | null
  uid: MediaUid
  mediaChannel: string
  admissionGrant: string | null
  admissionSessionId: string | null
  code: null
  err: null
}

/** No token. Without an answer of the server `status` is 0 and `code` null. */
export interface MediaTokenRefusal {
  token: null
  appId: null
  uid: null
  admissionGrant: null
  code: MediaTokenRefusalCode | (string & {}) | null
  reason: string | null
  /** The registration's seat has moved to another device. */
  seatMoved: boolean
  status: number
  /** How long the server asks to wait. */
  retryAfterMs: number | null
  recoverySessionId: string | null
  clinicSelectionRequired: boolean
  registrationRefusal: string | null
  registrationEmailsEnabled: boolean | undefined
  clinics: Record<string, unknown>[]
  err: string
}

export type MediaTokenResult = MediaToken | MediaTokenRefusal
