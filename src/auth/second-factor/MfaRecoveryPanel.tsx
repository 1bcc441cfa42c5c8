/*
 * Draws whichever view the state of PhoneRecovery names and leaves the decisions to that model.
 * The panel gives the model its props and a fetch that goes through human verification;
 * useStepModel returns the model and its current state, and the chosen view gets both. Around the
 * view, the panel moves the focus, runs the automatic checks and turns Escape into a step back.
 */
import { useEffect, useId, useRef, type ComponentType, type RefObject } from 'react'
import { text, useTranslation } from '@/lib/language/translate'
import { DoorCard } from '../frame/DoorCard'
import { useHumanVerification } from '../human-verification/useHumanVerification'
import { AskView } from './recovery/AskView'
import { ClosedView } from './recovery/ClosedView'
import { CodeView } from './recovery/CodeView'
import {
  PhoneRecovery,
  type PhoneRecoveryProps,
  type PhoneRecoveryState,
  type RecoveryView,
} from './recovery/PhoneRecovery'
import type { RecoveryViewProps } from './recovery/RecoveryViewProps'
import { ResumeView } from './recovery/ResumeView'
import { useAutomaticChecks } from './recovery/useAutomaticChecks'
import { isPlainEscape } from './shared/isPlainEscape'
import { StepHeader } from './shared/StepHeader'
import { useStepModel } from './shared/useStepModel'

/**
 * `fetchImpl` is left out because the panel supplies it from its own human verification.
 */
export type MfaRecoveryPanelProps = Omit<PhoneRecoveryProps, 'fetchImpl'>

/**
 * The Record type demands an entry for each view, so a view added to RecoveryView does not compile
 * until it has one here. The empty intro of `closed` also switches off the `aria-describedby` of
 * the card.
 */
const VIEWS: Record<RecoveryView, { intro: string; View: ComponentType<RecoveryViewProps> }> = {
  ask: {
    intro: text(
      "If you can't use your phone, you can ask to replace it. We'll email you a link to confirm it's you. Then there is a waiting period and a review, which usually takes a day or more.",
    ),
    View: AskView,
  },
  resume: {
    intro: text('Paste the recovery code you saved when you started recovery.'),
    View: ResumeView,
  },
  code: {
    intro: text('Your recovery request is open. Keep the code below: you need it to finish.'),
    View: CodeView,
  },
  closed: { intro: '', View: ClosedView },
}

/** Focuses the first element of a new view, or a new alert. */
function useNamedFocus(panel: RefObject<HTMLElement | null>, { focus }: PhoneRecoveryState) {
  // Depends on the `focus` object itself and not on its `on` value, so a new object with the same
  // target moves the focus again, for example for a second alert of the same kind. An effect is
  // needed because the element is in the page only after the render.
  useEffect(() => {
    if (!focus) return
    // If no element carries the name, the focus stays where it is.
    const element = panel.current?.querySelector<HTMLElement>(`[data-recovery-focus="${focus.on}"]`)
    element?.focus()
  }, [panel, focus])
}

/** The way back in for somebody whose phone is gone: a request, a waiting time, a new phone. */
export function MfaRecoveryPanel(props: MfaRecoveryPanelProps) {
  const t = useTranslation()
  const id = useId()
  const panel = useRef<HTMLElement>(null)
  const verification = useHumanVerification('mfa_recovery', 'light')
  // The props and the verified fetch are handed over on each render, while the function builds the
  // model from the values it is given.
  const { model: recovery, state } = useStepModel((given: PhoneRecoveryProps) => new PhoneRecovery(given), {
    ...props,
    fetchImpl: verification.fetch,
  })
  useNamedFocus(panel, state)
  useAutomaticChecks(recovery, state)

  const { intro, View } = VIEWS[state.view]
  return (
    <DoorCard
      ref={panel}
      aria-labelledby={`${id}-title`}
      aria-describedby={intro ? `${id}-intro` : undefined}
      aria-busy={state.busyWith !== null}
      onKeyDown={(event) => {
        // Other keys pass through untouched. For a plain Escape the default is prevented before
        // going back, so the browser does not also act on it.
        if (!isPlainEscape(event)) return
        event.preventDefault()
        recovery.back()
      }}
    >
      <div key={state.view} className="flex flex-col gap-5">
        <StepHeader
          title={t('Recover your account')}
          titleId={`${id}-title`}
          introId={`${id}-intro`}
          intro={intro && t(intro)}
        />
        <View recovery={recovery} state={state} verification={verification} />
      </div>
    </DoorCard>
  )
}
