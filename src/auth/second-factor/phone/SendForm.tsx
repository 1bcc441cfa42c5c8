/*
 * Draws the form that asks for a text, in both modes. When enrolling, the phone field is the main
 * control; otherwise the text goes to the phone on file, the submit button is the main control and
 * a link leads straight to the code step. The model's readWindow says for the given time whether a
 * text may be asked for, and its answer sets both the state of the button and the note below it.
 */
import { useTranslation, type Translate } from '@/lib/language/translate'
import { DoorField } from '../../form/DoorField'
import { SubmitButton } from '../../form/SubmitButton'
import { DoorLinkButton } from '../../frame/DoorLink'
import { StepFooter } from '../shared/StepFooter'
import { LostPhoneNote } from './LostPhoneNote'
import { PhoneAlertBox } from './PhoneAlertBox'
import { LONGEST_PHONE } from './PhoneCheck'
import type { PhoneFormProps } from './PhoneFormProps'
import { describeSendWindow } from './sendWindow'

function PhoneField({ check, state, mainRef }: PhoneFormProps) {
  const t = useTranslation()
  return (
    <DoorField
      ref={(field) => {
        // Read-only instead of disabled while a request runs, so the field can keep the focus and
        // its text stays selectable.
        mainRef.current = field
      }}
      name="phone"
      type="tel"
      inputMode="tel"
      autoComplete="tel"
      spellCheck={false}
      maxLength={LONGEST_PHONE}
      data-pv-focus="phone"
      label={t('Mobile phone number')}
      hint={t('Start with + and your country code, for example +14155550123.')}
      error={state.fieldError && t(state.fieldError)}
      value={state.phone}
      readOnly={state.busyWith !== null}
      onChange={(event) => check.typePhone(event.target.value)}
    />
  )
}

function labelOf({ state, props }: PhoneFormProps, t: Translate): string {
  if (state.busyWith) return t('Sending…')
  return props.mode === 'enroll' ? t('Send code') : t('Text me a code')
}

/** Asks for the code: sent to the phone on file, or to the number typed here. */
export function SendForm(form: PhoneFormProps) {
  const t = useTranslation()
  const { check, state, props, nowMs, mainRef } = form
  const isEnrolling = props.mode === 'enroll'
  // Hides the global window for the rest of this function. If untilMs lies 45,000 ms after nowMs,
  // the note shows 0:45; an open window gives an empty note, which is not drawn.
  const window = check.readWindow(nowMs)
  const waitNote = describeSendWindow(
    window,
    { isSent: state.isSent, isRateLimited: props.sendIssue === 'rate-limited', nowMs },
    t,
  )
  return (
    <form
      noValidate
      aria-busy={state.busyWith !== null}
      className="flex flex-col gap-5"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault()
        check.submitPhone()
      }}
    >
      {isEnrolling && <PhoneField {...form} />}
      <PhoneAlertBox {...form} />
      {!props.onRequestCode && <p role="status">{t('Phone verification is unavailable right now.')}</p>}
      <SubmitButton
        ref={(button) => {
          // PhoneField fills mainRef when enrolling. Without this condition both controls would
          // write to the same ref.
          if (!isEnrolling) mainRef.current = button
        }}
        data-pv-focus="send"
        isBusy={state.busyWith !== null}
        disabled={!props.onRequestCode}
        aria-disabled={state.busyWith !== null || window.at !== 'open' || undefined}
      >
        {labelOf(form, t)}
      </SubmitButton>
      {waitNote && <p className="text-center text-sm text-muted-foreground tabular-nums">{waitNote}</p>}
      {!isEnrolling && (
        <DoorLinkButton className="self-center" onClick={() => check.goTo('code')}>
          {t('I already have a code')}
        </DoorLinkButton>
      )}
      <StepFooter back={t('Close')} onBack={check.close}>
        {!isEnrolling && <LostPhoneNote onRecovery={props.onRecovery && check.recover} />}
      </StepFooter>
    </form>
  )
}
