/*
 * Draws the card around the current view and swaps its content as useAuthenticatorStep changes
 * view. The hook owns the state; the components here read it and call its actions. Below the view
 * come a button to the other method, where otherWay finds one, and a footer whose way back is
 * refused while an action runs. After a change of view, useFocusOnView moves the focus into the
 * new content.
 */
import { useLayoutEffect, useRef, type RefObject } from 'react'
import { Button } from '@/components/ui/Button'
import { useTranslation, type Translate } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { DoorCard } from '../../frame/DoorCard'
import { LostCodeHelp } from '../recovery/help/LostCodeHelp'
import { StepFooter } from '../shared/StepFooter'
import { AppCodeEntry } from './AppCodeEntry'
import { MethodChoice } from './MethodChoice'
import { PhoneEntry } from './PhoneEntry'
import { TextCodeEntry } from './TextCodeEntry'
import {
  useAuthenticatorStep,
  type AuthenticatorStep,
  type AuthenticatorStepProps,
  type AuthenticatorView,
} from './useAuthenticatorStep'

interface Switch {
  icon: string
  label: string
  to: AuthenticatorView
}

/** The other way to get a code, where there is one. */
function otherWay({ view, sent, isEnrolling }: AuthenticatorStep, t: Translate): Switch | null {
  // While enrolling, the text view offers the app once a text is out; without one, this falls
  // through to the next check and gives null.
  if (view === 'sms' && (sent || !isEnrolling)) {
    const label = isEnrolling ? t('Use an authenticator app instead') : t('Use my authenticator app instead')
    return { icon: '📱', label, to: 'totp' }
  }
  if (view !== 'totp') return null
  if (sent) return { icon: '💬', label: t('Enter my text message code'), to: 'sms' }
  // Enrolling needs a number first, so it leads to 'phone'; otherwise 'sms' opens with its own
  // send button.
  return { icon: '💬', label: t('Text me a code instead'), to: isEnrolling ? 'phone' : 'sms' }
}

/** Focuses a new view's first control, else its heading, unless somebody types there already. */
function useFocusOnView(card: RefObject<HTMLElement | null>, view: string) {
  useLayoutEffect(() => {
    const shown = card.current
    // A focused input inside the card keeps the focus, so nobody loses their place while typing. A
    // focused button does not count.
    if (!shown || (shown.contains(document.activeElement) && document.activeElement?.matches('input'))) return
    const first = shown.querySelector<HTMLElement>('[data-step-focus]')
    const heading = shown.querySelector<HTMLElement>('[data-step-heading]')
    const target = first ?? heading
    target?.focus({ preventScroll: true })
    // The focus call doesn't scroll, so a card whose top lies above the window is brought back
    // here; one already in view doesn't jump.
    if (shown.getBoundingClientRect().top < 0) shown.scrollIntoView({ block: 'start' })
  }, [card, view])
}

/** Proves a second factor with an authenticator app or a text message, or sets one up. */
export function AuthenticatorChallengeStep(props: AuthenticatorStepProps) {
  const { challenge, authSessionOptions, onDismiss } = props
  const t = useTranslation()
  const card = useRef<HTMLElement>(null)
  const step = useAuthenticatorStep(props)
  const { view, isBusy, isEnrolling } = step
  // The first text changes the content but not the view's name, so the key goes from 'sms' to 'sms
  // after a text' and the effect runs again.
  useFocusOnView(card, step.sent ? `${view} after a text` : view)
  const other = challenge.methods.length > 1 ? otherWay(step, t) : null
  const isSetup = view === 'totp' && isEnrolling
  return (
    <DoorCard
      ref={card}
      data-authenticator-step={view}
      className={cn(isSetup && 'max-w-none sm:w-[34rem] lg:w-[56rem]')}
    >
      <div key={view} className="flex flex-col gap-5">
        {view === 'choose' && <MethodChoice {...step} />}
        {view === 'phone' && <PhoneEntry {...step} />}
        {view === 'sms' && <TextCodeEntry step={step} last4={challenge.phoneLast4} />}
        {view === 'totp' && <AppCodeEntry step={step} challenge={challenge} />}
        {other && (
          <Button
            variant="outline"
            size="lg"
            className={cn('text-sm', isSetup && 'lg:self-center')}
            disabled={isBusy}
            onClick={() => step.show(other.to)}
          >
            <span aria-hidden>{other.icon}</span>
            {other.label}
          </Button>
        )}
        <StepFooter back={t('Back to sign-in')} onBack={onDismiss} isBackRefused={isBusy}>
          {view !== 'choose' && (
            <LostCodeHelp email={challenge.email} authSessionOptions={authSessionOptions} />
          )}
        </StepFooter>
      </div>
    </DoorCard>
  )
}
