/*
 * Runs the wizard that creates or edits a call to action. A new one begins with a step for the
 * brand kit; an existing one goes straight to the design steps. The steps are data, each with its
 * own body component, and the modal renders the body of the current step around one shared draft.
 * Because the first step may be absent, positions shift between the two cases, and steps are
 * better found by id than by number.
 */
import { Megaphone } from 'lucide-react'
import { textOf } from '@protocol/fields'
import { applyCtaBrandPatch, ctaBrandKitPatch, type CtaPayload, readCta } from '@/elements/records/cta/cta'
import { ctaName, startCta, withoutCtaBrandKit } from '@/elements/records/cta/editCta'
import { text, useTranslation } from '@/lib/language/translate'
import type { ElementEditorProps } from '../router/ElementEditorProps'
import { translateLabels } from '../shared/translateLabels'
import { useElementDraft } from '../shared/useElementDraft'
import { BrandKitChoiceStep } from '../wizard/BrandKitChoiceStep'
import { ElementWizardShell } from '../wizard/ElementWizardShell'
import { useBrandKits } from '../wizard/useBrandKits'
import { ButtonsStep, ContentStep, type CtaStepProps, TemplateStep } from './contentSteps'
import { CtaPreview } from './CtaPreview'
import { ColorsStep, LayoutStep } from './lookSteps'
import { PicturesStep } from './PicturesStep'

/**
 * Used both for a kit picked in the brand step and for one applied by the draft editor, so both
 * give the same design.
 */
const withKit = (design: CtaPayload, kit: unknown) => applyCtaBrandPatch(design, ctaBrandKitPatch(kit))

function BrandStep({ editor: { draft, setDraft, setStep } }: CtaStepProps) {
  const skip = () => {
    // Skipping also undoes an earlier choice of kit. A draft that has none is left untouched.
    if (draft.brand_kit_id) setDraft(withoutCtaBrandKit)
    // Step 1 is the template step here, since the brand step appears only as the first of a new
    // design.
    setStep(1)
  }
  return (
    <BrandKitChoiceStep
      selectedKitId={draft.brand_kit_id}
      onSelect={(_, kit) => setDraft((design) => withKit(design, kit))}
      onSkip={skip}
    />
  )
}

const BRAND_STEP = {
  id: 'brand',
  label: text('Brand'),
  description: text('Choose a Brand Kit'),
  Body: BrandStep,
}
const DESIGN_STEPS = [
  {
    id: 'template',
    label: text('Template'),
    description: text('Choose a starting point'),
    Body: TemplateStep,
  },
  { id: 'content', label: text('Content'), description: text('Write your message'), Body: ContentStep },
  {
    id: 'buttons',
    label: text('Buttons'),
    description: text('Choose where the buttons lead'),
    Body: ButtonsStep,
  },
  { id: 'look', label: text('Look'), description: text('Choose how it looks'), Body: ColorsStep },
  {
    id: 'pictures',
    label: text('Pictures'),
    description: text('Add pictures, if you like'),
    Body: PicturesStep,
  },
  { id: 'layout', label: text('Layout'), description: text('Place it on the stage'), Body: LayoutStep },
]

/** Creates or edits a classic call to action. */
export default function CtaElementModal(props: ElementEditorProps) {
  const t = useTranslation()
  const isBlank = !props.value
  // A new design starts from the template named in the value, or from "offer" if there is none. A
  // brand kit given in advance makes the brand step needless, so the wizard opens at step 1. The
  // suggested name is worked out with the present name blanked, so that it cannot build on it.
  const editor = useElementDraft(props, {
    read: (value) => readCta(value, startCta(textOf(value?.templateId) || 'offer', t)),
    nameFor: (cta) => ctaName({ ...cta, name: '' }, t),
    applyBrandKit: withKit,
    firstStep: isBlank && props.initialBrandKitId ? 1 : 0,
  })
  const { draft } = editor
  // Kits are requested for a new design only; when editing, the step bodies get null as their kit.
  const kit = useBrandKits({ enabled: isBlank }).data?.find(({ id }) => id === draft.brand_kit_id)
  const steps = isBlank ? [BRAND_STEP, ...DESIGN_STEPS] : DESIGN_STEPS
  const { id: stepId, Body } = steps[editor.step] ?? BRAND_STEP
  // The "blank" template is the one that may go without a headline.
  const hasHeadline = draft.headline.text.trim() !== '' || draft.templateId === 'blank'
  return (
    <ElementWizardShell
      {...editor.shell}
      title={editor.isEditing ? t('Edit Call to Action') : t('Create Call to Action')}
      icon={Megaphone}
      accentColor="#00c853"
      steps={translateLabels(t, steps)}
      canProceed={hasHeadline || stepId !== 'content'}
      preview={<CtaPreview cta={draft} onMoveText={(place) => editor.patchGroup('textLayout', place)} />}
      previewMode="raw"
      onSave={() => {
        if (hasHeadline) return editor.save({ ...draft, name: ctaName(draft, t) })
        // Looked up by id because the position differs: 2 for a new design and 1 when editing.
        editor.setStep(steps.findIndex(({ id }) => id === 'content'))
        editor.setError(text('Add a headline first.'))
      }}
    >
      <Body editor={editor} kit={kit ? ctaBrandKitPatch(kit) : null} />
    </ElementWizardShell>
  )
}
