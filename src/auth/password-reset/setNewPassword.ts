import type { FormFault } from '@/components/forms/useForm'
import { text } from '@/lib/language/translate'
import { SHORTEST_PASSWORD } from '../form/doorChecks'
import type { VerifiedFetch } from '../human-verification/VerifiedFetch'
import { postRecovery } from './requestPasswordReset'

export interface NewPassword {
  readonly email: string
  readonly password: string
  readonly confirmPassword: string
  /** The proof from the email: its code, or the token of its link. */
  readonly proof: { readonly code: string } | { readonly resetToken: string }
}

/** The form's first fault; null if it can be sent. */
export function checkNewPassword({ email, password, confirmPassword, proof }: NewPassword): FormFault | null {
  if (!email) {
    return { field: 'email', message: text('Please enter the email address you used to sign up.') }
  }
  if ('code' in proof && !/^\d{6}$/.test(proof.code)) {
    return { field: 'code', message: text('Reset code must be 6 digits.') }
  }
  if (password.length < SHORTEST_PASSWORD) {
    return { field: 'password', message: text('Password must be at least 10 characters.') }
  }
  return password === confirmPassword
    ? null
    : { field: 'confirmPassword', message: text('Passwords do not match.') }
}

/** Whether a mailed link still works, and sets the first password. Null if that is unknown. */
export async function lookUpResetLink(
  email: string,
  resetToken: string,
): Promise<'first-password' | 'new-password' | 'link-invalid' | null> {
  const answer = await postRecovery('recoveryLink', { email, resetToken }, fetch).catch(() => null)
  if (!answer) return null
  const { response, data } = answer
  if (!response.ok) return data.code === 'RESET_LINK_INVALID' ? 'link-invalid' : null
  return data.isFirstPassword === true ? 'first-password' : 'new-password'
}

/**
 * Sets the password. "closed": it was set, but nobody can sign in to the account now. "link-invalid":
 * the link is spent, and a fresh one can be asked for.
 */
export async function setNewPassword(
  { email, password, proof }: NewPassword,
  verifiedFetch: VerifiedFetch,
): Promise<'done' | 'closed' | 'link-invalid'> {
  const isLink = 'resetToken' in proof
  const path = isLink ? 'recoveryWithToken' : 'recoveryWithCode'
  const { response, data } = await postRecovery(path, { email, ...proof, password }, verifiedFetch)
  if (response.ok) return data.isClosed === true ? 'closed' : 'done'
  if (isLink && data.code === 'RESET_LINK_INVALID') return 'link-invalid'
  if (isLink && response.status === 404) {
    throw new Error(
      text('This reset link is temporarily unavailable. Try again or use the code from your email.'),
    )
  }
  const message = typeof data.message === 'string' ? data.message : ''
  throw new Error(message || text('Unable to reset password. Please try again.'))
}
