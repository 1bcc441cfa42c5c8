import { type AnyRecord, textOf } from '@protocol/fields'
import { isEndedWebinarStatus } from '@/entry/event-gate/admissionPolling'
import { doorRefusalScreen } from '@/entry/links/refusals/refusalScreens'
import { type Reply, requestReply } from '@/lib/api/requestJson'
import { registrationDeviceFields } from '@/realtime/room/credentials/registration/registrationDevice'
import { readRoomPasswordToken } from '@/realtime/room/credentials/roomPassword'
import type { ViewerIdentity } from '../identity/viewerCredentials'

const ADMISSION_TIMEOUT_MS = 15_000

export interface AdmissionRequest extends ViewerIdentity {
  name: string
  registrationToken: string
  admissionToken?: string | null
  /** Keeps the place in the queue. */
  waitingPass: string
}

/** Asks for a seat, or keeps the one that this page has. Throws only when no answer came. */
export function requestAdmission(request: AdmissionRequest, signal: AbortSignal): Promise<Reply> {
  const { roomId, viewerSessionId, name, email, registrationToken, admissionToken } = request
  const body = {
    viewerSessionId,
    name: name || 'Viewer',
    email,
    registrationToken: registrationToken || undefined,
    ...registrationDeviceFields(registrationToken),
    webinarId: request.webinarId || undefined,
    roomPasswordToken: readRoomPasswordToken(roomId) ?? undefined,
    viewerAdmissionToken: admissionToken || undefined,
    viewerWaitingPass: (!admissionToken && request.waitingPass) || undefined,
  }
  const path = `/webinar-viewer/${encodeURIComponent(roomId)}/admit`
  return requestReply(path, { method: 'POST', body, signal, timeoutMs: ADMISSION_TIMEOUT_MS })
}

/** Why somebody waits who will get in without doing anything. */
export type WaitReason =
  | 'not-started'
  | 'switched-off'
  | 'paused'
  | 'starting'
  | 'not-let-in'
  | 'locked'
  | 'full'
  | 'letting-in'

/** A room that is switched off starts for nobody, but may be switched on again. */
export const isSwitchedOff = ({ reason }: { reason?: unknown }): boolean => reason === 'room_switched_off'

/** What an admission answer means. The waiting room and the Viewer each act on it in their own way. */
export type Verdict =
  | { is: 'admitted' | 'ended' | 'seat-in-use' | 'password' | 'sign-in' | 'unknown' }
  | { is: 'waiting'; reason: WaitReason }
  /** `screen` is a kind of the registration state card. */
  | { is: 'refused'; screen: string }

const waiting = (reason: WaitReason): Verdict => ({ is: 'waiting', reason })
const refused = (screen: string): Verdict => ({ is: 'refused', screen })

const VERDICTS = new Map<unknown, Verdict>([
  ['WEBINAR_ENDED', { is: 'ended' }],
  ['REGISTRATION_SEAT_IN_USE', { is: 'seat-in-use' }],
  ['ROOM_PASSWORD_REQUIRED', { is: 'password' }],
  ['PRIVACY_AUTH_REQUIRED', { is: 'sign-in' }],
  ['WEBINAR_BROADCAST_NOT_LIVE', waiting('not-started')],
  ['WEBINAR_WAITING_ROOM_REQUIRED', waiting('not-let-in')],
  ['MEETING_LOCKED', waiting('locked')],
  ['WEBINAR_CAPACITY_REACHED', waiting('full')],
  ['SERVER_BUSY', waiting('letting-in')],
  ['WEBINAR_CANCELLED', refused('event-cancelled')],
  ['EVENT_CANCELLED', refused('event-cancelled')],
  ['WEBINAR_EVENT_MISMATCH', refused('event-not-found')],
  ['WEBINAR_MOVED', refused('link-invalid')],
  ['WEBINAR_ROOM_NOT_FOUND', refused('event-not-found')],
  ['EVENT_NOT_PUBLISHED', refused('event-not-found')],
  ['WEBINAR_REGISTRATION_REQUIRED', refused('registration-required')],
  ['PARTICIPANT_BANNED', refused('banned')],
  ['PARTICIPANT_RECENTLY_REMOVED', refused('recently-removed')],
])

export function judgeViewerAdmission({ status, body }: Pick<Reply, 'status' | 'body'>): Verdict {
  const answer: AnyRecord = body ?? {}
  const { code, registrationRefusal } = answer
  if (isEndedWebinarStatus(answer.status)) return { is: 'ended' }
  if (status < 300 && answer.admitted === true) return { is: 'admitted' }
  if (code === 'WEBINAR_REGISTRATION_NOT_APPROVED' || textOf(registrationRefusal))
    return refused(doorRefusalScreen('WEBINAR_REGISTRATION_NOT_APPROVED', registrationRefusal))
  if (status === 202 && answer.status === 'starting') return waiting('starting')
  if (isSwitchedOff(answer)) return waiting('switched-off')
  if (answer.reason === 'stream_paused') return waiting('paused')
  return VERDICTS.get(code) ?? (status === 202 ? waiting('not-started') : { is: 'unknown' })
}

/** The host may still say yes: the page goes on asking. */
export const isAwaitingApproval = (screen: string): boolean =>
  screen === 'registration-pending' || screen === 'registration-waitlisted'

/** Whether the server asks everybody to come back a little later. */
export const isBusyStatus = (status: number): boolean => status === 429 || status === 503
