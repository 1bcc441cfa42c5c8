/*
 * Gives the recovery views one shape of props: the model to call and its state.
 */
import type { HumanVerification } from '../../human-verification/useHumanVerification'
import type { PhoneRecovery, PhoneRecoveryState } from './PhoneRecovery'

export interface RecoveryViewProps {
  readonly recovery: PhoneRecovery
  readonly state: PhoneRecoveryState
  readonly verification: HumanVerification
}
