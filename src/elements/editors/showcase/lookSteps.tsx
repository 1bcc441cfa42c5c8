/*
 * Supplies the two wizard steps that set how a showcase looks: its layout and its branding. Tables
 * of field names and labels drive much of both forms, so a row is drawn by walking a table and
 * reading the draft's field of the same name. Neither step holds state of its own. Edits go
 * straight to the shared draft, with `patch` for its top fields and `patchGroup` for those inside
 * `layout` or `branding`.
 */
import { GalleryHorizontal, LayoutGrid, Square } from 'lucide-react'
import { idText } from '@protocol/fields'
import { text, useTranslation } from '@/lib/language/translate'
import { LANDING_FONT_FAMILIES } from '@/lib/look/webFonts'
import { applyProductShowcaseBrandKit } from '../../records/common/brandKitStyling'
import type { ProductShowcase, ShowcaseLayout } from '../../records/showcase/productShowcase'
import {
  ColorInputField,
  OptionCardGroup,
  SelectField,
  SettingSliderRow,
  SettingToggleRow,
} from '../shared/controls'
import type { ElementDraft } from '../shared/useElementDraft'
import { useBrandKits } from '../wizard/useBrandKits'

interface StepProps {
  editor: ElementDraft<ProductShowcase>
}

/** The layout's choices: each with its label, and the labels of its values. */
const CHOICES = {
  placement: [
    text('Placement'),
    {
      left: text('Left'),
      right: text('Right'),
      center: text('Center'),
      lower_third: text('Lower third'),
      bottom_bar: text('Bottom bar'),
      fullscreen: text('Full screen'),
    },
  ],
  size: [text('Size'), { compact: text('Compact'), standard: text('Standard'), large: text('Large') }],
  cardStyle: [
    text('Card style'),
    { standard: text('Standard'), premium: text('Premium'), minimal: text('Minimal') },
  ],
  animation: [text('Animation'), { slide: text('Slide in'), fade: text('Fade'), pop: text('Pop') }],
  imageFit: [text('Image Fit'), { contain: text('Whole image'), cover: text('Fill the box') }],
} as const

/**
 * The keys are on/off fields of the layout, read and written by name. A new line here is enough
 * for a new switch, provided that the layout has a boolean of that name.
 */
const SWITCHES = {
  showPricing: text('Show prices'),
  showComparePrice: text('Show the compare price'),
  showDiscountBadge: text('Show the discount badge'),
  showInventory: text('Show low stock'),
  showCoupon: text('Show coupon codes'),
  showFeatures: text('Show features on premium cards'),
}

/**
 * The keys are fields of `branding` that each hold one color.
 */
const COLORS = {
  primaryColor: text('Primary color'),
  accentColor: text('Accent color'),
  textColor: text('Text color'),
  cardBackgroundColor: text('Card color'),
  backgroundColor: text('Full-screen background'),
}

/**
 * `Object.keys` is typed as plain strings; the cast gives back the literal names, so that
 * `layout[name]` and `branding[name]` type-check. It holds as long as a table has no keys beyond
 * its type. The keys come in the order written, so a table's order is the order on screen.
 */
const keysOf = <Key extends string>(table: Record<Key, unknown>) => Object.keys(table) as Key[]

/** How the products are laid out, and what their cards show. */
export function DisplayStep({ editor: { draft, patch, patchGroup } }: StepProps) {
  const t = useTranslation()
  const { mode, layout } = draft
  // The mode lies on the draft itself and is patched directly; the other settings of this step lie
  // in its `layout` group and go through here.
  const set = (fields: Partial<ShowcaseLayout>) => patchGroup('layout', fields)
  const modes = [
    { value: 'single', label: t('Single'), icon: Square },
    { value: 'grid', label: t('Grid'), icon: LayoutGrid },
    { value: 'carousel', label: t('Carousel'), icon: GalleryHorizontal },
  ] as const
  // Settings that matter to one mode or placement are hidden elsewhere, not reset, so three
  // columns are still set when the host comes back to the grid. The carousel's interval is stored
  // in milliseconds but shown in seconds: 5000 appears as 5, and choosing 8 stores 8000. For the
  // select boxes, entry 0 of a choice is the field's label and entry 1 maps stored values to their
  // labels.
  return (
    <div className="flex flex-col gap-5">
      <OptionCardGroup
        label={t('Layout')}
        columns={3}
        options={modes}
        value={mode}
        onChange={(chosen) => patch({ mode: chosen })}
      />
      {mode === 'grid' && (
        <SettingToggleRow
          label={t('Three columns')}
          checked={layout.gridColumns === 3}
          onCheckedChange={(isOn) => set({ gridColumns: isOn ? 3 : 2 })}
        />
      )}
      {mode === 'carousel' && (
        <SettingToggleRow
          label={t('Advance automatically')}
          checked={layout.carouselAutoAdvance}
          onCheckedChange={(carouselAutoAdvance) => set({ carouselAutoAdvance })}
        />
      )}
      {mode === 'carousel' && (
        <SettingSliderRow
          label={t('Time per product')}
          min={2}
          max={30}
          unit=" s"
          value={layout.carouselInterval / 1000}
          onChange={(seconds) => set({ carouselInterval: seconds * 1000 })}
        />
      )}
      <div className="grid grid-cols-2 gap-4">
        {keysOf(CHOICES).map((name) => (
          <SelectField
            key={name}
            label={t(CHOICES[name][0])}
            options={Object.entries(CHOICES[name][1]).map(([value, label]) => ({ value, label: t(label) }))}
            value={layout[name]}
            onChange={(value) => set({ [name]: value })}
          />
        ))}
      </div>
      <SettingSliderRow
        label={t('Image zoom')}
        min={60}
        max={140}
        step={5}
        unit="%"
        value={layout.imageScale}
        onChange={(imageScale) => set({ imageScale })}
      />
      <SettingSliderRow
        label={t('Close after (0 keeps it open)')}
        min={0}
        max={120}
        step={5}
        unit=" s"
        value={layout.autoHideSeconds}
        onChange={(autoHideSeconds) => set({ autoHideSeconds })}
      />
      <div className="flex flex-col gap-2">
        {layout.placement === 'center' && (
          <SettingToggleRow
            label={t('Dim the stage behind it')}
            checked={layout.backdrop}
            onCheckedChange={(backdrop) => set({ backdrop })}
          />
        )}
        {keysOf(SWITCHES).map((name) => (
          <SettingToggleRow
            key={name}
            label={t(SWITCHES[name])}
            checked={layout[name]}
            onCheckedChange={(isOn) => set({ [name]: isOn })}
          />
        ))}
      </div>
    </div>
  )
}

/** Colors, font and button of the cards. */
export function BrandingStep({ editor: { draft, patch, patchGroup } }: StepProps) {
  const t = useTranslation()
  const { branding } = draft
  // Without data the list is empty, and the choice of a brand kit is left out of the form.
  const kits = useBrandKits().data ?? []
  // The draft's own font is added so that the select box can show it even when it is not among the
  // offered ones. The set drops repeats and keeps the first place: with Inter as the current font,
  // it is listed once, at the top.
  const fonts = [...new Set(['Inter', ...LANDING_FONT_FAMILIES, branding.fontFamily])]
  const buttons = [
    { value: 'gradient', label: t('Gradient') },
    { value: 'solid', label: t('Solid') },
    { value: 'outline', label: t('Outline') },
  ] as const
  // Restyles the whole draft and notes the kit in a single patch. `brand_kit_id` comes after the
  // spread, so the chosen id wins over the one the restyled draft carries. The ids offered come
  // from the same `kits`, so the search finds the kit unless the list has changed since.
  const takeKit = (id: string) =>
    patch({
      ...applyProductShowcaseBrandKit(
        draft,
        kits.find((kit) => kit.id === id),
      ),
      brand_kit_id: id,
    })
  // A kit without a name is still offered, with an empty label. The colors and the font are
  // patched one at a time, so they can be adjusted after a kit has been applied.
  return (
    <div className="flex flex-col gap-5">
      {kits.length > 0 && (
        <OptionCardGroup
          label={t('Brand kit')}
          options={kits.map(({ id, name }) => ({ value: id, label: name ?? '' }))}
          value={idText(draft.brand_kit_id)}
          onChange={takeKit}
        />
      )}
      <div className="grid gap-4 sm:grid-cols-2">
        {keysOf(COLORS).map((name) => (
          <ColorInputField
            key={name}
            label={t(COLORS[name])}
            value={branding[name]}
            onChange={(color) => patchGroup('branding', { [name]: color })}
          />
        ))}
        <SelectField
          label={t('Font')}
          options={fonts.map((value) => ({ value, label: value }))}
          value={branding.fontFamily}
          onChange={(fontFamily) => patchGroup('branding', { fontFamily })}
        />
      </div>
      <OptionCardGroup
        label={t('Button style')}
        columns={3}
        options={buttons}
        value={branding.buttonStyle}
        onChange={(buttonStyle) => patchGroup('branding', { buttonStyle })}
      />
    </div>
  )
}
