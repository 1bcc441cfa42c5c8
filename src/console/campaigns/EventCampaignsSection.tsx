/*
 * Shows the host's campaigns page by page and opens the dialogs that work on them. One answer of
 * useCampaigns feeds the list, the templates and the campaigns that a link may open.
 * useCampaignDialog decides which dialog is open, and its `open` is shared by the header, the
 * cards, the dialogs and the callback of the actions, so there is a single place where dialogs
 * change.
 */
import { Globe, LayoutTemplate, Plus } from 'lucide-react'
import { useState } from 'react'
import { useSearchParams } from 'react-router'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { Pager, usePage } from '@/components/tables/listPages'
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { PageHeader } from '@/components/ui/PageHeader'
import { ReadFailure } from '@/components/ui/ReadFailure'
import { useHostScheduledSessions } from '@/dashboard/sessions/useHostScheduledSessions'
import { useLastAnswer } from '@/lib/api/useLastAnswer'
import { useTranslation } from '@/lib/language/translate'
import { linkedSessionId } from '@/public/model/landing/eventPage'
import { useBrandKitRecords } from '../data/library'
import { type CampaignDialog, CampaignDialogs } from './CampaignDialogs'
import { CampaignCard } from './list/CampaignCard'
import { useCampaignActions, useCampaigns } from './list/useCampaigns'
import { type Campaign, campaignIdOf } from './record/campaign'

/** The dialog that is open: one that was asked for here, or the editor of the campaign that a link names with `edit`. */
function useCampaignDialog(campaigns: readonly Campaign[] = []) {
  // Null does not mean that no dialog is open: the address may still name a campaign to edit.
  const [opened, setOpened] = useState<CampaignDialog | null>(null)
  const [query, setQuery] = useSearchParams()
  const linkedId = query.get('edit')
  // Its editor stays open, though a colleague has deleted the campaign.
  const linked = useLastAnswer(
    campaigns.find((campaign) => campaignIdOf(campaign) === linkedId),
    linkedId,
  )
  // Both opening and closing take `edit` out of the address. If it stayed, closing would set
  // `opened` to null and the linked editor would come straight back. Other parameters are kept:
  // `?tab=event-landing&edit=1` becomes `?tab=event-landing`. The entry in the history is
  // replaced, so that Back does not lead to the editor again.
  function open(dialog: CampaignDialog | null) {
    setOpened(dialog)
    if (query.has('edit'))
      setQuery(
        [...query].filter(([name]) => name !== 'edit'),
        { replace: true },
      )
  }
  // A dialog asked for here goes before the linked one. Until the campaigns have loaded, or if
  // none has the linked id, there is nothing to edit and the result is null.
  const dialog: CampaignDialog | null = opened ?? (linked ? { kind: 'edit', campaign: linked } : null)
  return { dialog, open }
}

/** The host's event landing pages. */
export default function EventCampaignsSection() {
  const t = useTranslation()
  const { data, isError, isPending, refetch } = useCampaigns()
  // The link is looked up among `editable`, not among the `campaigns` that are listed below.
  const { dialog, open } = useCampaignDialog(data?.editable)
  const { data: brandKits = [] } = useBrandKitRecords()
  // Sessions and brand kits load on their own; until they arrive, the cards are drawn with
  // undefined for both.
  const { data: sessions = [] } = useHostScheduledSessions()
  const { rows, ...pager } = usePage(data?.campaigns ?? [], '')
  // An action that reports a campaign leads on to the `created` step with it; one that reports
  // none closes the dialog.
  const actions = useCampaignActions((created) =>
    open(created ? { kind: 'created', campaign: created } : null),
  )
  // A function, as the button appears twice: in its default look in the header and outlined in the
  // empty state.
  const createButton = (variant?: 'outline') => (
    <Button variant={variant} onClick={() => open({ kind: 'create' })}>
      <Plus aria-hidden />
      {t('Create Campaign')}
    </Button>
  )
  // The templates come with the campaigns, so there is nothing to choose from before `data` is
  // there.
  const templatesButton = (
    <Button variant="outline" disabled={!data} onClick={() => open({ kind: 'templates' })}>
      <LayoutTemplate aria-hidden />
      {t('Templates')}
    </Button>
  )
  // The failure notice and the list have separate conditions, so campaigns that are already loaded
  // stay visible below a notice. The dialogs stand outside the block for `data`, which lets a new
  // campaign be started before the list has arrived.
  return (
    <div className="mx-auto flex w-full max-w-300 flex-col gap-6">
      <PageHeader
        icon={Globe}
        title={t('Event Campaigns')}
        subtitle={t('Create and manage event signup pages, scheduling, and registration flows')}
        actions={
          <>
            {templatesButton}
            {createButton()}
          </>
        }
      />
      {isError && (
        <ReadFailure
          message={t('Could not load your campaigns. Please refresh to try again.')}
          onRetry={refetch}
        />
      )}
      {isPending && <LoaderScene variant="panel" label={t('Loading campaigns...')} />}
      {data && (
        <section className="flex flex-col gap-3">
          <h3 className="font-semibold">
            {t('Your Campaigns')}{' '}
            <span className="text-muted-foreground tabular-nums">({data.campaigns.length})</span>
          </h3>
          {data.campaigns.length === 0 && (
            <EmptyState
              className="rounded-xl border border-dashed"
              icon={Globe}
              title={t('No event campaigns yet')}
              message={t(
                'Set up an event, choose a page layout, and get a shareable event landing page ready to publish.',
              )}
            >
              {createButton('outline')}
            </EmptyState>
          )}
          <div className="flex flex-col gap-3">
            {rows.map((campaign) => (
              <CampaignCard
                key={campaignIdOf(campaign)}
                campaign={campaign}
                session={sessions.find(({ id }) => id === linkedSessionId(campaign))}
                brandKit={brandKits.find(({ id }) => id === campaign.brand_kit_id)}
                actions={actions}
                onOpen={(kind) => open({ kind, campaign })}
              />
            ))}
          </div>
          <Pager {...pager} />
        </section>
      )}
      {dialog && (
        <CampaignDialogs
          {...{ dialog, open, brandKits, actions }}
          campaigns={data?.campaigns ?? []}
          templates={data?.templates ?? []}
        />
      )}
    </div>
  )
}
