/*
 * Connects the draft of a spin wheel to the wizard, its step forms and a live preview. On each
 * render the payload is built anew from the draft, and the same payload is previewed and saved.
 * Whether the draft can be saved decides both if the host may proceed and if saving does anything.
 */
import { Gift } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { SPIN_WHEEL_PRIMARY_COLOR } from '../../records/spinWheelPresets'
import {
  applySpinWheelBrandKit,
  buildSpinWheelPayload,
  canSaveSpinWheel,
  readSpinWheelDraft,
} from '../../records/wheel/wheelDraft'
import SpinWheelStage from '../../stage/spin-wheel/SpinWheelStage'
import type { ElementEditorProps } from '../router/ElementEditorProps'
import { previewProps } from '../shared/previewProps'
import { translateLabels } from '../shared/translateLabels'
import { useElementDraft } from '../shared/useElementDraft'
import { ElementWizardShell } from '../wizard/ElementWizardShell'
import { WHEEL_STEPS } from './wheelChoices'
import { ContentsStep, RevealStep, SetupStep, StyleStep } from './wheelSteps'

/**
 * Indexed by the wizard's step number, so the order has to match that of `WHEEL_STEPS`.
 */
const STEP_BODIES = [SetupStep, ContentsStep, RevealStep, StyleStep]

/** Creates or edits a classic spin wheel. Its preview can be spun. */
export default function SpinWheelElementModal(props: ElementEditorProps) {
  const t = useTranslation()
  const editor = useElementDraft(props, {
    read: (value) => readSpinWheelDraft(value, t),
    applyBrandKit: applySpinWheelBrandKit,
  })
  const payload = buildSpinWheelPayload(editor.draft)
  // Judged on the draft and used twice: the save handler tests it as well, so it does not depend
  // on the shell to hold back an invalid wheel.
  const isValid = canSaveSpinWheel(editor.draft)
  // A step number beyond the list falls back to the first form instead of rendering an undefined
  // component, which React would reject.
  const Step = STEP_BODIES[editor.step] ?? SetupStep
  return (
    <ElementWizardShell
      {...editor.shell}
      title={editor.isEditing ? t('Edit Spin Wheel') : t('Create Spin Wheel')}
      icon={Gift}
      accentColor={SPIN_WHEEL_PRIMARY_COLOR}
      steps={translateLabels(t, WHEEL_STEPS)}
      canProceed={isValid}
      preview={<SpinWheelStage {...previewProps('spin_wheel', payload)} />}
      previewMode="studio"
      onSave={() => isValid && editor.save(payload)}
    >
      <Step {...editor} />
    </ElementWizardShell>
  )
}
