/*
 * Lets a person edit a brand kit's colors, fonts, logos and frame, with one tab for each group.
 * The tabs hold no values themselves: they read the kit from the form and report a change through
 * setValue with a dotted path such as fonts.body, which replaces that value in the latest kit.
 * Tables at module level decide which fields appear, in what order and under which label. Those
 * labels are translated during render, so they follow the current language.
 */
import { EditorSection, SelectField } from '@/elements/editors/shared/controls'
import { PictureField } from '@/elements/editors/shared/files/PictureField'
import { text, useTranslation } from '@/lib/language/translate'
import { SYSTEM_COLOR_KEYS } from '@/stage/rules/branding/brandKit'
import { fontOptions, FRAME_STYLES } from '../brandChoices'
import { MAIN_COLOR_KEYS } from '../kitRecords'
import { BrandColorField, type ControlRow, Controls, TWO_COLUMNS } from './controls'
import { lowContrastOf } from './kitRules'
import type { KitForm } from './useKitForm'

/**
 * Needs an entry for every key that ColorsTab lists, main and system colors alike, because the
 * label is looked up by the key.
 */
const COLOR_LABELS = {
  primary: text('Primary'),
  accent: text('Accent'),
  background: text('Background'),
  text: text('Text'),
  secondary_text: text('Secondary text'),
  success_color: text('Success'),
  warning_color: text('Warning'),
  error_color: text('Error'),
  muted_color: text('Muted{#color}'),
}

export function ColorsTab({ kit: { colors, system_color_auto_flags: isAutomatic }, setValue }: KitForm) {
  const t = useTranslation()
  // Builds the props that both color groups share, so the caller adds just the warning or the
  // badge. For the key accent, a change is written to the path colors.accent.
  const field = (key: keyof typeof colors) => ({
    label: t(COLOR_LABELS[key]),
    value: colors[key],
    onChange: (color: string) => setValue(`colors.${key}`, color),
  })
  // Contrast is checked only for keys that end in 'text', here text and secondary_text, and
  // against the kit's background. Changing the background can therefore raise or clear a warning
  // on a field that was not touched.
  const warningOf = (key: keyof typeof colors) => {
    const ratio = key.endsWith('text') ? lowContrastOf(colors[key], colors.background) : undefined
    return ratio && t('Low contrast ({ratio}:1) - text may be hard to read.', { ratio })
  }
  return (
    <div className="flex flex-col gap-8">
      <div className={TWO_COLUMNS}>
        {MAIN_COLOR_KEYS.map((key) => (
          <BrandColorField key={key} {...field(key)} warning={warningOf(key)} />
        ))}
      </div>
      <EditorSection
        title={t('System Colors')}
        description={t('Kept with the kit. Rooms and pages do not use them.')}
      >
        <div className={TWO_COLUMNS}>
          {SYSTEM_COLOR_KEYS.map((key) => (
            <BrandColorField key={key} {...field(key)} badge={isAutomatic[key] ? t('Auto') : undefined} />
          ))}
        </div>
      </EditorSection>
    </div>
  )
}

/**
 * The first entry is both the key in kit.fonts and the last part of the path that is written, so
 * it must match the kit's field name exactly.
 */
const FONT_USES = [
  ['heading', text('Heading font')],
  ['body', text('Body font')],
  ['caption', text('Caption font')],
] as const

/**
 * The options are built separately for each field from the font it holds at the moment. The help
 * text is passed for the caption alone; the other fields get false.
 */
export function FontsTab({ kit: { fonts }, setValue }: KitForm) {
  const t = useTranslation()
  return (
    <div className={TWO_COLUMNS}>
      {FONT_USES.map(([key, label]) => (
        <SelectField
          key={key}
          label={t(label)}
          help={key === 'caption' && t('Kept with the kit. Rooms and pages do not use it.')}
          value={fonts[key]}
          options={fontOptions(fonts[key])}
          onChange={(font) => setValue(`fonts.${key}`, font)}
        />
      ))}
    </div>
  )
}

/**
 * The order here is the order on screen. The first entry of a row has to be a key of kit.logos,
 * since it is used for reading the value and for the path of a change.
 */
const LOGO_SLOTS = [
  [
    'main_logo_url',
    text('Logo (Dark Background)'),
    text('Used on dark themes, video overlays, and headers.'),
  ],
  [
    'light_bg_logo_url',
    text('Logo (Light Background)'),
    text('Used where a kit has no logo for dark backgrounds.'),
  ],
  [
    'square_logo_url',
    text('Square Logo'),
    text('Shown to people who wait for your webinar. A 1:1 aspect ratio is recommended.'),
  ],
  ['watermark_url', text('Watermark'), text('Subtle logo overlay shown during live video broadcasts.')],
] as const

/**
 * A field takes its value from the form on every render, so a change that comes from elsewhere,
 * such as a newer stored kit, shows here as well.
 */
export function LogosTab({ kit: { logos }, setValue }: KitForm) {
  const t = useTranslation()
  return (
    <div className="flex flex-col gap-6">
      {LOGO_SLOTS.map(([key, label, help]) => (
        <PictureField
          key={key}
          label={`${t(label)} ${t('(optional)')}`}
          help={t(help)}
          placeholder={t('Or enter logo URL')}
          value={logos[key]}
          onChange={(address) => setValue(`logos.${key}`, address)}
        />
      ))}
    </div>
  )
}

/**
 * The third entry of a row is either the choices to pick from, as for the style, or the kind of
 * control. The first names a field inside frame_settings, the group given to Controls below.
 */
const FRAME_CONTROLS: readonly ControlRow[] = [
  ['style', text('Frame style'), FRAME_STYLES],
  ['border_color', text('Border color'), 'color'],
  ['border_width', text('Border width'), 'width'],
  ['shadow', text('Shadow'), 'switch'],
]

export const FramesTab = (form: KitForm) => (
  <Controls form={form} group="frame_settings" rows={FRAME_CONTROLS} />
)
