import { recordOf, textOf } from '@protocol/fields'
import { requestJson } from '@/lib/api/requestJson'
import { text } from '@/lib/language/translate'
import { getLiveAdmissionGrant } from '@/realtime/room/credentials/admissionGrants'
import { getTelehealthVisitRoom } from '@/realtime/room/credentials/clinic/telehealthVisitRoom'

/** Where a clinic's requests for a specialist are mailed to, and who decides it. */
export interface HandoffEmailSettings {
  applicable?: boolean
  email?: string
  defaultEmail?: string
  canEdit?: boolean
  isOwnAgency?: boolean
  locked?: boolean
  source?: string
}

export const HANDOFF_EMAIL_QUERY_KEY = ['telehealthHandoffEmail']

const HANDOFF_EMAIL_ERROR_MESSAGES = new Map([
  ['handoff_email_locked', text('Your agency manages this address. Ask them to allow changes.')],
  ['invalid_email', text('Enter one valid email address.')],
  ['use_agency_default', text('This account uses the agency default. Change it in the agency portal.')],
  ['account_owner_required', text('Only the account owner can change this address.')],
])

/** The grant of a visit, for a request from inside it; without a room, that of this tab's visit. */
function buildHandoffEmailHeaders(visitRoomId = getTelehealthVisitRoom()): Record<string, string> {
  const grant = visitRoomId && getLiveAdmissionGrant(visitRoomId)
  return grant ? { 'X-Halvo-Admission': grant } : {}
}

/** A request about a clinic's hand-offs. */
const handoffEmailRequest = <Answer>(
  path: string,
  { visitRoomId, ...request }: { method?: string; body?: unknown; visitRoomId?: string } = {},
) =>
  requestJson<Answer>(path, {
    ...request,
    headers: buildHandoffEmailHeaders(visitRoomId),
    fallbackText: text('Request failed'),
  })

const PATH = '/telehealth/handoff-email'

type Answer = { settings?: HandoffEmailSettings }

export const fetchHandoffEmail = () => handoffEmailRequest<Answer>(PATH)

/** Null goes back to the agency's default. */
export const saveHandoffEmail = (customEmail: string | null) =>
  handoffEmailRequest<Answer>(PATH, { method: 'PUT', body: { customEmail } })

/** A failed save as an English sentence. */
export function describeHandoffEmailError(error: unknown): string {
  const { code, message } = recordOf(error)
  return (
    HANDOFF_EMAIL_ERROR_MESSAGES.get(textOf(code)) ??
    (textOf(message) || text('Could not save the handoff email.'))
  )
}
