/*
 * Edits the appearance and results settings of a poll draft and holds no state of its own. Values
 * are read from the draft, and a change goes back through patchGroup as the name of a group and
 * the fields that changed. The tables at the top pair stored values with their labels, which are
 * translated while rendering. The choice of who sees the results is the exception: it isn't stored
 * as such but translated to and from three flags.
 */
import { text, useTranslation } from '@/lib/language/translate'
import type { PollPayload } from '../../records/poll'
import { ColorInputField, EditorSection, SelectField, SettingToggleRow } from '../shared/controls'
import type { ElementDraft } from '../shared/useElementDraft'

/**
 * The keys are the values stored in the draft, so renaming one would orphan polls that already
 * hold it. The order of the entries is the order of the choices.
 */
const POSITIONS = {
  bottom_center: text('Bottom center'),
  bottom_left: text('Bottom left'),
  bottom_right: text('Bottom right'),
  top_center: text('Top center'),
  top_left: text('Top left'),
  top_right: text('Top right'),
  center: text('Center'),
  side_panel: text('Side panel'),
  fullscreen: text('Full screen'),
}
const SIZES = { small: text('Small'), medium: text('Medium'), large: text('Large') }
const ANIMATIONS = { fade: text('Fade'), slide: text('Slide'), zoom: text('Zoom'), bounce: text('Bounce') }
const DISPLAYS = {
  bar: text('Bars'),
  pie: text('Pie chart'),
  count: text('Vote counts'),
  percent: text('Percentages'),
}
/**
 * These keys are not stored. They stand for combinations of the flags that showTo writes.
 */
const READERS = { voters: text('Everyone who has voted'), hosts: text('Only hosts') }

/** How the card looks, and to whom it shows the votes. */
export function LookStep({
  draft: { appearance, results_settings: results },
  patchGroup,
}: ElementDraft<PollPayload>) {
  const t = useTranslation()
  // Turns a table into select options. It translates here because the tables are built once at
  // module load, outside any component.
  const listed = (labels: Record<string, string>) =>
    Object.entries(labels).map(([value, label]) => ({ value, label: t(label) }))
  // Supplies value and onChange for one appearance field, ready to spread into a control. The
  // computed key makes look('size') patch { size: value } and nothing else.
  const look = (field: 'position' | 'size' | 'animation' | `${'accent' | 'background' | 'text'}_color`) => ({
    value: appearance[field],
    onChange: (value: string) => patchGroup('appearance', { [field]: value }),
  })
  // Sets the three flags in one patch so that they can't contradict each other: 'voters' gives
  // true, false, false and 'hosts' gives false, false, true.
  const showTo = (readers: string) =>
    patchGroup('results_settings', {
      show_immediately: readers === 'voters',
      show_after_voting: false,
      hide_until_closed: readers === 'hosts',
    })
  // A draft with show_after_voting set also reads as 'voters' below, and its flags stay as they
  // are until a choice is made.
  return (
    <>
      <EditorSection title={t('Appearance')}>
        <div className="grid gap-4 sm:grid-cols-3">
          <SelectField label={t('Position')} options={listed(POSITIONS)} {...look('position')} />
          <SelectField label={t('Size')} options={listed(SIZES)} {...look('size')} />
          <SelectField label={t('Animation')} options={listed(ANIMATIONS)} {...look('animation')} />
          <ColorInputField label={t('Accent')} {...look('accent_color')} />
          <ColorInputField label={t('Background')} {...look('background_color')} />
          <ColorInputField label={t('Text')} {...look('text_color')} />
        </div>
        <SettingToggleRow
          label={t('Border')}
          checked={appearance.border_enabled}
          onCheckedChange={(isOn) => patchGroup('appearance', { border_enabled: isOn })}
        />
      </EditorSection>
      <EditorSection title={t('Results')}>
        <div className="grid gap-4 sm:grid-cols-2">
          <SelectField
            label={t('Show results to')}
            options={listed(READERS)}
            value={results.show_immediately || results.show_after_voting ? 'voters' : 'hosts'}
            onChange={showTo}
          />
          <SelectField
            label={t('Display as')}
            options={listed(DISPLAYS)}
            value={results.display_type}
            onChange={(display) => patchGroup('results_settings', { display_type: display })}
          />
        </div>
        <SettingToggleRow
          label={t('Anonymous voting')}
          description={t('The results list answers without names.')}
          checked={results.anonymous_voting}
          onCheckedChange={(isOn) => patchGroup('results_settings', { anonymous_voting: isOn })}
        />
      </EditorSection>
    </>
  )
}
