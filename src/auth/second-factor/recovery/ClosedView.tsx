/*
 * Tells how a recovery request ended, in words made from its final status, and offers a new
 * request unless this one was completed. The model sets the status together with this view. The
 * paragraph has tabIndex -1 so that script can focus it, as there is no field to take the focus.
 */
import { Button } from '@/components/ui/Button'
import { useUiLocale } from '@/lib/language/LocaleScope'
import { useTranslation } from '@/lib/language/translate'
import { StepFooter } from '../shared/StepFooter'
import { describeRecoveryStatus } from './describeRecoveryStatus'
import type { RecoveryViewProps } from './RecoveryViewProps'

/** How a request ended. */
export function ClosedView({ recovery, state: { status } }: RecoveryViewProps) {
  const t = useTranslation()
  const locale = useUiLocale()
  return (
    <>
      <p
        role="status"
        tabIndex={-1}
        data-recovery-focus="first"
        className="text-base text-pretty outline-none"
      >
        {status && describeRecoveryStatus(status, t, locale)}
      </p>
      {status?.state !== 'completed' && (
        <Button size="lg" className="font-semibold" onClick={recovery.startOver}>
          {t('Start a new request')}
        </Button>
      )}
      <StepFooter back={t('Back')} onBack={recovery.back} />
    </>
  )
}
