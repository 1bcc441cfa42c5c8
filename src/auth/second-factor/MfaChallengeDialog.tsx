import { AuthenticatorChallengeStep } from './authenticator/AuthenticatorChallengeStep'
import { SmsMfaStep } from './phone/SmsMfaStep'
import type { MfaStepProps } from './shared/MfaStepProps'

export type MfaChallengeDialogProps = MfaStepProps

/** Takes a page's challenge to its end: signed in, expired, dismissed, or on to recovery. Key it by the challenge's id. */
export function MfaChallengeDialog(props: MfaChallengeDialogProps) {
  const { challenge } = props
  if (challenge.method === undefined) return <SmsMfaStep {...props} />
  return <AuthenticatorChallengeStep {...props} challenge={challenge} />
}
