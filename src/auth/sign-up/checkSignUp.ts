import type { FormFault } from '@/components/forms/useForm'
import { text } from '@/lib/language/translate'
import { checkEmail, SHORTEST_PASSWORD } from '../form/doorChecks'

/** "account": a new one with its own email. "invite": a new one for an invited email. "signin": the invited account exists. */
export type SignUpMode = 'account' | 'invite' | 'signin'

export interface SignUpValues {
  readonly name: string
  readonly email: string
  readonly password: string
  readonly confirmPassword: string
  readonly acceptedTerms: boolean
  readonly ageConfirmed: boolean
}

function checkExistingAccount({ password }: SignUpValues): FormFault | null {
  return password ? null : { field: 'password', message: text('Password is required') }
}

/** The form's first fault, from top to bottom; null if it can be sent. */
export function checkSignUp(values: SignUpValues, mode: SignUpMode): FormFault | null {
  if (mode === 'signin') return checkExistingAccount(values)
  const { name, email, password, confirmPassword, acceptedTerms, ageConfirmed } = values
  const nameLength = name.trim().length
  if (nameLength < 2 || nameLength > 50) {
    return { field: 'name', message: text('Enter your full name, 2 to 50 characters.') }
  }
  const emailFault = mode === 'account' ? checkEmail(email) : null
  if (emailFault) return emailFault
  if (password !== confirmPassword) {
    return { field: 'confirmPassword', message: text('Passwords do not match') }
  }
  if (password.length < SHORTEST_PASSWORD) {
    return { field: 'password', message: text('Password must be at least 10 characters') }
  }
  if (acceptedTerms && ageConfirmed) return null
  return {
    field: ageConfirmed ? 'acceptedTerms' : 'ageConfirmed',
    message: text('Please confirm you are 18 or older and accept the Terms of Service and Privacy Policy.'),
  }
}
