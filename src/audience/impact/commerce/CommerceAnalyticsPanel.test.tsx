/*
 * Renders the panel from small sets of server figures and matches its joined text, which has no
 * spaces between neighbouring elements. The figures pass through the same conversion as real
 * answers, so the cases cover conversion and display together.
 */
import { render } from '@testing-library/react'
import { expect, it } from 'vitest'
import type { CommerceOrder } from '@/elements/records/selling/commerce'
import { translate } from '@/lib/language/translate'
import { CommerceAnalyticsPanel } from './CommerceAnalyticsPanel'
import { formatTimeAgo } from './commerceParts'
import { summaryOfAnalytics } from './commerceSummary'

/**
 * The name doubles as the id. There is no creation time, which is why the buyers case expects
 * "time unavailable".
 */
const order = (customerName: string, paymentStatus: string) =>
  ({ _id: customerName, customerName, total: 20, status: paymentStatus, paymentStatus }) as CommerceOrder

/**
 * Four of five orders are paid, hence the 20% drop-off and the one unpaid order. Eve's order is
 * pending and must not appear.
 */
const SUMMARY = summaryOfAnalytics({
  totalRevenue: 80,
  totalOrders: 5,
  totalPaidOrders: 4,
  paypalBalanceUnconfirmed: true,
  recentOrders: [order('Eve', 'pending'), order('Gus', 'paid')],
  topProducts: [{ _id: 'Course', revenue: 0, sold: 0 }],
})

/**
 * The room has two currencies but each product has one, so a price per sale can still be worked
 * out: 40 / 2 and 19.2 / 2.
 */
const TWO_CURRENCIES = summaryOfAnalytics({
  revenueByCurrency: { USD: 40, EUR: 19.2 },
  topProducts: [
    { _id: 'Course', revenue: 40, revenueByCurrency: { USD: 40 }, sold: 2 },
    { _id: 'Mug', revenue: 19.2, revenueByCurrency: { EUR: 19.2 }, sold: 2 },
  ],
})

it.each([
  [
    'overview',
    SUMMARY,
    /also from earlier sessions.*RevenueUp to \$80\.00.*Check PayPal.*Recent PurchasesGus/,
  ],
  ['overview', null, /Revenue--.*Purchases unavailable/],
  ['funnel', SUMMARY, /^(?!.*viewers).*Ordered5.*-20% drop-off.*1 order is unpaid or refunded/],
  ['offers', SUMMARY, /Course.*Sales0Per sale--$/],
  ['offers', TWO_CURRENCIES, /Course\$40\.00.*Per sale\$20\.00.*Mug€19\.20.*Per sale€9\.60/],
  ['buyers', SUMMARY, /BuyersPurchase HistoryGus purchased an itemtime unavailable\$20\.00$/],
])('shows in %s only what was verified and paid', (tab, summary, words) => {
  const { container } = render(<CommerceAnalyticsPanel analyticsSummary={summary} activeTab={tab} />)
  expect(container.textContent).toMatch(words)
})

// A time five seconds ahead also counts as "just now".
it('words the age of a purchase', () => {
  const then = '2026-01-01T00:00:00Z'
  const after = (seconds: number) => formatTimeAgo(translate, then, Date.parse(then) + seconds * 1_000)
  expect([-5, 59, 60, 3_600, 86_400].map(after)).toEqual([
    'just now',
    'just now',
    '1m ago',
    '1h ago',
    '1d ago',
  ])
})
