/*
 * Edits a poll in a wizard, from the stored value to the payload that is saved. readDraft prepares
 * the value for useElementDraft, whose draft and patch functions are spread into the steps. While
 * editing, the draft may be incomplete: isComplete guards the way past the question, and toPayload
 * tidies up on saving. The preview renders the draft with the same renderer table that the stage
 * layer provides.
 */
import { ChartColumn } from 'lucide-react'
import { Suspense } from 'react'
import { textOf, type AnyRecord } from '@protocol/fields'
import { useTranslation } from '@/lib/language/translate'
import { ELEMENT_RENDERERS } from '../../layer/elementRenderers'
import { PREVIEW_STAGE } from '../../layer/ElementStage'
import { applyPollBrandKit } from '../../records/common/brandKitStyling'
import {
  createPollOption,
  POLL_OPTION_COUNT,
  readPoll,
  readPollOptions,
  type PollPayload,
} from '../../records/poll'
import type { ElementEditorProps } from '../router/ElementEditorProps'
import { useElementDraft } from '../shared/useElementDraft'
import { ElementWizardShell } from '../wizard/ElementWizardShell'
import { LookStep } from './LookStep'
import { PollResultsPanel } from './PollResultsPanel'
import { hasOwnOptions, QuestionStep } from './QuestionStep'

/** A new poll starts with empty fields, not with the words that stand in for missing ones. */
function readDraft(value: AnyRecord | null): PollPayload {
  // The empty name lets toPayload tell an unnamed poll from a named one and use the question
  // instead.
  const poll = readPoll(value, { name: '' })
  // The question is taken from the raw value, so a missing one stays blank. Without stored options
  // the draft gets two blank ones, and map passes their index, 0 and 1, as the second argument of
  // createPollOption.
  return {
    ...poll,
    question: textOf(value?.question),
    options: value?.options ? poll.options : ['', ''].map(createPollOption),
  }
}

function isComplete(draft: PollPayload): boolean {
  // Options of spaces alone don't count: "Tea", " " and "Milk" make two written ones.
  const written = draft.options.filter(({ text }) => text.trim()).length
  return !!draft.question.trim() && (!hasOwnOptions(draft) || written >= POLL_OPTION_COUNT.min)
}

function toPayload(draft: PollPayload): PollPayload {
  const question = draft.question.trim()
  // For the kinds that bring their own answers, options typed earlier under another kind are left
  // out of the payload, though the draft still holds them.
  return {
    ...draft,
    question,
    name: draft.name.trim() || question,
    options: readPollOptions(hasOwnOptions(draft) ? draft.options : []),
  }
}

function PollPreview({ draft }: { draft: PollPayload }) {
  const Card = ELEMENT_RENDERERS.poll?.Renderer
  // Blank options are dropped from the preview but remain in the draft, where their rows are still
  // being filled in.
  const data = { ...draft, options: draft.options.filter(({ text }) => text.trim()), preview_results: true }
  return (
    <Suspense>
      {Card && (
        <Card element={{ id: 'preview', type: 'poll', data }} isStaged={false} stage={PREVIEW_STAGE} />
      )}
    </Suspense>
  )
}

/** The editor of a classic poll. A stored one also shows its results. */
export default function PollElementModal(props: ElementEditorProps) {
  const t = useTranslation()
  const editor = useElementDraft(props, {
    read: readDraft,
    nameFor: ({ question }) => question.trim(),
    applyBrandKit: applyPollBrandKit,
  })
  const { draft, step } = editor
  const { elementId } = props
  // The steps are addressed by index below, so their order must match the checks on step. Results
  // come last and need an id, which keeps indexes 0 and 1 the same for new and stored polls.
  const steps = [
    { id: 'question', label: t('Question'), description: t('What you ask') },
    { id: 'look', label: t('Appearance'), description: t('How it looks on stage') },
    ...(elementId ? [{ id: 'results', label: t('Results'), description: t('Votes from all sessions') }] : []),
  ]
  return (
    <ElementWizardShell
      {...editor.shell}
      title={editor.isEditing ? t('Edit Poll') : t('Create Poll')}
      icon={ChartColumn}
      accentColor="#eab308"
      steps={steps}
      canProceed={isComplete(draft)}
      canAccessStep={(index) => index === 0 || isComplete(draft)}
      preview={<PollPreview draft={draft} />}
      onSave={() => editor.save(toPayload(draft))}
    >
      {step === 0 && <QuestionStep {...editor} />}
      {step === 1 && <LookStep {...editor} />}
      {step === 2 && elementId && <PollResultsPanel pollId={elementId} />}
    </ElementWizardShell>
  )
}
