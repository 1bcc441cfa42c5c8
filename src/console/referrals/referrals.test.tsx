/*
 * Tests the referral console on two levels. Pure helpers are called directly with tables of inputs
 * and expected texts, while dialogs and panels are rendered and driven by clicks and form events.
 * Server calls are answered by fakeApi handlers keyed by method and path. The account, wallet and
 * runs are shared fixtures, which tests spread into new objects instead of changing them.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { payoutOffer } from '@protocol/partners/payoutOffer'
import { isRallyWallet, paypalFeeCents } from '@protocol/partners/payouts'
import {
  getAffiliateCommissionRate,
  type ReferralAccount,
  type ReferralProgramSummary,
} from '@protocol/partners/referrals'
import { EMPTY_STUDIO_WEEK } from '@protocol/partners/rewards'
import { formatUtcLongDate, formatUtcPastDate, formatUtcShortDate } from '@protocol/utcDays'
import { translate } from '@/lib/language/translate'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { ReferralLinkCard } from './overview/ReferralLinkCard'
import { describeGaps, withdrawalNote } from './payouts/describeOffer'
import { PayoutRequestSummary } from './payouts/payoutHistory'
import { PayoutMethodDialog } from './payouts/PayoutMethodDialog'
import { PayoutRequestPanel } from './payouts/PayoutRequestPanel'
import { TaxFormPicker } from './payouts/TaxFormPicker'
import { formatRewardsWeekRange, payoutStatusLabel } from './program'
import { bonusesOf } from './weekly/StudioRewardsWeeklyTab'

// Without this, elements of an earlier test would stay in the document and screen queries could
// match twice.
afterEach(cleanup)

/**
 * 0x and 40 hex digits; the mixed case shows that both cases are accepted.
 */
const WALLET = `0x${'aB'.repeat(20)}`
/**
 * Has no payout method, wallet or tax form, so each test adds just the setup it is about.
 */
const ACCOUNT: ReferralAccount = {
  userId: 'u1',
  affiliateType: 'organic_affiliate',
  shareSlug: 'ada',
  commissionPercent: 10,
}
/**
 * Only runDate is filled in, hence the cast. A test that shows the other days of a run needs a
 * complete one.
 */
const RUNS = {
  referral: { runDate: '2027-01-15' },
  studio: { runDate: '2027-01-30' },
} as ReferralProgramSummary['runs']

// Rates are fractions, so 0.1 is 10%. A custom rate of 0 has to count as a real rate, not as a
// missing one, and the participation level raises the rate only for a genealogy_member.
it.each([
  [{ customCommissionRate: 0 }, 0],
  [{ affiliateType: 'genealogy_member' }, 0.1],
  [{ affiliateType: 'genealogy_member', participationLevel: 'impact_tramwick' }, 0.4],
  [{ affiliateType: 'organic_affiliate', participationLevel: 'impact_tramwick' }, 0.1],
])('gives %o the rate %d', (affiliate, rate) => expect(getAffiliateCommissionRate(affiliate)).toBe(rate))

it('shows the new name of a link also to who closes the box before it is saved', async () => {
  const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))
  fakeApi({
    'PATCH /affiliate/link'() {
      // Closes the box while the request is still being answered, so the new name has to arrive
      // without it.
      press('Close')
      return { data: { shareSlug: 'ada-team' } }
    },
  })
  render(<ReferralLinkCard affiliate={ACCOUNT} />)
  press('Rename')
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'ada-team' } })
  press('Save')
  await screen.findByText(/ada-team/)
})

it('takes PayPal’s fee by the tax form, and knows a wallet that can be paid to', () => {
  // 2% of 10,025 cents is 200.5, charged as 201. 2% of 150,000 would be 3,000, but the cap holds
  // it at 2,000. With a W-9 the fee is a flat 25 cents.
  expect([
    paypalFeeCents(10_025, 'w8ben'),
    paypalFeeCents(150_000, 'w8bene'),
    paypalFeeCents(150_000, 'w9'),
  ]).toEqual([201, 2_000, 25])
  // Next to the good address stand one of zeros only, one with 41 digits, one with a capital X and
  // a missing one; only the first may pass.
  const wallets = [WALLET, `0x${'0'.repeat(40)}`, `${WALLET}a`, WALLET.replace('x', 'X'), undefined]
  expect(wallets.filter(isRallyWallet)).toEqual([WALLET])
})

// The fifth case has a wallet but no referralWallet, so its referral setup is unfinished. The
// Studio cases use a rate of 0.4: 249.5 is worth $99.80 and lacks $0.20, while 249.99 is worth
// $99.996 and counts as $100. The PayPal method in the last case has no effect on Studio Rewards.
it.each([
  [
    'referral',
    { method: 'rally', referralWallet: WALLET },
    9_999,
    ['Reach $100 available · $0.01 more to go'],
  ],
  // These people earn nothing new, so they have no minimum to reach.
  ['referral', { method: 'rally', referralWallet: WALLET, affiliateType: 'genealogy_member' }, 9_999, []],
  ['referral', { method: 'rally', referralWallet: WALLET, commissionPercent: 0 }, 9_999, []],
  ['referral', { method: 'paypal', paypalEmail: 'ada@example.com' }, 10_000, ['Finish payout setup.']],
  ['referral', { method: 'rally', wallet: WALLET }, 10_000, ['Finish payout setup.']],
  ['studio', { wallet: WALLET }, 249.5, ['Reach $100 in Studio Rewards · $0.20 more to go']],
  ['studio', { method: 'paypal', wallet: WALLET }, 249.99, []],
] as const)('says what a %s payout with %o and %d lacks', (program, setup, available, gaps) => {
  // The same number stands for cents of commission and for units of rewards; the program decides
  // which of them counts.
  const offer = payoutOffer(program, {
    affiliate: { ...ACCOUNT, ...setup },
    commissions: { available, maturing: 0, requestedOrPaid: 0, lifetime: 0 },
    rewards: { available, rate: 0.4 },
    runs: RUNS,
  })
  expect(describeGaps(translate, offer, program === 'studio')).toEqual(gaps)
  // A request must be on offer exactly when no gap is named.
  expect(Boolean(offer.request)).toBe(gaps.length === 0)
})

// With 100 cents still maturing, $50 has to wait, but $100 does not, because it reaches the usual
// minimum by itself.
it.each([
  [5_000, 0, 'Ready to withdraw', []],
  [
    5_000,
    100,
    'Ready to withdraw once the rest has matured',
    ['Wait until the rest of your commission has matured.'],
  ],
  [10_000, 100, 'Ready to withdraw', []],
  [0, 0, 'Nothing to withdraw', ['There is nothing to pay out.']],
])(
  'names no minimum where nothing is added any more to %d cents and %d maturing',
  (available, maturing, note, gaps) => {
    const affiliate = { ...ACCOUNT, method: 'rally', referralWallet: WALLET, commissionPercent: 0 } as const
    const commissions = { available, maturing, requestedOrPaid: 0, lifetime: 0 }
    const offer = payoutOffer('referral', {
      affiliate,
      commissions,
      rewards: { available: 0, rate: 1 },
      runs: RUNS,
    })
    // Both texts come from one offer and are compared together, so that the note cannot contradict
    // the gaps.
    expect([withdrawalNote(translate, affiliate, offer), describeGaps(translate, offer, false)]).toEqual([
      note,
      gaps,
    ])
  },
)

// 23:30 at five hours behind UTC is 04:30 UTC on the next day, hence Mar 7. A completed request
// reads as paid even though it also has an approval date.
it.each([
  [formatUtcShortDate('2026-03-06T23:30:00-05:00'), 'Mar 7'],
  [formatUtcShortDate(''), '—'],
  [formatUtcLongDate('2026-03-06'), 'Friday, March 6'],
  [payoutStatusLabel({ status: 'completed', approvedAt: '2026-03-02' }), 'Paid'],
  [payoutStatusLabel({ approvedAt: '2026-03-02' }), 'Approved for payout run'],
])('writes "%s"', (written, wanted) => expect(written).toBe(wanted))

it.each([
  [undefined, /Jan 10/],
  ['2027-01-11', 'Approved'],
])('says of a payout request approved on %s how its review stands', (approvedAt, review) => {
  // Complete, because the summary lists the days of the run. Before approval the review row names
  // its dates, which start on Jan 10.
  const run = {
    runDate: '2027-01-15',
    windowStart: '2026-12-16',
    windowEnd: '2027-01-09',
    reviewStart: '2027-01-10',
    reviewEnd: '2027-01-14',
    payDate: '2027-01-15',
  }
  render(<PayoutRequestSummary isStudio={false} request={{ _id: 'p1', amountCents: 900, run, approvedAt }} />)
  // The value is next to its label, so the text is read from their common parent.
  expect(screen.getByText('Team review').parentElement?.textContent).toMatch(review)
})

it('names the year of days and weeks that are most of a year ago', () => {
  // Whether a year is shown depends on today, so the clock is fixed.
  vi.useFakeTimers({ now: Date.parse('2027-02-28') })
  // A week takes its year from its last day: the one from 2025-12-29 ends on Jan 4, 2026, and is
  // old enough to name it. The one from 2026-12-28 ends on Jan 3, 2027, and is not.
  const weeks = ['2027-02-15', '2026-12-28', '2025-12-29'].map(formatRewardsWeekRange)
  expect(weeks).toEqual(['Feb 15 to 21', 'Dec 28 to Jan 3', 'Dec 29 to Jan 4, 2026'])
  const days = ['2027-03-15', '2027-02-27', '2026-02-28', ''].map(formatUtcPastDate)
  expect(days).toEqual(['Mar 15', 'Feb 27', 'Feb 28, 2026', '—'])
  vi.useRealTimers()
})

it('names what a week brought besides, but no crumbs and no debit', () => {
  // The known parts add up to 0.8. A total of 0.8 leaves nothing, apart from rounding, and -3
  // leaves less than nothing, so neither gets a row. A total of 2 leaves 1.2, which becomes "Other
  // rewards".
  const week = { ...EMPTY_STUDIO_WEEK, _id: '', inviteRewards: 0.1, attendRewards: 0.2, streakRewards: 0.5 }
  const labels = (rewards: number) => bonusesOf({ ...week, rewards }).map(([label]) => label)
  expect([labels(0.8), labels(-3), labels(2)]).toEqual([
    ['Five-host week bonus'],
    ['Five-host week bonus'],
    ['Five-host week bonus', 'Other rewards'],
  ])
})

it('reads the summary again when the method was saved and the tax form then fails', async () => {
  fakeApi({
    'PUT /affiliate/payout-settings': () => ({ data: {} }),
    'POST /affiliate/tax-form': () => refusal(400, { message: 'That is no PDF.' }),
  })
  const [onSaved, onClose] = [vi.fn(async () => {}), vi.fn()]
  const affiliate = { ...ACCOUNT, paypalEmail: 'ada@example.com' }
  render(<PayoutMethodDialog enabled isOrvaneMember={false} {...{ affiliate, onSaved, onClose }} />)
  const choose = (type: string) =>
    fireEvent.change(screen.getByLabelText(/Upload your signed W-9/), {
      target: { files: [new File(['x'], 'form', { type })] },
    })
  const save = screen.getByRole<HTMLButtonElement>('button', { name: 'Save payout details' })
  // A fired change event is not filtered by the input's accept list, so the dialog itself has to
  // refuse the GIF.
  choose('image/gif')
  expect(save.disabled).toBe(true)
  choose('application/pdf')
  fireEvent.submit(save)
  await waitFor(() => expect(screen.getByRole('alert').textContent).toBe('That is no PDF.'))
  // The method was stored before the upload failed, so the summary is read again once. The dialog
  // stays open for another file.
  expect([onSaved.mock.calls.length, onClose.mock.calls.length]).toEqual([1, 0])
})

it('saves the newest PayPal address with a new wallet, not the one that the dialog was opened with', async () => {
  const sent = fakeApi({ 'PUT /affiliate/payout-settings': () => ({ data: {} }) })
  const [onSaved, onClose] = [vi.fn(async () => {}), vi.fn()]
  const dialog = (paypalEmail: string) => (
    <PayoutMethodDialog
      enabled
      isOrvaneMember={false}
      affiliate={{ ...ACCOUNT, method: 'paypal', paypalEmail }}
      {...{ onSaved, onClose }}
    />
  )
  const { rerender } = render(dialog('old@example.com'))
  // The wallet is typed before the new props arrive, so the test also shows that the rerender
  // keeps typed input.
  fireEvent.change(screen.getByPlaceholderText('0x…'), { target: { value: WALLET } })
  rerender(dialog('new@example.com'))
  fireEvent.submit(screen.getByRole('button', { name: 'Save payout details' }))
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce())
  // The untouched address follows the props, while the typed wallet stays.
  expect(sent[0]?.body).toEqual({ method: 'paypal', paypalEmail: 'new@example.com', wallet: WALLET })
})

it('names the tax form on file, and takes another type only with its file', () => {
  const tax = { type: 'w9', uploadedAt: '2027-01-01' } as const
  // The form on file is a W-9 and the choice is a W-8BEN without a file, which is what makes the
  // file input required.
  const { container } = render(<TaxFormPicker choice={{ form: 'w8ben' }} onChange={() => {}} tax={tax} />)
  expect(container.textContent).toContain('Tax form on file · W-9 · Awaiting review')
  expect(container.querySelector('input')?.required).toBe(true)
})

interface PayoutSetting {
  available: number
  payoutsEnabled: boolean
}

/**
 * With the default retries, a refused query would show its error only after several delayed
 * attempts, too late for the waits in these tests.
 */
const newCache = () => new QueryClient({ defaultOptions: { queries: { retry: false } } })

/**
 * A test that rerenders has to pass its own cache; the default would create a new one on each call
 * and lose the loaded history.
 */
function payoutsOf({ available, payoutsEnabled }: PayoutSetting, cache = newCache()) {
  const summary = {
    affiliate: { ...ACCOUNT, method: 'rally', referralWallet: WALLET },
    commissions: { available },
    rewards: {},
    runs: RUNS,
    payoutsEnabled,
  } as ReferralProgramSummary
  return (
    <QueryClientProvider client={cache}>
      <PayoutRequestPanel
        program="referral"
        isOrvaneMember={false}
        summary={summary}
        refresh={async () => {}}
      />
    </QueryClientProvider>
  )
}

const renderPayouts = (setting: PayoutSetting) => render(payoutsOf(setting))

it.each([
  [10_000, true, true],
  [9_999, true, false],
  [10_000, false, false],
])(
  'names the day of a payout of %d cents only where it can be requested',
  (available, payoutsEnabled, isNamed) => {
    // An empty history with nothing pending, so only the sum and the pause decide whether the day
    // is named.
    fakeApi({ 'GET /affiliate/payouts': () => ({ data: { rows: [], pending: null } }) })
    const { container, unmount } = renderPayouts({ available, payoutsEnabled })
    expect(container.textContent.includes('Request by')).toBe(isNamed)
    unmount()
  },
)

it('says that the payout history is lost while it keeps the request button off, and reads it again', async () => {
  // Switched by the handlers: the refused request also takes the history down, until the test sets
  // it back.
  let isDown = false
  fakeApi({
    'GET /affiliate/payouts': () => (isDown ? refusal(500) : { data: { rows: [], pending: null } }),
    'POST /affiliate/payouts': () => {
      isDown = true
      return refusal(500)
    },
  })
  renderPayouts({ available: 10_000, payoutsEnabled: true })
  const button = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name })
  const canRequest = () => !button('Request $100.00 payout').disabled
  await waitFor(() => expect(canRequest()).toBe(true))
  fireEvent.click(button('Request $100.00 payout'))
  fireEvent.click(button('Confirm request'))
  await screen.findByText('Couldn’t load payout history.')
  fireEvent.click(button('Cancel'))
  // Closing the dialog is not enough to enable the button; it stays off until the history has been
  // read again.
  expect(canRequest()).toBe(false)
  isDown = false
  fireEvent.click(button('Try again'))
  await waitFor(() => expect(canRequest()).toBe(true))
})

it('asks about the sum as it is now once the server has refused an outdated one', async () => {
  fakeApi({
    'GET /affiliate/payouts': () => ({ data: { rows: [], pending: null } }),
    'POST /affiliate/payouts': () => refusal(409, { message: 'Your payout details have changed.' }),
  })
  const cache = newCache()
  const { rerender } = render(payoutsOf({ available: 11_000, payoutsEnabled: true }, cache))
  const button = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name })
  await waitFor(() => expect(button('Request $110.00 payout').disabled).toBe(false))
  fireEvent.click(button('Request $110.00 payout'))
  // The sum changes while the dialog is open. It keeps asking about $110.00 until the server
  // refuses, and only then asks about $120.00, with the refusal still shown.
  rerender(payoutsOf({ available: 12_000, payoutsEnabled: true }, cache))
  expect(screen.getByRole('dialog', { name: 'Request $110.00?' })).toBeTruthy()
  fireEvent.click(button('Confirm request'))
  expect(await screen.findByRole('dialog', { name: 'Request $120.00?' })).toBeTruthy()
  expect(screen.getByRole('alert').textContent).toBe('Your payout details have changed.')
})
