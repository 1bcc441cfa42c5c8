/*
 * Shows one of two layouts, picked by step.isEnrolling: the numbered setup with the key and the QR
 * address, or a short prompt for a code. Both sit inside AuthenticatorForm and hand the same step
 * object to the field and the button, so what is typed and what is sent share one state, and
 * submitting the form runs step.submitCode.
 */
import { useTranslation } from '@/lib/language/translate'
import type { AuthenticatorChallenge } from '../challenge/MfaChallenge'
import { StepHeader } from '../shared/StepHeader'
import { CodeField, AuthenticatorForm, VerifyButton } from './CodeEntry'
import { AuthenticatorSetupSteps } from './setup/AuthenticatorSetupSteps'
import type { AuthenticatorStep } from './useAuthenticatorStep'

export interface AppCodeEntryProps {
  step: AuthenticatorStep
  challenge: AuthenticatorChallenge
}

/** Takes the code of an authenticator app, which is set up first where there is none. */
export function AppCodeEntry({ step, challenge }: AppCodeEntryProps) {
  const t = useTranslation()
  // The field and the button go in as ready elements, so the setup can place them in separate
  // steps without knowing the step state.
  if (step.isEnrolling) {
    return (
      <AuthenticatorForm step={step}>
        <StepHeader title={t('Set up your authenticator app')} />
        <AuthenticatorSetupSteps
          setupUri={challenge.setupUri}
          setupKey={challenge.setupKey}
          codeInput={<CodeField step={step} isInSetup />}
          verifyButton={<VerifyButton step={step} />}
        />
      </AuthenticatorForm>
    )
  }
  return (
    <AuthenticatorForm step={step}>
      <StepHeader
        title={t('Let’s make sure it’s you')}
        intro={t('Open your authenticator app and type the 6-digit code it shows for Halvo Studio.')}
      />
      <CodeField step={step} />
      <VerifyButton step={step} />
    </AuthenticatorForm>
  )
}
