/*
 * Sends the requests about warm hand-offs and puts their failures into words. The JSON calls share
 * one helper, which adds the common path prefix and a fallback text; the CSV export adds both
 * itself, because it fetches a file. Some paths hang below a visit, others below a claim link.
 * Failures reach the callers as thrown errors, and failureOf brings these into one shape, on which
 * the sentences at the end are built.
 */
import type { HandoffHistoryPage, HandoffPatients, WarmHandoff } from '@protocol/clinic'
import { ApiError } from '@/lib/api/ApiError'
import { type JsonRequest, requestFile, requestJson } from '@/lib/api/requestJson'
import { type HandoffFilters, handoffHistoryPath } from '@/lib/api/resources/handoffHistoryPath'
import { text } from '@/lib/language/translate'
import { getRegistrationDeviceId } from '@/realtime/room/credentials/registration/registrationDevice'

/**
 * The fallback text stands after the spread, so a caller's request cannot replace it.
 */
const warmHandoffRequest = <Answer>(path: string, request: JsonRequest = {}) =>
  requestJson<Answer>(`/telehealth${path}`, { ...request, fallbackText: text('Request failed') })

const visitPath = (visitId: string) => `/visits/${encodeURIComponent(visitId)}/warm-handoff`
/**
 * The id comes out of the claim page's address. Encoding keeps it within one segment of the path:
 * "a/b" becomes "a%2Fb".
 */
const claimPath = (handoffId: string) => `/warm-handoff-claims/${encodeURIComponent(handoffId)}`

/**
 * The hand-off can be missing or null even in a successful answer, so readers have to check for
 * it.
 */
type HandoffAnswer = { handoff?: WarmHandoff | null }

/** Guests have no session, and show the room's grant instead. */
export const getWarmHandoff = (visitId: string, grant: string | null, signal: AbortSignal) =>
  warmHandoffRequest<HandoffAnswer>(visitPath(visitId), {
    signal,
    headers: grant ? { 'X-Halvo-Admission': grant } : {},
  })

export const listHandoffPatients = (visitId: string, signal: AbortSignal) =>
  warmHandoffRequest<HandoffPatients>(`${visitPath(visitId)}/patients`, { signal })

/**
 * Carries the people on offer along with the choice, so that the request also records what the
 * doctor chose from.
 */
export interface SpecialistWish {
  patientParticipantId: string
  patientSessionId: string
  /** Everybody whom the doctor was offered. */
  patientChoiceIds: string[]
  /**
   * Has to stay the same when a request is repeated after a lost answer. With a new id the repeat
   * would look like a second request.
   */
  requestId: string
}

/**
 * The limits are narrowed to the signal and the timeout, so the type keeps callers from passing
 * another method or body.
 */
export const requestWarmHandoff = (
  visitId: string,
  wish: SpecialistWish,
  limits: Pick<JsonRequest, 'signal' | 'timeoutMs'>,
) => warmHandoffRequest<HandoffAnswer>(visitPath(visitId), { ...limits, method: 'POST', body: wish })

/**
 * Takes no signal, so a caller cannot abort the cancelling once it is under way.
 */
export const cancelWarmHandoff = (visitId: string, handoffId: string) =>
  warmHandoffRequest<HandoffAnswer>(`${visitPath(visitId)}/${encodeURIComponent(handoffId)}/cancel`, {
    method: 'POST',
  })

/**
 * Every field may be absent. openClaim takes a missing view for an ended request, and the page has
 * wordings for a missing doctor or room name.
 */
export interface ClaimView {
  /** "claimed", "ended", or another word while the request is open. */
  view?: string
  doctorName?: string
  roomName?: string
}

/**
 * Looks at the request without taking it. Taking it needs claimWarmHandoff, with a name or with
 * the secret of an earlier claim.
 */
export const getWarmHandoffClaim = (handoffId: string, signal: AbortSignal) =>
  warmHandoffRequest<ClaimView>(claimPath(handoffId), { signal })

interface ClaimAnswer {
  roomId: string
  claimantName?: string
  handoffId: string
  /**
   * Proof of the claim. Sent back later in place of a name, it lets the same browser resume what
   * it holds.
   */
  claimSecret?: string
  /** The stored claim still holds. */
  resume?: boolean
}

/** Claims the request for this browser: the claim's secret opens the visit to no other one. */
export const claimWarmHandoff = (handoffId: string, body: { name?: string; claimSecret?: string }) =>
  warmHandoffRequest<ClaimAnswer>(`${claimPath(handoffId)}/claim`, {
    method: 'POST',
    body: { ...body, registrationDevice: getRegistrationDeviceId() },
  })

/** A page of the requests that the user may read, newest first; `before` is the cursor of the page before. */
export const fetchHandoffHistory = (before: string | undefined, filters: HandoffFilters) =>
  warmHandoffRequest<HandoffHistoryPage>(handoffHistoryPath({ before, ...filters }))

/**
 * Builds its path with the same helper as the list, so the filters work alike in both. It passes
 * no cursor, so the export does not depend on the page on display.
 */
export const exportHandoffHistoryCsv = (filters: HandoffFilters): Promise<Blob> =>
  requestFile(`/telehealth${handoffHistoryPath({ ...filters, export: 'csv' })}`, {
    fallbackText: text('Export failed'),
  })

/** The code and status of a failed request; status 0 when no answer came. */
export const failureOf = (error: unknown): { code?: string; status: number; retryable: boolean } =>
  error instanceof ApiError
    ? { code: error.code, status: error.status, retryable: error.payload.retryable === true }
    : { status: 0, retryable: false }

export const SOMETHING_WENT_WRONG = text('Something went wrong. Try again in a moment.')
/**
 * Serves the code "auth_required" as well as a bare 401, so both read the same. NO_ACCESS does
 * this for "telehealth_join_denied" and 403.
 */
const SIGN_IN_AGAIN = text('Please sign in again to request a specialist.')
const NO_ACCESS = text('You do not have access to request a specialist in this room.')

/**
 * Codes are strings and statuses are numbers, and a Map keeps "401" and 401 apart, so both fit in
 * one table. The key type admits undefined so that a failure without a code can be looked up as it
 * is.
 */
const ERROR_MESSAGES: ReadonlyMap<string | number | undefined, string> = new Map<string | number, string>([
  [
    'handoff_email_not_configured',
    text('No handoff email is set up for this account yet. Add one in Settings, or ask your administrator.'),
  ],
  ['handoff_email_failed', text('We could not send the handoff email. Try again in a moment.')],
  [
    'handoff_receipt_unavailable',
    text('Specialist requests are temporarily unavailable. Please try again later.'),
  ],
  [
    'handoff_notification_unconfirmed',
    text('The specialist notification is still being checked. Please keep this call open.'),
  ],
  ['room_not_live', text('This call is not live anymore.')],
  ['doctor_not_present', text('Join the call before choosing the patient.')],
  ['patient_confirmation_required', text('Choose and confirm the patient first.')],
  ['patient_client_outdated', text('Reload the page to choose and confirm the patient.')],
  [
    'invalid_patient_choices',
    text('The people in the call could not be checked. Refresh people and try again.'),
  ],
  ['patient_selection_changed', text('The call changed. Refresh people and choose the patient again.')],
  [
    'patient_already_confirmed',
    text('A different patient was already confirmed for this request. Check the call before trying again.'),
  ],
  [
    'patient_name_ambiguous',
    text('Someone else has this name or may be reconnecting. Refresh people and check again.'),
  ],
  ['room_not_found', text('This room could not be found.')],
  ['not_a_visit_room', text('Request Specialist is only available in clinic visit rooms.')],
  ['telehealth_disabled', text('Clinic visits are not enabled for this account.')],
  ['auth_required', SIGN_IN_AGAIN],
  ['telehealth_join_denied', NO_ACCESS],
  ['warm_handoff_room_in_use', text('This room is already in use for a specialist handoff.')],
  ['handoff_not_found', text('This request has already ended.')],
  [
    'meeting_sockets_unavailable',
    text('People in the call are temporarily unavailable. Try again in a moment.'),
  ],
  ['handoff_request_failed', SOMETHING_WENT_WRONG],
  ['handoff_cancel_failed', text('We could not cancel the request. Try again in a moment.')],
  [401, SIGN_IN_AGAIN],
  [403, NO_ACCESS],
])

/** A failed request in an English sentence, by its code, else by its status. */
export function warmHandoffErrorMessage(error: unknown): string {
  const { code, status } = failureOf(error)
  // The code wins because it says more than the status. A 403 with an unlisted code still gets the
  // sentence about access, while an unlisted 500, or status 0 when no answer came, falls through
  // to the general one.
  return ERROR_MESSAGES.get(code) ?? ERROR_MESSAGES.get(status) ?? SOMETHING_WENT_WRONG
}
