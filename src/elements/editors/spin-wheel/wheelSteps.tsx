/*
 * Renders the bodies of the spin wheel editor's steps: naming and purpose, contents, reveal and
 * style. The steps keep no state of their own; they read the draft they are given and report each
 * edit straight back. A top-level field goes through patch, a field inside eligibility, display or
 * branding goes through patchGroup, and a change worked out by a helper from the whole draft goes
 * through setDraft. The lists in wheelChoices.ts supply the options, translated on each render.
 */
import { TextAreaField } from '@/components/ui/TextAreaField'
import { TextField } from '@/components/ui/TextField'
import { useTranslation } from '@/lib/language/translate'
import {
  applySpinWheelBrandKit,
  withWheelUseCase,
  type SpinWheelPayload,
} from '../../records/wheel/wheelDraft'
import {
  ColorInputField,
  EditorSection,
  ElementOptionCard,
  OptionCardGroup,
  SelectField,
  SettingSliderRow,
  SettingToggleRow,
} from '../shared/controls'
import { translateLabels } from '../shared/translateLabels'
import type { ElementDraft } from '../shared/useElementDraft'
import { useBrandKits } from '../wizard/useBrandKits'
import { SpinWheelSegmentList } from './SpinWheelSegmentList'
import {
  ANIMATIONS,
  COLOR_FIELDS,
  DISPLAY_SWITCHES,
  ELIGIBILITY_SWITCHES,
  ENTRY_SOURCES,
  OUTCOME_MODES,
  PLACEMENTS,
  SIZES,
  USE_CASES,
} from './wheelChoices'

type Editor = ElementDraft<SpinWheelPayload>

/**
 * Stands for having no kit in the select, whose values are strings, while the draft stores null
 * for the same thing. It must not equal the id of a real kit, or choosing it would apply that kit.
 */
const NO_KIT = 'none'

/**
 * The name and entry source are plain edits, but a use case card replaces the whole draft:
 * withWheelUseCase gets the current draft, the chosen value and t, and returns the next draft. The
 * entry source set here also decides whether ContentsStep shows its audience note.
 */
export function SetupStep({ draft, patch, patchGroup, setDraft }: Editor) {
  const t = useTranslation()
  return (
    <>
      <TextField
        label={t('Spin Wheel Name')}
        placeholder={t('e.g., Launch Giveaway Wheel')}
        maxLength={100}
        value={draft.name}
        onChange={(name) => patch({ name })}
      />
      <SelectField
        label={t('Entry Source')}
        value={draft.eligibility.source}
        options={translateLabels(t, ENTRY_SOURCES)}
        onChange={(source) => patchGroup('eligibility', { source })}
      />
      <EditorSection title={t('Use Case')}>
        <div className="grid gap-2 sm:grid-cols-2">
          {translateLabels(t, USE_CASES).map(({ value, ...card }) => (
            <ElementOptionCard
              key={value}
              {...card}
              testId={`spin-wheel-use-case-${value}`}
              active={value === draft.useCase}
              onClick={() => setDraft(withWheelUseCase(draft, value, t))}
            />
          ))}
        </div>
      </EditorSection>
      <div className="rounded-xl border bg-muted/40 p-3.5">
        <h3 className="text-sm font-semibold">{t('Live Sources')}</h3>
        <p className="mt-1 text-xs text-muted-foreground">
          {t(
            'Manual entries are those that you type. The audience is whoever is there when the wheel spins.',
          )}
        </p>
      </div>
    </>
  )
}

/**
 * Switching mode writes outcomeMode and nothing else, so the entries and the rewards are separate
 * lists and one is still there after a visit to the other. The audience note needs both the
 * entries mode and the 'all_viewers' source; with rewards, or with manual entries, it is left out.
 */
export function ContentsStep({ draft, patch }: Editor) {
  const t = useTranslation()
  // Doubles as the key of the list being edited. With mode 'rewards' the segment list shows
  // draft.rewards, and its onChange patches { rewards: items }, leaving draft.entries alone.
  const mode = draft.outcomeMode
  return (
    <>
      <EditorSection title={t('Wheel Contents')}>
        <div className="grid gap-2 sm:grid-cols-2">
          {translateLabels(t, OUTCOME_MODES).map(({ value, ...card }) => (
            <ElementOptionCard
              key={value}
              {...card}
              testId={`spin-wheel-mode-${value}`}
              active={value === mode}
              onClick={() => patch({ outcomeMode: value })}
            />
          ))}
        </div>
        {mode === 'entries' && draft.eligibility.source === 'all_viewers' && (
          <p className="text-xs text-muted-foreground">
            {t(
              'Each spin draws among the audience. These entries stand in while fewer than two people are there.',
            )}
          </p>
        )}
      </EditorSection>
      <SpinWheelSegmentList
        label={mode === 'entries' ? t('Entries') : t('Rewards')}
        mode={mode}
        items={draft[mode]}
        onChange={(items) => patch({ [mode]: items })}
      />
    </>
  )
}

/**
 * The two runs of toggles look like one list but write to different groups, eligibility first and
 * then display. Each toggle patches just its own field, as in { confetti: true }, and relies on
 * patchGroup to keep the other fields of the group.
 */
export function RevealStep({ draft, patch, patchGroup }: Editor) {
  const t = useTranslation()
  return (
    <>
      <TextField
        label={t('On-stage Title')}
        placeholder={t('Spin to win')}
        value={draft.title}
        onChange={(title) => patch({ title })}
      />
      <TextAreaField
        rows={2}
        label={t('Subtitle')}
        placeholder={t('Give viewers a reason to stay for the reveal.')}
        value={draft.subtitle}
        onChange={(subtitle) => patch({ subtitle })}
      />
      <div className="grid gap-2">
        {translateLabels(t, ELIGIBILITY_SWITCHES).map(({ field, ...row }) => (
          <SettingToggleRow
            key={field}
            {...row}
            checked={draft.eligibility[field]}
            onCheckedChange={(isOn) => patchGroup('eligibility', { [field]: isOn })}
          />
        ))}
        {translateLabels(t, DISPLAY_SWITCHES).map(({ field, ...row }) => (
          <SettingToggleRow
            key={field}
            {...row}
            checked={draft.display[field]}
            onCheckedChange={(isOn) => patchGroup('display', { [field]: isOn })}
          />
        ))}
      </div>
    </>
  )
}

/**
 * Lets the user start from a saved kit's colors. Picking a kit rewrites the draft through
 * applySpinWheelBrandKit, while picking no kit merely clears the link and leaves the present
 * colors as they are.
 */
function BrandKitSelect({ draft, patch, setDraft }: Editor) {
  const t = useTranslation()
  // The empty default lets the select render before the kits arrive; it is disabled for as long as
  // they load.
  const { data: kits = [], isLoading } = useBrandKits()
  // A kit without a name falls back to an empty label, and the default kit has its name set into a
  // translated phrase so that the word order can differ by language.
  const options = kits.map(({ id, name = '', is_default }) => ({
    value: id,
    label: is_default ? t('{name} (Default)', { name }) : name,
  }))
  // Takes either a kit id or NO_KIT. Since NO_KIT matches no kit, the lookup fails and the draft's
  // brand_kit_id becomes null.
  const choose = (id: string) => {
    const kit = kits.find((other) => other.id === id)
    if (kit) setDraft(applySpinWheelBrandKit(draft, kit))
    else patch({ brand_kit_id: null })
  }
  // The shown value is looked up among the loaded kits instead of being taken from the draft. An
  // id that is not in the list, because it is still loading or the kit is gone, shows as no brand
  // kit, and the draft keeps its id until the user chooses.
  return (
    <div data-testid="spin-wheel-brand-kit">
      <SelectField
        label={t('Brand Kit')}
        help={t('Apply saved colors, then fine-tune this wheel.')}
        disabled={isLoading}
        value={kits.find(({ id }) => id === draft.brand_kit_id)?.id ?? NO_KIT}
        options={[{ value: NO_KIT, label: t('No brand kit') }, ...options]}
        onChange={choose}
      />
    </div>
  )
}

/**
 * Takes the editor whole because BrandKitSelect needs the same props. Colors are stored under
 * branding; size, placement, animation and spin time are stored under display.
 */
export function StyleStep(editor: Editor) {
  const t = useTranslation()
  const { display, branding } = editor.draft
  // Shortens the display edits below. Partial lets each control send one field, such as {
  // spinDurationSeconds: 2.5 }, while the type still rejects names that display lacks.
  const show = (fields: Partial<typeof display>) => editor.patchGroup('display', fields)
  // The kit comes before the color inputs because applying one can change the colors, which the
  // user may then adjust. The duration slider runs from 1.5 to 6 seconds in steps of 0.1.
  return (
    <>
      <BrandKitSelect {...editor} />
      <div className="grid gap-3 sm:grid-cols-3">
        {COLOR_FIELDS.map(({ field, label }) => (
          <ColorInputField
            key={field}
            label={t(label)}
            value={branding[field]}
            onChange={(color) => editor.patchGroup('branding', { [field]: color })}
          />
        ))}
      </div>
      <OptionCardGroup
        label={t('Size')}
        value={display.size}
        options={translateLabels(t, SIZES)}
        onChange={(size) => show({ size })}
      />
      <OptionCardGroup
        label={t('Placement')}
        value={display.position}
        options={translateLabels(t, PLACEMENTS)}
        onChange={(position) => show({ position })}
      />
      <OptionCardGroup
        label={t('Animation')}
        columns={3}
        value={display.animation}
        options={translateLabels(t, ANIMATIONS)}
        onChange={(animation) => show({ animation })}
      />
      <SettingSliderRow
        label={t('Spin Duration')}
        unit="s"
        min={1.5}
        max={6}
        step={0.1}
        value={display.spinDurationSeconds}
        onChange={(spinDurationSeconds) => show({ spinDurationSeconds })}
      />
    </>
  )
}
