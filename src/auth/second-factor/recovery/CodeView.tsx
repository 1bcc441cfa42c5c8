/*
 * Shows a request that is under way: its status, the code that finds it again, and the steps still
 * to take. Checking, completing, copying and starting over are passed to the recovery model, whose
 * next state redraws the view. The Continue button depends on the last known status, so it appears
 * after a check that answers approved and goes when that status is dropped.
 */
import { useId } from 'react'
import { Label } from '@/components/ui/Label'
import { Textarea } from '@/components/ui/Textarea'
import { useTranslation } from '@/lib/language/translate'
import { SubmitButton } from '../../form/SubmitButton'
import { DoorLinkButton } from '../../frame/DoorLink'
import { StepFooter } from '../shared/StepFooter'
import { RecoveryAlert } from './RecoveryAlert'
import { RecoveryStatus } from './RecoveryStatus'
import type { RecoveryViewProps } from './RecoveryViewProps'

/**
 * Shows the kept code in a read-only field that selects its whole text on focus, so it can still
 * be copied by hand when the clipboard refuses. The note beside the button is wiped when the next
 * request, check or completion begins.
 */
function KeptCode({ recovery, state }: Pick<RecoveryViewProps, 'recovery' | 'state'>) {
  const t = useTranslation()
  const id = useId()
  return (
    <div className="flex flex-col gap-2">
      <Label htmlFor={id}>{t('Your recovery code')}</Label>
      {/* One line would hide the end of the code from whoever writes it down. */}
      <Textarea
        id={id}
        readOnly
        rows={2}
        spellCheck={false}
        value={state.code}
        data-recovery-focus="first"
        className="min-h-0 resize-none font-mono break-all"
        onFocus={(event) => event.target.select()}
      />
      <div className="flex flex-wrap items-center gap-x-4 gap-y-1.5">
        <DoorLinkButton onClick={() => void recovery.copyCode()}>{t('Copy code')}</DoorLinkButton>
        <span role="status" className="text-xs text-muted-foreground">
          {state.copyNote && t(state.copyNote)}
        </span>
      </div>
    </div>
  )
}

/** An open request: where it stands, the code that finds it again, and what comes next. */
export function CodeView({ recovery, state }: RecoveryViewProps) {
  const t = useTranslation()
  // One operation runs at a time, and just its own button looks busy. Pressing the other meanwhile
  // does nothing, because the model turns it away.
  const { busyWith, status } = state
  // Once approved, Continue becomes the main button and Check status steps back to an outline. A
  // completion that finds the request gone sets the status to null, which hides Continue again.
  const isApproved = status?.state === 'approved'
  const isCompleting = busyWith === 'complete'
  return (
    <>
      <RecoveryStatus state={state} />
      <KeptCode recovery={recovery} state={state} />
      <RecoveryAlert alert={state.alert} />
      <SubmitButton
        type="button"
        variant={isApproved ? 'outline' : 'default'}
        isBusy={busyWith === 'status'}
        onClick={() => void recovery.checkStatus()}
      >
        {busyWith === 'status' ? t('Checking…') : t('Check status')}
      </SubmitButton>
      {isApproved && (
        <SubmitButton type="button" isBusy={isCompleting} onClick={() => void recovery.complete()}>
          {isCompleting ? t('Continuing…') : t('Continue')}
        </SubmitButton>
      )}
      <ol className="flex list-decimal flex-col gap-1.5 pl-5 text-sm marker:text-muted-foreground">
        <li>{t('Open the email we sent and press Confirm.')}</li>
        <li>
          {t(
            'Come back later, sign in with your password, choose "I no longer have this phone", paste this code and check the status.',
          )}
        </li>
        <li>{t('When it says approved, press Continue and add your new phone.')}</li>
      </ol>
      <p className="text-xs text-pretty text-muted-foreground">
        {t(
          'Going back or starting over here does not cancel the request. Only the Cancel link in the email does.',
        )}
      </p>
      <StepFooter back={t('Back')} onBack={recovery.back}>
        <DoorLinkButton onClick={recovery.startOver}>{t('Start over')}</DoorLinkButton>
      </StepFooter>
    </>
  )
}
