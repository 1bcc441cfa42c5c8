/*
 * Shows the form for one overlay and turns each input into a change for its owner; it keeps no
 * draft of its own. Name, position, level and opacity are fields of the overlay itself, while the
 * inputs of a kind read and write its free-form `settings` by name. `KIND_FIELDS` picks those
 * inputs by the overlay's type, and `bindSettings` gives them their value and handler. Changes
 * leave through `onEdit` as functions of the newest overlay, so an edit to one setting doesn't put
 * back old values of the others.
 */
import type { ReactNode } from 'react'
import { numberOf, textOf, type AnyRecord } from '@protocol/fields'
import { TextAreaField } from '@/components/ui/TextAreaField'
import { TextField } from '@/components/ui/TextField'
import { NumberField, SelectField, SettingSliderRow } from '@/elements/editors/shared/controls'
import { text, useTranslation, type Translate } from '@/lib/language/translate'
import { hasOverlayCard } from '@/stage/overlays/stream/StageOverlayCard'
import type { StageOverlay } from '@/stage/rules/overlays/stageOverlay'
import { UploadButton } from '../panel/panelButtons'

/**
 * The keys are stored in the overlay and the labels are only shown, so renaming a key would orphan
 * the position of existing overlays. The order here is the order of the options.
 */
const POSITIONS = {
  'top-left': text('Top Left'),
  'top-center': text('Top Center'),
  'top-right': text('Top Right'),
  'bottom-left': text('Bottom Left'),
  'bottom-center': text('Bottom Center'),
  'bottom-right': text('Bottom Right'),
  bottom: text('Full Bottom'),
}
const ANIMATIONS = { burst: text('Burst'), rain: text('Rain'), fountain: text('Fountain') }
const EFFECTS = {
  confetti: text('Confetti'),
  fireworks: text('Fireworks'),
  balloons: text('Balloons'),
  sparkles: text('Sparkles'),
}

/**
 * Labels are translated at render time, so the options follow the current language while the
 * values stay the same.
 */
const optionsOf = (t: Translate, labels: Record<string, string>) =>
  Object.entries(labels).map(([value, label]) => ({ value, label: t(label) }))

/** The `value` and `onChange` of an overlay's settings, by name. */
const bindSettings = (settings: AnyRecord, change: (changes: AnyRecord) => void) => ({
  words: (name: string) => ({
    value: textOf(settings[name]),
    onChange: (value: string) => change({ [name]: value }),
  }),
  // The fallback is for display and isn't written to the settings. A logo may show a size of 80
  // while its settings have none until somebody changes it.
  number: (name: string, fallback = 0) => ({
    value: numberOf(settings[name], fallback),
    onChange: (value: number) => change({ [name]: value }),
  }),
})

type FieldsProps = ReturnType<typeof bindSettings> & { t: Translate }

/**
 * These are called as plain functions and not mounted as components, so they must not use hooks:
 * those would count as `OverlayEditor`'s and differ from kind to kind. With a `Map`, a type such
 * as 'constructor' finds nothing, whereas a plain object would yield an inherited member.
 */
const KIND_FIELDS = new Map<string, (fields: FieldsProps) => ReactNode>(
  Object.entries({
    'lower-third': ({ t, words }: FieldsProps) => (
      <>
        <TextField label={t('Title')} placeholder={t('Speaker name...')} {...words('title')} />
        <TextField label={t('Subtitle')} placeholder={t('Title or company...')} {...words('subtitle')} />
      </>
    ),
    // The opacity here is `settings.opacity`, separate from the `opacity` that each overlay has
    // and that the shared slider below changes. An upload goes through the same handler as typed
    // text, so its result lands in `settings.url`.
    logo: ({ t, words, number }: FieldsProps) => (
      <>
        <div role="group" aria-label={t('Logo Image')} className="flex flex-col gap-2">
          <span className="text-sm leading-none font-medium">{t('Logo Image')}</span>
          <UploadButton
            label={words('url').value ? t('Change Logo') : t('Upload Logo')}
            accept="image/*"
            onUploaded={words('url').onChange}
          />
          {words('url').value && <p className="text-xs text-success">{t('✓ Logo uploaded')}</p>}
        </div>
        <SettingSliderRow
          label={t('Logo opacity')}
          unit="%"
          min={10}
          max={100}
          step={5}
          {...number('opacity', 70)}
        />
        <NumberField label={t('Size (px)')} min={40} max={200} {...number('size', 80)} />
      </>
    ),
    ticker: ({ t, words }: FieldsProps) => (
      <TextAreaField
        label={t('Ticker Text')}
        placeholder={t('Use | to separate messages...')}
        {...words('text')}
      />
    ),
    cta: ({ t, words }: FieldsProps) => (
      <>
        <TextField label={t('Title')} placeholder={t('Limited Time Offer!')} {...words('title')} />
        <TextField label={t('Button Text')} placeholder={t('Shop Now')} {...words('buttonText')} />
        <TextField label={t('URL')} type="url" placeholder="https://" {...words('url')} />
      </>
    ),
    'token-reward': ({ t, words, number }: FieldsProps) => (
      <>
        <NumberField label={t('Digital Reward Amount')} min={1} {...number('amount')} />
        <SelectField label={t('Animation')} options={optionsOf(t, ANIMATIONS)} {...words('animation')} />
      </>
    ),
    // This `type` is a setting, the effect to play. It isn't the overlay's own `type`, which is
    // 'celebration' and chose these fields.
    celebration: ({ t, words, number }: FieldsProps) => (
      <>
        <SelectField label={t('Effect Type')} options={optionsOf(t, EFFECTS)} {...words('type')} />
        <NumberField label={t('Duration (seconds)')} min={1} max={10} {...number('duration')} />
      </>
    ),
  }),
)

interface OverlayEditorProps {
  overlay: StageOverlay
  /**
   * Takes a function, so that the owner can apply it to the newest overlay and not to the one that
   * was rendered. It returns just the fields that change.
   */
  onEdit: (changesTo: (overlay: StageOverlay) => Partial<StageOverlay>) => void
}

/** The fields of one overlay: those that all have, and those of its kind. */
export function OverlayEditor({ overlay, onEdit }: OverlayEditorProps) {
  const t = useTranslation()
  const set = (changes: Partial<StageOverlay>) => onEdit(() => changes)
  // `settings` is replaced as a whole by an edit, so the other settings must be copied along.
  // Changing the size in `{ url: '/a.png', size: 80 }` to 120 gives `{ url: '/a.png', size: 120
  // }`; without the spread the url would be lost.
  const changeSettings = (changes: AnyRecord) =>
    onEdit(({ settings }) => ({ settings: { ...settings, ...changes } }))
  // A kind that the stage can't show gets a notice but stays editable. A kind without an entry in
  // `KIND_FIELDS`, such as 'countdown', gets the shared fields alone.
  return (
    <div className="flex flex-col gap-3.5 border-t p-3 motion-safe:animate-fade-in">
      {!hasOverlayCard(overlay.type) && (
        <p className="rounded-lg bg-muted px-3 py-2 text-xs text-muted-foreground">
          {t('The live stage does not show this kind of overlay.')}
        </p>
      )}
      <TextField label={t('Name')} value={overlay.name} onChange={(name) => set({ name })} />
      <div className="grid grid-cols-[1fr_5rem] gap-2">
        <SelectField
          label={t('Position')}
          value={overlay.position}
          options={optionsOf(t, POSITIONS)}
          onChange={(position) => set({ position })}
        />
        <NumberField
          label={t('Z-Index')}
          min={0}
          max={100}
          value={overlay.zIndex}
          onChange={(zIndex) => set({ zIndex })}
        />
      </div>
      <SettingSliderRow
        label={t('Opacity')}
        unit="%"
        min={0}
        max={100}
        step={5}
        value={overlay.opacity}
        onChange={(opacity) => set({ opacity })}
      />
      {KIND_FIELDS.get(overlay.type)?.({ t, ...bindSettings(overlay.settings, changeSettings) })}
    </div>
  )
}
