/*
 * Runs the three-step wizard for a contract and decides when it may move on or be saved. One draft
 * editor is shared by the steps, the preview and the upload, so a finished upload shows up in all
 * of them at once. Saving checks content and then name, and leads back to the step where the first
 * missing one is entered.
 */
import { FileText } from 'lucide-react'
import { text, useTranslation } from '@/lib/language/translate'
import { readContract } from '../../records/contract'
import type { ElementEditorProps } from '../router/ElementEditorProps'
import type { FileRules } from '../shared/files/mediaFiles'
import { useFileUpload } from '../shared/files/useFileUpload'
import { translateLabels } from '../shared/translateLabels'
import { useElementDraft } from '../shared/useElementDraft'
import { ElementWizardShell } from '../wizard/ElementWizardShell'
import { ContractPreview } from './ContractPreview'
import { ContentStep, SettingsStep } from './contractSteps'
import { SignaturesStep } from './SignaturesStep'

/**
 * Serves as a marker as well as a message: the upload's error handler compares against it.
 */
const NO_PDF = text('Please upload a PDF file')
const PDF_RULES: FileRules = {
  types: ['application/pdf'],
  extensions: [],
  maxMb: Infinity,
  unsupported: () => NO_PDF,
}
const STEPS = [
  { id: 'content', label: text('Content'), description: text('Upload or type the agreement') },
  { id: 'signatures', label: text('Signatures'), description: text('Who signs, and how') },
  { id: 'settings', label: text('Settings'), description: text('Name it and choose how it shows') },
]

/** Creates or edits a contract that is read and signed on stage. */
export default function ContractElementModal(props: ElementEditorProps) {
  const t = useTranslation()
  const editor = useElementDraft(props, { read: readContract })
  const { draft, step } = editor
  // A null fault passes straight through, which clears an earlier error. The wrong file type keeps
  // its own message, and other faults become the general upload message.
  const upload = useFileUpload({
    rules: PDF_RULES,
    onError: (fault) => editor.setError(fault && (fault === NO_PDF ? fault : text('Failed to upload file'))),
    onUploaded: ({ url }, file) => editor.patch({ file_url: url, file_name: file.name }),
  })
  // Either a PDF or some typed text is enough; text made of spaces does not count.
  const hasContent = Boolean(draft.file_url || draft.content.trim())
  const hasName = draft.name.trim() !== ''
  const save = () => {
    // The numbers are positions in STEPS: 0 is the content and 2 the settings, where the name is
    // typed. Reordering STEPS means changing these, the list given to `canProceed` and the step
    // conditions below.
    if (!hasContent) editor.setStep(0)
    else if (!hasName) editor.setStep(2)
    else editor.save()
  }
  // Signatures never hold up the wizard, hence the fixed `true` in the middle of `canProceed`. A
  // running upload counts as saving.
  return (
    <ElementWizardShell
      {...editor.shell}
      title={editor.isEditing ? t('Edit Contract') : t('Create Contract')}
      icon={FileText}
      accentColor="#818cf8"
      steps={translateLabels(t, STEPS)}
      isSaving={editor.shell.isSaving || upload.isUploading}
      canProceed={[hasContent, true, hasName][step]}
      previewMode="raw"
      preview={<ContractPreview contract={draft} />}
      onSave={save}
    >
      {step === 0 && <ContentStep editor={editor} upload={upload} />}
      {step === 1 && <SignaturesStep editor={editor} />}
      {step === 2 && <SettingsStep editor={editor} />}
    </ElementWizardShell>
  )
}
