import { text } from '@/lib/language/translate'
import { appParams } from '@/lib/settings/appParams'
import type { VerifiedFetch } from '../human-verification/VerifiedFetch'
import { postVerified, type DoorAnswer } from '../session/doorRequest'
import type { SignInContext } from '../session/signInContext'

/** Posts to one of the password routes, which need no cookies. */
export const postRecovery = (path: string, body: object, verifiedFetch: VerifiedFetch): Promise<DoorAnswer> =>
  postVerified(`${appParams.apiUrl}/auth/${path}`, body, verifiedFetch)

/** Asks for the email with a reset link and code. `captured`: the platform kept the email back instead of sending it. */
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
