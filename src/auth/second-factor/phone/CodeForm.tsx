/*
 * Draws the form for the code of a text message, with the links and notes that help when the text
 * is late. It keeps no state itself: it shows that of the PhoneCheck and passes typing, presses
 * and submitting back to that check, which decides whether they count. CodeForm reads the send
 * window once per render and uses it for both the status line and the wait note, so the two agree.
 * CodeLinks asks the check for the window at the current server time instead.
 */
import { useId } from 'react'
import { FieldErrorText } from '@/components/ui/FieldErrorText'
import { Label } from '@/components/ui/Label'
import { useTranslation, type Translate } from '@/lib/language/translate'
import { SubmitButton } from '../../form/SubmitButton'
import { DoorLinkButton } from '../../frame/DoorLink'
import { CodeInput } from '../shared/CodeInput'
import { StepFooter } from '../shared/StepFooter'
import { LostPhoneNote } from './LostPhoneNote'
import { PhoneAlertBox } from './PhoneAlertBox'
import type { PhoneFormProps } from './PhoneFormProps'
import { describeSendWindow, type SendWindow } from './sendWindow'

/**
 * The field is locked only while a code is being verified. During a resend it stays open, and
 * typeCode accepts input then too.
 */
function CodeField({ check, state }: PhoneFormProps) {
  const t = useTranslation()
  const id = useId()
  return (
    <div className="flex flex-col gap-2">
      <Label htmlFor={id}>{t('6-digit code')}</Label>
      <CodeInput
        id={id}
        name="verification-code"
        pattern="[0-9]{6}"
        data-pv-focus="code"
        value={state.code}
        readOnly={state.busyWith === 'verifying'}
        aria-invalid={!!state.fieldError || undefined}
        aria-describedby={state.fieldError ? `${id}-error` : undefined}
        onCodeChange={check.typeCode}
      />
      <FieldErrorText id={`${id}-error`} role="alert">
        {state.fieldError && t(state.fieldError)}
      </FieldErrorText>
    </div>
  )
}

/**
 * The order counts: a running send hides the rest, and once the window is open again the offer of
 * another text replaces the note about the last one. An empty result hides its paragraph through
 * the empty:hidden class.
 */
function statusOf({ state }: PhoneFormProps, window: SendWindow, t: Translate): string {
  if (state.busyWith === 'sending') {
    return t('Sending another text. You can enter your code; verify after sending finishes.')
  }
  if (state.isSent && window.at === 'open') return t('You can request another text now.')
  return state.isResent ? t('Another text requested. The code may stay the same until it expires.') : ''
}

function CodeLinks({ check, state, props }: PhoneFormProps) {
  const t = useTranslation()
  const canResend = state.isSent && !!props.resendAfter
  // Marks the link as disabled but leaves it focusable, as aria-disabled blocks no press. A press
  // then does nothing, because check.resend tests the same conditions again.
  const isRefused = state.busyWith !== null || !props.onRequestCode || check.readWindow().at !== 'open'
  return (
    <div className="flex flex-wrap justify-center gap-x-5 gap-y-3 empty:hidden">
      {props.mode === 'enroll' && (
        <DoorLinkButton onClick={() => check.goTo('phone')}>{t('Change number')}</DoorLinkButton>
      )}
      {props.mode === 'challenge' && !state.isSent && (
        <DoorLinkButton onClick={() => check.goTo('send')}>{t('Text me a code instead')}</DoorLinkButton>
      )}
      {canResend && (
        <DoorLinkButton
          aria-disabled={isRefused || undefined}
          className="aria-disabled:cursor-default aria-disabled:text-muted-foreground aria-disabled:no-underline"
          onClick={check.resend}
        >
          {t('Resend code')}
        </DoorLinkButton>
      )}
    </div>
  )
}

/** Takes the code of the text message. */
export function CodeForm(form: PhoneFormProps) {
  const t = useTranslation()
  const { check, state, props, nowMs } = form
  const window = check.readWindow(nowMs)
  const status = statusOf(form, window, t)
  const isRateLimited = props.sendIssue === 'rate-limited'
  const waitNote = describeSendWindow(window, { isSent: state.isSent, isRateLimited, nowMs }, t)
  const isVerifying = state.busyWith === 'verifying'
  return (
    <form
      noValidate
      aria-busy={state.busyWith !== null}
      className="flex flex-col gap-5"
      onSubmit={(event) => {
        event.preventDefault()
        // Nothing waits for the result: verify returns early while a request runs, and it puts
        // failures into the state.
        void check.verify()
      }}
    >
      <CodeField {...form} />
      <PhoneAlertBox {...form} />
      {!props.onVerifyCode && <p role="status">{t('Phone verification is unavailable right now.')}</p>}
      <SubmitButton isBusy={isVerifying} disabled={!props.onVerifyCode || state.busyWith === 'sending'}>
        {isVerifying ? t('Checking…') : t('Verify code')}
      </SubmitButton>
      <div className="flex flex-col gap-3 text-center text-sm">
        <p role="status" className="text-muted-foreground empty:hidden">
          {status}
        </p>
        <CodeLinks {...form} />
        {state.isSent && !!props.resendAfter && waitNote && (
          <p className="text-muted-foreground tabular-nums">{waitNote}</p>
        )}
      </div>
      <StepFooter back={t('Close')} onBack={check.close}>
        {props.mode === 'challenge' && <LostPhoneNote onRecovery={props.onRecovery && check.recover} />}
      </StepFooter>
    </form>
  )
}
