/*
 * Takes the code of an earlier request and has the model look it up. The field is controlled:
 * typing goes through paste, which cuts and stores it, and submitting checks what is stored. A
 * code that is malformed or expired shows its error at the field, other failures in the alert.
 */
import { useTranslation } from '@/lib/language/translate'
import { DoorField } from '../../form/DoorField'
import { SubmitButton } from '../../form/SubmitButton'
import { StepFooter } from '../shared/StepFooter'
import { LONGEST_PASTE } from './PhoneRecovery'
import { RecoveryAlert } from './RecoveryAlert'
import type { RecoveryViewProps } from './RecoveryViewProps'

/** Finds an earlier request by the code that somebody kept. */
export function ResumeView({ recovery, state }: RecoveryViewProps) {
  const t = useTranslation()
  // Locks the field and refuses Back during a check, matching the model, which ignores both then.
  const isChecking = state.busyWith === 'status'
  return (
    <form
      noValidate
      className="flex flex-col gap-5"
      onSubmit={(event) => {
        // Otherwise the browser would submit the form itself and load a new page.
        event.preventDefault()
        void recovery.checkStatus()
      }}
    >
      <DoorField
        name="recovery-code"
        type="text"
        autoComplete="off"
        autoCapitalize="off"
        autoCorrect="off"
        spellCheck={false}
        maxLength={LONGEST_PASTE}
        data-recovery-focus="first"
        className="font-mono"
        label={t('Recovery code')}
        error={state.fieldError && t(state.fieldError)}
        value={state.pasted}
        readOnly={isChecking}
        onChange={(event) => recovery.paste(event.target.value)}
      />
      <RecoveryAlert alert={state.alert} />
      <SubmitButton isBusy={isChecking}>{isChecking ? t('Checking…') : t('Check status')}</SubmitButton>
      <StepFooter back={t('Back')} onBack={recovery.leaveResume} isBackRefused={isChecking} />
    </form>
  )
}
