/*
 * Shows a running summary of a campaign form, with placeholders wherever a field is still empty.
 * It holds no state: each change to the form values passed in redraws the texts, the layout
 * preview and the list of facts. Stored ids are turned into words through the catalog's lookups
 * before they are translated. The fact list is exported for use elsewhere and keys its rows by
 * label, so the labels in one list must differ.
 */
import type { AnyRecord } from '@protocol/fields'
import { Badge } from '@/components/ui/Badge'
import { useTranslation } from '@/lib/language/translate'
import type { CampaignForm } from '../record/campaign'
import {
  CAMPAIGN_FORMATS,
  CAMPAIGN_TYPES,
  type CampaignTypePreset,
  findLayout,
  findPublishState,
  wordsOf,
} from '../record/catalog'
import { LandingLayoutPreview } from './LandingLayoutPreview'

/** Labels with their values, in two quiet columns. */
export const FactList = ({ facts }: { facts: readonly (readonly [label: string, value: string])[] }) => (
  <dl className="divide-y text-sm">
    {facts.map(([label, value]) => (
      <div key={label} className="flex justify-between gap-4 py-1.5">
        <dt className="shrink-0 text-muted-foreground">{label}</dt>
        <dd className="text-right font-medium wrap-anywhere">{value}</dd>
      </div>
    ))}
  </dl>
)

interface CampaignSetupSummaryProps {
  formData: CampaignForm
  /**
   * Null until a starting point is picked in the open wizard, so an existing campaign begins with
   * the general "Campaign Setup" badge.
   */
  selectedPreset: CampaignTypePreset | null
  /**
   * Undefined when the form's brand kit id matches no kit; the preview then uses the default
   * colors.
   */
  brandKit?: AnyRecord
}

/** The campaign as it stands, beside the steps. */
export function CampaignSetupSummary({ formData, selectedPreset, brandKit }: CampaignSetupSummaryProps) {
  const t = useTranslation()
  // Can be missing. The text then says that no layout is selected, while the preview below still
  // gets the raw id and draws its general wireframe for one it doesn't know.
  const layout = findLayout(formData.layout_type)
  return (
    <aside className="flex flex-col gap-2.5 self-start rounded-xl border bg-card p-4 lg:sticky lg:top-0">
      <Badge variant="secondary" className="self-start">
        {selectedPreset ? t(selectedPreset.name) : t('Campaign Setup')}
      </Badge>
      <div className="wrap-anywhere">
        <p className="line-clamp-2 font-semibold">
          {formData.name || t('Your campaign name will appear here')}
        </p>
        <p className="mt-1 line-clamp-3 text-xs text-muted-foreground">
          {formData.description ||
            t('Add a clear event description so people know why they should register.')}
        </p>
      </div>
      <p className="text-xs text-muted-foreground">
        <span className="block font-medium text-foreground">{t('Landing page vibe')}</span>
        {layout ? t(layout.tone) : t('No layout selected yet')}
      </p>
      <LandingLayoutPreview layoutId={formData.layout_type} active brandKit={brandKit} />
      <FactList
        facts={[
          [t('Format'), t(wordsOf(CAMPAIGN_FORMATS, formData.format))],
          [t('Type'), t(wordsOf(CAMPAIGN_TYPES, formData.type))],
          [t('Publish state'), t(findPublishState(formData.status)?.label ?? 'Draft')],
          [t('CTA'), formData.cta_text || t('Register Now')],
        ]}
      />
      <p className="text-xs text-muted-foreground">
        {t(
          'This setup guides the structure now — you can still fine-tune design, messaging, and details after creation.',
        )}
      </p>
    </aside>
  )
}
