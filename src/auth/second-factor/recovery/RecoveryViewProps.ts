import type { HumanVerification } from '../../human-verification/useHumanVerification'
import type { PhoneRecovery, PhoneRecoveryState } from './PhoneRecovery'

/** What the views of the recovery panel get. */
export interface RecoveryViewProps {
  readonly recovery: PhoneRecovery
  readonly state: PhoneRecoveryState
  readonly verification: HumanVerification
}
