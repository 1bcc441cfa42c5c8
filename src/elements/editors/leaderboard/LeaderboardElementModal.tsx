/*
 * Runs the two-step wizard that creates or edits a leaderboard: first the source of the scores,
 * then the look. Both steps and the preview work on the one draft held by `useElementDraft`, so a
 * change in a step shows in the preview at once. `canSaveLeaderboard` guards the way out of the
 * first step and is asked again on saving, where a draft that fails sends the user back to the
 * source.
 */
import { AlignJustify, CircleUser, Hash, Medal, Trophy } from 'lucide-react'
import { text, useTranslation } from '@/lib/language/translate'
import { canSaveLeaderboard, readLeaderboard, type LeaderboardPayload } from '../../records/leaderboard'
import { LeaderboardCard } from '../../stage/leaderboard/LeaderboardCard'
import type { ElementEditorProps } from '../router/ElementEditorProps'
import { OptionCardGroup, SettingToggleRow } from '../shared/controls'
import { translateLabels } from '../shared/translateLabels'
import { useElementDraft, type ElementDraft } from '../shared/useElementDraft'
import { ElementWizardShell } from '../wizard/ElementWizardShell'
import { SourceStep } from './SourceStep'

/**
 * Caps the preview alone. With "Top 20" chosen and 12 entries typed, the card still gets the first
 * 5, while `positions_count` stays 20.
 */
const PREVIEW_ROWS = 5
const POSITION_COUNTS = [5, 10, 20, 50]

/**
 * Index 0 must remain the source step: the choice of body, `canProceed` and the way back from a
 * failed save all compare with 0.
 */
const STEPS = [
  { id: 'source', label: text('Source'), description: text('Say where the scores come from') },
  { id: 'display', label: text('Display'), description: text('Choose how it looks') },
]
const FORMATS = [
  {
    value: 'avatars',
    icon: CircleUser,
    label: text('Avatars + Names + Scores'),
    description: text('Full profile cards'),
  },
  { value: 'numbers', icon: Hash, label: text('Numbers Only'), description: text('Minimal rank display') },
  { value: 'badges', icon: Medal, label: text('Badges + Names'), description: text('Achievement style') },
  { value: 'compact', icon: AlignJustify, label: text('Compact'), description: text('Name + Score only') },
] as const
/**
 * Each `field` is the name of an on/off setting in the draft, read and patched directly by
 * `DisplayStep`, so it must match the payload.
 */
const SWITCHES = [
  {
    field: 'highlight_top3',
    label: text('Highlight Top 3'),
    description: text('Gold, Silver, Bronze badges'),
  },
  { field: 'show_scores', label: text('Show Scores'), description: text('Display point values') },
  {
    field: 'show_change',
    label: text('Show Change Indicators'),
    description: text('Up/down movement arrows'),
  },
] as const

/**
 * Edits the look of the board. The switches are drawn from `SWITCHES`: `field` is taken out as the
 * key and the patched name, and the label and description left in `row` go to the toggle.
 */
function DisplayStep({ draft, patch }: ElementDraft<LeaderboardPayload>) {
  const t = useTranslation()
  return (
    <>
      <OptionCardGroup
        label={t('Number of Positions')}
        columns={4}
        value={draft.positions_count}
        options={POSITION_COUNTS.map((count) => ({ value: count, label: t('Top {count}', { count }) }))}
        onChange={(positions_count) => patch({ positions_count })}
      />
      <OptionCardGroup
        label={t('Display Format')}
        value={draft.display_format}
        options={translateLabels(t, FORMATS)}
        onChange={(display_format) => patch({ display_format })}
      />
      <div className="grid gap-2">
        {translateLabels(t, SWITCHES).map(({ field, ...row }) => (
          <SettingToggleRow
            key={field}
            {...row}
            checked={draft[field]}
            onCheckedChange={(isOn) => patch({ [field]: isOn })}
          />
        ))}
      </div>
    </>
  )
}

function Preview({ draft }: { draft: LeaderboardPayload }) {
  const t = useTranslation()
  // Rows in the preview come from the draft's manual entries, so the note for another source says
  // that its scores show on stage.
  const note =
    draft.data_source === 'manual'
      ? t('Add manual entries to preview the leaderboard.')
      : t('The scores of this source show on stage.')
  return (
    <div className="grid min-h-full grid-cols-1 p-4">
      <LeaderboardCard board={draft} entries={draft.manual_entries.slice(0, PREVIEW_ROWS)} note={note} />
    </div>
  )
}

/** Creates or edits a leaderboard. */
export default function LeaderboardElementModal(props: ElementEditorProps) {
  const t = useTranslation()
  const editor = useElementDraft(props, { read: readLeaderboard })
  const isValid = canSaveLeaderboard(editor.draft)
  // The check is needed here too, since `canProceed` lets any later step through. An invalid draft
  // is not saved; the wizard returns to the source step.
  const save = () => {
    if (isValid) editor.save()
    else editor.setStep(0)
  }
  return (
    <ElementWizardShell
      {...editor.shell}
      title={editor.isEditing ? t('Edit Leaderboard') : t('Create Leaderboard')}
      icon={Trophy}
      accentColor="#eab308"
      steps={translateLabels(t, STEPS)}
      canProceed={editor.step > 0 || isValid}
      preview={<Preview draft={editor.draft} />}
      previewMode="raw"
      onSave={save}
    >
      {editor.step === 0 ? <SourceStep {...editor} /> : <DisplayStep {...editor} />}
    </ElementWizardShell>
  )
}
