/*
 * Loads the leads once as one list and does the rest in the browser: `showLeads` filters and sorts
 * them, `usePage` cuts out the rows to draw, and the export writes what the filters leave. The
 * `view` state drives all three. While a delivery awaits its confirmation the list is read again
 * at intervals, so the cards change without a reload. `LeadsSection` itself just takes the search
 * from the address and starts `Leads` with it.
 */
import { useQuery } from '@tanstack/react-query'
import { Download, Mail, Target } from 'lucide-react'
import { useState } from 'react'
import { useSearchParams } from 'react-router'
import { useAction } from '@/components/actions/useAction'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { Pager, usePage } from '@/components/tables/listPages'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import { EmptyState } from '@/components/ui/EmptyState'
import { PageHeader } from '@/components/ui/PageHeader'
import { ReadFailure } from '@/components/ui/ReadFailure'
import { getRoomName, getRoomSlug } from '@/dashboard/rooms/room'
import { getUnifiedRoomId } from '@/dashboard/rooms/unifiedRooms'
import { apiClient } from '@/lib/api/apiClient'
import { requestJson } from '@/lib/api/requestJson'
import { saveCsv } from '@/lib/csv/writeCsv'
import { getIntlLocale } from '@/lib/language/activeLocale'
import { text, useTranslation } from '@/lib/language/translate'
import { toDateText } from '@/lib/time/clockTexts'
import { toast } from '@/lib/toasts/toast'
import { CONSOLE_QUERY_RULES } from '../../data/consoleClient'
import { useAllRooms } from '../../data/rooms'
import { ALL_LEADS, type Lead, leadsCsv, type OriginOf, readLead, showLeads } from './lead'
import { LeadCard } from './LeadCard'
import { LeadFilters } from './LeadFilters'

/** As many as the API gives: search, filters and export work on what is here. */
const MAX_LEADS = 5_000
/**
 * How often the list is read while deliveries are awaited. Each time all of it is read, so a long
 * one is read less often.
 */
const refreshWaitOf = (leadCount: number) => 2_000 * Math.max(1, leadCount / 500)

const useLeads = () =>
  useQuery({
    ...CONSOLE_QUERY_RULES,
    staleTime: 0,
    queryKey: ['leadSubmissions'],
    // Newest first, so when there are more leads than the limit, the oldest are the ones left out.
    queryFn: async (): Promise<Lead[]> =>
      (await apiClient.entities.LeadSubmission.list('-createdAt', MAX_LEADS)).map(readLead),
    // Yields `false`, which stops the reading, as soon as no lead is awaited, and also before the
    // first answer, when `data` falls back to an empty list. With 1,500 leads the wait is 2,000 ×
    // 3, or 6 seconds; up to 500 it stays at 2.
    refetchInterval: ({ state: { data = [] } }) =>
      data.some(({ ghl }) => ghl.isAwaited) && refreshWaitOf(data.length),
  })

function useOrigins(): OriginOf {
  const t = useTranslation()
  const { rooms } = useAllRooms()
  return ({ formName, room: wanted }) => {
    // A lead may name its room by unified id or by slug, so both are compared. The check on
    // `wanted` keeps a lead without a room from matching a room whose id or slug is empty.
    const room = rooms.find((one) => wanted && [getUnifiedRoomId(one), getRoomSlug(one)].includes(wanted))
    return { form: formName || t('Unknown Form'), session: room ? getRoomName(room) : t('Unknown Session') }
  }
}

function Leads({ search }: { search: string }) {
  const t = useTranslation()
  const { data, isError, isPending, refetch } = useLeads()
  const originOf = useOrigins()
  // `search` is just the starting value; typing in the field afterwards changes the view and not
  // the address.
  const [view, setView] = useState({ ...ALL_LEADS, search })
  // Holds a single id, so opening one card closes the other. An empty text means that all are
  // closed.
  const [openId, setOpenId] = useState('')
  const shown = showLeads(data ?? [], view)
  // `setView` builds a new object each time; as JSON, views with equal contents compare as equal.
  const { rows, ...pager } = usePage(shown, JSON.stringify(view))
  const retry = useAction(async (leadId: string) => {
    // If this request fails, the steps below are skipped. The list is read before the message
    // appears, so the card can already show the new state. A failed read does not throw here, and
    // the message still follows.
    await requestJson(`/leads/${encodeURIComponent(leadId)}/retry-delivery`, {
      method: 'POST',
      fallbackText: text('Could not retry delivery. Please try again.'),
    })
    await refetch()
    toast.info(t('Delivery requested. We’ll show the provider’s response here.'))
  })
  // Pending means neither data nor an error so far. When a later read fails, the data stays, and
  // the failure notice appears above the list instead of replacing it.
  if (isPending) return <LoaderScene variant="panel" label={t('Loading leads...')} />

  const count =
    shown.length === 1 ? t('{count} lead', { count: 1 }) : t('{count} leads', { count: shown.length })
  // Takes `shown` and not `rows`, so the file holds the leads of all pages that match the filters,
  // in the order on screen.
  const exportLeads = () => saveCsv(leadsCsv(shown, originOf), `leads-${toDateText(new Date())}.csv`)
  // The subtitle mentions filters when a search is set or some leads are hidden; sorting alone
  // does not count. The empty state follows a similar rule: it speaks of filters when there is a
  // search or any lead is loaded, and otherwise says where leads come from.
  return (
    <div className="mx-auto flex w-full max-w-300 flex-col gap-4">
      <PageHeader
        icon={Target}
        title={t('Leads')}
        subtitle={
          data &&
          (view.search || shown.length < data.length ? `${count} ${t('matching your filters')}` : count)
        }
        actions={
          <Button variant="outline" disabled={shown.length === 0} onClick={() => void exportLeads()}>
            <Download aria-hidden />
            {t('Export CSV')}
          </Button>
        }
      />
      {isError && (
        <ReadFailure
          message={t('Could not load your leads. Please refresh to try again.')}
          onRetry={refetch}
        />
      )}
      {data && (
        <>
          <LeadFilters leads={data} view={view} set={(changes) => setView({ ...view, ...changes })} />
          {data.length >= MAX_LEADS && (
            <Alert severity="info" role="note">
              {t('These are your newest {count} leads.', {
                count: MAX_LEADS.toLocaleString(getIntlLocale()),
              })}
            </Alert>
          )}
          {data.length > 0 && (
            <p className="text-xs text-muted-foreground">
              {t(
                'The score is a rule of thumb: up to 70 points for staying 45 minutes, and 15 for each of the first two questions. For a form, it counts what came before it was sent.',
              )}
            </p>
          )}
          <Card className="overflow-hidden">
            {shown.length === 0 && (
              <EmptyState
                icon={Mail}
                title={t('No leads found')}
                message={
                  view.search || data.length > 0
                    ? t('Try adjusting your filters')
                    : t('Leads will appear here when forms are submitted')
                }
              />
            )}
            <ul className="divide-y">
              {rows.map((lead) => (
                <LeadCard
                  key={lead.id}
                  {...{ lead, originOf, retry }}
                  isOpen={lead.id === openId}
                  onToggle={() => setOpenId(lead.id === openId ? '' : lead.id)}
                />
              ))}
            </ul>
          </Card>
          <Pager {...pager} />
        </>
      )}
    </div>
  )
}

/** The people who filled in a form on stage or registered for a webinar. A link may bring a `search`. */
export default function LeadsSection() {
  const search = useSearchParams()[0].get('search') ?? ''
  // The key makes a new link start `Leads` afresh. Without it, `useState` would keep the old view
  // and ignore the new search.
  return <Leads key={search} search={search} />
}
