/*
 * Edits a timer in three steps: time, look and behavior. Every render derives one timer object
 * from the draft, and the preview, the time check and the save all use it, so what is shown is
 * what is stored. Moving between steps and saving both pass through goOn, which sends the user
 * back to the first step when the time is missing or past.
 */
import { Timer } from 'lucide-react'
import {
  applyTimerBrandKit,
  buildTimerSaveConfig,
  normalizeTimerPayload,
  type TimerPayload,
} from '@/elements/records/timer/timer'
import { text, useTranslation } from '@/lib/language/translate'
import { serverNow } from '@/lib/time/serverNow'
import type { ElementEditorProps } from '../router/ElementEditorProps'
import { translateLabels } from '../shared/translateLabels'
import { useElementDraft } from '../shared/useElementDraft'
import { ElementWizardShell } from '../wizard/ElementWizardShell'
import { TimerPreview } from './TimerPreview'
import { BehaviorStep, LookStep, TimeStep } from './timerSteps'

/**
 * Each step carries its own component, so adding or moving a step is one edit here. The time step
 * must stay first, because goOn returns to index 0 to show its fault.
 */
const STEPS = [
  {
    id: 'time',
    label: text('Time{#spent}'),
    description: text('Choose what the timer counts'),
    Body: TimeStep,
  },
  { id: 'look', label: text('Look'), description: text('Choose how it looks'), Body: LookStep },
  {
    id: 'behavior',
    label: text('Behavior'),
    description: text('Choose how it starts and ends'),
    Body: BehaviorStep,
  },
] as const

/**
 * Returns the message to show, or null when the timer may go on. Types other than the two
 * countdowns have no time to check.
 */
function missingTime({ timer_type: type, durationSeconds, targetTimestamp }: TimerPayload): string | null {
  if (type === 'countdown_duration' && durationSeconds <= 0)
    return text('Set a duration of at least one second.')
  // The target is in seconds and serverNow in milliseconds, hence the factor: 1700000000 becomes
  // 1700000000000. A missing target counts as 0 and fails as past.
  if (type !== 'countdown_datetime' || (targetTimestamp ?? 0) * 1000 > serverNow()) return null
  return text('Choose a date and time in the future.')
}

/** Creates or edits a timer. */
export default function TimerElementModal(props: ElementEditorProps) {
  const t = useTranslation()
  const editor = useElementDraft(props, { read: normalizeTimerPayload, applyBrandKit: applyTimerBrandKit })
  // The draft's config is left out so that the spread below cannot put it over what
  // buildTimerSaveConfig returns.
  const { config: _, ...identity } = editor.draft
  const timer = {
    ...buildTimerSaveConfig(editor.draft),
    ...identity,
    name: identity.name.trim() || t('Timer'),
  }
  // An index outside the list falls back to the time step.
  const { Body } = STEPS[editor.step] ?? STEPS[0]

  // Takes the action as a function so that it runs only once the check has passed. This applies to
  // steps backward as well as forward.
  function goOn(next: () => void) {
    const fault = missingTime(timer)
    if (!fault) return next()
    editor.setStep(0)
    editor.setError(fault)
  }

  return (
    <ElementWizardShell
      {...editor.shell}
      title={editor.isEditing ? t('Edit Timer') : t('Create Timer')}
      icon={Timer}
      accentColor="#f59e0b"
      steps={translateLabels(t, STEPS)}
      preview={<TimerPreview timer={timer} />}
      previewMode="raw"
      onStepChange={(step) => goOn(() => editor.setStep(step))}
      onSave={() => goOn(() => editor.save(timer))}
    >
      <Body editor={editor} />
    </ElementWizardShell>
  )
}
