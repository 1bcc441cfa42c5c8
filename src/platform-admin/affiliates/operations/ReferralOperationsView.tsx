/*
 * Loads the operations overview, refreshes it every minute and hands it to the orders or the runs
 * view. The states are checked in order: a refusal replaces the whole view, missing data shows a
 * notice, and otherwise the data is shown, with an error bar above it if a later refresh failed.
 */
import { useQuery } from '@tanstack/react-query'
import { Link } from 'react-router'
import { MINUTE_MS } from '@protocol/durations'
import { describeFailure } from '@/components/actions/useAction'
import { QueryStatusNotice } from '@/components/money/QueryStatusNotice'
import { ReferralsSectionCard } from '@/components/money/ReferralsCards'
import { Button } from '@/components/ui/Button'
import { REFERRALS_TAB } from '@/console/referrals/program'
import { statusOf } from '@/lib/api/ApiError'
import { useTranslation } from '@/lib/language/translate'
import { createPageUrl } from '@/lib/links/pageUrl'
import { getTokenUserId } from '@/lib/session/tokenStore'
import { AdminErrorState } from '../../kit/states'
import { AFFILIATE_KEYS, affiliatesApi } from '../affiliatesApi'
import { HistoricalPaymentsPreview } from './HistoricalPaymentsPreview'
import { PayoutRuns } from './PayoutRuns'
import { UncreditedOrders } from './UncreditedOrders'

/**
 * Counts the repeats, not the first try: a request that keeps failing is sent four times in all.
 */
const MAX_RETRIES = 3

const isRefused = (failure: unknown) => statusOf(failure) === 403

/** The uncredited orders or the payout runs: one overview holds both. */
export function ReferralOperationsView({ view }: { view: 'orders' | 'runs' }) {
  const t = useTranslation()
  // The user's id is part of the key, so one account never sees what was cached for another.
  // `view` is not, so both views share one answer.
  const query = useQuery({
    queryKey: [...AFFILIATE_KEYS.operations, getTokenUserId()],
    queryFn: affiliatesApi.getReferralOperations,
    retry: (failures, failure) => !isRefused(failure) && failures < MAX_RETRIES,
    staleTime: 0,
    // An open page must not say for hours that no request waits for review.
    refetchInterval: MINUTE_MS,
  })
  const { data: operations } = query
  const failed = t('Couldn’t load referrals and rewards.')
  // Must come before the data is looked at: after a failed refresh the query still holds its
  // earlier data, which would otherwise stay on screen for somebody who has lost access.
  if (isRefused(query.error)) {
    return (
      <ReferralsSectionCard className="items-center text-center text-sm">
        <output>{describeFailure(t, query.error)}</output>
        <Button asChild variant="outline">
          <Link to={`${createPageUrl('Dashboard')}?tab=${REFERRALS_TAB}`}>
            {t('Go to your Referrals & Rewards')}
          </Link>
        </Button>
      </ReferralsSectionCard>
    )
  }
  if (!operations)
    return <QueryStatusNotice query={query} loading={t('Loading referrals and rewards…')} error={failed} />
  return (
    <>
      {query.isError && (
        <AdminErrorState label={failed} onRetry={query.refetch} retryLabel={t('Try again')} />
      )}
      {view === 'runs' ? (
        <PayoutRuns operations={operations} />
      ) : (
        <UncreditedOrders operations={operations} />
      )}
      {view === 'orders' && operations.previewEnabled && <HistoricalPaymentsPreview />}
    </>
  )
}
