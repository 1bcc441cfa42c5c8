/*
 * Edits a prompter in three steps over one shared draft: script, display and pace. The current
 * step's body receives the whole editor and changes the draft through it, and the preview renders
 * the stage component from that same draft, so each edit shows at once. Name and script must both
 * be filled before the wizard proceeds or saves.
 */
import { ScrollText } from 'lucide-react'
import { text, useTranslation } from '@/lib/language/translate'
import { createPrompterDraft } from '../../records/prompter'
import PrompterStage from '../../stage/prompter/PrompterStage'
import type { ElementEditorProps } from '../router/ElementEditorProps'
import { previewProps } from '../shared/previewProps'
import { translateLabels } from '../shared/translateLabels'
import { useElementDraft } from '../shared/useElementDraft'
import { ElementWizardShell } from '../wizard/ElementWizardShell'
import { ScriptStep } from './ScriptStep'
import { LookStep, PaceStep } from './settingSteps'

const STEPS = [
  { id: 'script', label: text('Script'), description: text('Write or import what you will read') },
  { id: 'display', label: text('Display'), description: text('Choose how it looks') },
  { id: 'pace', label: text('Pace'), description: text('Set how fast it scrolls') },
]
/**
 * Runs parallel to STEPS: the same index must give a step and its body, so a step is added or
 * moved in both lists.
 */
const STEP_BODIES = [ScriptStep, LookStep, PaceStep]

/** Creates or edits a prompter. Its preview is the window itself. */
export default function PrompterElementModal(props: ElementEditorProps) {
  const t = useTranslation()
  const editor = useElementDraft(props, { read: createPrompterDraft })
  const { draft } = editor
  // Spaces alone do not count as a name or script. This holds for all steps, and onSave checks it
  // again, so nothing is saved while either is blank.
  const isValid = Boolean(draft.name.trim() && draft.content.trim())
  // An index outside the list falls back to the script step instead of rendering undefined, which
  // React would throw on.
  const Step = STEP_BODIES[editor.step] ?? ScriptStep
  return (
    <ElementWizardShell
      {...editor.shell}
      title={editor.isEditing ? t('Edit Prompter') : t('Create Prompter')}
      icon={ScrollText}
      accentColor="#14b8a6"
      steps={translateLabels(t, STEPS)}
      canProceed={isValid}
      preview={<PrompterStage {...previewProps('prompter', draft)} />}
      previewMode="raw"
      // Other writers keep a copy of the text in `script`; it must not go stale.
      onSave={() => isValid && editor.save({ ...draft, name: draft.name.trim(), script: draft.content })}
    >
      <Step {...editor} />
    </ElementWizardShell>
  )
}
