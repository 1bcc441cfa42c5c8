/*
 * Draws two views of one campaign, its links for sharing and its attribution, which both depend on
 * the same settings record. Each view reads that record through one shared hook, so both use the
 * cache entry keyed by the event's id. While the record is undefined a placeholder stands in, with
 * a retry if the read failed. After that, sharing hands a normalized copy to the links manager,
 * while attribution hands the record, or null, to its form.
 */
import { useQuery } from '@tanstack/react-query'
import { Card } from '@/components/ui/Card'
import { ReadFailure } from '@/components/ui/ReadFailure'
import { apiClient } from '@/lib/api/apiClient'
import { useTranslation } from '@/lib/language/translate'
import { isDraftEvent } from '@/public/model/event-state/eventQuestions'
import { normalizeAttributionSettings } from '@/public/model/landing/attributionSettings'
import { CONSOLE_QUERY_RULES } from '../../data/consoleClient'
import { CampaignLinkCopyButton, CampaignLinkOpenButton } from '../CampaignLinkCopyButton'
import { type Campaign, campaignIdOf, campaignLinkOf } from '../record/campaign'
import { AttributionReport } from '../report/AttributionReport'
import { AttributionSettingsForm } from './AttributionSettingsForm'
import { TeamShareLinksManager } from './TeamShareLinksManager'

/** A campaign's settings record; null when it has none. */
const useAttributionSettings = (eventId: string) =>
  useQuery({
    ...CONSOLE_QUERY_RULES,
    queryKey: ['eventAttributionSettings', eventId],
    // With no match, index 0 is undefined and becomes null. That keeps undefined free to mean
    // "nothing has arrived yet", which is what both views test for.
    queryFn: async () =>
      (await apiClient.entities.EventAttributionSettings.filter({ event_id: eventId }))[0] ?? null,
  })

/** Stands in for what needs the settings, until they have come. */
function SettingsPending({
  read,
  label,
}: {
  read: ReturnType<typeof useAttributionSettings>
  label: string
}) {
  const t = useTranslation()
  // Drawn only while no data is held. A failed refetch keeps the earlier data, so the views then
  // go on showing their content instead of this failure.
  return read.isError ? (
    <ReadFailure
      message={t('Could not load the attribution settings. Please refresh to try again.')}
      onRetry={read.refetch}
    />
  ) : (
    <Card aria-busy className="px-4 py-16 text-center text-sm text-muted-foreground">
      {label}
    </Card>
  )
}

/** A campaign's public link and the links of its team. */
export function CampaignSharing({
  campaign,
  allEvents,
}: {
  campaign: Campaign
  allEvents: readonly Campaign[]
}) {
  const t = useTranslation()
  const [eventId, url, isDraft] = [campaignIdOf(campaign), campaignLinkOf(campaign), isDraftEvent(campaign)]
  const isCancelled = campaign.status === 'cancelled'
  const settings = useAttributionSettings(eventId)
  // Only the links manager waits for the settings; the card with the campaign's own link is there
  // at once, even if that read fails.
  return (
    <>
      <Card className="flex flex-wrap items-center gap-2 p-4">
        <div className="grid min-w-0 flex-1 basis-80 gap-1 text-sm">
          <h3 className="font-semibold">
            {isDraft || isCancelled ? t('Event landing page link') : t('Public event landing page link')}
          </h3>
          <p className="font-mono text-xs break-all text-muted-foreground">
            {url || t('Campaign link not available')}
          </p>
          {isDraft && (
            <p className="text-xs text-warning">
              {t('This page is a draft, so only you and your team can open it until you publish.')}
            </p>
          )}
          {isCancelled && <p className="text-xs text-warning">{t('The page is closed to visitors.')}</p>}
        </div>
        <CampaignLinkCopyButton url={url} label={t('Copy')} />
        <CampaignLinkOpenButton url={url} label={t('Open')} />
      </Card>
      {settings.data === undefined ? (
        <SettingsPending read={settings} label={t('Loading team share settings...')} />
      ) : (
        <TeamShareLinksManager
          eventId={eventId}
          settings={normalizeAttributionSettings(settings.data)}
          allEvents={allEvents}
        />
      )}
    </>
  )
}

/** A campaign's attribution settings, and what its links have brought. */
export function CampaignAttribution({ eventId }: { eventId: string }) {
  const t = useTranslation()
  const settings = useAttributionSettings(eventId)
  // Must compare with undefined: null is a finished read for a campaign without settings, and a
  // plain falsy test would keep such a campaign on the loading card.
  if (settings.data === undefined)
    return <SettingsPending read={settings} label={t('Loading attribution settings...')} />
  return (
    <>
      <AttributionSettingsForm eventId={eventId} settings={settings.data} onSaved={settings.refetch} />
      <AttributionReport eventId={eventId} />
    </>
  )
}
