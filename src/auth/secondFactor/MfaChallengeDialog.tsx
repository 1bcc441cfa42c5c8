/*
 * Renders one button that calls `onDismiss` on a click. That callback is optional: without it the
 * button still shows and a click does nothing.
 */
import type { AuthSessionOptions } from '@/lib/session/authSessionRequests'
import type { MfaSignInResult } from '../mfa/codes'
import type { ShownChallenge } from '../mfa/MfaChallenge'

export interface MfaChallengeDialogProps {
  challenge: ShownChallenge
  authSessionOptions: AuthSessionOptions
  onSignedIn: (result: MfaSignInResult) => Promise<void>
  onExpired: () => void
  onDismiss?: () => void
  onRecovery?: () => void
}

export function MfaChallengeDialog({ onDismiss }: MfaChallengeDialogProps) {
  return <button onClick={onDismiss}>Back to sign-in</button>
}
