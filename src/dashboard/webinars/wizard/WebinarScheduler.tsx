/*
 * Puts the webinar wizard together in a dialog: the step indicator on top, the fields of the
 * current step beside a live preview, and the buttons below. OpenWizard gets values, step and
 * actions from useWizard and hands them to each part, so all of them work on the same state.
 * Submitting the dialog moves one step on, and on the review step it saves. Brand kits and rooms
 * are passed down from here as well, so the steps and the preview work from the same lists.
 */
import { useQueryClient } from '@tanstack/react-query'
import { ArrowLeft, ArrowRight } from 'lucide-react'
import { Suspense, useDeferredValue, useEffect, useRef } from 'react'
import { type AnyRecord, recordOf, textOf } from '@protocol/fields'
import { useDeletedRecord } from '@/components/forms/useDeletedRecord'
import { Button } from '@/components/ui/Button'
import { Skeleton } from '@/components/ui/Skeleton'
import { Spinner } from '@/components/ui/Spinner'
import { useBrandKitRecords } from '@/console/data/library'
import type { Room } from '@/dashboard/rooms/room'
import { getScheduledSessionId, type SessionRecord } from '@/dashboard/sessions/sessionRecord'
import { text, useTranslation } from '@/lib/language/translate'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { cn } from '@/lib/look/classNames'
import { describeClosed } from '../../schedule/actions/scheduleRules'
import { EditorDialog } from '../../schedule/form/EditorDialog'
import { ReviewStep } from './ReviewStep'
import { SchedulerStepIndicator } from './SchedulerStepIndicator'
import { DetailsStep, EmailsStep, LandingStep, RegistrationStep, type StepProps } from './steps'
import { useWizard, type Wizard } from './useWizard'
import { isPublished, STEP, wizardStartOf } from './wizardRules'

/**
 * Loaded on demand through import(); LivePreview shows a skeleton in its place until then.
 */
const WebinarLandingPreview = lazyExtra(() => import('@/public/preview/WebinarLandingPreview'))

/**
 * The order matters: OpenWizard finds an entry by its position, step minus one, while the
 * indicator goes by id. A new step must therefore stand where its id says.
 */
const STEPS = [
  { id: STEP.details, title: text('Details'), heading: text('What is it, and when?'), Body: DetailsStep },
  {
    id: STEP.registration,
    title: text('Registration'),
    heading: text('Who gets a seat?'),
    Body: RegistrationStep,
  },
  {
    id: STEP.landing,
    title: text('Landing page'),
    heading: text('Make the page yours'),
    Body: LandingStep,
    isOptional: true,
  },
  {
    id: STEP.emails,
    title: text('Emails'),
    heading: text('What registrants hear from you'),
    Body: EmailsStep,
    isOptional: true,
  },
  { id: STEP.review, title: text('Review'), heading: text('One last look'), Body: ReviewStep },
] as const

/**
 * Some of these, such as prefilledDate and currentUser, aren't read in this component; they reach
 * the wizard's starting values through the spread into useWizard.
 */
export interface WebinarSchedulerProps {
  isOpen: boolean
  onClose: () => void
  onCloseAutoFocus?: (event: Event) => void
  /** Stores the payload, over the given webinar or as a new one; a rejection keeps the wizard open. */
  onSave: (payload: AnyRecord, webinar: SessionRecord | null) => Promise<unknown>
  /** The webinar to edit; none for a new one. */
  webinar?: SessionRecord | null
  defaultSessionType?: string
  prefilledDate?: string | null
  rooms?: readonly Room[]
  /** The rooms to choose from, for people who may not create a room for the webinar. */
  delegatedRooms?: readonly Room[]
  /**
   * When false, a new webinar must take one of delegatedRooms. A webinar being edited is offered
   * rooms either way.
   */
  allowDedicatedRoom?: boolean
  currentUser?: object | null
  /**
   * Counted from 1; useWizard brings a number outside the steps back into range.
   */
  initialStep?: number
}

/** The public page beside the fields; on a narrow screen only under those of the page itself. */
function LivePreview({ wizard, context, brandKits }: StepProps) {
  const t = useTranslation()
  // Typing never waits for the page to be drawn.
  const values = useDeferredValue(wizard.values)
  // getQueryData reads what the cache holds at this moment. It neither fetches the account nor
  // redraws the preview when the account changes.
  const account = recordOf(useQueryClient().getQueryData(['account']))
  return (
    <aside
      className={cn(
        'flex min-w-0 flex-col gap-2 self-start lg:sticky lg:top-0',
        wizard.step !== STEP.landing && 'max-lg:hidden',
      )}
    >
      <Suspense fallback={<Skeleton className="h-113 rounded-xl" />}>
        <WebinarLandingPreview
          formData={values}
          scheduledStartIso={wizardStartOf(values, context.webinar)}
          brandKits={brandKits}
          brandName={textOf(recordOf(account.whiteLabel).appName)}
        />
      </Suspense>
      <p className="text-center text-xs text-muted-foreground">
        {t('This is the page that people will see.')}
      </p>
    </aside>
  )
}

/**
 * A live webinar can be saved from any step, but on the last one the main button does that
 * already, so the outlined button goes away. For a draft or a new webinar it stays on all steps
 * and saves as a draft. The main button has no click handler and submits the form instead; the
 * others carry type="button" so that they don't.
 */
function WizardButtons({ wizard: { step, goTo, save, form }, isLive }: { wizard: Wizard; isLive: boolean }) {
  const t = useTranslation()
  const isLast = step === STEP.review
  // Used on the review step only; before it, the main button reads "Next".
  const finish = isLive ? t('Save Changes') : t('Schedule webinar')
  return (
    <>
      {step > STEP.details && (
        <Button type="button" variant="ghost" className="mr-auto max-sm:px-3" onClick={() => goTo(step - 1)}>
          <ArrowLeft aria-hidden />
          <span className="max-sm:sr-only">{t('Back')}</span>
        </Button>
      )}
      {!(isLive && isLast) && (
        <Button
          type="button"
          variant="outline"
          disabled={form.isBusy}
          onClick={() => save(isLive ? 'scheduled' : 'draft')}
        >
          {isLive ? t('Save Changes') : t('Save as draft')}
        </Button>
      )}
      <Button disabled={form.isBusy}>
        {form.isBusy && <Spinner />}
        {isLast ? finish : t('Next')}
        {!isLast && <ArrowRight aria-hidden />}
      </Button>
    </>
  )
}

/**
 * Mounted only while the dialog is open. useWizard reads its starting values once, on mount, so
 * the key that its parent sets is what brings in the values of another webinar.
 */
function OpenWizard(props: WebinarSchedulerProps) {
  const t = useTranslation()
  const {
    webinar: opened = null,
    rooms = [],
    delegatedRooms = [],
    allowDedicatedRoom = true,
    initialStep = 1,
  } = props
  const { deletedId, find } = useDeletedRecord()
  // Once the opened webinar turns out to be deleted, the wizard treats it as a new one: title,
  // buttons and save follow. The key still comes from the original prop, so nothing is remounted
  // and the entered values stay.
  const webinar = opened && getScheduledSessionId(opened) === deletedId ? null : opened
  const context = { webinar, rooms, delegatedRooms, allowDedicatedRoom }
  // The context is spread after the props, so a deleted webinar is replaced by null and missing
  // room lists by their defaults.
  const wizard = useWizard({ ...props, ...context, initialStep, find })
  const stepProps = { wizard, context, brandKits: useBrandKitRecords().data ?? [] }
  const { step } = wizard
  // Steps count from 1 and the array from 0: step 3 takes STEPS[2], the landing page.
  const { heading, Body } = STEPS[step - 1] ?? STEPS[0]

  const body = useRef<HTMLDivElement>(null)
  // A new step starts at its top with the focus on its heading, so keyboard and screen reader
  // users don't stay on a button of the previous step. The heading can take focus because of its
  // tabIndex of -1, and preventScroll keeps focusing from moving the page.
  useEffect(() => {
    body.current?.scrollTo({ top: 0 })
    body.current?.querySelector<HTMLElement>('[data-scheduler-step-heading]')?.focus({ preventScroll: true })
  }, [step])

  // The key on the fields' wrapper mounts it anew for each step, which replays the fade and resets
  // state kept inside the fields. The preview stands outside that wrapper and therefore stays
  // mounted from step to step.
  return (
    <EditorDialog
      type="webinar"
      title={webinar ? t('Edit webinar') : t('Set up a webinar')}
      description={
        t(webinar ? describeClosed(webinar) : '') ||
        t('Its page, its registration and its emails, in five steps.')
      }
      className="h-216 max-w-6xl"
      form={wizard.form}
      leave={wizard.leave}
      onClose={props.onClose}
      onCloseAutoFocus={props.onCloseAutoFocus}
      onSubmit={() => (step === STEP.review ? wizard.save('scheduled') : wizard.goTo(step + 1))}
      toolbar={<SchedulerStepIndicator currentStep={step} steps={STEPS} onStepClick={wizard.goTo} />}
      footer={<WizardButtons wizard={wizard} isLive={isPublished(webinar)} />}
      bodyRef={body}
    >
      <div className="grid gap-8 lg:grid-cols-2">
        <div key={step} className="flex min-w-0 flex-col gap-5 motion-safe:animate-fade-in">
          <h3 data-scheduler-step-heading tabIndex={-1} className="text-base font-semibold outline-none">
            {t(heading)}
          </h3>
          <Body {...stepProps} />
        </div>
        <LivePreview {...stepProps} />
      </div>
    </EditorDialog>
  )
}

/** Creates or edits a webinar step by step. It starts afresh when it opens and when it is given another webinar. */
export const WebinarScheduler = (props: WebinarSchedulerProps) =>
  props.isOpen && <OpenWizard key={getScheduledSessionId(props.webinar ?? {})} {...props} />
