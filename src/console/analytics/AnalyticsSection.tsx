/*
 * Shows one of two analytics views under a switch. The choice lives in the address and not in
 * local state, so a reload or a shared link opens the same view. The switch writes the tab there,
 * and the next render reads it back.
 */
import { LoaderScene } from '@/components/loading/LoaderScene'
import { useTranslation } from '@/lib/language/translate'
import { useRooms } from '../data/rooms'
import { useConsoleAddress } from '../navigation/useConsoleAddress'
import { ViewSwitch } from '../settings/ViewSwitch'
import { CohostAttributionDashboard } from './cohosts/CohostAttributionDashboard'
import { EngagementAnalytics } from './engagement/EngagementAnalytics'

/** The workspace's audience, or its co-hosts; the address says which. */
export default function AnalyticsSection() {
  const t = useTranslation()
  const { query, setConsoleTab } = useConsoleAddress()
  const rooms = useRooms()
  // A missing or unknown tab falls back to engagement.
  const view = query.get('tab') === 'cohosts' ? 'cohosts' : 'engagement'
  // The switch waits for the rooms too, so engagement never starts with a count of 0 merely
  // because they are still loading.
  if (rooms.isPending) return <LoaderScene variant="panel" />
  return (
    <div className="mx-auto flex w-full max-w-300 flex-col gap-4">
      <ViewSwitch
        label={t('Analytics view')}
        value={view}
        onChange={(tab) => setConsoleTab(tab)}
        choices={[
          ['engagement', t('Engagement')],
          ['cohosts', t('Co-hosts')],
        ]}
      />
      {view === 'cohosts' ? (
        <CohostAttributionDashboard />
      ) : (
        <EngagementAnalytics roomCount={rooms.data?.length ?? 0} />
      )}
    </div>
  )
}
