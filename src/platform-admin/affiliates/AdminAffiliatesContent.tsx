/*
 * Lays out the staff console for the referral program as tabs, or shows the payout runs alone to
 * reviewers. The open tab and the chosen affiliate are plain component state, so neither survives
 * a reload. Choosing an affiliate in the table replaces the whole tabbed view with the detail page
 * until staff go back.
 */
import { useState } from 'react'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/components/ui/Tabs'
import { useGlidingMarker } from '@/components/ui/useGlidingMarker'
import { text, useTranslation } from '@/lib/language/translate'
import { SystemAlertsPanel } from './alerts/SystemAlertsPanel'
import { AffiliateDetail } from './detail/AffiliateDetail'
import { ReferralOperationsView } from './operations/ReferralOperationsView'
import { RallyPayoutQueue } from './rally/RallyPayoutQueue'
import { AffiliatesTable } from './table/AffiliatesTable'

/**
 * The ids are matched by hand in FullConsole, so a new tab needs a panel there as well, or it
 * opens empty.
 */
const TABS = [
  { id: 'affiliates', label: text('Affiliates') },
  { id: 'orders', label: text('Uncredited orders') },
  { id: 'runs', label: text('Payout runs') },
  { id: 'payouts', label: text('Payout Queue') },
  { id: 'alerts', label: text('Alerts') },
]

function TabStrip({ active }: { active: string }) {
  const t = useTranslation()
  // Moves the marker behind the active trigger. The triggers' own background and shadow are
  // switched off below so that only the marker shows.
  const markerRef = useGlidingMarker(active)
  return (
    <TabsList
      aria-label={t('Affiliates')}
      className="relative flex auto-cols-fr grid-flow-col flex-wrap @2xl:grid"
    >
      <span ref={markerRef} className="hv-marker rounded-md bg-background shadow-sm dark:bg-accent" />
      {TABS.map(({ id, label }) => (
        <TabsTrigger
          key={id}
          value={id}
          data-active={id === active ? '' : undefined}
          className="relative grow bg-transparent! shadow-none!"
        >
          {t(label)}
        </TabsTrigger>
      ))}
    </TabsList>
  )
}

function FullConsole() {
  const [tab, setTab] = useState('affiliates')
  const [affiliateId, setAffiliateId] = useState('')
  // The tab is kept in this component, not in the tabs, so going back returns to the tab that was
  // open. The key gives each affiliate a fresh detail page, with no half-typed form from the last
  // one.
  if (affiliateId)
    return <AffiliateDetail key={affiliateId} affiliateId={affiliateId} onBack={() => setAffiliateId('')} />
  // Only the open tab's panel is mounted. 'orders' and 'runs' share a component, and the key on
  // the content makes it start anew between them.
  return (
    <Tabs value={tab} onValueChange={setTab}>
      <TabStrip active={tab} />
      <TabsContent key={tab} value={tab} className="flex flex-col gap-4">
        {tab === 'affiliates' && <AffiliatesTable onSelectAffiliate={setAffiliateId} />}
        {(tab === 'orders' || tab === 'runs') && <ReferralOperationsView view={tab} />}
        {tab === 'payouts' && <RallyPayoutQueue />}
        {tab === 'alerts' && <SystemAlertsPanel />}
      </TabsContent>
    </Tabs>
  )
}

/** Where staff run the referral program; those who only review get the payout runs alone. */
export default function AdminAffiliatesContent({ reviewOnly = false }: { reviewOnly?: boolean }) {
  return (
    <div className="@container flex flex-col gap-4">
      {reviewOnly ? <ReferralOperationsView view="runs" /> : <FullConsole />}
    </div>
  )
}
