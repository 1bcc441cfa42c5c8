/*
 * Loads the user's referral summary and spreads it over four tabs. The outer component runs the
 * query and chooses between the tabs, a "still being set up" notice and a loading or error notice.
 * The inner one is mounted only with a summary at hand, so it can read it without checks. It also
 * holds the open tab and the chosen payout program, because one tab can send the user to another.
 */
import { useQuery } from '@tanstack/react-query'
import { Hourglass } from 'lucide-react'
import { useState } from 'react'
import { firstField, recordOf } from '@protocol/fields'
import type { PayoutProgram } from '@protocol/partners/payouts'
import {
  belongsToOrvane,
  earnsCommission,
  hasEarlierCommission,
  type ReferralProgramSummary,
} from '@protocol/partners/referrals'
import { QueryStatusNotice } from '@/components/money/QueryStatusNotice'
import { EmptyState } from '@/components/ui/EmptyState'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/components/ui/Tabs'
import { useTranslation } from '@/lib/language/translate'
import { useAuth } from '@/lib/session/AuthProvider'
import { ReferralConversionsTab } from './conversions/ReferralConversionsTab'
import { ReferralsOverviewTab } from './overview/ReferralsOverviewTab'
import { ReferralPayoutsTab } from './payouts/ReferralPayoutsTab'
import { REFERRALS_REWARDS_TABS, REFERRALS_TAB_LABEL } from './program'
import { ReferralProgramExplainer } from './ReferralProgramExplainer'
import { fetchReferralAccount, fetchReferralProgram } from './referralsApi'
import { StudioRewardsWeeklyTab } from './weekly/StudioRewardsWeeklyTab'

function ProgramTabs({
  summary,
  refresh,
}: {
  summary: ReferralProgramSummary
  /**
   * The query's own refetch: a tab calls it after a change, and the new summary comes down to all
   * tabs.
   */
  refresh: () => Promise<unknown>
}) {
  const t = useTranslation()
  // Must be one of the ids in REFERRALS_REWARDS_TABS, and each id needs a TabsContent of the same
  // value below; otherwise its button opens an empty panel.
  const [tab, setTab] = useState('overview')
  // Kept here and not in the payouts tab, because the Studio Rewards tab sets it too.
  const [chosen, setChosen] = useState<PayoutProgram>('referral')
  const { affiliate, payoutsEnabled, earnOnJoin } = summary
  const isOrvaneMember = belongsToOrvane(affiliate)
  const hadCommission = hasEarlierCommission(summary)
  const memberId = affiliate.userId
  // Chooses the program along with the tab, so the payouts tab shows Studio Rewards instead of the
  // program picked last. React applies both updates in one render.
  const openStudioPayout = () => {
    setChosen('studio')
    setTab('payouts')
  }
  // The payouts tab gets a narrower isOrvaneMember than the others: a member with earlier
  // commission counts there as a direct referrer, since that commission is still requested here.
  // The explainer and the conversions tab get both facts separately.
  return (
    <Tabs value={tab} onValueChange={setTab}>
      <div className="flex flex-row-reverse flex-wrap items-center justify-between gap-2">
        <ReferralProgramExplainer
          isOrvaneMember={isOrvaneMember}
          hadCommission={hadCommission}
          percent={affiliate.commissionPercent}
          preview={!payoutsEnabled}
        />
        <TabsList
          aria-label={t(REFERRALS_TAB_LABEL)}
          className="max-sm:w-full max-sm:justify-between max-sm:gap-0"
        >
          {REFERRALS_REWARDS_TABS.map(({ id, label }) => (
            <TabsTrigger key={id} value={id} className="max-sm:px-2 max-sm:text-xs">
              {t(label)}
            </TabsTrigger>
          ))}
        </TabsList>
      </div>
      <TabsContent value="overview">
        <ReferralsOverviewTab {...{ summary, isOrvaneMember, refresh }} openTab={setTab} />
      </TabsContent>
      <TabsContent value="conversions">
        <ReferralConversionsTab
          {...{ memberId, isOrvaneMember, hadCommission, payoutsEnabled }}
          earnsMore={earnsCommission(affiliate)}
        />
      </TabsContent>
      <TabsContent value="studio-rewards">
        <StudioRewardsWeeklyTab {...{ memberId, earnOnJoin }} openPayouts={openStudioPayout} />
      </TabsContent>
      <TabsContent value="payouts">
        <ReferralPayoutsTab
          isOrvaneMember={isOrvaneMember && !hadCommission}
          {...{ summary, chosen, setChosen, refresh }}
        />
      </TabsContent>
    </Tabs>
  )
}

/** Loads the signed-in user's summary, which all four tabs read. */
export function ReferralsRewardsContent() {
  const t = useTranslation()
  const { user } = useAuth()
  // The key carries the user's id, or else the email, so that after a change of account the cached
  // summary of the previous user isn't shown. Without a user the query doesn't run.
  const query = useQuery({
    queryKey: ['referrals-program', firstField(recordOf(user), 'id', '_id', 'email')],
    // Asks for the account first and for the program only if there is one. A missing account gives
    // null, which counts as a successful answer, whereas undefined is what the query holds before
    // any answer.
    queryFn: async () => ((await fetchReferralAccount()).data ? (await fetchReferralProgram()).data : null),
    staleTime: 30_000,
    // It names the next payout day, which is another one when somebody comes back days later.
    refetchOnWindowFocus: true,
    enabled: Boolean(user),
  })
  // Checked before any error, so a failed background refetch leaves the tabs in place with the
  // last summary.
  if (query.data) return <ProgramTabs summary={query.data} refresh={query.refetch} />
  // The strict comparison matters: undefined means loading, failed or signed out and belongs to
  // the notice below.
  if (query.data === null)
    return <EmptyState icon={Hourglass} title={t('Your referral account is still being set up.')} />
  return (
    <QueryStatusNotice
      query={query}
      loading={t('Loading your Referrals & Rewards…')}
      error={t('Couldn’t load your Referrals & Rewards.')}
    />
  )
}
