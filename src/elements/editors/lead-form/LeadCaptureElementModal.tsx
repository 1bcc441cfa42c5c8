/*
 * Runs the four-step wizard that creates or edits a lead form. `useElementDraft` holds the draft
 * and the current step. The body of that step gets the whole editor plus one shared image upload,
 * and the preview is drawn from the same draft. Saving first passes the draft through `faultOf`: a
 * fault moves the wizard to the step that can mend it and shows the message, and only a draft
 * without faults reaches `editor.save`.
 */
import { UserPlus } from 'lucide-react'
import { text, useTranslation } from '@/lib/language/translate'
import { applyLeadCaptureBrandKit } from '../../records/common/brandKitStyling'
import { type LeadCapturePayload, loadLeadCaptureRecord } from '../../records/lead-form/leadCapture'
import { askedFields, bookingFault } from '../../records/lead-form/validateLeadForm'
import LeadCaptureStageForm from '../../stage/lead-form/LeadCaptureStageForm'
import type { ElementEditorProps } from '../router/ElementEditorProps'
import type { FileRules } from '../shared/files/mediaFiles'
import { useFileUpload } from '../shared/files/useFileUpload'
import { previewProps } from '../shared/previewProps'
import { translateLabels } from '../shared/translateLabels'
import { useElementDraft } from '../shared/useElementDraft'
import { ElementWizardShell } from '../wizard/ElementWizardShell'
import { FieldsStep } from './FieldsStep'
import { addressFaults, AfterStep, FormStep, LookStep } from './leadFormSteps'

/**
 * The order matters: `faultOf` answers with an index into this list, so moving a step here means
 * moving its entry in `byStep` too.
 */
const STEPS = [
  { id: 'form', label: text('Form'), description: text('Choose what it offers'), Body: FormStep },
  { id: 'fields', label: text('Fields'), description: text('Choose what to ask'), Body: FieldsStep },
  { id: 'look', label: text('Look'), description: text('Choose how it looks'), Body: LookStep },
  {
    id: 'after',
    label: text('After sending'),
    description: text('Choose what happens next'),
    Body: AfterStep,
  },
] as const

/**
 * The limit and the formats are spelled out again in the two messages below and in the hint of the
 * Look step, so change them together.
 */
const IMAGE_RULES: FileRules = {
  types: ['image/jpeg', 'image/png', 'image/gif'],
  extensions: ['jpg', 'jpeg', 'png', 'gif'],
  maxMb: 10,
  tooLarge: text('Please choose an image under 10 MB.'),
  unsupported: () => text('Please upload a JPG, PNG, or GIF image.'),
}

/** What keeps a form from being saved, with the step that mends it. */
function faultOf(form: LeadCapturePayload): { step: number; message: string } | null {
  const { download, privacy, redirect, webhook } = addressFaults(form)
  // Holds `false` or a message, so that `||` below can fall through to the next check.
  const lacksFields = askedFields(form).length === 0 && text('Add at least one field.')
  const lacksConsentText =
    form.consent.enabled && !form.consent.text.trim() && text('Write what people agree to.')
  // One entry for each step, in the order of `STEPS`. Look has nothing to check, but its empty
  // string must stay, or the faults of the last step would point to index 2.
  const byStep = [
    bookingFault(form) ?? download,
    lacksFields || lacksConsentText || privacy,
    '',
    redirect || webhook,
  ]
  // The earliest step wins. With fields present, no other fault and a bad webhook, the entries
  // before it are falsy, so the index is 3 and the wizard opens "After sending".
  const step = byStep.findIndex(Boolean)
  return step < 0 ? null : { step, message: byStep[step] || '' }
}

/** Creates or edits a classic lead form. */
export default function LeadCaptureElementModal(props: ElementEditorProps) {
  const t = useTranslation()
  const editor = useElementDraft(props, {
    read: (value) => loadLeadCaptureRecord(value, t),
    nameFor: ({ formConfig }) => formConfig.headline,
    applyBrandKit: applyLeadCaptureBrandKit,
  })
  const { draft, step, setError } = editor
  // The upload lives here and not in the Look step, so it outlasts a change of step and can hold
  // back `canProceed` while it runs.
  const imageUpload = useFileUpload({
    rules: IMAGE_RULES,
    onUploaded: ({ url }) => editor.patchGroup('branding', { imageUrl: url }),
    onError: setError,
  })
  // A name of only spaces counts as empty; the headline takes its place, and after that the
  // translated default.
  function save() {
    const fault = faultOf(draft)
    if (!fault)
      return editor.save({
        ...draft,
        name: draft.name.trim() || draft.formConfig.headline || t('Lead Capture'),
      })
    editor.setStep(fault.step)
    setError(fault.message)
  }
  // A step index outside the list shows the first step instead of failing.
  const { Body } = STEPS[step] ?? STEPS[0]
  return (
    <ElementWizardShell
      {...editor.shell}
      title={editor.isEditing ? t('Edit Lead Capture') : t('Create Lead Capture')}
      icon={UserPlus}
      accentColor="#8b5cf6"
      steps={translateLabels(t, STEPS)}
      canProceed={!imageUpload.isUploading}
      preview={
        <div className="relative size-full min-h-120">
          <LeadCaptureStageForm {...previewProps('lead_capture', draft)} />
        </div>
      }
      previewMode="raw"
      onSave={save}
    >
      <div className="flex flex-col gap-5">
        <Body {...editor} imageUpload={imageUpload} />
      </div>
    </ElementWizardShell>
  )
}
