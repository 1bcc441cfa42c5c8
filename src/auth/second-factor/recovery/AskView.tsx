/*
 * Shows the opening step of a phone recovery: a human check, the button that requests the email,
 * and a way over to entering a code already held. It keeps no progress itself. Presses go to the
 * recovery model, and the state that comes back as props sets the button's label and the alert.
 */
import { useRef } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { SubmitButton } from '../../form/SubmitButton'
import { DoorLinkButton } from '../../frame/DoorLink'
import { HumanVerificationWidget } from '../../human-verification/HumanVerificationWidget'
import { StepFooter } from '../shared/StepFooter'
import { RecoveryAlert } from './RecoveryAlert'
import type { RecoveryViewProps } from './RecoveryViewProps'

/** Explains what replacing a phone takes, and begins it. */
export function AskView({ recovery, state, verification }: RecoveryViewProps) {
  const t = useTranslation()
  const button = useRef<HTMLButtonElement>(null)
  // Limited to the request, though the model refuses a second operation while one of any kind
  // runs.
  const isSending = state.busyWith === 'request'
  return (
    <>
      <div>
        <p className="text-muted-foreground">{t('Nothing is sent until you press the button.')}</p>
        <HumanVerificationWidget turnstile={verification} className="mt-4" retryFocusRef={button} />
      </div>
      <RecoveryAlert alert={state.alert} />
      <SubmitButton
        ref={button}
        type="button"
        data-recovery-focus="first"
        isBusy={isSending}
        onClick={() => void recovery.request()}
      >
        {isSending ? t('Sending…') : t('Email me a recovery link')}
      </SubmitButton>
      <StepFooter back={t('Back')} onBack={recovery.back}>
        <DoorLinkButton onClick={recovery.resume}>{t('I already have a recovery code')}</DoorLinkButton>
      </StepFooter>
    </>
  )
}
