/*
 * Shows the settings of the overlays as collapsible sections, built from one table. An entry names
 * the group of the kit where its values lie and the rows of controls to show; a section joins
 * group and key into a path, reads its switch there and writes changes back through the form. The
 * id of the overlay pointed at in the preview comes in from the parent and highlights the section
 * with the same id.
 */
import { ChevronDown } from 'lucide-react'
import { useState } from 'react'
import { Switch } from '@/components/ui/Switch'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { isBuildFeatureEnabled } from '@/lib/settings/features'
import { LOWER_THIRD_TEMPLATES, WATERMARK_POSITIONS } from '../brandChoices'
import { type ControlRow, Controls } from './controls'
import { valueAt } from './kitRules'
import type { KitForm } from './useKitForm'

interface Overlay {
  /**
   * Must equal the id under which the preview draws this overlay, since highlighting compares the
   * two. It is also part of the section's element id.
   */
  id: string
  title: string
  /**
   * A dotted path into the kit, to which each key is joined: "overlay_defaults.ticker" with
   * "position" reads overlay_defaults.ticker.position.
   */
  group: string
  /**
   * The key of the on-off value within the group, "enabled" if left out. The watermark needs its
   * own, because its fields lie beside the other groups in overlay_defaults.
   */
  switchKey?: string
  /** For a kind of overlay that a live room does not draw. */
  isOffStage?: boolean
  /**
   * Keys are relative to the group, not to the whole kit.
   */
  rows: readonly ControlRow[]
}

/**
 * Read once when the module loads. It decides whether the ticker and the CTA banner carry the note
 * that the live stage does not show them; the product pin carries it regardless.
 */
const HAS_OVERLAYS = isBuildFeatureEnabled('OVERLAYS')

/**
 * This row and the ones after it name only a key, so several overlays can share them, each reading
 * the value from its own group.
 */
const BACKGROUND: ControlRow = ['background_color', text('Background'), 'color']
const TEXT_COLOR: ControlRow = ['text_color', text('Text'), 'color']
const SAMPLE_TEXT: ControlRow = ['sample_text', text('Sample text'), 'text']
/**
 * An object as the kind makes a choice: its keys are the stored values and its texts the labels.
 */
const EDGE: ControlRow = ['position', text('Position'), { top: text('Top'), bottom: text('Bottom') }]
const FONT_SIZE: ControlRow = [
  'font_size',
  text('Font size'),
  { small: text('Small'), medium: text('Medium'), large: text('Large') },
]

/**
 * The order here is the order of the sections on screen.
 */
const OVERLAYS: readonly Overlay[] = [
  {
    id: 'lower_third',
    title: text('Lower third'),
    group: 'lower_third',
    rows: [
      ['template', text('Template'), LOWER_THIRD_TEMPLATES],
      BACKGROUND,
      TEXT_COLOR,
      ['accent_color', text('Accent'), 'color'],
    ],
  },
  {
    id: 'name_tag',
    title: text('Name tag'),
    group: 'overlay_defaults.name_tag',
    rows: [
      ['style', text('Style'), { filled: text('Filled{#style}'), minimal: text('Minimal') }],
      BACKGROUND,
      TEXT_COLOR,
      ['sample_name', text('Sample name'), 'text'],
      ['sample_role', text('Sample role'), 'text'],
      FONT_SIZE,
    ],
  },
  {
    id: 'watermark',
    title: text('Watermark'),
    group: 'overlay_defaults',
    switchKey: 'watermark_enabled',
    rows: [
      ['watermark_position', text('Position'), WATERMARK_POSITIONS],
      ['watermark_opacity', text('Opacity'), 'opacity'],
    ],
  },
  {
    id: 'ticker',
    title: text('Ticker{#news}'),
    group: 'overlay_defaults.ticker',
    isOffStage: !HAS_OVERLAYS,
    rows: [
      EDGE,
      ['scroll_speed', text('Speed'), { slow: text('Slow'), medium: text('Medium'), fast: text('Fast') }],
      BACKGROUND,
      TEXT_COLOR,
      SAMPLE_TEXT,
    ],
  },
  {
    id: 'product_pin',
    title: text('Product pin'),
    group: 'overlay_defaults.product_pin',
    isOffStage: true,
    rows: [
      ['position', text('Position'), WATERMARK_POSITIONS],
      FONT_SIZE,
      BACKGROUND,
      ['accent_stripe_color', text('Accent'), 'color'],
      ['sample_product_name', text('Sample product'), 'text'],
      ['sample_price', text('Sample price'), 'text'],
    ],
  },
  {
    id: 'cta_banner',
    title: text('CTA banner'),
    group: 'overlay_defaults.cta_banner',
    isOffStage: !HAS_OVERLAYS,
    rows: [
      EDGE,
      BACKGROUND,
      TEXT_COLOR,
      ['button_color', text('Button color'), 'color'],
      SAMPLE_TEXT,
      ['button_label', text('Button label'), 'text'],
    ],
  },
]

function OverlaySettingsSection({
  overlay,
  form,
  highlighted,
}: {
  overlay: Overlay
  form: KitForm
  highlighted: boolean
}) {
  const t = useTranslation()
  const { id, group, switchKey = 'enabled', isOffStage, rows } = overlay
  // Only the lower third starts expanded, and even that shows its controls only if it is switched
  // on.
  const [isExpanded, setIsExpanded] = useState(id === 'lower_third')
  // A value that is missing or not a boolean counts as off.
  const isEnabled = valueAt(form.kit, `${group}.${switchKey}`) === true
  // Both must hold, so an overlay that is off never shows controls. The button that expands the
  // section is disabled meanwhile.
  const isOpen = isExpanded && isEnabled
  const title = t(overlay.title)
  // Switching on also opens the section, so its controls appear without a second click. Switching
  // off collapses it, and the values of its rows stay in the kit.
  function switchTo(isOn: boolean) {
    form.setValue(`${group}.${switchKey}`, isOn)
    setIsExpanded(isOn)
  }
  return (
    <section
      id={`overlay-settings-${id}`}
      className={cn('rounded-xl border transition-colors', highlighted && 'border-primary bg-primary/5')}
    >
      <div className="flex items-center gap-3 pr-4">
        <button
          type="button"
          aria-expanded={isOpen}
          disabled={!isEnabled}
          className="focus-ring flex min-h-12 flex-1 items-center gap-2 rounded-xl px-4 text-sm font-medium disabled:text-muted-foreground"
          onClick={() => setIsExpanded(!isExpanded)}
        >
          <ChevronDown aria-hidden className={cn('size-4 transition-transform', !isOpen && '-rotate-90')} />
          {title}
        </button>
        <Switch aria-label={t('Enable {title}', { title })} checked={isEnabled} onCheckedChange={switchTo} />
      </div>
      {isOpen && (
        <div className="flex flex-col gap-4 border-t p-4">
          {isOffStage && (
            <p className="rounded-lg bg-muted px-3 py-2 text-xs text-muted-foreground">
              {t('The live stage does not show this kind of overlay.')}
            </p>
          )}
          <Controls form={form} group={group} rows={rows} />
        </div>
      )}
    </section>
  )
}

/** The six overlays, each with its switch. The one that is pointed at in the preview lights up. */
export const OverlaysTab = ({ hoveredOverlay, ...form }: KitForm & { hoveredOverlay: string }) => (
  <div className="flex flex-col gap-3">
    {OVERLAYS.map((overlay) => (
      <OverlaySettingsSection
        key={overlay.id}
        overlay={overlay}
        form={form}
        highlighted={overlay.id === hoveredOverlay}
      />
    ))}
  </div>
)
