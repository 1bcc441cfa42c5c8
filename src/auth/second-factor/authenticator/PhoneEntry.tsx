/*
 * Asks for the mobile number and passes it to step.submitPhone, which checks it and sends the
 * text. The typed number lives in the step and not here, so it is still there when somebody comes
 * back from the code view to correct it. Once a text is out, a link leads back to its code.
 */
import { useTranslation } from '@/lib/language/translate'
import { DoorField } from '../../form/DoorField'
import { SubmitButton } from '../../form/SubmitButton'
import { DoorLinkButton } from '../../frame/DoorLink'
import { StepHeader } from '../shared/StepHeader'
import { countDigits } from './readUsPhone'
import type { AuthenticatorStep } from './useAuthenticatorStep'

/**
 * Cuts typed or pasted text before it is stored; "+1 (201) 555-0123" has 17 characters and fits.
 */
const LONGEST_PHONE = 20
/**
 * The least number of digits that enables the button, not a full check: 0123456789 passes here,
 * but readUsPhone refuses it on submit because an area code has to start with 2 to 9.
 */
const US_DIGITS = 10

/** Takes the number that codes shall be texted to. */
export function PhoneEntry(step: AuthenticatorStep) {
  const t = useTranslation()
  const { phone, isBusy, error, sent } = step
  return (
    <form
      noValidate
      aria-busy={isBusy}
      className="flex flex-col gap-5"
      onSubmit={(event) => {
        event.preventDefault()
        step.submitPhone()
      }}
    >
      <StepHeader
        title={t('What’s your mobile number?')}
        intro={t('We’ll text a 6-digit code to this number. We only use it for signing in.')}
      />
      <DoorField
        ref={step.field}
        data-step-focus
        id="authenticator-phone"
        name="authenticator-phone"
        type="tel"
        autoComplete="tel"
        placeholder="(201) 555-0123"
        label={t('Mobile number')}
        hint={t(
          'We can text US mobile numbers, like (201) 555-0123. Outside the US? Use an authenticator app instead.',
        )}
        error={error && t(error)}
        value={phone}
        readOnly={isBusy}
        onChange={(event) => step.setPhone(event.target.value.slice(0, LONGEST_PHONE))}
      />
      <SubmitButton isBusy={isBusy} disabled={countDigits(phone) < US_DIGITS}>
        {isBusy ? t('Sending…') : t('Text me a code')}
      </SubmitButton>
      <div className="flex flex-wrap justify-center gap-x-5 gap-y-3">
        {sent && (
          <DoorLinkButton disabled={isBusy} onClick={() => step.show('sms')}>
            {t('Enter my text message code')}
          </DoorLinkButton>
        )}
        <DoorLinkButton disabled={isBusy} onClick={() => step.show('choose')}>
          {t('Choose a different way')}
        </DoorLinkButton>
      </div>
    </form>
  )
}
