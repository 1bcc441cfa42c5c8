/*
 * Follows money through commissions, payout requests and digital rewards, mostly over HTTP as
 * different signed-in people. Records are touched directly to set up approvals, blocks and
 * registrations, and to check what an answer does not show. `live.moveClock` takes the distance
 * from the real time, not a step from the last call, so tests that advance in stages add up their
 * own offsets. `live.fault` plays the billing, payout and price services. Many tests start from
 * the same seeded balances, and after each test a common hook recomputes the balances, so a wrong
 * booking fails even a test that looks at something else.
 */
import { afterEach, describe, expect, it, vi } from 'vitest'
import { DAY_MS, MINUTE_MS } from '@protocol/durations'
import { payoutOffer } from '@protocol/partners/payoutOffer'
import type { PayoutProgram } from '@protocol/partners/payouts'
import type { ReferralPaymentState } from '@protocol/partners/referrals'
import { USERS } from '../../accounts/users/users'
import { sessionsIn } from '../../events/eventRecords'
import { findRoomRecord } from '../../live/rooms/roomRecords'
import { startLiveTest } from '../../live/startLiveTest'
import type { PageSettings } from '../../live/TestPage'
import { AUDIT_ENTRIES } from '../../staff/guard/auditEntries'
import { readMessages } from '../../testMailbox'
import { entityKind } from '../../workspace/entities/entityRules'
import { AFFILIATES } from '../referrals/affiliates'
import { grant, rewardActivity } from '../rewards/grants'
import { CUSTOMER_PAYMENTS } from './customerPayments'
import { BALANCES, type Books, LEDGER_ENTRIES } from './ledger'
import { PAYOUTS } from './payouts'
import { SYSTEM_ALERTS } from './systemAlerts'

const live = startLiveTest()
/**
 * A well-formed address, `0x` and 40 hex digits, that differs from the wallet which the rewards
 * owner has saved. The tests about mails for new wallets depend on that difference.
 */
const WALLET = `0x${'ab'.repeat(20)}`

/**
 * Signs in anew on each call and binds the helpers to that token, so one test can act as payee and
 * as staff side by side.
 */
async function as(name: string) {
  const token = await live.platform.signIn(`${name}@example.com`)
  const send = (method: string, path: string, body?: unknown, headers?: Record<string, string>) =>
    live.platform.call(method, `/api${path}`, { token, body, headers })
  const get = async (path: string) => (await send('GET', path)).body
  const summary = async () => (await get('/affiliate/program')).data
  // Builds the terms from a fresh summary with the shared `payoutOffer`. The platform compares
  // them with its own and answers 409 if one differs, so terms fetched before a change of balance
  // or settings can't be reused after it.
  const terms = async (program: PayoutProgram) => payoutOffer(program, await summary()).request
  return {
    token,
    send,
    get,
    summary,
    terms,
    request: async (program: PayoutProgram) => send('POST', '/affiliate/payouts', await terms(program)),
    payouts: async (program: PayoutProgram) => (await get(`/affiliate/payouts?kind=${program}`)).data,
  }
}

// After every test, each balance must be the sum of its entries,
afterEach(() => {
  const { records } = live.platform
  for (const balance of records.of(BALANCES).list()) {
    const { ownerId, program } = balance
    // An entry moves its amount from one pocket to another, so it counts as a gain for `to` and a
    // loss for `from`. A matured commission of 100 cents, for example, lowers `maturing` by 100
    // and raises `available` by 100.
    const sum = (side: object) => records.of(LEDGER_ENTRIES).sum('amount', { ownerId, program, ...side })
    for (const pocket of ['maturing', 'available', 'reserved', 'paid'] as const)
      expect(balance[pocket]).toBe(sum({ to: pocket }) - sum({ from: pocket }))
    // and must match what the payments have earned.
    const payments = records.of(CUSTOMER_PAYMENTS)
    // Each payment state stands for one pocket, with `Requested` matching `reserved`. A change of
    // state without its booking, or a booking without the change, breaks the equality below.
    const earned = (state: ReferralPaymentState) => payments.sum('earnedCents', { ownerId, state })
    // Only referral balances have customer payments behind them. Digital rewards are checked
    // against their entries alone.
    if (program === 'referral')
      expect(balance).toMatchObject({
        maturing: earned('Maturing'),
        available: earned('Available'),
        reserved: earned('Requested'),
        paid: earned('Paid'),
      })
  }
})

describe('commission', () => {
  const marta = 'marta.keller@customers.example.com'

  it('matures after 30 days, 60 for an annual plan, unless the payment is refunded', async () => {
    // The new payments are made on day 40, and the 9,999 cents that are available without them
    // stay the same in all three readings below.
    await live.moveClock(40 * DAY_MS)
    const email = 'ingrid.sato@customers.example.com'
    for (const payment of [{ cents: 1_000 }, { cents: 20_000, isAnnual: true }, { cents: 500 }])
      await live.fault({ switch: 'billing.paid', email, ...payment })
    // Takes back the newest payment, the one of 500 cents. At 10 percent, the other two leave 100
    // and 2,000 cents maturing, which is the 2,100 expected first.
    await live.fault({ switch: 'billing.refunded', email })
    // `days` counts from the payments. The 40 has to be added each time because the clock is set
    // from the real time.
    const after = async (days: number) => {
      await live.moveClock((40 + days) * DAY_MS)
      return (await (await as('rafael')).summary()).commissions
    }
    expect(await after(29)).toMatchObject({ available: 9_999, maturing: 2_100 })
    // After 30 days, the monthly commission of 100 cents moves over: 9,999 + 100 = 10,099. The
    // annual 2,000 follow after 60 days and make it 12,099.
    expect(await after(31)).toMatchObject({ available: 10_099, maturing: 2_000 })
    expect(await after(61)).toMatchObject({ available: 12_099, maturing: 0, lifetime: 12_099 })
  })

  it('shows payments only to their referrer, and earns an Orvane member nothing', async () => {
    const [petra, orla] = [await as('petra'), await as('orla')]
    const first = (await petra.get('/affiliate/payments?status=All%20statuses')).data
    expect(first).toMatchObject({ pageSize: 20, hasMore: true })
    expect((await petra.get('/affiliate/payments?status=Refunded')).data.rows).toHaveLength(1)
    const [customer] = (await orla.get('/affiliate/customers')).data.rows
    // Asking for somebody else's customer gives an empty list, not an error and not the rows.
    expect((await petra.get(`/affiliate/payments?customer=${customer._id}`)).data.rows).toEqual([])
    const own = (await orla.get(`/affiliate/payments?customer=${customer._id}`)).data.rows
    expect(own).toMatchObject([{ state: 'Awaiting Orvane', earnedCents: 0 }])
  })

  it('shows for a refunded payment the rate at which it had earned, whatever the rate is now', async () => {
    const rafael = await as('rafael')
    const email = 'ingrid.sato@customers.example.com'
    await live.fault({ switch: 'billing.paid', email, cents: 1_000 })
    await live.fault({ switch: 'billing.refunded', email })
    const affiliates = live.platform.records.of(AFFILIATES)
    const id = affiliates.list().find(({ shareSlug }) => shareSlug === 'rafael-moreno')?.id ?? ''
    // The custom rate is a fraction, so this is 5 percent, while `commissionPercent` on a payment
    // is a whole percentage.
    affiliates.update(id, { customCommissionRate: 0.05 })
    const { rows } = (await rafael.get('/affiliate/payments?status=Refunded')).data
    // After the refund, `earnedCents` is 0, so the rate can't be worked out from the amounts. It
    // has to come from the percentage that was stored with the payment.
    expect(rows).toMatchObject([{ earnedCents: 0, commissionPercent: 10 }])
  })

  it('keeps older links working, and never gives a name to a second person', async () => {
    const [petra, rafael] = [await as('petra'), await as('rafael')]
    // Gives undefined when the name is refused, because such an answer carries no `data`.
    const rename = async (who: typeof petra, name: string) =>
      (await who.send('PATCH', '/affiliate/link', { name })).body.data?.shareSlug
    // Accents are dropped, capitals lowered, and the apostrophe and the space each become a
    // hyphen.
    expect(await rename(petra, 'José’s Team')).toBe('jose-s-team')
    // The first person has just given this name up, but it stays reserved for their older links.
    // The second person therefore gets the suffix.
    expect(await rename(rafael, 'petra-lindqvist')).toBe('petra-lindqvist-2')
    // Nothing in this name can be part of a slug, so no link is made from it.
    expect(await rename(rafael, '!!')).toBeUndefined()
    await live.platform.call('GET', '/api/affiliate/redirect?slug=petra-lindqvist')
    // The visit used the slug from before the renaming. The count reaches 49 only if that click
    // still goes to its first owner.
    expect((await petra.summary()).clicks).toBe(49)
  })

  it('stops a request whose commission was refunded, and returns only the rest', async () => {
    const petra = await as('petra')
    await petra.request('referral')
    // Refunds twice on purpose: the hold and the notice must cope with a second refund while the
    // request is already held.
    await live.fault({ switch: 'billing.refunded', email: marta })
    await live.fault({ switch: 'billing.refunded', email: marta })
    const [held] = live.platform.records.of(PAYOUTS).list({ status: 'pending', method: 'paypal' })
    // `amount` keeps what was requested, while `reserved` shrinks by the refunded commissions:
    // 15,000 − 12,010 = 2,990 cents. The request stays pending, with a reason for the hold.
    expect(held).toMatchObject({ amount: 15_000, reserved: 12_010, reviewHold: 'commission_refunded' })
    expect((await petra.payouts('referral')).pending.reviewHold).toBe('commission_refunded')
    const news = (await petra.get('/entities/notification')).filter(
      ({ title }: { title: string }) => title === 'A refund has changed your payout request',
    )
    // Two refunds, but one notice.
    expect(news).toHaveLength(1)
  })
})

describe('a payout', () => {
  it('is requested once, even if its button is pressed twice or the request is repeated', async () => {
    const petra = await as('petra')
    const terms = await petra.terms('referral')
    expect(terms).toMatchObject({ amountCents: 15_000, feeCents: 300 })
    // All presses send the same terms, so only the key tells a repeated request from a second
    // press.
    const press = (key: string) => petra.send('POST', '/affiliate/payouts', terms, { 'Idempotency-Key': key })
    const answers = [...(await Promise.all([press('a'), press('a')])), await press('b')]
    // The two calls with key `a` run at the same time and both get the answer of the one request.
    // Key `b` is a new request for money that is already reserved, hence 409.
    expect(answers.map(({ status }) => status)).toEqual([200, 200, 409])
    // 35,000 contains these 15,000 cents once. If the repeated key had booked again, the sum would
    // be 50,000.
    expect((await petra.summary()).commissions).toMatchObject({ available: 0, requestedOrPaid: 35_000 })
  })

  it.each([
    { amountCents: 15_001 },
    { feeCents: 25 },
    { destination: 'thief@example.com' },
    { runDate: '2020-01-15' },
    { taxUploadedAt: null },
  ])('is refused on terms that are not the platform’s: %o', async (other) => {
    const petra = await as('petra')
    // The valid terms come first and the row overrides one of them. Each refusal is therefore due
    // to that single field, and the status is 409 because the request is otherwise well formed.
    const answer = await petra.send('POST', '/affiliate/payouts', {
      ...(await petra.terms('referral')),
      ...other,
    })
    expect(answer.status).toBe(409)
  })

  it('is refused one cent below the minimum, to a wallet of zeros, and beyond the balance', async () => {
    const [rafael, orla] = [await as('rafael'), await as('orla')]
    expect((await rafael.send('POST', '/affiliate/payouts', { kind: 'referral' })).status).toBe(400)
    // `amount` is in digital rewards, not in cents. The wallet defaults to a valid one, so that
    // only the amount is at fault unless a call passes another.
    const withdraw = async (amount: number, walletAddress = WALLET) =>
      (await orla.send('POST', '/rewards/withdrawals', { amount, walletAddress })).status
    // The balance is 250 rewards: 249.98 is too little, 250 would do but for the wallet of zeros,
    // and 251 is more than there is. 249.99 is accepted below, which pins the minimum to the cent.
    expect([await withdraw(249.98), await withdraw(250, `0x${'0'.repeat(40)}`), await withdraw(251)]).toEqual(
      [400, 400, 400],
    )
    // Has to be checked before the accepted withdrawal, which adds a row. A refused request must
    // leave none.
    expect((await orla.payouts('studio')).rows).toEqual([])
    expect(await withdraw(249.99)).toBe(200)
  })

  it('goes to a new wallet only after a mail to its owner', async () => {
    const [orla, stella] = [await as('orla'), await as('stella')]
    const { wallet } = (await orla.summary()).affiliate
    // Requests the whole balance, then has staff reject it, which returns the 250 so that the next
    // call can ask again. The result has one entry for each mail so far, true if it names the new
    // wallet, so the list grows from call to call.
    const mailsAfter = async (walletAddress: string) => {
      const { request } = (await orla.send('POST', '/rewards/withdrawals', { amount: 250, walletAddress }))
        .body
      await stella.send('POST', `/admin/rewards/withdrawals/${request._id}/reject`, {})
      return (await readMessages(live.platform, 'orla@example.com')).map(({ text }) => text.includes(WALLET))
    }
    // The saved wallet is no news to its owner and causes no mail.
    expect(await mailsAfter(wallet)).toEqual([])
    expect(await mailsAfter(WALLET)).toEqual([true])
    // Staff have rejected the first request, so the wallet still counts as new. It may be a
    // thief's.
    expect(await mailsAfter(WALLET)).toEqual([true, true])
  })

  it('is the same request in Studio, console and administration', async () => {
    const [orla, stella, vera] = [await as('orla'), await as('stella'), await as('vera')]
    await orla.send('POST', '/rewards/withdrawals', { amount: 250, walletAddress: WALLET })
    const { _id: id } = (await orla.payouts('studio')).pending
    // This staff member may read the list of withdrawals but, as the 403 below shows, not decide
    // on them.
    expect((await vera.get('/admin/rewards/withdrawals')).requests).toMatchObject([
      { _id: id, userId: { name: 'Orla Quinn' } },
    ])
    // Acts on the first request unless another id is given, and returns just the status.
    const decide = async (who: typeof orla, what: string, request = id) =>
      (
        await who.send('POST', `/admin/rewards/withdrawals/${request}/${what}`, {
          processorNotes: 'Sent in two parts',
        })
      ).status
    expect([await decide(orla, 'approve'), await decide(vera, 'approve')]).toEqual([403, 403])
    // The first rejection decides the request. The second finds it decided and gets 409, so the
    // money is returned once and the balance below is 250, not 500.
    expect([await decide(stella, 'reject'), await decide(stella, 'reject')]).toEqual([200, 409])
    expect((await orla.get('/rewards/balance')).balance.availableBalance).toBe(250)

    const again = (await orla.request('studio')).body.data._id
    // An approved withdrawal is final as well: a rejection afterwards would return rewards that
    // count as paid.
    expect([await decide(stella, 'approve', again), await decide(stella, 'reject', again)]).toEqual([
      200, 409,
    ])
    // The newest request comes first here, whereas the notices below are sorted from old to new,
    // so `at(-1)` is the last one.
    expect((await orla.get('/rewards/withdrawals')).requests).toMatchObject([
      { status: 'completed' },
      { status: 'rejected' },
    ])
    const news = await orla.get('/entities/notification?sort=createdAt')
    expect(news.at(-1).message).toBe('250 RLY')
    expect(
      news.map(({ type }: { type: string }) => type).filter((type: string) => type.startsWith('withdrawal')),
    ).toEqual(['withdrawal_pending', 'withdrawal_rejected', 'withdrawal_pending', 'withdrawal_completed'])
    // Only the approved 250 count. The rejected request has left no trace in the totals.
    expect((await orla.summary()).rewards).toMatchObject({ available: 0, requestedOrPaid: 250 })
    // Only the two decisions that went through are logged, not the ones that ended in 403 or 409.
    // Both carried the same note, but only the summary of the approval repeats it.
    expect(
      live.platform.records
        .of(AUDIT_ENTRIES)
        .list()
        .filter(({ entityType }) => entityType === 'payout')
        .map(({ summary }) => summary),
    ).toEqual([
      'Rejected a withdrawal of 250 digital rewards',
      'Approved a withdrawal of 250 digital rewards: Sent in two parts',
    ])
  })

  it("can't be decided in the administration while the payment service has it", async () => {
    const { _id: id, run } = (await (await as('orla')).request('studio')).body.data
    // Sets the approval directly in the record. The ledger moves a payout on only if `approvedAt`
    // is set, and otherwise treats the day as missed.
    live.platform.records.of(PAYOUTS).update(id, { approvedAt: new Date().toISOString() })
    await live.fault({ switch: 'payouts.outcome', outcome: 'reconciliation_required' })
    // Half a day into the pay date, the payout is `processing`. A day later the service has
    // answered, and the switch turns it into `reconciliation_required`. Staff must not decide in
    // either state, since the money may have left.
    for (const days of [0.5, 1.5]) {
      // `payDate` parses as midnight UTC, and subtracting the current time gives the distance that
      // `moveClock` expects.
      await live.moveClock(Date.parse(run.payDate) + days * DAY_MS - Date.now())
      const stella = await as('stella')
      const decide = async (verdict: string) =>
        (await stella.send('POST', `/admin/rewards/withdrawals/${id}/${verdict}`, {})).status
      expect([await decide('approve'), await decide('reject')]).toEqual([409, 409])
    }
    // The rewards stay reserved while the outcome is unknown. Making them available again could
    // pay them twice.
    expect((await (await as('orla')).get('/rewards/balance')).balance.availableBalance).toBe(0)
  })

  // The columns are: title, whether the request gets approved, the outcome that the service is
  // told to give, the expected status, and the number of alerts about a failure.
  it.each([
    ['is paid on its day', true, undefined, 'completed', 0],
    ['comes back when it fails', true, 'failed', 'failed', 1],
    ['waits for the next run while nobody approves it', false, undefined, 'pending', 0],
  ])('%s', async (_, isApproved, outcome, status, alerts) => {
    const { records } = live.platform
    const { _id: id, run } = (await (await as('petra')).request('referral')).body.data
    if (isApproved) records.of(PAYOUTS).update(id, { approvedAt: new Date().toISOString() })
    if (outcome) await live.fault({ switch: 'payouts.outcome', outcome })
    // The pay date has to be over, not just reached, because the simulated service answers a day
    // later.
    await live.moveClock(Date.parse(run.payDate) + 1.5 * DAY_MS - Date.now())
    const [row] = (await (await as('petra')).payouts('referral')).rows
    // Only the request without approval moves to a later run. A paid or failed one keeps the run
    // it was in. The dates are compared as strings.
    expect([row.status, row.run.runDate > run.runDate]).toEqual([status, !isApproved])
    // The completion is dated to the pay date, not to the later moment at which the ledger caught
    // up.
    if (status === 'completed') expect(row.completedAt).toMatch(run.payDate)
    const [news] = await (await as('petra')).get('/entities/notification?sort=-createdAt')
    // For a sent payout, the notice shows the amount without the fee.
    expect(news.message).toMatch(status === 'completed' ? /^\$147\.00$/ : /^\$150\.00\b/)
    expect(
      records
        .of(SYSTEM_ALERTS)
        .list()
        .filter(({ type }) => type === 'payout_failed'),
    ).toHaveLength(alerts)
  })

  it('keeps its destination: a new method waits, and saving the old one cancels it', async () => {
    const petra = await as('petra')
    await petra.request('referral')
    const save = async (settings: object) =>
      (await petra.send('PUT', '/affiliate/payout-settings', settings)).body.data
    const waiting = await save({ method: 'rally', wallet: WALLET })
    // The new wallet is stored at once, but the method in force stays PayPal. The change of method
    // waits in `pendingPayout`.
    expect(waiting).toMatchObject({ method: 'paypal', wallet: WALLET, pendingPayout: { method: 'rally' } })
    const [mail] = await readMessages(live.platform, 'petra@example.com')
    expect(mail).toMatchObject({
      subject: 'Your payout details have changed',
      text: expect.stringContaining(WALLET),
    })
    // Saving the method that is still in force withdraws the waiting change.
    expect((await save({ method: 'paypal', paypalEmail: 'petra@example.com' })).pendingPayout).toBeUndefined()
  })

  it('says after a change of the wallet where rewards on their way will go', async () => {
    const orla = await as('orla')
    const { destination } = (await orla.request('studio')).body.data
    await orla.send('PUT', '/affiliate/payout-settings', { method: 'rally', wallet: WALLET })
    // The destination is fixed when the request is made, so a later change of settings does not
    // redirect it.
    expect((await orla.payouts('studio')).pending.destination).toBe(destination)
    const [mail] = await readMessages(live.platform, 'orla@example.com')
    expect(mail?.text).toContain(`still goes to ${destination}`)
  })

  it('names a later run when nobody approved the request in time', async () => {
    const petra = await as('petra')
    const { run } = (await petra.request('referral')).body.data
    // Changes the method while the request is open, so the change has to wait for a run after that
    // request.
    await petra.send('PUT', '/affiliate/payout-settings', { method: 'rally', wallet: WALLET })
    await live.moveClock(Date.parse(run.payDate) + 1.5 * DAY_MS - Date.now())
    const later = await as('petra')
    const [{ run: nextRun }] = (await later.payouts('referral')).rows
    const { pendingPayout } = (await later.summary()).affiliate
    // Having missed its day, the request has moved to a later run. The waiting method has to take
    // effect after that run, not after the one first planned.
    expect(pendingPayout.effectiveRun > nextRun.runDate).toBe(true)
  })

  it('is not sent to an account that staff have closed since they approved it', async () => {
    const petra = await as('petra')
    const { run, _id: id } = (await petra.request('referral')).body.data
    const { records } = live.platform
    // Approves first and blocks afterwards. The block has to be looked up again when the payout
    // falls due, because `approvedAt` alone would let it through.
    records.of(PAYOUTS).update(id, { approvedAt: new Date().toISOString() })
    const { userId } = (await petra.summary()).affiliate
    records.of(USERS).update(userId, { staffBlock: 'disabled' })
    await live.moveClock(Date.parse(run.payDate) + 1.5 * DAY_MS - Date.now())
    const alertOf = () =>
      records
        .of(SYSTEM_ALERTS)
        .list()
        .find(({ data }) => data.payoutId === id)
    // Nobody opens a page here, so the daily timer has to find the held payout. Its work is not
    // finished when `moveClock` returns, hence the waiting.
    await vi.waitFor(() =>
      expect(alertOf()?.message).toContain('goes to an account that is paused or disabled'),
    )
    // Still `pending` means that it was never handed to the payment service, which would have made
    // it `processing`.
    expect(records.of(PAYOUTS).need(id).status).toBe('pending')
  })

  // The rows are read while the tests are being collected, before any of them runs.
  // `live.moveClock` is passed as a bare function, and `live.platform` is looked up only inside
  // the callback.
  it.each([
    ['', live.moveClock],
    [
      ' and the platform was off',
      async (aheadMs: number) => {
        // The clock jumps while the platform is off, so no timer fires at midnight. The catch-up
        // that is due a minute after the start has to notice the missed day, and the next line
        // moves past that minute.
        await live.platform.restart({ aheadMs })
        await live.moveClock(aheadMs + MINUTE_MS)
      },
    ],
  ])('that misses its day tells payee and staff so once, even if nobody looks%s', async (_, wait) => {
    const petra = await as('petra')
    const { run, _id: payoutId } = (await petra.request('referral')).body.data
    expect((await petra.payouts('referral')).pending.missedPayDate).toBeUndefined()
    const { userId } = (await petra.summary()).affiliate
    await wait(Date.parse(run.payDate) + 1.5 * DAY_MS - Date.now())
    const { records } = live.platform
    // Counts the alerts for staff about this payout and the notices to the payee, in this order.
    const countNews = () => {
      const alerts = records.of(SYSTEM_ALERTS).list()
      return [
        alerts.filter(({ type, data }) => type === 'payout_late' && data.payoutId === payoutId).length,
        records
          .of(entityKind('notification'))
          .list({ ownerId: userId })
          .filter(({ title }) => title === 'Your payout has a later date').length,
      ]
    }
    // Has to come before any further request: routes that show money update the ledger themselves
    // and would hide a timer that does not run.
    await vi.waitFor(() => expect(countNews()).toEqual([1, 1]))
    const { pending } = await (await as('petra')).payouts('referral')
    expect(pending).toMatchObject({ status: 'pending', missedPayDate: run.payDate })
    expect(pending.run.payDate > run.payDate).toBe(true)
    // The request above has updated the ledger once more, which must not announce the same missed
    // day again.
    expect(countNews()).toEqual([1, 1])
    // Once the request is decided, the alert is closed, too.
    const path = `/admin/affiliates/payout-requests/referral/${payoutId}/reject`
    await (await as('stella')).send('POST', path, { reason: 'Test' })
    const raised = records.of(SYSTEM_ALERTS).list()
    // The list has exactly one entry, so rejecting the request has closed the existing alert and
    // raised no other.
    expect(raised.filter(({ data }) => data.payoutId === payoutId)).toMatchObject([{ status: 'resolved' }])
  })
})

it('expects no renewal on a day that has passed', async () => {
  const renewals = async () =>
    (await (await as('petra')).get('/affiliate/customers')).data.rows.filter(
      (customer: { nextRenewalAt?: string }) => customer.nextRenewalAt,
    ).length
  expect(await renewals()).toBe(4)
  await live.moveClock(40 * DAY_MS)
  // None of the four customers has paid again in these 40 days, so their expected dates now lie in
  // the past and are left out.
  expect(await renewals()).toBe(0)
})

it('checks a tax form by its content, and gives it no public address', async () => {
  const rafael = await as('rafael')
  // Name and type claim a PDF each time. Only the content differs, so the 400 for the first file
  // can't come from anything else.
  const upload = (content: string) => {
    const form = new FormData()
    form.set('form', 'w9')
    form.set('file', new File([content], 'w9.pdf', { type: 'application/pdf' }))
    return rafael.send('POST', '/affiliate/tax-form', form)
  }
  expect((await upload('<script>')).status).toBe(400)
  const { tax, userId } = (await upload('%PDF-1.7')).body.data
  // The answer leaves out `fileKey`, which is why the next line reads it from the record.
  expect(Object.keys(tax)).toEqual(['type', 'uploadedAt'])
  const key = live.platform.records.of(AFFILIATES).find({ userId })?.tax?.fileKey
  // Even the person who uploaded the form can't fetch it through the general file route.
  expect((await rafael.send('GET', `/files/${key}`)).status).toBe(404)
})

describe('digital rewards', () => {
  it('are earned when a session ends in which people met, three times a day for its host', async () => {
    const [hana, nora] = [await as('host'), await as('nora')]
    // Noon, so that no midnight falls between the sessions.
    let aheadMs = (1.5 * DAY_MS - (Date.now() % DAY_MS)) % DAY_MS
    // Holds one event from `aheadMs` on: the host enters first, then the others, and the host ends
    // it after `minutes`. `aheadMs` moves along, so the next event starts when this one ended.
    const meetFor = async (minutes: number, ...others: PageSettings[]) => {
      await live.moveClock(aheadMs)
      const pages = [await live.host({ door: { registrationDevice: 'of Hana' } }).enter()]
      for (const other of others) pages.push(await live.page('Guest', other).enter())
      await live.moveClock((aheadMs += minutes * 60_000))
      await pages[0]?.ask('meeting-state:end')
      for (const page of pages) page.close()
    }
    const meet = (...others: PageSettings[]) => meetFor(6, ...others)
    const balanceOf = async (who: typeof hana) => (await who.get('/rewards/balance')).balance
    await meet()
    // This second page has the same registration device as the host, so it counts as the host's
    // other tab and not as a guest.
    await meet({ door: { registrationDevice: 'of Hana' } })
    await meetFor(1, { token: nora.token })
    const host = await live.host({ door: { registrationDevice: 'of Hana' } }).enter()
    // Two visits of one minute with ten minutes between them. From the first arrival to the last
    // departure it is 12 minutes, but only 2 were spent together, so the span alone must not earn
    // anything.
    for (let visit = 0; visit < 2; visit += 1) {
      const page = await live.page('Nora', { token: nora.token }).enter()
      await live.moveClock((aheadMs += 60_000))
      await page.ask('meeting-state:leave')
      await live.moveClock((aheadMs += 10 * 60_000))
    }
    await host.ask('meeting-state:end')
    host.close()
    expect((await balanceOf(hana)).lifetimeHostCount, 'alone, with another tab, or for moments').toBe(0)
    await meet({ token: nora.token })
    // With the event before, four events qualify on this day, but only three count for the host.
    for (let more = 0; more < 3; more += 1) await meet({})
    expect(await balanceOf(hana)).toMatchObject({ lifetimeHostCount: 3, availableBalance: 13.5 })
    expect(await nora.get('/rewards/balance')).toMatchObject({
      balance: { availableBalance: 0.1 },
      badges: [{ badgeId: 'attend_1' }],
    })
  })

  it('are explained: a bonus that one more event brings, and what a week and a month have brought', async () => {
    const { userId } = (await (await as('host')).summary()).affiliate
    // In another month than the current one, because that contains rewards of the seed.
    const thisMonth = new Date().getUTCMonth()
    // A Tuesday up to the 21st leaves the rest of its week, to the 27th at the latest, inside the
    // month. The week is then over before the month is, and the weekly summary comes first.
    const isEarlyTuesday = (time: Date) =>
      time.getUTCDay() === 2 && time.getUTCDate() <= 21 && time.getUTCMonth() !== thisMonth
    // Starts at noon UTC of the next day and goes forward a day at a time until the date fits.
    const noon = new Date(Math.ceil(Date.now() / DAY_MS) * DAY_MS + DAY_MS / 2)
    while (!isEarlyTuesday(noon)) noon.setTime(noon.getTime() + DAY_MS)
    const news = () =>
      live.platform.records
        .of(entityKind('notification'))
        .list({ ownerId: userId })
        .filter(
          ({ type, message }) => /bonus|summary/.test(String(type)) && /^[+\d.]+$/.test(String(message)),
        )
        .map(({ type, message }) => [type, message])
    // Two events on Tuesday and two on Wednesday. The check at the top of each round shows that
    // the first three bring no notice. Only the fourth does, when one more event would earn the
    // bonus.
    for (const hours of [0, 1, 24, 25]) {
      expect(news()).toEqual([])
      const aheadMs = noon.getTime() + hours * 3_600_000 - Date.now()
      await live.moveClock(aheadMs)
      const host = await live.host().enter()
      await live.page('Guest').enter()
      await live.moveClock(aheadMs + 6 * 60_000)
      await host.ask('meeting-state:end')
    }
    expect(news()).toEqual([['bonus_opportunity', '+0.5']])
    // 32 days lead past the end of the month from any date in it, and so past the end of the week
    // as well.
    await live.moveClock(noon.getTime() + 32 * DAY_MS - Date.now())
    // The summaries come from a timer, hence the polling. The first notice is the bonus from
    // above. All four events lie in the same week and month, so both summaries give the same
    // figure.
    await expect
      .poll(() => news().slice(1))
      .toEqual([
        ['weekly_summary', '4'],
        ['monthly_summary', '4'],
      ])
  })

  it('are earned with each event when the host continues from one to the next', async () => {
    const [hana, nora] = [await as('host'), await as('nora')]
    // The time until the next noon UTC. At 09:00 it is (36 − 9) % 24 = 3 hours, at 15:00 it is 21
    // hours. Both events then fall on one day.
    const noon = (1.5 * DAY_MS - (Date.now() % DAY_MS)) % DAY_MS
    for (const aheadMs of [noon, noon + 6 * 60_000]) {
      await live.moveClock(aheadMs)
      const event = { title: 'Talk', room_id: 'demo', session_type: 'meeting', scheduled_start: new Date() }
      const { id: scheduledMeetingId } = await hana
        .send('POST', '/entities/scheduled-meeting', event)
        .then(({ body }) => body)
      // The host enters with the same participant id but the next event, without having ended the
      // one before. That alone has to close the first event and reward it.
      await live.host({ participantId: 'user-hana', join: { scheduledMeetingId } }).enter()
      const guest = await live.page('Nora', { token: nora.token }).enter()
      await live.moveClock(aheadMs + 5 * 60_000)
      await guest.ask('meeting-state:leave', { leftOnPurpose: true })
    }
    // Enters once more only to end the second event, which has no successor that would close it.
    await live
      .host({ participantId: 'user-hana' })
      .enter()
      .then((host) => host.ask('meeting-state:end'))
    expect((await hana.get('/rewards/balance')).balance.lifetimeHostCount).toBe(2)
    expect((await nora.get('/rewards/balance')).balance.lifetimeAttendCount).toBe(2)
  })

  it('go to the inviter once for each registered person who came', async () => {
    const { records } = live.platform
    const hana = await as('host')
    const ownerId = (await hana.summary()).affiliate.userId
    const roomId = findRoomRecord({ records }, 'demo')?.id
    const { id: webinarId } = sessionsIn({ records }).create({ ownerId, roomId })
    for (const email of ['nora@example.com', 'absent@example.com'])
      records.of(entityKind('webinar-registration')).create({ ownerId, webinarId, email })
    const { token } = await as('nora')
    const host = await live.host().enter()
    // The registered person comes twice and must count once. The guest without an account matches
    // no registration, and the other registered person never comes, which leaves one invitation.
    for (const settings of [{ token }, { token }, {}]) await live.page('Guest', settings).enter()
    await live.moveClock(6 * 60_000)
    await host.ask('meeting-state:end')
    expect((await hana.get('/rewards/weekly')).weeks[0]).toMatchObject({ invited: 1, inviteRewards: 0.25 })
  })

  it('bring no summary for each invitation beyond the weekly limit', async () => {
    const { records } = live.platform
    const ownerId = (await (await as('host')).summary()).affiliate.userId
    // If the 1st is not a Monday, its week began in the month before. The weekly limit can then be
    // used up without any reward falling in the new month.
    const isInWeekOfTwoMonths = (time: Date) => time.getUTCDate() === 1 && time.getUTCDay() !== 1
    const noon = new Date(Math.ceil(Date.now() / DAY_MS) * DAY_MS + DAY_MS / 2)
    while (!isInWeekOfTwoMonths(noon)) noon.setTime(noon.getTime() + DAY_MS)
    const booksOf = (timeMs: number) => {
      // The ledger functions used here get a clock with just these two methods, which lets the
      // test book rewards at another time without moving the platform there.
      const clock = { now: () => timeMs, isoNow: () => new Date(timeMs).toISOString() } as Books['clock']
      return { records, clock }
    }
    const dayBefore = booksOf(noon.getTime() - DAY_MS)
    // Fills the limit of the week on the last day of the old month. The invitations that follow on
    // the 1st belong to the same week and earn nothing more.
    for (let count = 0; count < 50; count += 1) rewardActivity(dayBefore, ownerId, 'invite', 'earlier')
    await live.moveClock(noon.getTime() - Date.now())
    const roomId = findRoomRecord({ records }, 'demo')?.id
    const { id: webinarId } = sessionsIn({ records }).create({ ownerId, roomId })
    const { token } = await as('host')
    const host = await live.host({ token }).enter()
    for (const name of ['nora', 'other']) {
      const email = `${name}@example.com`
      records.of(entityKind('webinar-registration')).create({ ownerId, webinarId, email })
      await live.page('Guest', { token: (await as(name)).token }).enter()
    }
    // Without the host, who would earn the first reward of the month.
    await host.ask('meeting-state:leave')
    await live.moveClock(noon.getTime() + 6 * 60_000 - Date.now())
    const again = await live.host({ token }).enter()
    await again.ask('meeting-state:end')
    // Staff adjustments are not earnings, so this one must not bring a summary either, although it
    // falls in the same month.
    grant(booksOf(noon.getTime()), ownerId, 'adjustment', 1)
    await live.moveClock(noon.getTime() + 32 * DAY_MS - Date.now())
    const newsOf = (userId = '') =>
      records
        .of(entityKind('notification'))
        .list({ ownerId: userId })
        .map(({ type }) => type)
    const guest = records.of(USERS).find({ email: 'other@example.com' })
    // The guest did earn something in that month. Once their summary has arrived, the summaries
    // have been sent, and only then does the absence of the host's prove anything.
    await expect.poll(() => newsOf(guest?.id)).toContain('monthly_summary')
    expect(newsOf(ownerId)).not.toContain('monthly_summary')
  })

  it('go to the host for each mailed invitation that brought a guest, with an account or without', async () => {
    const hana = await as('host')
    const meeting = {
      title: 'Review',
      room_id: 'demo',
      session_type: 'meeting',
      scheduled_start: new Date(),
      invitees: [{ email: 'nora@example.com' }, { email: 'gus@clients.example' }],
    }
    const { id: scheduledMeetingId } = (await hana.send('POST', '/entities/scheduled-meeting', meeting)).body
    const host = await live.host({ join: { scheduledMeetingId } }).enter()
    // Three guests come, but only two invitations were mailed, one of them to somebody without an
    // account. The third guest earns nothing: 2 × 0.25 = 0.5.
    for (const settings of [{ token: (await as('nora')).token }, {}, {}])
      await live.page('Guest', settings).enter()
    await live.moveClock(6 * 60_000)
    await host.ask('meeting-state:end')
    expect((await hana.get('/rewards/weekly')).weeks[0]).toMatchObject({ invited: 2, inviteRewards: 0.5 })
  })

  it('are adjusted by staff, never below zero, and listed for others only to staff', async () => {
    const [orla, stella] = [await as('orla'), await as('stella')]
    const { userId } = (await orla.summary()).affiliate
    const adjust = async (amount: number) =>
      (await stella.send('POST', '/admin/rewards/adjust', { userId, amount, reason: 'Correction' })).status
    // The first would leave the balance of 250 at −0.01, the second is finer than a hundredth, and
    // only the third is booked.
    expect([await adjust(-250.01), await adjust(0.001), await adjust(-3.5)]).toEqual([400, 400, 200])
    expect(await adjust(1)).toBe(200)
    // 250 − 3.5 + 1 = 247.5. The payee sees one row, their own, while the same path lists several
    // for staff below.
    expect(await orla.get('/entities/user-token-balance')).toMatchObject([
      { userId, availableBalance: 247.5 },
    ])
    const news: { title: string; message: string }[] = await orla.get('/entities/notification')
    // The message gives the amount without a sign, and the title tells the direction. Other
    // notices may be in the list, so only these two are looked for.
    expect(news.map(({ title, message }) => `${title}: ${message}`)).toEqual(
      expect.arrayContaining([
        'Digital Rewards were taken back: 3.5 · Correction',
        'You were given Digital Rewards: 1 · Correction',
      ]),
    )
    expect((await stella.get('/entities/user-token-balance')).length).toBeGreaterThan(1)
    expect((await orla.send('GET', '/admin/users')).status).toBe(403)
  })

  it('have one price on every screen, never below $0.40', async () => {
    const [orla, stella] = [await as('orla'), await as('stella')]
    // Each pair has the price that the service reports and the one that has to be shown. 0.01 is
    // raised to the floor of 0.4.
    for (const [usd, price] of [
      [0.55, 0.55],
      [0.01, 0.4],
    ]) {
      await live.fault({ switch: 'rewards.price', usd, times: 1 })
      await stella.send('POST', '/admin/rewards/sync-price')
      const rates = [
        (await orla.summary()).rewards.rate,
        (await orla.get('/rewards/balance')).tokenPrice,
        (await orla.get('/rewards/weekly')).rate,
      ]
      expect(rates).toEqual([price, price, price])
    }
    // It is fetched each day, also while no staff member asks for it.
    await live.fault({ switch: 'rewards.price', usd: 0.7 })
    // A full day passes midnight, when the daily catch-up fetches the price. No request to
    // `sync-price` is made here.
    await live.moveClock(DAY_MS)
    expect((await orla.summary()).rewards.rate).toBe(0.7)
  })

  it('are listed week by week, without a gap or a repeat between pages', async () => {
    const petra = await as('petra')
    let total = 0
    // An empty value asks for the newest page. Each answer names where the next one starts, and
    // the last has no `nextBefore`, which ends the loop.
    let before: string | undefined = ''
    while (before !== undefined) {
      const page: { weeks: { rewards: number }[]; nextBefore?: string } = await petra.get(
        `/rewards/weekly?before=${before}`,
      )
      for (const week of page.weeks) total += week.rewards
      before = page.nextBefore
    }
    // A skipped week would make the sum too small, a repeated one too large. Adding decimals
    // leaves rounding errors, so the comparison is not exact.
    expect(total).toBeCloseTo((await petra.summary()).rewards.lifetime)
  })
})
