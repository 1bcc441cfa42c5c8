import type { ReactNode } from 'react'
import { StateCardPage } from '@/components/chrome/StateCardPage'
import { Button } from '@/components/ui/Button'
import type { EmailSetting } from '../model/page/registrationEmails'
import type { SessionNoun } from '../model/page/sessionNoun'
import { useSessionNounTranslator } from '../replay/useSessionNounTranslator'
import { chooseBody, registrationStateOf } from './registrationStates'

export interface RegistrationStatePageProps {
  /** A key of `REGISTRATION_STATE_KINDS`. */
  kind: string
  isWebinar?: boolean
  /** What to call the event, if its kind is known more precisely than `isWebinar` says. */
  noun?: SessionNoun
  retryHref?: string
  registerHref?: string
  /** Replaces the text for this kind. */
  message?: string
  /** Whether the page around this checks again by itself. */
  keepsChecking?: boolean
  emailSetting?: EmailSetting
  children?: ReactNode
}

/** Refusals that pass by themselves, so that the next try may work. */
const PASSING_KINDS = ['full', 'recently-removed']

/** Tells a visitor why they are not in, or not yet, and what they can do. */
export function RegistrationStatePage({
  kind,
  isWebinar = true,
  noun = isWebinar ? 'webinar' : 'meeting',
  retryHref = '',
  registerHref = '',
  message = '',
  keepsChecking = true,
  emailSetting = 'on',
  children = null,
}: RegistrationStatePageProps) {
  const t = useSessionNounTranslator(noun)
  const state = registrationStateOf(kind)
  const hasStoppedChecking = !keepsChecking && state.retryBody !== undefined
  const hasRetryButton = retryHref !== '' && (PASSING_KINDS.includes(kind) || hasStoppedChecking)
  return (
    <StateCardPage
      Icon={state.Icon}
      title={t((!isWebinar && state.sessionTitle) || state.title)}
      body={t(message || chooseBody(state, { emailSetting, hasStoppedChecking, hasRetryButton }))}
    >
      {hasRetryButton && (
        <Button asChild size="lg">
          <a href={retryHref}>{t(hasStoppedChecking ? 'Check again' : 'Try again')}</a>
        </Button>
      )}
      {registerHref && (
        <Button asChild size="lg" variant={hasRetryButton ? 'outline' : 'default'}>
          <a href={registerHref}>{t('Register for this webinar')}</a>
        </Button>
      )}
      {children}
    </StateCardPage>
  )
}

export default RegistrationStatePage
