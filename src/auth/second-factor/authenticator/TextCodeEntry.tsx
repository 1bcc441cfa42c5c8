/*
 * Leads through a text message in two stages, told apart by step.sent. While it is null, SendFirst
 * shows a button that asks for the text; after that, the form for the code appears, with a link
 * for another text. Both stages call the same step.send, and its errors show in whichever stage is
 * on screen.
 */
import { FieldErrorText } from '@/components/ui/FieldErrorText'
import { useTranslation } from '@/lib/language/translate'
import { SubmitButton } from '../../form/SubmitButton'
import { DoorLinkButton } from '../../frame/DoorLink'
import { StepHeader } from '../shared/StepHeader'
import { CodeField, AuthenticatorForm, VerifyButton } from './CodeEntry'
import type { AuthenticatorStep } from './useAuthenticatorStep'

/**
 * There is no form here, so the button calls send itself and carries the focus mark that a field
 * would have. With no earlier text, send falls back to an empty number, which is left out of the
 * request unless somebody is enrolling.
 */
function SendFirst({ step, last4 }: TextCodeEntryProps) {
  const t = useTranslation()
  const { isBusy, error } = step
  return (
    <>
      <StepHeader
        title={t('Let’s make sure it’s you')}
        intro={t('We’ll text a 6-digit code to your phone ending in {last4}.', { last4 })}
      />
      <FieldErrorText role="alert">{error && t(error)}</FieldErrorText>
      <SubmitButton type="button" data-step-focus isBusy={isBusy} onClick={() => step.send()}>
        {isBusy ? t('Sending…') : t('Text me a code')}
      </SubmitButton>
    </>
  )
}

export interface TextCodeEntryProps {
  step: AuthenticatorStep
  /** The end of the phone on file. */
  last4: string
}

/** Proves the phone: asks for a text first, then for its code. */
export function TextCodeEntry({ step, last4 }: TextCodeEntryProps) {
  const t = useTranslation()
  const { sent, isBusy, isEnrolling, resendInSeconds } = step
  if (!sent) return <SendFirst step={step} last4={last4} />
  // The digits come from the sent text and not from the prop, because somebody enrolling may have
  // just typed another number. The link for another text opens when resendInSeconds reaches 0.
  return (
    <AuthenticatorForm step={step}>
      <StepHeader
        title={t('Check your phone')}
        intro={t('We just texted a 6-digit code to your phone ending in {last4}. Type it below.', {
          last4: sent.last4,
        })}
      />
      <CodeField step={step} />
      <VerifyButton step={step} />
      <div className="flex flex-wrap justify-center gap-x-5 gap-y-3">
        <DoorLinkButton
          disabled={isBusy || resendInSeconds > 0}
          className="tabular-nums disabled:text-muted-foreground disabled:no-underline disabled:opacity-100"
          onClick={() => step.send()}
        >
          {resendInSeconds > 0
            ? t('Send another text in {seconds}s', { seconds: resendInSeconds })
            : t('Didn’t get it? Send another text')}
        </DoorLinkButton>
        {isEnrolling && (
          <DoorLinkButton disabled={isBusy} onClick={() => step.show('phone')}>
            {t('Use a different number')}
          </DoorLinkButton>
        )}
      </div>
    </AuthenticatorForm>
  )
}
