/*
 * Renders one button whose click calls `onBack`, so leaving is up to the parent; the panel holds
 * no state of its own.
 */
import type { AuthSessionOptions } from '@/lib/session/authSessionRequests'
import type { MfaChallenge } from '../mfa/MfaChallenge'

export interface MfaRecoveryPanelProps {
  challenge: string
  initialCode: string
  authSessionOptions: AuthSessionOptions
  onCodeChange: (code: string) => void
  onEnroll: (challenge: MfaChallenge) => void
  onExpired: () => void
  onBack: () => void
}

export function MfaRecoveryPanel({ onBack }: MfaRecoveryPanelProps) {
  return <button onClick={onBack}>Back</button>
}
