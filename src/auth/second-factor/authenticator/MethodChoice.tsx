/*
 * Offers the two ways to get codes as cards, for somebody who is enrolling. A card sends nothing:
 * it calls show, which clears the code and the error and changes the view, or does nothing while
 * an action runs.
 */
import { useTranslation } from '@/lib/language/translate'
import { StepHeader } from '../shared/StepHeader'
import { MfaMethodCard } from './MfaMethodCard'
import type { AuthenticatorStep } from './useAuthenticatorStep'

/** Asks how somebody wants to get their codes. */
export function MethodChoice({ show }: AuthenticatorStep) {
  const t = useTranslation()
  // The text card leads to 'phone', not 'sms', because a number has to be typed before a text can
  // go out.
  return (
    <>
      <StepHeader
        title={t('Let’s keep your account safe')}
        intro={t(
          'Each time you sign in, we’ll ask for your password and a quick 6-digit code. That way, nobody else can get in, even if they learn your password. How would you like to get your code?',
        )}
      />
      <div className="flex flex-col gap-3">
        <MfaMethodCard
          icon="💬"
          title={t('Text me a code')}
          badge={t('Recommended')}
          body={t('We’ll send a text to your mobile phone. Nothing to install.')}
          onClick={() => show('phone')}
        />
        <MfaMethodCard
          icon="📱"
          title={t('Use an authenticator app')}
          body={t('A free app on your phone makes the codes. It works even without phone signal.')}
          onClick={() => show('totp')}
        />
      </div>
    </>
  )
}
