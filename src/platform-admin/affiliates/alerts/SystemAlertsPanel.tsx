/*
 * Lists the system alerts by status, page by page, and lets an admin acknowledge or resolve them.
 * The chosen status goes into both the query key and the request, so choosing another filter loads
 * another list. Both actions run through one change hook, which gives them a common busy flag and
 * a common error line above the list. At most one alert at a time has its resolve form open,
 * tracked by id in the panel, while the typed notes live in the form itself.
 */
import { useQuery } from '@tanstack/react-query'
import { BellOff } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import { MINUTE_MS } from '@protocol/durations'
import { LONGEST_REASON } from '@protocol/partners/affiliateAdmin'
import { Button } from '@/components/ui/Button'
import { Input } from '@/components/ui/Input'
import { text, useTranslation } from '@/lib/language/translate'
import { AdminChoices } from '../../kit/controls'
import { AdminList, AdminPager } from '../../kit/lists'
import { usePagedList } from '../../kit/paging'
import { AFFILIATE_KEYS, affiliatesApi, countNewAlerts } from '../affiliatesApi'
import { MessageLine, PanelHeading } from '../panelParts'
import { useAffiliateChange } from '../useAffiliateChange'
import { AlertCard } from './AlertCard'

/**
 * Also the threshold for the pager: with 20 alerts in total there is none, with 21 it appears.
 */
const ALERTS_PAGE_SIZE = 20
/**
 * The keys are sent to the server as the status filter, and their order is the order of the
 * choices. The labels are translated at render and used again in the text for an empty list.
 */
const ALERT_STATUS_FILTERS = new Map([
  ['new', text('New{#alerts}')],
  ['acknowledged', text('Acknowledged{#alerts}')],
  ['resolved', text('Resolved{#alerts}')],
  ['all', text('All{#alerts}')],
])

/**
 * Defined outside the component so that the ref stays the same function between renders. React
 * would call an inline one again after every keystroke. On unmount React passes null, hence the
 * optional call.
 */
const focus = (field: HTMLInputElement | null) => field?.focus()

/**
 * Without onSave the form stays open and editable but cannot be sent. The panel uses this during a
 * request, so the typed notes survive it, and a failed attempt can be repeated.
 */
function ResolveForm({ onSave }: { onSave?: (notes: string) => void }) {
  const t = useTranslation()
  const [notes, setNotes] = useState('')
  function submit(event: FormEvent) {
    event.preventDefault()
    // Notes of spaces alone are not sent, and outer spaces are cut from the rest. The button is
    // disabled under the same conditions.
    if (notes.trim()) onSave?.(notes.trim())
  }
  return (
    <form onSubmit={submit} className="flex gap-2">
      <Input
        ref={focus}
        className="h-8 sm:w-64"
        aria-label={t('Resolution notes')}
        placeholder={t('Resolution notes')}
        maxLength={LONGEST_REASON}
        value={notes}
        onChange={({ target }) => setNotes(target.value)}
      />
      <Button type="submit" size="sm" disabled={!notes.trim() || !onSave}>
        {t('Save')}
      </Button>
    </form>
  )
}

/** What the platform wants a person to look at. */
export function SystemAlertsPanel() {
  const t = useTranslation()
  const [status, setStatus] = useState('new')
  // The id of the alert whose form is open; an empty string means none.
  const [resolvingId, setResolvingId] = useState('')
  // The hook wraps a function that runs whatever request it is given, so acknowledging and
  // resolving can share one instance instead of having separate busy and error states.
  const change = useAffiliateChange((send: () => Promise<unknown>) => send())
  const { data: newCount } = useQuery({ queryKey: AFFILIATE_KEYS.alertBadge, queryFn: countNewAlerts })
  // The status in the key keeps the cached lists of the filters apart. The shared prefix lets an
  // invalidation of the affiliate lists reach this one too.
  const list = usePagedList({
    key: [...AFFILIATE_KEYS.lists, 'alerts', status],
    size: ALERTS_PAGE_SIZE,
    load: (page, signal) => affiliatesApi.listAffiliateAlerts({ status, ...page }, signal),
    // An open panel must not say for hours that all is clear.
    refetchInterval: MINUTE_MS,
  })
  // Empty while loading and after a failed first load as well, which is why AdminList gets the
  // query along with isEmpty.
  const alerts = list.query.data?.data ?? []

  // Also closes the form when given an empty id. The error is cleared because it belongs to an
  // earlier attempt, perhaps on another alert.
  function openForm(id: string) {
    setResolvingId(id)
    change.clearError()
  }
  // The open form is closed too, since its alert may not be in the newly chosen list.
  function filterBy(wanted: string) {
    setStatus(wanted)
    openForm('')
  }
  const acknowledge = (id: string) => void change.run(() => affiliatesApi.acknowledgeAffiliateAlert(id))
  // Takes the id from the panel's state, so it applies to the alert whose form is open.
  const resolve = (notes: string) =>
    void change.run(() => affiliatesApi.resolveAffiliateAlert(resolvingId, notes))

  // A count of zero becomes undefined, so the filter gets no number at all. The acknowledge button
  // tests for the acknowledged status only, because AlertCard already drops its children for
  // resolved alerts; an acknowledged alert can still be resolved.
  return (
    <>
      <PanelHeading
        title={t('System Alerts')}
        text={t('Review purchase problems, billing failures, and account alerts.')}
      />
      <AdminChoices
        label={t('Filter by status')}
        value={status}
        onChange={filterBy}
        options={[...ALERT_STATUS_FILTERS].map(([key, label]) => [key, t(label)])}
        counts={{ new: newCount || undefined }}
      />
      <MessageLine message={change.error} />
      <AdminList
        query={list.query}
        isEmpty={alerts.length === 0}
        emptyIcon={BellOff}
        words={{
          loading: t('Loading your data…'),
          failed: t('This page could not load. Please try again.'),
          empty:
            status === 'all'
              ? t('No alerts yet')
              : t('No {value} alerts', { value: t(ALERT_STATUS_FILTERS.get(status) ?? '').toLowerCase() }),
          // With another filter, an empty list doesn't mean that there are no alerts.
          emptyMessage: status === 'new' || status === 'all' ? t('All clear for now.') : undefined,
        }}
      >
        <ul className="flex flex-col gap-3">
          {alerts.map((alert) => (
            <AlertCard key={alert._id} alert={alert}>
              {alert.status !== 'acknowledged' && (
                <Button
                  variant="outline"
                  size="sm"
                  disabled={change.isBusy}
                  onClick={() => acknowledge(alert._id)}
                >
                  {t('Acknowledge')}
                </Button>
              )}
              {alert._id === resolvingId ? (
                <ResolveForm onSave={change.isBusy ? undefined : resolve} />
              ) : (
                <Button variant="outline" size="sm" onClick={() => openForm(alert._id)}>
                  {t('Resolve')}
                </Button>
              )}
            </AlertCard>
          ))}
        </ul>
      </AdminList>
      {list.total > ALERTS_PAGE_SIZE && <AdminPager list={list} />}
    </>
  )
}
