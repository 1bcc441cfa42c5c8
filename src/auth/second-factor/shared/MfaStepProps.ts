import type { AuthSessionOptions } from '@/lib/session/authSessionRequests'
import type { MfaSignInResult } from '../challenge/codes'
import type { ShownChallenge } from '../challenge/MfaChallenge'

/** What a page gives to the step that proves a second factor, and the ways out of it. */
export interface MfaStepProps {
  challenge: ShownChallenge
  authSessionOptions: AuthSessionOptions
  /** The session of somebody who is signed in already and adds a phone. */
  authToken?: string
  onSignedIn: (result: MfaSignInResult) => Promise<void>
  onExpired: () => void
  onDismiss?: () => void
  /** Any other failure of a text or a code, for pages that have an answer of their own. */
  onFailure?: (error: unknown) => void
  onRecovery?: () => void
}
