/*
 * Holds the parts that the app view and the text view share for typing a code. AuthenticatorForm
 * catches the submit and calls step.submitCode, CodeField writes to step.code, and VerifyButton
 * reads that code to decide whether it can be pressed. The field and the button have to stand
 * inside the form for a submit to reach the step.
 */
import type { ReactNode } from 'react'
import { FieldErrorText } from '@/components/ui/FieldErrorText'
import { Label } from '@/components/ui/Label'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { SubmitButton } from '../../form/SubmitButton'
import { CODE_LENGTH, CodeInput } from '../shared/CodeInput'
import type { AuthenticatorStep } from './useAuthenticatorStep'

const FIELD_ID = 'authenticator-code'

export interface CodeFieldProps {
  step: AuthenticatorStep
  /** For the setup: people read its steps first, so the field doesn't take the focus. */
  isInSetup?: boolean
}

/** The field for the code, with what is wrong with it. */
export function CodeField({ step, isInSetup = false }: CodeFieldProps) {
  const t = useTranslation()
  const { code, error, isBusy } = step
  // The focus mark is true or undefined, since React would write false as the text "false", which
  // the selector [data-step-focus] still matches. While busy the field is read-only, not disabled,
  // because a failed action focuses it before the busy state ends.
  return (
    <div className="flex flex-col gap-2">
      <Label htmlFor={FIELD_ID} className={cn(isInSetup && 'sr-only')}>
        {t('Your 6-digit code')}
      </Label>
      <CodeInput
        ref={step.field}
        data-step-focus={!isInSetup || undefined}
        id={FIELD_ID}
        name={FIELD_ID}
        placeholder="••••••"
        value={code}
        readOnly={isBusy}
        aria-invalid={!!error || undefined}
        aria-describedby={error ? `${FIELD_ID}-error` : undefined}
        onCodeChange={step.setCode}
      />
      <FieldErrorText id={`${FIELD_ID}-error`} role="alert">
        {error && t(error)}
      </FieldErrorText>
    </div>
  )
}

export function VerifyButton({ step }: { step: AuthenticatorStep }) {
  const t = useTranslation()
  const { code, isBusy } = step
  return (
    <SubmitButton isBusy={isBusy} disabled={code.length !== CODE_LENGTH}>
      {isBusy ? t('Checking…') : t('Verify and continue')}
    </SubmitButton>
  )
}

/** The form around a code. */
export const AuthenticatorForm = ({ step, children }: { step: AuthenticatorStep; children: ReactNode }) => (
  <form
    noValidate
    aria-busy={step.isBusy}
    className="flex flex-col gap-5"
    onSubmit={(event) => {
      // Without this the browser would submit the form itself and load the page anew, losing the
      // step's state.
      event.preventDefault()
      step.submitCode()
    }}
  >
    {children}
  </form>
)
