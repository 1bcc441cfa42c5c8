/*
 * Draws the dialogue for proving a phone as one card whose content follows the step held by a
 * PhoneCheck model. Each render reads the model's state, picks an intro and shows one of three
 * bodies: the send form for "send" and "phone", the code form for "code", or the accepted message
 * for "done". Both forms get the same bundle of model, state, props, clock and mainRef, and the
 * security check receives that same ref. Escape and the button of the last step both close through
 * the model.
 */
import { Smartphone } from 'lucide-react'
import { useEffect, useId, useRef, type RefObject } from 'react'
import { Button } from '@/components/ui/Button'
import { useTranslation, type Translate } from '@/lib/language/translate'
import { DoorCard } from '../../frame/DoorCard'
import { isPlainEscape } from '../shared/isPlainEscape'
import { StepHeader } from '../shared/StepHeader'
import { useNowUntil } from '../shared/useNowUntil'
import { useStepModel } from '../shared/useStepModel'
import { CodeForm } from './CodeForm'
import { PhoneCheck, type PhoneCheckProps, type PhoneCheckState } from './PhoneCheck'
import type { PhoneVerificationPanelProps } from './PhoneFormProps'
import { SendForm } from './SendForm'

/**
 * Returns undefined once the step is done, which also leaves the card without aria-describedby.
 */
function introOf({ step }: PhoneCheckState, isEnrolling: boolean, t: Translate): string | undefined {
  if (step === 'done') return undefined
  if (step === 'code') return t('Enter the 6-digit code from your text message.')
  return isEnrolling
    ? t("Enter your mobile number and we'll text you a 6-digit code.")
    : t("To keep your account secure, we'll text a 6-digit code to the phone on file.")
}

const PhoneLine = ({ label, phone }: { label: string; phone: string }) => (
  <p className="mt-2 flex flex-wrap items-center gap-x-2.5 rounded-lg bg-muted px-3.5 py-2.5">
    <Smartphone aria-hidden className="size-4 shrink-0 text-muted-foreground" />
    <span className="text-muted-foreground">{label}</span>
    <strong className="ml-auto min-w-0 font-mono font-semibold wrap-anywhere">{phone}</strong>
  </p>
)

/**
 * The tabIndex of -1 lets useNamedFocus put the focus on the message, although the Tab key skips
 * it.
 */
function Accepted({ onClose }: { onClose: () => void }) {
  const t = useTranslation()
  return (
    <>
      <p role="status" tabIndex={-1} data-pv-focus="done" className="text-base font-medium outline-none">
        {t('Code accepted.')}
      </p>
      <Button size="lg" className="w-full" onClick={onClose}>
        {t('Close')}
      </Button>
    </>
  )
}

/** Gives the focus to whatever the last step named, once. */
function useNamedFocus(panel: RefObject<HTMLElement | null>, { focus }: PhoneCheckState) {
  // Runs when the focus object changes, not on each render, so typing does not pull the focus back
  // while the state keeps the same object. Being an effect, it runs after the new step is in the
  // document: with focus.on "done" it finds the paragraph in Accepted. A name without a matching
  // element does nothing.
  useEffect(() => {
    if (focus) panel.current?.querySelector<HTMLElement>(`[data-pv-focus="${focus.on}"]`)?.focus()
  }, [panel, focus])
}

/** The whole dialogue that proves a phone: number, text message, code. */
export function PhoneVerificationPanel(props: PhoneVerificationPanelProps) {
  const t = useTranslation()
  const id = useId()
  const panel = useRef<HTMLElement>(null)
  const mainRef = useRef<HTMLElement>(null)
  const { model: check, state } = useStepModel((given: PhoneCheckProps) => new PhoneCheck(given), props)
  // The clock needs to run up to the later of the two times, and a missing time counts as 0. With
  // resendAfter 5000 and sendAfter 8000 it gets 8000.
  const nowMs = useNowUntil(Math.max(props.resendAfter ?? 0, props.sendAfter ?? 0))
  useNamedFocus(panel, state)

  const isEnrolling = props.mode === 'enroll'
  const intro = introOf(state, isEnrolling, t)
  const form = { check, state, props, nowMs, mainRef }
  return (
    <DoorCard
      ref={panel}
      aria-labelledby={`${id}-title`}
      aria-describedby={intro && `${id}-intro`}
      data-pv-panel
      onKeyDown={(event) => {
        // SmsMfaStep aims its own Escape event at the element with data-pv-panel, so that
        // attribute and this handler belong on the same card.
        if (!isPlainEscape(event)) return
        event.preventDefault()
        check.close()
      }}
    >
      <div className="flex flex-col gap-5">
        <div>
          <StepHeader
            title={isEnrolling ? t('Add your phone') : t('Verify your phone')}
            titleId={`${id}-title`}
            introId={`${id}-intro`}
            intro={intro}
          >
            {!isEnrolling && <PhoneLine label={t('Phone on file')} phone={props.maskedPhone} />}
            {isEnrolling && state.step === 'code' && state.codePhone && (
              <PhoneLine label={t('Code requested for')} phone={state.codePhone} />
            )}
            {isEnrolling && (
              <p className="text-xs text-muted-foreground">
                {t('Phone verification is required from your next login.')}
              </p>
            )}
          </StepHeader>
          {/* oxlint-disable-next-line react/refs -- the check reads it only after somebody pressed Retry */}
          {state.step !== 'done' && state.needsHumanCheck && props.renderSecurityCheck?.(mainRef)}
        </div>
        {state.step === 'done' && <Accepted onClose={check.close} />}
        {state.step === 'code' && <CodeForm {...form} />}
        {(state.step === 'send' || state.step === 'phone') && <SendForm {...form} />}
      </div>
    </DoorCard>
  )
}
