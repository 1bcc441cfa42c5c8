/*
 * Decides whether the agency portal opens, and draws the tab named in the address inside the
 * portal's frame. Two queries feed it: either answer can supply the overview, and a refusal from
 * either closes the portal. The address holds the active tab, so changing tabs means writing a new
 * address and rendering again from it. The onboarding outcome is kept here and handed down with
 * the overview to whichever page is active.
 */
import { ShieldAlert } from 'lucide-react'
import { type ComponentType, useState } from 'react'
import { useSearchParams } from 'react-router'
import { choiceOf } from '@protocol/fields'
import { describeFailure } from '@/components/actions/useAction'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { LoadBoundary } from '@/components/parts/LoadBoundary'
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { statusOf } from '@/lib/api/ApiError'
import { useTranslation } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { useAgencyQuery } from './agencyQueries'
import { AGENCY_TAB_IDS, type AgencyPageProps, type AgencyTab, type OnboardingOutcome } from './agencyTabs'
import { AgencyDashboardPage } from './pages/dashboard/AgencyDashboardPage'
import { AgencyPortalShell } from './shell/AgencyPortalShell'

const page = lazyPage<AgencyPageProps>

/**
 * The Record type demands a page for each tab id, so a new id doesn't compile until it has one.
 * The dashboard, which is also the default tab, is imported directly; the other pages load through
 * their own import().
 */
const PAGES: Record<AgencyTab, ComponentType<AgencyPageProps>> = {
  dashboard: AgencyDashboardPage,
  members: page(() => import('./pages/AgencyMembersPage')),
  communications: page(() => import('./pages/AgencyCommunicationsPage')),
  usage: page(() => import('./pages/AgencyUsagePage')),
  branding: page(() => import('./pages/branding/AgencyBrandingPage')),
  'bulk-onboard': page(() => import('./pages/onboarding/AgencyBulkOnboardPage')),
  'my-profile': page(() => import('./pages/AgencyProfilePage')),
  settings: page(() => import('./pages/settings/AgencySettingsPage')),
  support: page(() => import('./pages/support/AgencySupportTicketsPage')),
  'help-support': page(() => import('./pages/support/AgencyHelpSupportPage')),
  'activity-log': page(() => import('./pages/AgencyActivityLogPage')),
}

/**
 * Whether this user may not see the agency. A session that has ended doesn't mean that: the page
 * waits, covered, until its user has signed in again.
 */
const isRefusal = (error: unknown) => [403, 404].includes(statusOf(error))

function AgencyAccessScreen({ error }: { error: unknown }) {
  const t = useTranslation()
  return (
    <main className="grid min-h-dvh place-items-center p-4">
      <EmptyState
        icon={ShieldAlert}
        className="w-full max-w-md rounded-2xl border bg-card"
        title={t('Agency Portal')}
        message={describeFailure(t, error, t('Agency portal could not be loaded.'))}
      >
        <Button asChild>
          <a href="/Dashboard">{t('Back to Halvo Studio')}</a>
        </Button>
      </EmptyState>
    </main>
  )
}

/** The portal of a white-label partner. The server alone decides who gets in. */
export default function Agency() {
  const t = useTranslation()
  const [query, setQuery] = useSearchParams()
  // Kept above the tabs because a tab's page unmounts when another is chosen, and its own state
  // goes with it.
  const [onboarding, setOnboarding] = useState<OnboardingOutcome | null>(null)
  const me = useAgencyQuery('me')
  // Until the overview query has data, the answer of 'me' stands in, so the portal can open on
  // whichever arrives first.
  const { data: overview = me.data, ...read } = useAgencyQuery('overview')

  // A refresh that merely fails must not take away what is being typed.
  const refusal = [me.error, read.error].find(isRefusal)
  // This comes before the look at the data on purpose: a 403 or 404 closes the portal even when an
  // overview is cached. A 500 or 401 passes this line, and the page stays mounted as long as there
  // is an overview.
  if (refusal) return <AgencyAccessScreen error={refusal} />
  if (!overview) {
    // Without an overview, neither query has data. While one is still pending it may yet succeed,
    // so the error screen waits until both have failed.
    if (me.isPending || read.isPending)
      return <LoaderScene variant="screen" label={t('Opening your agency portal')} />
    return <AgencyAccessScreen error={me.error ?? read.error} />
  }

  const tab = choiceOf(query.get('tab'), AGENCY_TAB_IDS, 'dashboard')
  function onTabChange(next: AgencyTab) {
    if (next === tab) return
    // A copy, because URLSearchParams is mutable and the current address must stay as it is.
    // Parameters other than these two survive the change of tab.
    const address = new URLSearchParams(query)
    address.set('tab', next)
    // The one member whom the console's list was about.
    address.delete('member')
    setQuery(address)
  }
  const Page = PAGES[tab]
  return (
    <AgencyPortalShell activeTab={tab} onTabChange={onTabChange} overview={overview}>
      <LoadBoundary pending={<LoaderScene variant="panel" />}>
        <Page {...{ overview, onTabChange, onboarding }} onOnboarding={setOnboarding} />
      </LoadBoundary>
    </AgencyPortalShell>
  )
}
