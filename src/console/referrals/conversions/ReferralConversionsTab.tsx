/*
 * Switches between a filtered list of payments and a list of referred customers, with a note below
 * on who pays the rewards and when. View and status filter live here, while the two panels are
 * given the member's id. Which statuses are offered and which note appears both follow from
 * membership and earlier commission.
 */
import { useState } from 'react'
import { ReferralsSectionCard } from '@/components/money/ReferralsCards'
import { ChoiceSelect } from '@/components/ui/ChoiceSelect'
import { useTranslation } from '@/lib/language/translate'
import { ChoiceCards, Note } from '../controls'
import { ALL_STATUSES, REFERRAL_PAYMENT_STATUSES } from '../program'
import { ReferralCustomersPanel } from './ReferralCustomersPanel'
import { ReferralPaymentsPanel } from './ReferralPaymentsPanel'

export interface ReferralConversionsTabProps {
  memberId: string
  isOrvaneMember: boolean
  /** They had earned commission before they became an Orvane member. */
  hadCommission: boolean
  /**
   * While false, direct referrers see no note about maturing.
   */
  payoutsEnabled: boolean
  /** False where staff have switched their commission off. */
  earnsMore: boolean
}

/** What referred customers paid: all sales, or customer by customer. */
export function ReferralConversionsTab({
  memberId,
  isOrvaneMember,
  hadCommission,
  payoutsEnabled,
  earnsMore,
}: ReferralConversionsTabProps) {
  const t = useTranslation()
  // Takes the ids listed in views; any value other than 'all' shows the customers.
  const [view, setView] = useState('all')
  // Lives above the payments panel, so the filter is still set after a look at the customers.
  const [status, setStatus] = useState<string>(ALL_STATUSES)
  const { direct, orvane } = REFERRAL_PAYMENT_STATUSES
  const own = isOrvaneMember ? orvane : direct
  // A member with earlier commission can have payments of both kinds and so gets both lists. The
  // Set keeps the first place of a status that occurs in both, so it is offered once.
  const statuses = new Set([ALL_STATUSES, ...own, ...(hadCommission ? direct : [])])
  const views = [
    { id: 'all', content: t('All Sales') },
    { id: 'customers', content: t('Customers') },
  ]
  // The payments panel is keyed by status, so a new filter mounts a new panel and no state of the
  // old one, such as its place in the list, carries over. The statuses are English texts: they
  // serve as filter values as they are and are translated only for display.
  return (
    <div className="flex flex-col gap-4">
      <ReferralsSectionCard>
        <div className="flex flex-wrap items-center justify-between gap-3">
          <ChoiceCards
            label={t('View')}
            choices={views}
            chosen={view}
            onChoose={setView}
            className="grid-flow-col max-sm:w-full"
          />
          {view === 'all' && (
            <ChoiceSelect
              aria-label={t('Filter by status')}
              className="sm:w-48"
              value={status}
              choices={Array.from(statuses, (one) => [one, t(one)])}
              onChange={setStatus}
            />
          )}
        </div>
        {view === 'all' ? (
          <ReferralPaymentsPanel key={status} {...{ memberId, status }} />
        ) : (
          <ReferralCustomersPanel {...{ memberId, isOrvaneMember, hadCommission }} />
        )}
      </ReferralsSectionCard>
      {isOrvaneMember && (
        <Note>
          {hadCommission
            ? t(
                'Orvane pays your rewards for new payments through Tramwick Pay. You request your earlier commission under Payouts.',
              )
            : t(
                'As a Orvane affiliate, your rewards for these conversions are paid by Orvane through Tramwick Pay. The payouts you request here are for your Studio Rewards.',
              )}
        </Note>
      )}
      {!isOrvaneMember && payoutsEnabled && (
        <Note>
          {t(
            'Each commission matures 30 days after the customer’s payment clears, or 60 days for annual plans. A refund before it is paid out to you cancels it.',
          )}{' '}
          {earnsMore && t('Commissions continue for as long as the customer keeps paying.')}
        </Note>
      )}
    </div>
  )
}
