/*
 * Lists referred customers page by page, each with a few facts and, when opened, the payments
 * behind them. The offset belongs to the query key, so turning a page changes the key and loads
 * the next rows. The payments come from the same panel as the sales list, narrowed to one
 * customer. Membership and earlier commission only affect the wording and who is named as the
 * payer.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { ChevronDown } from 'lucide-react'
import { useState } from 'react'
import type { ReferredCustomer } from '@protocol/partners/referrals'
import { formatUtcFullDate } from '@protocol/utcDays'
import { formatCentsAsUsd } from '@/components/money/moneyTexts'
import { OffsetPager } from '@/components/money/OffsetPager'
import { QueryStatusNotice } from '@/components/money/QueryStatusNotice'
import { useTranslation } from '@/lib/language/translate'
import { NoRows, Note } from '../controls'
import { ALL_STATUSES } from '../program'
import { listReferralCustomers } from '../referralsApi'
import { ReferralPaymentsPanel } from './ReferralPaymentsPanel'

/**
 * Shown for every customer, open or not; it works from the row alone and loads nothing.
 */
function CustomerFacts({
  customer,
  isOrvaneMember,
}: {
  customer: ReferredCustomer
  isOrvaneMember: boolean
}) {
  const t = useTranslation()
  // For a member, a customer with 0 payments and 0 cents shows the outside payer's name instead of
  // an amount. With 3 payments and 0 cents it shows the zero amount, unless isByOrvane is set.
  // Anything earned here, say 500 cents, is shown as money.
  const { plan, status, payments = 0, nextRenewalAt, earnedCents, isByOrvane } = customer
  // If all payments were refunded, Orvane owes nothing either.
  const isOwedByOrvane = earnedCents === 0 && (isByOrvane || (isOrvaneMember && payments === 0))
  // Every status but 'churned' reads as active; 'signed_up' is caught in the list below, where a
  // dash stands for "no subscription yet".
  const subscription = status === 'churned' ? t('Cancelled') : t('Active')
  // The order here is the order on screen; with five facts the wide layout's five columns fill
  // exactly one row.
  const facts = [
    [t('Plan'), plan || '—'],
    [t('Subscription'), status === 'signed_up' ? '—' : subscription],
    [t('Payments'), payments],
    [t('Next renewal'), formatUtcFullDate(nextRenewalAt)],
    [t('You’ve earned'), isOwedByOrvane ? 'Tramwick Pay' : formatCentsAsUsd(earnedCents)],
  ] as const
  return (
    <dl className="grid grid-cols-2 gap-3 px-4 pb-4 text-sm sm:grid-cols-5">
      {facts.map(([label, value]) => (
        <div key={label}>
          <dt className="text-xs text-muted-foreground">{label}</dt>
          <dd className="tabular-nums">{value}</dd>
        </div>
      ))}
    </dl>
  )
}

/** The people whom somebody referred; the open one shows their payments. */
export function ReferralCustomersPanel({
  memberId,
  isOrvaneMember,
  hadCommission,
}: {
  memberId: string
  isOrvaneMember: boolean
  hadCommission: boolean
}) {
  const t = useTranslation()
  // Counts rows, not pages, and goes to the server as it is.
  const [offset, setOffset] = useState(0)
  // Holds a single id, so opening one customer closes the other. It isn't cleared on a page
  // change: whoever was open is open again when the user comes back.
  const [openId, setOpenId] = useState('')
  // While the next page loads, keepPreviousData leaves the old rows standing; without it the list
  // would give way to the loading notice at each turn. With a staleTime of 0, a page seen before
  // shows from the cache and is fetched again.
  const query = useQuery({
    queryKey: ['studio-referral-customers', memberId, offset],
    queryFn: async () => (await listReferralCustomers({ offset })).data,
    placeholderData: keepPreviousData,
    staleTime: 0,
  })
  const page = query.data
  // True only while there are no rows to show at all, during the first load or after it failed.
  if (!page)
    return (
      <QueryStatusNotice
        query={query}
        loading={t('Loading customers…')}
        error={t('Couldn’t load customers.')}
      />
    )
  return (
    <>
      <Note>
        {isOrvaneMember && !hadCommission
          ? t('People you referred. Your rewards for their payments are paid by Orvane through Tramwick Pay.')
          : t('People you referred.')}
      </Note>
      {page.rows.length === 0 && <NoRows>{t('People you refer will appear here.')}</NoRows>}
      <ul className="flex flex-col gap-2 empty:hidden">
        {page.rows.map((customer) => {
          // One id does three jobs: React key, mark of the open row and filter for the payments.
          const { _id: id } = customer
          // The payments panel is mounted only for the open row, so closed customers cause no
          // requests for payments.
          const isOpen = id === openId
          return (
            <li key={id} className="rounded-lg border">
              <button
                type="button"
                aria-expanded={isOpen}
                className="group focus-ring flex w-full items-center justify-between gap-3 rounded-lg px-4 py-3 text-left text-sm font-semibold wrap-anywhere"
                onClick={() => setOpenId(isOpen ? '' : id)}
              >
                {customer.customer || t('Referred customer')}
                <ChevronDown
                  aria-hidden
                  className="size-4 shrink-0 text-muted-foreground transition-transform group-aria-expanded:rotate-180"
                />
              </button>
              <CustomerFacts {...{ customer, isOrvaneMember }} />
              {isOpen && (
                <div className="flex flex-col gap-3 border-t bg-foreground/2 px-4 py-2">
                  <ReferralPaymentsPanel memberId={memberId} status={ALL_STATUSES} customer={id} />
                </div>
              )}
            </li>
          )
        })}
      </ul>
      <OffsetPager {...page} onPage={setOffset} />
    </>
  )
}
