/*
 * Edits the look of a CTA draft: background colors, the style of its text lines, and its place,
 * entrance and spacing on the stage. Like the content steps, these read the draft and send patches
 * back; the one piece of local state is which text line is being styled. Display mode and position
 * depend on each other, so placesOf decides which positions a mode has, and a change of mode sets
 * both together. Some edits write several fields at once to keep them equal.
 */
import { PanelBottom, PanelRight, Square } from 'lucide-react'
import { useState } from 'react'
import type { CtaTextStyle } from '@/elements/records/cta/cta'
import { text, useTranslation } from '@/lib/language/translate'
import { LANDING_FONT_FAMILIES } from '@/lib/look/webFonts'
import {
  ColorInputField,
  EditorSection,
  OptionCardGroup,
  SelectField,
  SettingSliderRow,
  SettingToggleRow,
} from '../shared/controls'
import { translateLabels } from '../shared/translateLabels'
import type { CtaStepProps } from './contentSteps'

/**
 * The values are keys of the draft, used by TextStyleFields to find the group to read and patch.
 * With as const they keep their literal types, from which the type of its line state is derived.
 */
const LINES = [
  { value: 'headline', label: text('Headline') },
  { value: 'tagline', label: text('Tagline') },
  { value: 'bodyText', label: text('Body text') },
] as const
const WEIGHTS = [
  { value: 'normal', label: text('Regular') },
  { value: 'semibold', label: text('Semibold') },
  { value: 'bold', label: text('Bold{#weight}') },
]
/**
 * Taken apart into names because placesOf reuses them in an order of its own, while the alignment
 * field lists all three from left to right.
 */
const [LEFT, CENTER, RIGHT] = [
  { value: 'left', label: text('Left') },
  { value: 'center', label: text('Center') },
  { value: 'right', label: text('Right') },
] as const
/**
 * The value decides the places offered by placesOf and whether LayoutStep shows the card settings.
 * A mode added here without a branch in placesOf would get the places of the card.
 */
const MODES = [
  { value: 'horizontal', icon: PanelBottom, label: text('Band'), description: text('Across the stage') },
  {
    value: 'vertical',
    icon: PanelRight,
    label: text('Side panel'),
    description: text('A column at the side'),
  },
  { value: 'centered', icon: Square, label: text('Card'), description: text('Over the stage') },
]
/**
 * The choice is stored for both the entry and the exit of the element, so each value has to suit
 * both.
 */
const ENTRIES = [
  { value: 'none', label: text('None') },
  { value: 'fade', label: text('Fade') },
  { value: 'slide', label: text('Slide') },
  { value: 'zoom', label: text('Zoom') },
  { value: 'bounce', label: text('Bounce') },
]

/** The places of a display mode, the default first. */
function placesOf(
  mode: string,
): readonly [{ value: string; label: string }, ...{ value: string; label: string }[]] {
  // The words are shared but the stored values are not: the upper place is top for a band and
  // top_center for a card. A position from one mode may therefore mean nothing in another.
  const [top, bottom] = [text('Top'), text('Bottom')]
  // Right comes first because the first place is the default of a side panel. Swapping the two
  // would change where new side panels appear.
  if (mode === 'vertical') return [RIGHT, LEFT]
  if (mode === 'horizontal')
    return [
      { value: 'bottom', label: bottom },
      { value: 'top', label: top },
    ]
  // Also the answer for an unknown mode. The result is thus never empty, as the return type
  // promises and LayoutStep needs when it takes the first place.
  return [CENTER, { value: 'top_center', label: top }, { value: 'bottom_center', label: bottom }]
}

/**
 * One set of fields serves all three text lines; choosing another line changes what the fields
 * read and write, not the draft. Italic is offered for the headline and tagline but not for the
 * body text.
 */
function TextStyleFields({ editor: { draft, patchGroup } }: CtaStepProps) {
  const t = useTranslation()
  // Which line is being styled is not saved with the element, and starts at the headline whenever
  // this component is mounted.
  const [line, setLine] = useState<(typeof LINES)[number]['value']>('headline')
  const style: CtaTextStyle = draft[line]
  // Patches the group of the chosen line with style fields only, leaving its text out of the
  // change.
  const set = (fields: Partial<CtaTextStyle>) => patchGroup(line, fields)
  // The current font is added so that a stored font outside the list can still be shown as
  // selected; it then comes last. The Set drops it when it is already listed, and an empty font
  // counts as Inter.
  const fonts = [...new Set([...LANDING_FONT_FAMILIES, style.font || 'Inter'])].map((font) => ({
    value: font,
    label: font,
  }))
  return (
    <>
      <OptionCardGroup
        label={t('Text style')}
        columns={3}
        value={line}
        options={translateLabels(t, LINES)}
        onChange={setLine}
      />
      <div className="grid items-end gap-4 sm:grid-cols-3">
        <SelectField
          label={t('Font')}
          value={style.font}
          options={fonts}
          onChange={(font) => set({ font })}
        />
        <SelectField
          label={t('Weight')}
          value={style.weight}
          options={translateLabels(t, WEIGHTS)}
          onChange={(weight) => set({ weight })}
        />
        <SelectField<string>
          label={t('Alignment')}
          value={style.alignment}
          options={translateLabels(t, [LEFT, CENTER, RIGHT])}
          onChange={(alignment) => set({ alignment })}
        />
        <ColorInputField label={t('Text Color')} value={style.color} onChange={(color) => set({ color })} />
        <SettingSliderRow
          label={t('Size')}
          unit="px"
          min={10}
          max={64}
          value={style.size}
          onChange={(size) => set({ size })}
        />
        {line !== 'bodyText' && (
          <SettingToggleRow
            label={t('Italic')}
            checked={!!style.italic}
            onCheckedChange={(italic) => set({ italic })}
          />
        )}
      </div>
    </>
  )
}

export function ColorsStep(props: CtaStepProps) {
  const t = useTranslation()
  const { draft, patch, patchGroup } = props.editor
  // The primary color is stored in both groups and written to both in one patch, so they cannot
  // drift apart. The spreads carry the other fields of each group along.
  const { background, theme } = draft
  // Picking a second color on a solid background also switches its type to gradient, since one
  // solid color has no use for a second. Any other type is kept as it is.
  return (
    <>
      <EditorSection title={t('Background')}>
        <div className="grid gap-4 sm:grid-cols-2">
          <ColorInputField
            label={t('Primary Color')}
            value={background.color}
            onChange={(color) =>
              patch({ background: { ...background, color }, theme: { ...theme, primaryColor: color } })
            }
          />
          <ColorInputField
            label={t('Second color')}
            value={background.gradientColor2}
            onChange={(gradientColor2) =>
              patchGroup('background', {
                gradientColor2,
                type: background.type === 'solid' ? 'gradient' : background.type,
              })
            }
          />
        </div>
      </EditorSection>
      <TextStyleFields {...props} />
    </>
  )
}

/**
 * Padding is one slider for four sides: it shows the top value and writes the same number to all.
 * A draft with uneven sides keeps them until the slider is moved. Width, corner radius and
 * backdrop appear for the centered mode alone.
 */
export function LayoutStep({ editor: { draft, patch, patchGroup } }: CtaStepProps) {
  const t = useTranslation()
  const places = placesOf(draft.displayMode)
  // Falls back to the mode's default when the stored position is not one of its places: vertical
  // with bottom shows Right. This affects only what the field shows; the draft keeps its value
  // until a place is picked.
  const place = places.find(({ value }) => value === draft.position) ?? places[0]
  // A new display mode brings its first place in the same patch, so switching to horizontal also
  // stores bottom. Patching the mode alone could leave a position that the new mode does not have.
  return (
    <>
      <OptionCardGroup
        label={t('Display Mode')}
        columns={3}
        value={draft.displayMode}
        options={translateLabels(t, MODES)}
        onChange={(displayMode) => patch({ displayMode, position: placesOf(displayMode)[0].value })}
      />
      <div className="grid grid-cols-2 gap-4">
        <SelectField
          label={t('Position')}
          value={place.value}
          options={translateLabels(t, places)}
          onChange={(position) => patch({ position })}
        />
        <SelectField
          label={t('Entrance')}
          value={draft.animation.entry}
          options={translateLabels(t, ENTRIES)}
          onChange={(entry) => patchGroup('animation', { entry, exit: entry })}
        />
      </div>
      <SettingSliderRow
        label={t('Padding')}
        unit="px"
        min={8}
        max={64}
        value={draft.padding.top}
        onChange={(all) => patch({ padding: { top: all, right: all, bottom: all, left: all } })}
      />
      {draft.displayMode === 'centered' && (
        <>
          <SettingSliderRow
            label={t('Width')}
            unit="px"
            min={320}
            max={900}
            step={20}
            value={draft.maxWidth}
            onChange={(maxWidth) => patch({ maxWidth })}
          />
          <SettingSliderRow
            label={t('Corner Radius')}
            unit="px"
            min={0}
            max={40}
            value={draft.theme.borderRadius}
            onChange={(borderRadius) => patchGroup('theme', { borderRadius })}
          />
          <SettingToggleRow
            label={t('Backdrop')}
            description={t('Dim and blur the stage behind the card.')}
            checked={draft.backdropBlur}
            onCheckedChange={(backdropBlur) => patch({ backdropBlur })}
          />
        </>
      )}
    </>
  )
}
