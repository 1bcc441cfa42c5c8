/*
 * Holds the display and pace steps of the prompter editor. Both read the settings group of the
 * draft and write back only the changed fields through patchGroup, so neither step keeps a state
 * of its own. The option tables at the top drive the controls, and their labels are translated at
 * render time because the language is known only inside a component.
 */
import { PanelTop, PictureInPicture2 } from 'lucide-react'
import { text, useTranslation } from '@/lib/language/translate'
import { CAPTION_LANGUAGES } from '@/realtime/speech/languages/captionLanguages'
import {
  PROMPTER_DEFAULT_SETTINGS,
  PROMPTER_FONT_SIZES,
  PROMPTER_SPEED,
  type PrompterPayload,
  type PrompterSettings,
} from '../../records/prompter'
import {
  ColorInputField,
  EditorSection,
  OptionCardGroup,
  SelectField,
  SettingSliderRow,
  SettingToggleRow,
} from '../shared/controls'
import { translateLabels } from '../shared/translateLabels'
import type { ElementDraft } from '../shared/useElementDraft'

type Editor = ElementDraft<PrompterPayload>

/**
 * Built from the shared size table, so a size added there appears here too. Object.entries types
 * its keys as plain strings; the cast restores the setting's own type for onChange. The labels are
 * pixel numbers and need no translation.
 */
const FONT_SIZES = Object.entries(PROMPTER_FONT_SIZES).map(([value, pixels]) => ({
  value: value as PrompterSettings['fontSize'],
  label: `${pixels} px`,
}))
/**
 * `as const` keeps the values as literal types, so a choice can be stored as a setting without a
 * cast.
 */
const LINE_HEIGHTS = [
  { value: 'tight', label: text('Tight') },
  { value: 'normal', label: text('Normal') },
  { value: 'relaxed', label: text('Relaxed') },
] as const
const WINDOW_MODES = [
  {
    value: 'docked',
    icon: PanelTop,
    label: text('Docked'),
    description: text('At the top, under your camera'),
  },
  {
    value: 'floating',
    icon: PictureInPicture2,
    label: text('Floating'),
    description: text('Move and resize it freely'),
  },
] as const
/**
 * Each `field` is the name of an on/off setting. LookStep draws one row for each entry, reading
 * and writing the setting by that name, so another switch needs only another entry here.
 */
const SWITCHES = [
  { field: 'mirroring', label: text('Mirror the text'), description: text('For a teleprompter glass') },
  {
    field: 'highlightActiveLine',
    label: text('Highlight the reading line'),
    description: text('A band marks where to read'),
  },
  {
    field: 'focusMode',
    label: text('Focus mode'),
    description: text('Dims all but the lines you are reading'),
  },
] as const
/**
 * These work like the switches, by setting name, but the values are color texts.
 */
const COLORS = [
  { field: 'textColor', label: text('Text') },
  { field: 'backgroundColor', label: text('Background') },
  { field: 'highlightColor', label: text('Reading line') },
] as const
const SENSITIVITIES = [
  { value: 'low', label: text('Gently') },
  { value: 'medium', label: text('Steadily') },
  { value: 'high', label: text('Quickly') },
] as const

/** Speech recognition needs a regional tag. The stored tag is always offered. */
function languageOptions(chosen: string) {
  // Languages without a tag are left out: flatMap drops the empty list returned for them. As the
  // map is keyed by tag, two languages sharing a tag become one option, with the place of the
  // first and the label of the last.
  const labels = new Map(
    CAPTION_LANGUAGES.flatMap(({ code_agora: tag, label }) => (tag ? [[tag, label] as const] : [])),
  )
  // A tag missing from the list is added at the end with itself as label. Without it, the select
  // would hold a value that matches none of its options.
  if (!labels.has(chosen)) labels.set(chosen, chosen)
  return [...labels].map(([value, label]) => ({ value, label }))
}

/**
 * The color fields and switches are written with a computed key, which TypeScript checks only
 * loosely. Reading `settings[field]` in the same row is what ties the names in the tables to real
 * settings.
 */
export function LookStep({ draft: { settings }, patchGroup }: Editor) {
  const t = useTranslation()
  const set = (fields: Partial<PrompterSettings>) => patchGroup('settings', fields)
  // The slider for lines in focus is shown only in focus mode. Switching the mode off hides it but
  // leaves focusLines in the draft, so the number is back when the mode is switched on again.
  return (
    <>
      <OptionCardGroup
        label={t('Window')}
        value={settings.windowMode}
        options={translateLabels(t, WINDOW_MODES)}
        onChange={(windowMode) => set({ windowMode })}
      />
      <div className="grid grid-cols-2 gap-3">
        <SelectField
          label={t('Text size')}
          value={settings.fontSize}
          options={FONT_SIZES}
          onChange={(fontSize) => set({ fontSize })}
        />
        <SelectField
          label={t('Line spacing')}
          value={settings.lineHeight}
          options={translateLabels(t, LINE_HEIGHTS)}
          onChange={(lineHeight) => set({ lineHeight })}
        />
      </div>
      <div className="grid gap-3 sm:grid-cols-3">
        {COLORS.map(({ field, label }) => (
          <ColorInputField
            key={field}
            label={t(label)}
            value={settings[field]}
            onChange={(color) => set({ [field]: color })}
          />
        ))}
      </div>
      <SettingSliderRow
        label={t('Background opacity')}
        unit="%"
        min={0}
        max={100}
        step={5}
        value={settings.backgroundOpacity}
        onChange={(backgroundOpacity) => set({ backgroundOpacity })}
      />
      <div className="grid gap-2">
        {translateLabels(t, SWITCHES).map(({ field, ...row }) => (
          <SettingToggleRow
            key={field}
            {...row}
            checked={settings[field]}
            onCheckedChange={(isOn) => set({ [field]: isOn })}
          />
        ))}
      </div>
      {settings.focusMode && (
        <SettingSliderRow
          label={t('Lines in focus')}
          min={1}
          max={5}
          value={settings.focusLines}
          onChange={(focusLines) => set({ focusLines })}
        />
      )}
    </>
  )
}

/**
 * The target words a minute set here also serve the script step, which works out its reading time
 * from them: 300 words take 2 minutes at 150 and 2:30 at 120.
 */
export function PaceStep({ draft: { settings }, patchGroup }: Editor) {
  const t = useTranslation()
  const set = (fields: Partial<PrompterSettings>) => patchGroup('settings', fields)
  // `||` also replaces an empty text, not only a missing value. The default is only shown: it is
  // not written to the draft until a language is chosen.
  const language = settings.voiceLanguage || PROMPTER_DEFAULT_SETTINGS.voiceLanguage
  // The speed slider takes its remaining props from PROMPTER_SPEED, shared with the prompter's
  // records, so its limits are not repeated here. The language options get the resolved language,
  // not the raw setting, so the selected value is among them.
  return (
    <>
      <SettingSliderRow
        label={t('Scroll speed')}
        {...PROMPTER_SPEED}
        value={settings.scrollSpeed}
        onChange={(scrollSpeed) => set({ scrollSpeed })}
      />
      <SettingSliderRow
        label={t('Countdown before scrolling')}
        unit="s"
        min={0}
        max={10}
        value={settings.countdownSeconds}
        onChange={(countdownSeconds) => set({ countdownSeconds })}
      />
      <EditorSection
        title={t('Voice pacing')}
        description={t('Switch it on in the window, and the script follows your speaking pace.')}
      >
        <SettingSliderRow
          label={t('Target words a minute')}
          min={80}
          max={240}
          step={5}
          value={settings.targetWpm}
          onChange={(targetWpm) => set({ targetWpm })}
        />
        <SelectField
          label={t('Spoken language')}
          value={language}
          options={languageOptions(language)}
          onChange={(voiceLanguage) => set({ voiceLanguage })}
        />
        <OptionCardGroup
          label={t('The speed follows')}
          columns={3}
          value={settings.voiceFollowSensitivity}
          options={translateLabels(t, SENSITIVITIES)}
          onChange={(voiceFollowSensitivity) => set({ voiceFollowSensitivity })}
        />
      </EditorSection>
    </>
  )
}
