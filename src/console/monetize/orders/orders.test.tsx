/*
 * Pins the wording and choices of the order and refund rules, then the behaviour of the refund
 * dialog and the order list on screen. The tables call pure functions with a small order and a
 * fixed time, so they need neither a clock nor a server. The later tests render components against
 * `fakeApi`, and those of the list also drive fake timers to check when requests go out and which
 * answer wins.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, describe, expect, it, vi } from 'vitest'
import type { CommerceOrder } from '@/elements/records/selling/commerce'
import { translate } from '@/lib/language/translate'
import { fakeApi } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import { RefundDialog } from '../refunds/RefundDialog'
import { describeAmountFault, describeEffect, planRefund } from '../refunds/refundRules'
import { describeOutcome, orderBadgesOf, orderButtonsOf } from './orderRules'
import OrdersSection from './OrdersSection'

/**
 * The rules receive the time as an argument, so ages built with `ago` stay exact whenever the
 * tests run.
 */
const NOW = Date.parse('2026-03-02T12:00:00Z')
const ago = (ms: number) => new Date(NOW - ms).toISOString()
/**
 * A Stripe order of 19.99, fully paid, unless `fields` says otherwise. They are spread last, so a
 * case names only what differs.
 */
const order = (fields: Partial<CommerceOrder> = {}): CommerceOrder => ({
  _id: 'o1',
  status: 'paid',
  paymentStatus: 'paid',
  paymentMethod: 'stripe',
  total: 19.99,
  ...fields,
})

const UNPAID = { status: 'pending', paymentStatus: 'pending' } as const
const UNCONFIRMED = {
  refundStatus: 'pending',
  refundAttemptId: 'a1',
  refundAttemptStartedAt: ago(30_000),
} as const
/**
 * Started 23.5 hours before `NOW`, which the cases below expect to be past retrying, whereas 30
 * seconds is not.
 */
const TOO_OLD = { ...UNCONFIRMED, refundAttemptStartedAt: ago(23.5 * 3_600_000) }
const PAYPAL = { paymentMethod: 'paypal', paypalCaptureId: 'c1' } as const

afterEach(() => {
  cleanup()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

// `toMatchObject` compares only the keys a row names. The unconfirmed refund began at `NOW` - 30 s
// and may be retried from `NOW` + 30 s, so the wait is one minute from its start. A known
// `refundId` or too great an age leaves no retry time.
it.each<[Partial<CommerceOrder>, object]>([
  [UNPAID, { canMarkPaid: false, refundLabel: null }],
  [{ ...UNPAID, paymentMethod: 'manual' }, { canMarkPaid: true }],
  [{ ...UNPAID, paymentMethod: 'paypal', paypalOrderId: 'p1' }, { canMarkPaid: false }],
  [{ refundedAmount: 5 }, { canComplete: true, refundLabel: 'Refund more', retryFromMs: null }],
  [UNCONFIRMED, { canComplete: false, refundLabel: 'Check refund', retryFromMs: NOW + 30_000 }],
  [{ ...UNCONFIRMED, refundId: 'r1' }, { retryFromMs: null }],
  [TOO_OLD, { retryFromMs: null }],
])('offers for %o the buttons %o', (fields, buttons) =>
  expect(orderButtonsOf(order(fields), NOW)).toMatchObject(buttons),
)

// Exact lists, so a badge too many fails as well: a partly refunded order must not also say
// "Paid", while "Completed" stays and comes first.
it.each<[Partial<CommerceOrder>, string[]]>([
  [{}, ['Paid']],
  [{ paymentStatus: 'partially_refunded' }, ['Partially refunded']],
  [{ paymentStatus: 'partially_refunded', status: 'completed' }, ['Completed', 'Partially refunded']],
])('an order with %o is marked %j', (fields, labels) =>
  expect(orderBadgesOf(order(fields)).map(({ label }) => label)).toEqual(labels),
)

it.each<[Partial<CommerceOrder>, string, string]>([
  [UNCONFIRMED, 'info', 'Refund request unconfirmed.'],
  [TOO_OLD, 'info', 'too old to retry'],
  [{ ...PAYPAL, paymentStatus: 'partially_refunded' }, 'info', 'refunded in PayPal'],
  [{ refundStatus: 'failed' }, 'error', 'has not been marked refunded'],
  [{ refundStatus: 'succeeded', refundedAmount: 10 }, 'success', 'Refunded $10.00 of $19.99. $9.99 left.'],
  [{}, 'info', 'No refund has been confirmed'],
])('words the outcome of %o', (fields, kind, words) =>
  expect(describeOutcome(translate, order(fields), NOW)).toEqual([kind, expect.stringContaining(words)]),
)

// Amounts are planned in minor units. A comma can be the decimal mark, so "19,99" gives 1999, but
// "1,250" is turned down rather than guessed at. With 5 already refunded, 19.99 - 5 leaves 14.99,
// and 15 is too much. A PayPal order ignores the typed "1" and plans the whole 1999, or nothing
// once part of it has been refunded.
it.each<[string, Partial<CommerceOrder>, number, string]>([
  ['', {}, 0, ''],
  ['1,250', {}, 0, 'Enter an amount like 12.50.'],
  ['0', {}, 0, 'Enter an amount to refund.'],
  ['15', { refundedAmount: 5 }, 0, 'That is more than the $14.99 left on this order.'],
  ['19,99', {}, 1999, 'The buyer gets back $19.99. This refunds the whole order.'],
  ['1', PAYPAL, 1999, 'The buyer gets back $19.99. This refunds the whole order.'],
  ['1', { ...PAYPAL, refundedAmount: 1 }, 0, ''],
  ['1', UNCONFIRMED, 0, ''],
])('plans a refund of "%s" for %o', (typed, fields, amountMinor, words) => {
  const plan = planRefund(order(fields), typed)
  // An empty fault is falsy, so the effect is compared instead; both are empty when there is
  // nothing to say.
  expect([plan.amountMinor, describeAmountFault(translate, plan) || describeEffect(translate, plan)]).toEqual(
    [amountMinor, words],
  )
})

it('shows the true figures after a lost answer, and asks for the amount anew', async () => {
  // Only the GET has an answer here. The POST has none, which plays the part of the lost answer.
  const sent = fakeApi({
    'GET /commerce/orders/o1': () => ({ success: true, data: order({ refundedAmount: 5 }) }),
  })
  render(<RefundDialog order={order()} onDone={() => {}} onOpenChange={() => {}} />)
  const field = screen.getByLabelText<HTMLInputElement>('Amount to refund')
  fireEvent.change(field, { target: { value: '5' } })
  fireEvent.submit(field)
  // Submitted twice in a row on purpose: the list of sent requests below may hold just one POST.
  fireEvent.submit(field)
  expect((await screen.findByRole('alert')).textContent).toContain('may have gone through')
  // 19.99 - 5, taken from the order read again and not from the one the dialog was opened with.
  expect(screen.getByText('Everything left ($14.99)')).toBeTruthy()
  expect(field.value).toBe('')
  // Arrays must match in length too, so a repeated POST or a second GET would fail.
  expect(sent).toMatchObject([
    { method: 'POST', body: { requestKey: expect.any(String) } },
    { method: 'GET' },
  ])
})

describe('OrdersSection', () => {
  const show = () =>
    render(
      <WithQueries>
        <OrdersSection />
      </WithQueries>,
    )
  // Advancing inside `act` lets React apply the updates that timers and answers cause before the
  // next check.
  const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))

  it('asks ever more slowly while a refund is pending, and keeps its rows when it cannot', async () => {
    // Starting the clock at 0 makes `Date.now() / 1000` the seconds since the list was shown.
    vi.useFakeTimers({ now: 0 })
    const askedAtSeconds: number[] = []
    fakeApi({
      'GET /commerce/orders': () => {
        // `push` returns the new length, so it is the second request that fails. From the eighth
        // on, the order has no pending refund.
        if (askedAtSeconds.push(Date.now() / 1000) === 2) throw new TypeError('Failed to fetch')
        return { data: [order(askedAtSeconds.length < 8 ? UNCONFIRMED : {})] }
      },
    })
    show()
    await pass(3_100)
    expect(screen.getByRole('alert').textContent).toContain('Could not load your orders')
    expect(screen.getByText('Refund pending')).toBeTruthy()
    await pass(600_000)
    // The wait is 3 s plus the time pending so far, at most 60 s: 3, 6, 12, 24, 48, then 60 and
    // 60. The failure at 3 s counts as an answer time, so the next request still comes at 9 s.
    // After 213 s nothing is pending and asking stops, though the clock runs on.
    expect(askedAtSeconds).toEqual([0, 3, 9, 21, 45, 93, 153, 213])
    expect(screen.queryByText('Refund pending')).toBeNull()
  })

  it('drops the answer of an older search, and keeps the rows when the next one fails', async () => {
    vi.useFakeTimers()
    fakeApi({
      'GET /commerce/orders': ({ path }) => {
        const search = new URLSearchParams(path.split('?')[1]).get('search')
        if (search === 'abc') throw new TypeError('Failed to fetch')
        const answer = { data: [order({ orderNumber: `found by ${search}` })] }
        // The search for "a" takes 500 ms and the others 10 ms, so the older answer arrives after
        // the newer one.
        return new Promise((resolve) => setTimeout(resolve, search === 'a' ? 500 : 10, answer))
      },
    })
    show()
    const field = screen.getByPlaceholderText('Search orders, customers...')
    for (const value of ['a', 'ab']) fireEvent.change(field, { target: { value } })
    await pass(1_000)
    const found = () => screen.getAllByText(/found by/).map(({ textContent }) => textContent)
    expect(found()).toEqual([expect.stringContaining('found by ab')])
    fireEvent.change(field, { target: { value: 'abc' } })
    await pass(1_000)
    expect(screen.getByRole('alert').textContent).toContain('Could not load your orders')
    expect(found()).toEqual([expect.stringContaining('found by ab')])
  })
})
