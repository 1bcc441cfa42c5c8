/*
 * Edits the colors and the font that one element sets over its brand kit. The palette is worked
 * out from the kit, the preset and the overrides together, so a swatch shows the color in effect
 * whether or not it was changed here. A change goes through withOverride and leaves as a complete
 * new design; the section itself stores nothing. Low contrast is only a warning beside the fields
 * and blocks no choice.
 */
import { RotateCcw, TriangleAlert } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { TextField } from '@/components/ui/TextField'
import { useTranslation } from '@/lib/language/translate'
import { liveElementPalette } from '../../../live/model/liveTokens'
import { ColorSwatchInput, EditorSection } from '../../shared/controls'
import {
  hasFontError,
  lowContrastLabels,
  withOverride,
  type DraftCard,
  type DraftDesign,
} from '../rules/designerDraft'
import { DESIGNER_COLOR_ROLES } from '../rules/designerFields'

/** The colors and the font that replace the brand kit's for one element. */
export function OverridesSection({
  draft,
  onChange,
}: {
  draft: DraftCard
  onChange: (design: DraftDesign) => void
}) {
  const t = useTranslation()
  const { design, kit } = draft
  // The design with its overrides member taken out altogether, which is what the reset button
  // hands over.
  const { overrides, ...plainDesign } = design
  const palette = liveElementPalette(kit, design.preset, overrides)
  // With no label to warn of, this is an empty string and the warning is not drawn. Two labels
  // read as "Text, Secondary text".
  const fields = lowContrastLabels(draft)
    .map((label) => t(label))
    .join(', ')
  // "Custom" depends on the override itself and not on the color, so a role set to the very color
  // of its kit is still marked. The font field works the other way round from the swatches: it
  // holds only the override, and the font in effect is its placeholder. The reset is disabled
  // while the design has no overrides.
  return (
    <EditorSection
      title={t('Element colors and font')}
      description={t('Only fields you change override the brand kit for this element.')}
    >
      <div className="grid grid-cols-2 gap-3">
        {DESIGNER_COLOR_ROLES.map(({ role, label }) => (
          <div key={role} className="flex items-center gap-2.5 text-sm">
            <ColorSwatchInput
              label={t('{label} color', { label: t(label) })}
              value={palette[role]}
              onChange={(color) => onChange(withOverride(design, role, color))}
            />
            <p className="min-w-0 leading-tight">
              {t(label)}
              {overrides?.[role] && (
                <span className="block text-xs text-muted-foreground">{t('Custom')}</span>
              )}
            </p>
          </div>
        ))}
      </div>
      <TextField
        label={t('Font')}
        help={t('Leave the font empty to follow the brand kit.')}
        error={
          hasFontError(design) && (
            <span role="alert">
              {t('Use 1 to 80 letters, numbers, spaces, dots, hyphens or underscores.')}
            </span>
          )
        }
        aria-label={t('Element font')}
        maxLength={80}
        placeholder={palette.font}
        value={overrides?.font ?? ''}
        onChange={(typed) => onChange(withOverride(design, 'font', typed))}
      />
      {fields && (
        <p
          role="status"
          className="flex gap-2 rounded-lg border border-warning/40 bg-warning/10 p-2.5 text-xs"
        >
          <TriangleAlert aria-hidden className="size-4 shrink-0 text-warning" />
          {t('Low contrast: {fields}. These colors may be hard to read. Choose more distinct colors.', {
            fields,
          })}
        </p>
      )}
      <Button
        type="button"
        variant="outline"
        size="sm"
        className="self-start"
        disabled={!overrides}
        onClick={() => onChange(plainDesign)}
      >
        <RotateCcw aria-hidden />
        {t('Reset to brand kit')}
      </Button>
    </EditorSection>
  )
}
