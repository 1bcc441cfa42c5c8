/*
 * Shows the templates as a grid of cards, or, while there are none, explains how to make one and
 * offers to turn existing campaigns into templates. Both views write through the actions they are
 * given: the grid copies a template into a new campaign, the empty view copies a campaign into a
 * template. Neither changes the lists itself; new ones have to come in through the props.
 */
import { BookmarkPlus } from 'lucide-react'
import { textOf } from '@protocol/fields'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import { EmptyState } from '@/components/ui/EmptyState'
import { useTranslation } from '@/lib/language/translate'
import { type Campaign, campaignIdOf, campaignLayoutOf, campaignTitleOf } from '../record/campaign'
import { layoutNameOf } from '../record/catalog'
import { LandingLayoutPreview } from '../wizard/LandingLayoutPreview'
import type { CampaignActions } from './useCampaigns'

interface CampaignTemplatesProps {
  templates: readonly Campaign[]
  /**
   * Read only while there are no templates, to offer some of them for saving as one.
   */
  campaigns: readonly Campaign[]
  actions: CampaignActions
  /**
   * Called after a template was copied successfully, and not after a failed attempt.
   */
  onUsed: () => void
}

/** The templates to start from; without any, the way to make the first. */
export function CampaignTemplates({ templates, campaigns, actions, onUsed }: CampaignTemplatesProps) {
  const t = useTranslation()
  const { duplicate, saveAsTemplate } = actions
  if (templates.length === 0) {
    // Built from elements and not as one string, so that the button's name can stand out. The
    // explicit spaces are needed, since JSX drops the whitespace at line breaks.
    const howTo = (
      <>
        {t('On any of your campaigns, click the')}{' '}
        <strong className="text-foreground">{t('Template')}</strong>{' '}
        {t('button to save it as a reusable starting point. It will appear here as a quick-start option.')}
      </>
    )
    // Offers the first three campaigns in the order given; with none, only the explanation
    // remains. The buttons share one busy flag, so all are disabled while one of them saves.
    return (
      <EmptyState icon={BookmarkPlus} title={t('No reusable templates yet')} message={howTo}>
        {campaigns.slice(0, 3).map((campaign) => (
          <Button
            key={campaignIdOf(campaign)}
            variant="outline"
            wrap
            disabled={saveAsTemplate.isBusy}
            onClick={() => void saveAsTemplate.run(campaign)}
          >
            {t('Save “{title}” as Template', { title: campaignTitleOf(campaign) })}
          </Button>
        ))}
      </EmptyState>
    )
  }
  // Using a template runs the same duplicate action as a campaign's card, and the copy is a draft
  // that is no template. onUsed waits for a truthy result, so after a failure the user stays here
  // and can try again. The "Featured" badge needs exactly true, and an empty description gets a
  // fallback text.
  return (
    <div className="grid gap-3 sm:grid-cols-2 md:grid-cols-3">
      {templates.map((template) => (
        <Card key={campaignIdOf(template)} className="flex flex-col gap-2 p-3 wrap-anywhere">
          <LandingLayoutPreview layoutId={campaignLayoutOf(template)} active />
          <h3 className="font-semibold">{campaignTitleOf(template)}</h3>
          <p className="line-clamp-3 text-sm text-muted-foreground">
            {textOf(template.description) || t('No description yet.')}
          </p>
          <div className="mt-auto flex flex-wrap gap-2 py-1">
            {template.is_global_default === true && <Badge>{t('Featured')}</Badge>}
            <Badge variant="outline">{t(layoutNameOf(campaignLayoutOf(template)))}</Badge>
          </div>
          <Button
            variant="outline"
            disabled={duplicate.isBusy}
            onClick={() => void duplicate.run(template).then((isDone) => isDone && onUsed())}
          >
            {t('Use Template')}
          </Button>
        </Card>
      ))}
    </div>
  )
}
