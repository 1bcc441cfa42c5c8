/*
 * Keeps one flow for each event, hands it the newest props after every render and draws the single
 * view that chooseView picks from the page and the flow's state. The views get no props: they read
 * facts, state and the flow itself from FormContext. What a visitor does goes through the flow
 * into its live state, which renders the form again.
 */
import { type ComponentType, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { sessionNounOf } from '../model/page/sessionNoun'
import { useSessionNounTranslator } from '../replay/useSessionNounTranslator'
import { FormContext, type FormLook } from './formContext'
import { chooseEmailSetting, chooseView, type FormView, readFormFacts } from './formFacts'
import { RegistrationFlow } from './RegistrationFlow'
import type { LandingProps } from './registrationTypes'
import { CancelledCard, ClosedCard, OpenAccessPanel, OverCard } from './views/AccessPanels'
import { FieldsView } from './views/FieldsView'
import { RegisteredCard, WaitingRegistrationCard } from './views/RegisteredCard'
import { RegistrationVerifyForm } from './views/RegistrationVerifyForm'
import { ReplayAccessCard } from './views/ReplayAccessCard'

export const REGISTRATION_FORM_ID = 'registration-form'

export interface RegistrationFormProps extends LandingProps {
  /**
   * Besides the styling, "editorial" makes recall fill in one name field instead of a first and a
   * last name.
   */
  look?: FormLook
  /** Draws the card look without its card, on whatever ground the template has. */
  isFrameless?: boolean
  /** The button's text when nothing more specific applies. */
  submitLabel?: string
  className?: string
}

/**
 * The Record type demands an entry for every FormView, so a new view does not compile until it has
 * a component here.
 */
const VIEWS: Record<FormView, ComponentType> = {
  cancelled: CancelledCard,
  replay: ReplayAccessCard,
  waiting: WaitingRegistrationCard,
  registered: RegisteredCard,
  over: OverCard,
  verify: RegistrationVerifyForm,
  'open-access': OpenAccessPanel,
  closed: ClosedCard,
  fields: FieldsView,
}

/** A focused element disappears with its view, so the new view gets the focus, and into sight. */
function useFocusOnChange(view: FormView) {
  const frame = useRef<HTMLDivElement>(null)
  const wasUsed = useRef(false)
  useEffect(() => {
    // Recall can change the view right after loading. Without an earlier touch or focus, moving
    // the focus would pull the visitor away from what they are reading.
    if (!wasUsed.current || frame.current?.contains(document.activeElement)) return
    frame.current?.focus({ preventScroll: true })
    frame.current?.scrollIntoView({ block: 'nearest' })
  }, [view])
  // React's focus events bubble, so the frame hears of focus in any field within it.
  const noteUse = () => (wasUsed.current = true)
  // A tabIndex of -1 lets the script focus the frame without making it a stop for the Tab key.
  return { ref: frame, tabIndex: -1, onFocus: noteUse, onPointerDown: noteUse }
}

function FormOfEvent({
  look = 'card',
  isFrameless = false,
  submitLabel,
  className,
  ...page
}: RegistrationFormProps) {
  const [flow] = useState(() => new RegistrationFlow(page))
  // This has no dependency list, so it runs after every render. Layout effects come before plain
  // effects, so recall below already finds the newest page.
  useLayoutEffect(() => flow.follow(page))
  // The function that recall returns becomes the cleanup, which ends a running lookup on unmount.
  useEffect(() => flow.recall(look === 'editorial'), [flow, look])
  const state = useLive(flow.state)
  const t = useSessionNounTranslator(sessionNounOf(page.event))
  const view = chooseView(page, state)
  const View = VIEWS[view]
  const { onListed } = page
  const isListed = view === 'registered' || view === 'waiting' || view === 'replay'
  // The callback is a dependency, so a parent that passes a new function at each render is called
  // each time.
  useEffect(() => onListed?.(isListed), [onListed, isListed])
  const emails = chooseEmailSetting(page, state)
  const isRegistering = state.request === 'registering' || page.isSubmitting === true
  return (
    <FormContext
      value={{ ...page, ...readFormFacts(page), ...state, flow, look, emails, isRegistering, submitLabel, t }}
    >
      <div
        {...useFocusOnChange(view)}
        id={REGISTRATION_FORM_ID}
        data-look={look}
        className={cn(
          'flex scroll-my-24 flex-col gap-5 text-left text-sm text-foreground outline-none',
          look !== 'embedded' && !isFrameless && 'light rounded-2xl border bg-card p-5 shadow-float sm:p-8',
          className,
        )}
      >
        <View />
      </div>
    </FormContext>
  )
}

/** The one registration widget of all landing templates. The server decides; the form says what it decided. */
export const RegistrationForm = (props: RegistrationFormProps) => (
  <FormOfEvent key={props.event.id} {...props} />
)
