/*
 * Provides the form steps for a web page on the stage: its address and name, what the audience may
 * do with it, its place, and its styling. Each step is controlled by the draft: it shows the
 * stored values and sends changes back through patch for top-level fields or patchGroup for
 * behavior, placement and styling. Some choices govern others, so a static page cannot take
 * interaction, and a fullscreen page uses only the margin. Locked controls keep their place in the
 * form but are disabled.
 */
import {
  CircleAlert,
  CircleCheck,
  ExternalLink,
  Eye,
  Maximize,
  MousePointerClick,
  PanelBottom,
  PanelLeft,
  PanelRight,
  PanelTop,
  Square,
} from 'lucide-react'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { TextField } from '@/components/ui/TextField'
import {
  cleanWebOverlayUrl,
  validateWebOverlayUrl,
  WEB_OVERLAY_RANGES,
  type WebOverlayPayload,
} from '@/elements/records/webOverlay'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { EditorSection, OptionCardGroup, SettingSliderRow, SettingToggleRow } from '../shared/controls'
import { translateLabels } from '../shared/translateLabels'
import type { ElementDraft } from '../shared/useElementDraft'

/**
 * The value goes into the draft's mode, and DisplayStep also derives allow_interaction from it.
 */
const MODES = [
  {
    value: 'interactive',
    icon: MousePointerClick,
    label: text('Interactive'),
    description: text('People can use the page'),
  },
  { value: 'static', icon: Eye, label: text('Static'), description: text('People can only look at it') },
] as const
/**
 * The values are seconds, so 300 stands for five minutes and 0 turns refreshing off.
 */
const INTERVALS = [
  { value: 0, label: text('Never') },
  { value: 30, label: text('Every 30 seconds') },
  { value: 60, label: text('Every minute') },
  { value: 300, label: text('Every 5 minutes') },
]
/**
 * The value 'fullscreen' has a special role: PositionStep compares against it to disable the
 * sliders that do not apply.
 */
const POSITIONS = [
  {
    value: 'fullscreen',
    icon: Maximize,
    label: text('Full Stage'),
    description: text('Covers the whole stage'),
  },
  { value: 'center', icon: Square, label: text('Center'), description: text('A window in the middle') },
  { value: 'side_left', icon: PanelLeft, label: text('Left'), description: text('A column at the side') },
  { value: 'side_right', icon: PanelRight, label: text('Right'), description: text('A column at the side') },
  { value: 'top', icon: PanelTop, label: text('Top'), description: text('A band along the top') },
  { value: 'bottom', icon: PanelBottom, label: text('Bottom'), description: text('A band along the bottom') },
]
/**
 * Each field names both a number in the draft's placement and an entry in WEB_OVERLAY_RANGES, so
 * one loop can draw all the sliders. The const assertion keeps the names as literals, which both
 * lookups need for type checking.
 */
const SIZE_SLIDERS = [
  { field: 'width_percent', label: text('Width') },
  { field: 'height_percent', label: text('Height') },
  { field: 'x_offset', label: text('Horizontal Offset') },
  { field: 'y_offset', label: text('Vertical Offset') },
  { field: 'margin', label: text('Stage Margin') },
] as const

interface StepProps {
  editor: ElementDraft<WebOverlayPayload>
}

/**
 * Turns a stored pair of limits into min and max props that can be spread into a slider. The
 * limits stay with the overlay record, so the form does not hold a second copy of them.
 */
function rangeOf(field: keyof typeof WEB_OVERLAY_RANGES) {
  const [min, max] = WEB_OVERLAY_RANGES[field]
  return { min, max }
}

/**
 * The address is stored as typed on each change and cleaned only when the field loses focus, so
 * the text is not rewritten under the cursor. The test link appears only for a valid address and
 * opens the normalized form, the same one that the modal previews and saves.
 */
export function PageStep({ editor: { draft, patch } }: StepProps) {
  const t = useTranslation()
  // Derived from the draft on each render, so the border, the icon, the error and the test link
  // change together.
  const { valid, error, normalized } = validateWebOverlayUrl(draft.url)
  // The icon is drawn only if the address is valid or has an error. When the check reports
  // neither, the field stays unmarked.
  const Sign = valid ? CircleCheck : CircleAlert
  return (
    <>
      <div className="flex flex-col gap-2">
        <Field label={`${t('Webpage to Share')} *`} error={error && t(error)}>
          {(field) => (
            <div className="relative">
              <Input
                {...field}
                // oxlint-disable-next-line jsx-a11y/no-autofocus -- the dialog opens on its first field
                autoFocus
                required
                inputMode="url"
                placeholder="https://example.com"
                className={cn('pr-9', valid && 'border-success')}
                value={draft.url}
                onChange={(event) => patch({ url: event.target.value })}
                onBlur={() => patch({ url: cleanWebOverlayUrl(draft.url) })}
              />
              {(valid || error) && (
                <Sign
                  aria-hidden
                  className={cn(
                    'absolute top-1/2 right-3 size-4 -translate-y-1/2',
                    valid ? 'text-success' : 'text-destructive',
                  )}
                />
              )}
            </div>
          )}
        </Field>
        {valid && (
          <a
            href={normalized}
            target="_blank"
            rel="noopener noreferrer"
            className="flex items-center gap-1 self-start text-xs font-medium underline underline-offset-2"
          >
            {t('Test in browser')}
            <ExternalLink aria-hidden className="size-3" />
          </a>
        )}
      </div>
      <TextField
        label={`${t('Overlay Name')} *`}
        placeholder={t('e.g., Product Demo, Pricing Page')}
        maxLength={100}
        value={draft.name}
        onChange={(name) => patch({ name })}
      />
      <aside className="rounded-xl border bg-muted/40 p-4 text-sm">
        <h3 className="font-semibold">{t('Embedding check')}</h3>
        <p className="mt-1 text-muted-foreground">
          {t(
            'Web overlays require HTTPS. Some sites block iframe embeds, so the live preview is the fastest way to spot a blocked page before saving.',
          )}
        </p>
      </aside>
    </>
  )
}

/**
 * Picking a mode also sets allow_interaction in the same patch: true for interactive and false for
 * static, replacing an earlier choice. An interactive page can still have interaction switched off
 * by hand, while a static page has that switch disabled.
 */
export function DisplayStep({ editor: { draft, patch, patchGroup } }: StepProps) {
  const t = useTranslation()
  const { behavior } = draft
  // Makes the checked and onCheckedChange props for one switch. In the scrolling row the override
  // is spread after these props, so it wins: with interaction off, the switch shows as off and
  // disabled. The stored allow_scroll is not changed, so it shows again when interaction returns.
  const flag = (field: 'allow_interaction' | 'allow_scroll' | 'show_header') => ({
    checked: behavior[field],
    // Only the switched flag is sent, under a computed key, so the other behavior settings are not
    // part of the change.
    onCheckedChange: (isOn: boolean) => patchGroup('behavior', { [field]: isOn }),
  })
  return (
    <>
      <OptionCardGroup
        label={t('Display Mode')}
        value={draft.mode}
        options={translateLabels(t, MODES)}
        onChange={(mode) =>
          patch({ mode, behavior: { ...behavior, allow_interaction: mode === 'interactive' } })
        }
      />
      <div className="grid gap-2">
        <SettingToggleRow
          label={t('Audience Interaction')}
          description={t('Allow clicks, form fields, and page controls.')}
          disabled={draft.mode === 'static'}
          {...flag('allow_interaction')}
        />
        <SettingToggleRow
          label={t('Audience Scrolling')}
          description={t('Let viewers scroll inside the webpage.')}
          {...flag('allow_scroll')}
          // A browser gives a frame both clicks and scrolling, or neither.
          {...(!behavior.allow_interaction && { checked: false, disabled: true })}
        />
        <SettingToggleRow
          label={t('Overlay Header')}
          description={t('Show a small host label and URL chip.')}
          {...flag('show_header')}
        />
      </div>
      <OptionCardGroup
        label={t('Auto Refresh')}
        value={behavior.refresh_seconds}
        options={translateLabels(t, INTERVALS)}
        onChange={(refresh_seconds) => patchGroup('behavior', { refresh_seconds })}
      />
    </>
  )
}

/**
 * The position is held both at the top of the draft and inside placement, and choosing one writes
 * both in a single patch so that they stay equal. This step reads only the copy in placement. The
 * rest of placement is copied along, so sizes and offsets outlast a change of position.
 */
export function PositionStep({ editor: { draft, patch, patchGroup } }: StepProps) {
  const t = useTranslation()
  const { placement } = draft
  // A fullscreen page covers the stage, so width, height and both offsets are disabled and only
  // the margin can be moved. Their values stay in the draft for when another position is picked.
  const isFullscreen = placement.position === 'fullscreen'
  return (
    <>
      <OptionCardGroup
        label={t('Position')}
        value={placement.position}
        options={translateLabels(t, POSITIONS)}
        onChange={(position) => patch({ position, placement: { ...placement, position } })}
      />
      <EditorSection
        title={t('Display Size')}
        description={
          isFullscreen
            ? t('Margin controls the visible safe area.')
            : t('Resize the webpage frame inside the stage.')
        }
      >
        <div className="grid gap-x-6 gap-y-4 sm:grid-cols-2">
          {SIZE_SLIDERS.map(({ field, label }) => (
            <SettingSliderRow
              key={field}
              label={t(label)}
              unit="%"
              {...rangeOf(field)}
              disabled={isFullscreen && field !== 'margin'}
              value={placement[field]}
              onChange={(value) => patchGroup('placement', { [field]: value })}
            />
          ))}
        </div>
      </EditorSection>
    </>
  )
}

/**
 * Border, shadow and backdrop are simple switches, and the sliders set their finer values. The
 * backdrop's strength can be moved only while the backdrop is on, and its value is kept while it
 * is off.
 */
export function AppearanceStep({ editor: { draft, patchGroup } }: StepProps) {
  const t = useTranslation()
  const { styling } = draft
  // Takes any part of the styling, so a switch or slider sends just the field it owns.
  const set = (fields: Partial<typeof styling>) => patchGroup('styling', fields)
  // The union limits this helper to the switch fields, so a numeric setting such as opacity cannot
  // be wired to a toggle by mistake.
  const flag = (field: 'border_enabled' | 'shadow' | 'backdrop_enabled') => ({
    checked: styling[field],
    onCheckedChange: (isOn: boolean) => set({ [field]: isOn }),
  })
  // Opacity is stored as a fraction but shown as a percentage, so 0.85 appears as 85 and moving
  // the slider to 70 stores 0.7. Rounding is needed because 0.55 * 100 gives 55.00000000000001 in
  // floating point. The slider starts at 30, so the page cannot be made fully transparent here.
  // The backdrop's strength is passed through without any conversion.
  return (
    <>
      <div className="grid gap-2">
        <SettingToggleRow
          label={t('Border')}
          description={t('Add a subtle Halvo frame around the webpage.')}
          {...flag('border_enabled')}
        />
        <SettingToggleRow
          label={t('Drop Shadow')}
          description={t('Lift the overlay from the stage.')}
          {...flag('shadow')}
        />
        <SettingToggleRow
          label={t('Backdrop')}
          description={t('Dim the stage behind the webpage.')}
          {...flag('backdrop_enabled')}
        />
      </div>
      <SettingSliderRow
        label={t('Corner Radius')}
        unit="px"
        {...rangeOf('border_radius')}
        value={styling.border_radius}
        onChange={(border_radius) => set({ border_radius })}
      />
      <SettingSliderRow
        label={t('Opacity')}
        unit="%"
        min={30}
        max={100}
        step={5}
        value={Math.round(styling.opacity * 100)}
        onChange={(percent) => set({ opacity: percent / 100 })}
      />
      <SettingSliderRow
        label={t('Backdrop Strength')}
        unit="%"
        {...rangeOf('backdrop_strength')}
        step={5}
        disabled={!styling.backdrop_enabled}
        value={styling.backdrop_strength}
        onChange={(backdrop_strength) => set({ backdrop_strength })}
      />
    </>
  )
}
