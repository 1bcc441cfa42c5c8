import { text } from '@/lib/language/translate'
import { appParams } from '@/lib/settings/appParams'
import { isHumanVerificationError } from '../humanVerification/HumanVerificationError'
import type { VerifiedFetch } from '../humanVerification/VerifiedFetch'
import { DoorUnreachableError, parseRecord, patientFetch, type DoorAnswer } from '../session/doorRequest'
import type { SignInContext } from '../session/signInContext'

/** Posts to one of the password routes, which need no cookies. */
export async function postRecovery(
  path: string,
  body: object,
  verifiedFetch: VerifiedFetch,
): Promise<DoorAnswer> {
  const request: RequestInit = {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
  }
  const url = `${appParams.apiUrl}/auth/${path}`
  const response = await verifiedFetch(url, request, patientFetch).catch((error: unknown) => {
    throw isHumanVerificationError(error) ? error : new DoorUnreachableError(error)
  })
  const raw = await response.text().catch(() => '')
  return { response, raw, data: parseRecord(raw) }
}

/** Asks for the e-mail with a reset link and code. `captured`: the platform kept the e-mail back instead of sending it. */
export async function requestPasswordReset(
  verifiedFetch: VerifiedFetch,
  { email, returnTo, roleInvite }: SignInContext,
): Promise<{ captured: boolean }> {
  const { response, data } = await postRecovery('recovery', { email, returnTo, roleInvite }, verifiedFetch)
  if (!response.ok) {
    const message = typeof data.message === 'string' ? data.message : ''
    throw new Error(message || text('We could not send the email. Please try again.'))
  }
  return { captured: data.delivery === 'capture' }
}
