/*
 * Runs the form that makes or edits a campaign, one step on screen at a time. The form draft, the
 * chosen preset and the step number live here, and the step screens get the values with a setter,
 * so moving between steps loses nothing. Next, the step indicator and the save button go through
 * one function, which checks the whole form before it moves or submits. Back only lowers the step
 * number and checks nothing.
 */
import { useState } from 'react'
import { flushSync } from 'react-dom'
import type { AnyRecord } from '@protocol/fields'
import { Form } from '@/components/forms/Form'
import { useForm } from '@/components/forms/useForm'
import { Button } from '@/components/ui/Button'
import { useFormDraft } from '@/dashboard/schedule/form/useFormDraft'
import { useHostScheduledSessions } from '@/dashboard/sessions/useHostScheduledSessions'
import { useTranslation } from '@/lib/language/translate'
import { type Campaign, type CampaignForm, campaignToFormState } from '../record/campaign'
import type { CampaignTypePreset } from '../record/catalog'
import { CampaignSetupSummary } from './CampaignSetupSummary'
import { CampaignStepIndicator } from './CampaignStepIndicator'
import { PageStep } from './PageStep'
import { CAMPAIGN_SETUP_STEPS, findCampaignFault, isLinkable } from './steps'
import { EventStep, RegistrationStep, ReviewStep, StartingPointStep } from './stepScreens'

/**
 * Steps count from 1, so this is also the number of the last one, and asking for the number after
 * it means saving.
 */
const LAST_STEP = CAMPAIGN_SETUP_STEPS.length

interface CampaignSetupWizardProps {
  /** Null for a new campaign. */
  event: Campaign | null
  brandKits: readonly AnyRecord[]
  isSubmitting: boolean
  /** `opened` is what the wizard began with. */
  onSubmit: (values: CampaignForm, opened: CampaignForm) => void
  onCancel: () => void
}

function useLinkableSessions(values: CampaignForm, event: Campaign | null): AnyRecord[] {
  // The mark has to be set before the filter runs, because the filter is handed the marked
  // session. For a new campaign the own session id is undefined, so no session with an id gets the
  // mark.
  const { data = [] } = useHostScheduledSessions()
  // A session that was made for this page gets its time from the page.
  return data
    .map((session): AnyRecord => ({ ...session, movesWithPage: session.id === event?.own_session_id }))
    .filter((session) => isLinkable(session, values))
}

/** Makes or changes a campaign step by step. Later steps open once all before them are right. */
export function CampaignSetupWizard({
  event,
  brandKits,
  isSubmitting,
  onSubmit,
  onCancel,
}: CampaignSetupWizardProps) {
  const t = useTranslation()
  const form = useForm()
  // The untouched starting values are kept beside the edited ones and go out with them on submit,
  // so the receiver has both to compare.
  const { values, saved, set } = useFormDraft(() => campaignToFormState(event))
  const [preset, setPreset] = useState<CampaignTypePreset | null>(null)
  // An existing campaign starts after the choice of a preset, since picking one writes the
  // preset's values over the form. Back still leads to step 1.
  const [step, setStep] = useState(event ? 2 : 1)
  const sessions = useLinkableSessions(values, event)
  const stepProps = { values, set, errorOf: form.errorOf }

  /** A step after the last one saves. */
  const goTo = (wanted: number) => {
    // Only a fault before the wanted step stops the move. With a fault on step 3, going from 2 to
    // 3 works, but asking for 4 stays on 3 and reports it. Saving asks for a number past the last
    // step, so a fault on any step blocks it.
    const fault = findCampaignFault(values)
    form.clear()
    if (fault && fault.step < wanted) {
      // The wrong field must be there to get the focus.
      flushSync(() => setStep(fault.step))
      form.report(fault)
    } else if (wanted > LAST_STEP) onSubmit(values, saved)
    else setStep(wanted)
  }
  const choosePreset = (chosen: CampaignTypePreset) => {
    setPreset(chosen)
    // The two texts are translated now and become the campaign's own content, so a later change of
    // language leaves them as they are. They must come after the spread, or the untranslated ones
    // would win.
    set({ ...chosen.values, cta_text: t(chosen.values.cta_text), form_title: t(chosen.values.form_title) })
  }
  const saveLabel = event ? t('Save Changes') : t('Create Campaign')

  // The step number as key makes React build the scrolling area anew for each step, so it starts
  // at the top. State kept inside a step screen is lost with it. An existing campaign can be saved
  // from any step, a new one from the last only.
  return (
    <Form form={form} onSubmit={() => goTo(step + 1)} className="min-h-0 flex-1">
      <CampaignStepIndicator currentStep={step} onStepClick={goTo} className="max-md:hidden" />
      <CampaignStepIndicator currentStep={step} onStepClick={goTo} compact className="md:hidden" />
      <div
        key={step}
        className="-mx-6 -mb-5 grid min-h-0 flex-1 grid-cols-1 content-start gap-6 overflow-y-auto border-y px-6 py-5 lg:grid-cols-[1fr_18rem]"
      >
        <div className="flex min-w-0 flex-col gap-5">
          {step === 1 && <StartingPointStep chosen={preset} onChoose={choosePreset} />}
          {step === 2 && <EventStep {...stepProps} sessions={sessions} />}
          {step === 3 && <PageStep {...stepProps} brandKits={brandKits} />}
          {step === 4 && <RegistrationStep {...stepProps} />}
          {step === 5 && <ReviewStep {...stepProps} sessions={sessions} />}
        </div>
        <CampaignSetupSummary
          formData={values}
          selectedPreset={preset}
          brandKit={brandKits.find(({ id }) => id === values.brand_kit_id)}
        />
      </div>
      <div className="flex flex-wrap justify-end gap-2 pt-5">
        <Button type="button" variant="ghost" className="mr-auto max-sm:hidden" onClick={onCancel}>
          {t('Cancel')}
        </Button>
        {step > 1 && (
          <Button type="button" variant="outline" onClick={() => setStep(step - 1)}>
            {t('Back')}
          </Button>
        )}
        {step < LAST_STEP && (
          <Button type="submit" variant={event ? 'outline' : 'default'}>
            {t('Next')}
          </Button>
        )}
        {(event || step === LAST_STEP) && (
          <Button
            type="button"
            disabled={isSubmitting}
            aria-busy={isSubmitting}
            onClick={() => goTo(LAST_STEP + 1)}
          >
            {isSubmitting ? t('Saving...') : saveLabel}
          </Button>
        )}
      </div>
    </Form>
  )
}
