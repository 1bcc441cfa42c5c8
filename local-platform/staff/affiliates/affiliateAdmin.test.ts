/*
 * Checks the staff side of the affiliate program over HTTP: payout requests, alerts, corrections
 * of affiliates, credited orders and who may decide about whose money. One platform serves the
 * whole file and is reset before each test, so a test can rely on the seeded people and amounts
 * but not on what another test did. Most tests act as a named person through the helper that signs
 * in and calls, move the platform's clock to let payout runs happen, and read the result back
 * through the API. Where no route can produce a state, they write records directly.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { DAY_MS } from '@protocol/durations'
import type { CommissionEvent } from '@protocol/partners/affiliateAdmin'
import { payoutOffer } from '@protocol/partners/payoutOffer'
import { USERS } from '../../accounts/users/users'
import { CUSTOMER_PAYMENTS } from '../../partners/ledger/customerPayments'
import type { Books } from '../../partners/ledger/ledger'
import { PAYOUTS } from '../../partners/ledger/payouts'
import { type Affiliate, AFFILIATES } from '../../partners/referrals/affiliates'
import { recordPayment, REFERRALS } from '../../partners/referrals/commissions'
import { CLICKS } from '../../partners/referrals/programRoutes'
import { PASSWORD, startTestPlatform, type TestPlatform } from '../../startTestPlatform'
import { AUDIT_ENTRIES } from '../guard/auditEntries'

let platform: TestPlatform
/**
 * Holds sign-ins by name as promises, not as finished tokens, so calls that start together share
 * one sign-in. It must be emptied whenever the platform is reset or its clock moves.
 */
const tokens = new Map<string, Promise<string>>()

beforeAll(async () => {
  platform = await startTestPlatform({ seed: 'checks' })
})
// The reset restores the seeded data, and the tokens from before it are dropped with it, so the
// first call of each person signs in again.
beforeEach(async () => {
  await platform.call('POST', '/local/reset')
  tokens.clear()
})
afterAll(() => platform.stop())

/**
 * Returns a caller for one person. The base is put between "/api" and the path, so the same person
 * can call staff routes with a short path and their own pages with a full one.
 */
const as =
  (name: string, base = '') =>
  async (method: string, path: string, body?: object) => {
    const token = tokens.get(name) ?? platform.signIn(`${name}@example.com`)
    tokens.set(name, token)
    return platform.call(method, `/api${base}${path}`, { token: await token, body })
  }
/**
 * Stella is a super admin and Adam is a lower admin. Tests use Adam where an ordinary admin is
 * enough, or where a second person has to decide.
 */
const [stella, adam] = [as('stella', '/admin/affiliates'), as('adam', '/admin/affiliates')]
const read = async (path: string) => (await stella('GET', path)).body.data
const summaryOf = async (name: string) => (await as(name)('GET', '/affiliate/program')).body.data
/**
 * Takes only the first referral payout in the person's own list, so it fits people with one
 * request, or whose newest request is the one of interest.
 */
const ownRequest = async (name: string) =>
  (await as(name)('GET', '/affiliate/payouts?kind=referral')).body.data.rows[0]
const review = async (id: string, action: string, body = {}) =>
  (await adam('POST', `/payout-requests/referral/${id}/${action}`, body)).status
/**
 * Includes the confirmation that nothing was sent yet. A plain review with "approve" leaves it
 * out, which is how tests reach the 400 for a missing confirmation.
 */
const approve = (id: string) => review(id, 'approve', { confirmedUnsent: true })
/**
 * Records a transfer that was made by hand. The defaults form a valid receipt for 300 RLY, so a
 * test only passes an amount to make it invalid.
 */
const complete = async (id: string, actualRallySent = 300) => {
  const receipt = { actualRallySent, transactionId: '0xabc', notes: 'From the reserve' }
  return (await stella('POST', `/rally-payouts/${id}/complete`, receipt)).status
}
const audited = () => platform.records.of(AUDIT_ENTRIES).list()
const idsToSendByHand = async () =>
  (await read('/rally-payouts?status=pending')).map(({ _id }: { _id: string }) => _id)
const newAlerts = async (): Promise<string[]> =>
  (await read('/alerts?status=new')).map(({ type }: { type: string }) => type)
const flip = (body: object) => platform.call('POST', '/local/faults', { body })
/**
 * A total for the whole program, so tests read it before and after and compare the difference.
 */
const paidCents = async () => (await read('/stats')).paidCents

/**
 * The platform takes an offset from real time, so the target is absolute: a second call replaces
 * the first offset instead of adding to it. Tokens are dropped so that later calls sign in at the
 * new time.
 */
async function moveClockTo(timeMs: number) {
  await platform.call('POST', '/local/clock', { body: { aheadMs: timeMs - Date.now() } })
  tokens.clear()
}

describe('a payout is made once', () => {
  it('by its run, whatever staff press afterwards', async () => {
    const { _id: id, run, amountCents } = await ownRequest('ravi')
    const before = await paidCents()
    expect(await idsToSendByHand()).toContain(id)
    expect(await review(id, 'approve')).toBe(400)
    // Sent at the same time, both approvals succeed. The single audit entry at the end of the test
    // shows that only one of them counted.
    expect(await Promise.all([approve(id), approve(id)])).toEqual([200, 200])
    expect(await idsToSendByHand()).not.toContain(id)
    // Half a day after the pay date the run is under way but not finished. In this window staff
    // can neither complete, undo, release nor reject the request, and each attempt gives 409.
    await moveClockTo(Date.parse(run.payDate) + DAY_MS / 2)
    expect([
      await complete(id),
      await review(id, 'undo'),
      await review(id, 'release', { confirmedUnsent: true }),
      await review(id, 'reject', { reason: 'No' }),
    ]).toEqual([409, 409, 409, 409])
    expect((await ownRequest('ravi')).status).toBe('processing')
    expect((await read('/operations')).runs.referral.payDate).toBe(run.payDate)

    // A day later the run is finished. The paid total has grown by the amount once, and the four
    // refused attempts have left no audit entry.
    await moveClockTo(Date.parse(run.payDate) + 1.5 * DAY_MS)
    expect((await ownRequest('ravi')).status).toBe('completed')
    expect(await paidCents()).toBe(before + amountCents)
    expect(audited()).toHaveLength(1)
  })

  it('by hand, and then not by the run that it was approved for', async () => {
    const { _id: id, run, amountCents } = await ownRequest('ravi')
    const before = await paidCents()
    await approve(id)
    expect(await read('/rally-payouts?status=processing')).toMatchObject([{ _id: id, isInRun: true }])
    // The calls in this array are awaited one after another. A negative amount is refused as
    // invalid, the first real receipt is accepted, and a repeat of it conflicts.
    expect([await complete(id, -5), await complete(id), await complete(id)]).toEqual([400, 200, 409])
    expect(audited().at(-1)?.summary).toContain('Sent 300 RLY, transaction 0xabc: From the reserve')
    // The clock passes the end of the run that the request was approved for. If the request were
    // still in that run, the total would grow by twice the amount.
    await moveClockTo(Date.parse(run.payDate) + 1.5 * DAY_MS)
    expect(await paidCents()).toBe(before + amountCents)
    expect(await read('/rally-payouts?status=completed')).toMatchObject([
      { _id: id, suggestedRallyAmount: 300, isInRun: false },
    ])
  })

  // Hollis's seeded request already needs reconciliation because of a refund, so this test doesn't
  // have to cause one.
  it('and not at all after a refund: rejecting it returns only the rest', async () => {
    const { _id: id } = await ownRequest('hollis')
    const [queued] = await read('/rally-payouts?status=reconciliation_required')
    expect(queued).toMatchObject({ _id: id })
    // Both lists name one amount.
    expect((await read('/operations')).requests.referral).toContainEqual(
      expect.objectContaining({ _id: id, owedCents: queued.usdAmountCents }),
    )
    // Approval conflicts with the refund, and a reason made of spaces counts as missing. Neither
    // call ends the request, so the rejection below still works.
    expect([await review(id, 'approve'), await review(id, 'reject', { reason: ' ' })]).toEqual([409, 400])
    await review(id, 'reject', { reason: 'Refund' })
    const ended = (await read('/rally-payouts')).find(({ _id }: { _id: string }) => _id === id)
    expect(ended).toMatchObject({ status: 'rejected', isChangedByRefund: false })
    // Three commissions of 2,990 cents, 8,970 in all, are available again. The refunded one isn't
    // among them.
    expect((await summaryOf('hollis')).commissions.available).toBe(3 * 2_990)
  })

  it('and is booked in full if a refund came after it was sent by hand, but before the receipt', async () => {
    const { _id: id, amountCents } = await ownRequest('hollis')
    const before = await paidCents()
    // The money has already left by hand, so the receipt is accepted although the refund would
    // block an approval.
    expect([await complete(id), await complete(id)]).toEqual([200, 409])
    expect(await paidCents()).toBe(before + amountCents)
    const { commissions } = await summaryOf('hollis')
    // The whole amount counts as paid and as earned, and nothing is left to request. The loss is
    // reported to staff through the alert below instead of being taken off the payout.
    expect(commissions).toMatchObject({ available: 0, requestedOrPaid: amountCents, lifetime: amountCents })
    expect(await newAlerts()).toContain('clawback_after_payout')
    expect(await read('/rally-payouts?status=completed')).toMatchObject([
      { _id: id, usdAmountCents: amountCents, isChangedByRefund: false },
    ])
  })

  it('and never by hand, without a warning, to an account that a colleague has closed', async () => {
    const users = platform.records.of(USERS)
    const ravi = users.update(users.find({ email: 'ravi@example.com' })!.id, { staffBlock: 'disabled' })
    const payouts = platform.records.of(PAYOUTS)
    // Copies Ravi's request into the studio program, so that the list of withdrawals and the queue
    // of referral payouts each have one request of the closed account.
    payouts.create({ ...payouts.find({ ownerId: ravi.id })!, program: 'studio' })
    const { requests } = (await as('adam', '/admin')('GET', '/rewards/withdrawals')).body
    expect(requests).toMatchObject([{ isHeld: true }])
    const queue = await read('/rally-payouts?status=pending')
    expect(queue).toContainEqual(
      expect.objectContaining({ affiliateEmail: 'ravi@example.com', isHeld: true }),
    )
    // Wanda's account is open, so her row shows that the warning is tied to the account and not
    // set on the whole queue.
    expect(queue).toContainEqual(
      expect.objectContaining({ affiliateEmail: 'wanda@example.com', isHeld: false }),
    )
  })
})

describe('a payout that the payment service left unconfirmed', () => {
  // Brings Ravi's approved request into the unconfirmed state. The outcome has to be switched
  // before the clock moves, because moving it past the pay date is what makes the run pay.
  async function leaveUnconfirmed() {
    const request = await ownRequest('ravi')
    await approve(request._id)
    await flip({ switch: 'payouts.outcome', outcome: 'reconciliation_required' })
    await moveClockTo(Date.parse(request.run.payDate) + 1.5 * DAY_MS)
    expect((await read('/operations')).requests.referral[0]).toMatchObject({ isUnconfirmed: true })
    const messages = (await read('/alerts')).map(({ message }: { message: string }) => message)
    expect(messages).toContainEqual(expect.stringMatching(/ravi@example.com.*\$125\.58.*not confirmed/))
    return request
  }

  it('is marked as paid once', async () => {
    const { _id: id, amountCents } = await leaveUnconfirmed()
    const before = await paidCents()
    // The first confirmation settles the request and the second conflicts, so the total grows
    // once.
    expect([await review(id, 'confirm'), await review(id, 'confirm')]).toEqual([200, 409])
    expect(await paidCents()).toBe(before + amountCents)
  })

  it('is returned when staff confirm that it was never sent, less what was refunded meanwhile', async () => {
    const { _id: id, amountCents } = await leaveUnconfirmed()
    // Refunds one payment of a customer whom Ravi referred, while his payout is still unconfirmed.
    await flip({ switch: 'billing.refunded', email: 'lena.fischer@customers.example.com' })
    expect(await newAlerts()).toContain('clawback_after_payout')
    // Without the confirmation the release is refused and the request stays as it is, so the
    // second call can succeed.
    expect([await review(id, 'release'), await review(id, 'release', { confirmedUnsent: true })]).toEqual([
      400, 200,
    ])
    // The refunded payment was one of six equal ones. From the $125.58 in the alert, 12,558 × 5 /
    // 6 leaves 10,465 cents available.
    expect((await summaryOf('ravi')).commissions.available).toBe((amountCents * 5) / 6)
  })
})

it('tells staff once about each kind of suspicious referral', async () => {
  const before = await newAlerts()
  const signUp = (email: string) =>
    platform.call('POST', '/api/affiliate/intent', { body: { email, refCode: 'ravi-chandra' } })
  // A new address and a customer whom Ravi already referred are both ordinary, so the list of
  // alerts must stay the same.
  for (const email of ['new@example.com', 'lena.fischer@customers.example.com']) await signUp(email)
  expect(await newAlerts()).toEqual(before)

  // Ravi uses his own code twice but causes one alert. Omar causes the alert about a duplicate
  // conversion.
  for (const email of ['ravi@example.com', 'ravi@example.com', 'omar.haddad@customers.example.com'])
    await signUp(email)
  // The clicks are written directly to save 500 requests. The real redirect after them is the one
  // that makes the platform look at the count.
  for (let click = 0; click < 500; click += 1)
    platform.records.of(CLICKS).create({ slug: 'ravi-chandra', destination: '' })
  await platform.call('GET', '/api/affiliate/redirect?slug=ravi-chandra')
  const { request } = payoutOffer('referral', await summaryOf('petra'))
  // Gives Ravi's request the destination that Petra is about to use, so her request looks like a
  // second account of the same person.
  platform.records.of(PAYOUTS).update((await ownRequest('ravi'))._id, { destination: request?.destination })
  await as('petra')('POST', '/affiliate/payouts', request)
  // Newest first, so the kinds stand in the reverse order of the steps above. Exact equality also
  // proves that no kind was reported twice.
  expect(await newAlerts()).toEqual([
    'potential_duplicate_affiliate',
    'suspicious_affiliate_click_activity',
    'duplicate_conversion_attempt',
    'self_referral_attempt',
    ...before,
  ])
})

it('puts a request into a run only when staff confirm that it was never sent', async () => {
  const { _id: id } = await ownRequest('wanda')
  // Approval conflicts because the request is in no run yet, even with the confirmation. Carrying
  // it into a run is possible, but not without the confirmation.
  expect([await review(id, 'approve'), await review(id, 'carry')]).toEqual([409, 400])
  // Even after a month it has missed no pay date, because it belonged to no run.
  await moveClockTo(Date.now() + 31 * DAY_MS)
  expect(await review(id, 'carry', { confirmedUnsent: true })).toBe(200)
  expect((await ownRequest('wanda')).missedPayDate).toBeUndefined()
  // Once carried into a run, the request that gave 409 above can be approved.
  expect(await approve(id)).toBe(200)
})

it('approves a PayPal request only while the form that staff saw is the latest, and its link works for five minutes', async () => {
  const { request } = payoutOffer('referral', await summaryOf('petra'))
  const { _id: id } = (await as('petra')('POST', '/affiliate/payouts', request)).body.data
  // Names the upload that staff looked at by its time, so the platform can tell whether it is
  // still the latest.
  const check = async (uploadedAt: string) =>
    (await adam('POST', `/payout-requests/${id}/tax-form/checked`, { uploadedAt })).status
  // Vera may not open the form, although she can sign in.
  expect((await as('vera', '/admin/affiliates')('GET', `/payout-requests/${id}/tax-form`)).status).toBe(403)
  const { url, uploadedAt } = await read(`/payout-requests/${id}/tax-form`)
  expect(await (await fetch(url)).text()).toContain('%PDF')
  // A check that names another upload time conflicts and doesn't count, so the approval after it
  // is refused too.
  expect([await check('2020-01-01'), await review(id, 'approve')]).toEqual([409, 409])
  expect([await check(uploadedAt), await review(id, 'approve')]).toEqual([200, 200])
  // One second more than the five minutes for which the link works.
  await moveClockTo(Date.now() + 301_000)
  expect((await fetch(url)).status).toBe(404)

  const form = new FormData()
  form.append('form', 'w8ben')
  form.append('file', new Blob(['%PDF-1.4 other']), 'other.pdf')
  expect((await ownRequest('petra')).approvedAt).toBeDefined()
  // A new form makes the earlier check worthless, so the upload also takes back the approval that
  // the request had a moment ago.
  await as('petra')('POST', '/affiliate/tax-form', form)
  expect((await ownRequest('petra')).approvedAt).toBeUndefined()
})

it('lets only super admins correct an affiliate, and takes a commission back once', async () => {
  // The search ignores case: the address is stored in lower case. The balance is kept to compare
  // with after the commission is taken back.
  const [{ _id: id, pendingBalanceCents }] = await read('?search=PETRA@')
  expect((await adam('PATCH', `/${id}`, { customCommissionRate: 0 })).status).toBe(403)
  expect((await stella('PATCH', `/${id}`, { customCommissionRate: 'abc' })).status).toBe(400)
  await stella('PATCH', `/${id}`, { customCommissionRate: 0 })
  // Switched off twice on purpose. Petra must get one notice about it, which is counted below.
  await stella('POST', `/${id}/toggle-active`, { isActive: false })
  await stella('POST', `/${id}/toggle-active`, { isActive: false })
  await stella('POST', `/${id}/type`, { newType: 'genealogy_member', reason: 'Joined Orvane' })
  const [event] = (await read(`/${id}`)).commissionEvents
  const clawBack = async () =>
    (await stella('POST', `/${id}/commissions/${event._id}/clawback`, { reason: 'Paid back' })).status
  // The second attempt conflicts, so the balance falls by this commission once.
  expect([await clawBack(), await clawBack()]).toEqual([200, 409])
  const petra = as('petra')
  // Newest first, so the first notice is the one about the commission, the last thing that staff
  // did.
  const [notice, ...older] = (await petra('GET', '/entities/notification?sort=-created_date')).body
  const titles = older.map(({ title }: { title: string }) => title)
  expect(titles.filter((title: string) => title.includes('switched off'))).toHaveLength(1)
  expect(notice).toMatchObject({
    title: 'A commission was taken back',
    message: expect.stringMatching(/^\$[\d.]+ · Paid back$/),
  })
  const { rows } = (await petra('GET', '/affiliate/payments')).body.data
  expect(rows.find(({ _id }: { _id: string }) => _id === event._id).clawbackReason).toBe('Paid back')
  // She keeps what she had earned before, and can have it paid in dollars.
  const refunded = rows.filter(({ state }: { state: string }) => state === 'Refunded')
  // The commission was earned before she joined Orvane, so it isn't shown as paid by Orvane even
  // though her type has changed.
  expect(refunded).toMatchObject([{ isByOrvane: false }])
  const byPaypal = { method: 'paypal', paypalEmail: 'petra@example.com' }
  expect((await petra('PUT', '/affiliate/payout-settings', byPaypal)).body.data).toMatchObject(byPaypal)
  const { affiliate, commissionEvents, typeChanges } = await read(`/${id}`)
  expect(affiliate).toMatchObject({
    customCommissionRate: 0,
    isActive: false,
    pendingBalanceCents: pendingBalanceCents - event.commissionAmountCents,
  })
  expect([commissionEvents[0].payoutStatus, typeChanges[0].reason]).toEqual(['clawed_back', 'Joined Orvane'])
  expect((await stella('GET', '?type_filter=genealogy_member')).body.total).toBe(2)
  // Her commission is still switched off.
  await stella('POST', `/${id}/type`, { newType: 'organic_affiliate', reason: 'Left Orvane' })
  // Changing the type back restores neither the rate of 0 nor the switched-off state, so the
  // notice has to say that she still earns nothing.
  const [news] = (await petra('GET', '/entities/notification?sort=-created_date')).body
  expect(news.message).toMatch(/earn you nothing/)
})

it('counts all months that a customer has paid, since each of them earns commission', async () => {
  const lena = 'lena.fischer@customers.example.com'
  const [{ _id: id }] = await read('?search=ravi@')
  const monthsPaid = async () => (await read(`/${id}`)).conversions[0].monthsPaid
  expect(await monthsPaid()).toBe(6)
  // An annual payment counts as twelve months: 6 + 12 = 18.
  await flip({ switch: 'billing.paid', email: lena, cents: 99_000, isAnnual: true })
  expect(await monthsPaid()).toBe(18)
  await flip({ switch: 'billing.paid', email: lena, cents: 99_000, isAnnual: true })
  const months = (await read(`/${id}`)).commissionEvents.map((event: CommissionEvent) => event.monthNumber)
  // Each payment is numbered by the first month that it covers. The first annual one is month 7
  // and covers 7 to 18, so the next one is month 19.
  expect(months.toSorted((one: number, other: number) => other - one).slice(0, 3)).toEqual([19, 7, 6])
})

it('tells a referrer the rate that staff have agreed with them, and keeps the rate of earlier payments', async () => {
  const [{ _id: id }] = await read('?search=ravi@')
  await stella('PATCH', `/${id}`, { customCommissionRate: 0.2 })
  expect((await summaryOf('ravi')).affiliate.commissionPercent).toBe(20)
  // The latest payment was made before the change, so it still shows 7 percent and not 20.
  expect((await as('ravi')('GET', '/affiliate/payments')).body.data.rows[0].commissionPercent).toBe(7)
})

it('credits an order to its referrer once, and previews past payments without changing them', async () => {
  const [order] = (await read('/operations')).uncredited
  const assign = async (email: string) =>
    (await stella('POST', `/uncredited/${order._id}/referrer`, { email, reason: 'Told us' })).status
  // A customer can't be their own referrer, and an address without an account is refused as well.
  // Both are errors in the input, so they give 400 and not 409.
  expect([await assign(order.userId.email), await assign('nobody@example.com')]).toEqual([400, 400])
  const rafael = platform.records.of(USERS).find({ email: 'rafael@example.com' })!.id
  const affiliates = platform.records.of(AFFILIATES)
  const { id } = affiliates.find({ userId: rafael })!
  // Changes the affiliate first and then tries to credit the same order. The capital letter in the
  // address shows that its case doesn't matter.
  const creditRafael = async (facts: Partial<Affiliate>) => {
    affiliates.update(id, facts)
    return assign('Rafael@example.com')
  }
  // The order matters. An inactive affiliate and a rate of 0 are refused and leave the order
  // uncredited, the normal rate then succeeds, and after that nobody else can be credited.
  expect([
    await creditRafael({ isActive: false }),
    await creditRafael({ isActive: true, customCommissionRate: 0 }),
    await creditRafael({ customCommissionRate: null }),
    await assign('petra@example.com'),
  ]).toEqual([409, 409, 200, 409])

  // The customer pays while Rafael is switched off, so this payment is recorded with a rate of 0.
  // Switching him on again doesn't change it, which the zero below confirms.
  affiliates.update(id, { isActive: false })
  await flip({ switch: 'billing.paid', email: order.userId.email, cents: 9_900 })
  affiliates.update(id, { isActive: true })
  const { rows } = (await as('rafael')('GET', '/affiliate/payments')).body.data
  // Rows come newest first, so the payment that was just made precedes the order that was
  // credited. The order earned 10 percent of 9,900, which is 990 cents.
  const [later, credited] = rows.filter(({ customer }: { customer: string }) => customer === rows[0].customer)
  expect(credited).toMatchObject({ _id: order._id, earnedCents: 990 })
  expect(later, 'the rate that it had').toMatchObject({ earnedCents: 0, commissionPercent: 0 })
  // Orvane pays the referrer for this one.
  affiliates.update(id, { affiliateType: 'genealogy_member' })
  // The type is changed only around this payment, so that the preview has one that it can't
  // resolve.
  await flip({ switch: 'billing.paid', email: order.userId.email, cents: 5_000 })
  affiliates.update(id, { affiliateType: 'organic_affiliate' })
  // Half an hour before midnight in New York.
  platform.records.of(CUSTOMER_PAYMENTS).update(later._id, { paidAt: '2026-03-08T04:30:00.000Z' })
  const preview = (await stella('POST', '/payments-preview', { dates: ['2026-03-07', '2026-03-08'] })).body
    .data
  expect(preview).toMatchObject({
    unresolved: 1,
    comparisons: [
      { additionalCommissionCents: 990, referrersAddingCommission: 1 },
      { additionalCommissionCents: 0 },
    ],
  })
  // Only the 990 cents of the credited order were added. The other 990 exist in the preview alone.
  expect((await summaryOf('rafael')).commissions.lifetime).toBe(9_999 + 990)
})

it('keeps the notes of the person who resolved an alert first', async () => {
  const [{ _id: id }] = await read('/alerts?status=new')
  await stella('POST', `/alerts/${id}/resolve`, { notes: 'Removed by hand' })
  // Once resolved, the alert accepts neither a second resolution nor an acknowledgement, so the
  // first notes can't be overwritten.
  expect((await stella('POST', `/alerts/${id}/resolve`, { notes: 'Later' })).status).toBe(409)
  expect((await stella('POST', `/alerts/${id}/acknowledge`, {})).status).toBe(409)
  expect(await read('/alerts?status=resolved')).toMatchObject([{ resolutionNotes: 'Removed by hand' }])
})

it('gives an alert about a super admin to another one, and to themselves only if there is no other', async () => {
  const email = 'stella@example.com'
  const { shareSlug: refCode } = (await summaryOf('stella')).affiliate
  const users = platform.records.of(USERS)
  const adamId = users.find({ email: 'adam@example.com' })!.id
  // Sets Adam's role, has Stella use her own referral code, and lets her try to resolve the alert
  // that this causes. The first alert is resolved before the second call, so the newest one is the
  // right one each time.
  const endAlertAfter = async (adminRole: 'admin' | 'super_admin') => {
    users.update(adamId, { adminRole })
    await platform.call('POST', '/api/affiliate/intent', { body: { email, refCode } })
    const [{ _id: id, type }] = await read('/alerts?status=new')
    const { status } = await stella('POST', `/alerts/${id}/resolve`, { notes: 'It was me' })
    return [type, status]
  }
  // While Adam is a plain admin, Stella is the only super admin and may resolve it. As soon as he
  // is one too, she is refused.
  expect(await endAlertAfter('admin')).toEqual(['self_referral_attempt', 200])
  expect(await endAlertAfter('super_admin')).toEqual(['self_referral_attempt', 403])
})

it('does not renew the subscription of a customer whose old payment is credited', async () => {
  const { records } = platform
  const [order] = (await read('/operations')).uncredited
  const payments = records.of(CUSTOMER_PAYMENTS)
  const payment = payments.need(order._id)
  const { customerId } = payment
  // A payment one month later by the same customer. Crediting this newer one first creates the
  // subscription that the older one must leave alone.
  const { id: next } = payments.create({ ...payment, monthNumber: payment.monthNumber + 1 })
  const email = 'rafael@example.com'
  const assign = (id: string) => stella('POST', `/uncredited/${id}/referrer`, { email, reason: 'Told us' })
  const subscription = () => records.of(REFERRALS).find({ customerId })

  await assign(next)
  expect(subscription()).toMatchObject({ status: 'active' })
  await flip({ switch: 'billing.cancelled', email: records.of(USERS).need(customerId).email })
  // Crediting the older payment after the cancellation gives it to the same referrer, but the
  // subscription stays churned.
  await assign(order._id)
  expect(payments.get(order._id)?.ownerId).toBe(subscription()?.ownerId)
  expect(subscription()).toMatchObject({ status: 'churned' })

  // The customer of this payment has no account. The commission can still be credited, and its
  // referral starts as churned with no renewal date.
  const unknown = payments.create({ ...payment, customerId: 'a-deleted-account' })
  await assign(unknown.id)
  const ofDeleted = records.of(REFERRALS).find({ customerId: unknown.customerId })
  expect(ofDeleted).toMatchObject({ status: 'churned', tier: payment.tier })
  expect(ofDeleted).not.toHaveProperty('nextRenewalAt')
})

it('lets staff decide nothing about their own money', async () => {
  const { records } = platform
  const { id: userId, email } = records.of(USERS).find({ email: 'stella@example.com' })!
  const grant = { userId, amount: 1_000, reason: 'Well done' }
  const adjust = (name: string) => as(name)('POST', '/admin/rewards/adjust', grant)
  // The same grant to Stella is refused when she makes it and accepted when Adam does, so the
  // refusal depends on the person and not on the data.
  expect([(await adjust('stella')).status, (await adjust('adam')).status]).toEqual([403, 200])

  const [order] = (await read('/operations')).uncredited
  const assigned = await stella('POST', `/uncredited/${order._id}/referrer`, { email, reason: 'Told us' })
  expect(assigned.status).toBe(403)

  const payouts = records.of(PAYOUTS)
  const [sample] = payouts.list({ status: 'pending', program: 'referral' })
  // One request of Stella's own in each program, because the two programs are listed and decided
  // through different routes.
  const ownIds = (['referral', 'studio'] as const).map(
    (program) => payouts.create({ ...sample!, program, ownerId: userId }).id,
  )
  // Pages offer no decision that would be refused.
  const { requests } = await read('/operations')
  const { requests: withdrawals } = (await as('stella', '/admin')('GET', '/rewards/withdrawals')).body
  const offered = [requests.referral, requests.studio, await read('/rally-payouts'), withdrawals].map(
    (rows: { _id: string; isOwn: boolean }[]) => rows.filter(({ isOwn }) => isOwn).map(({ _id }) => _id),
  )
  // Each of the four lists marks exactly the one request that is hers, in the program that the
  // list covers.
  expect(offered).toEqual([[ownIds[0]], [ownIds[1]], [ownIds[0]], [ownIds[1]]])
  const affiliate = records.of(AFFILIATES).list()[0]!
  // Makes an existing affiliate Stella's own, so that the change of rate below concerns herself.
  const { id: affiliateId } = records.of(AFFILIATES).update(affiliate.id, { userId, ownerId: userId })
  const own = (method: string, path: string, body = {}) => as('stella', '/admin')(method, path, body)
  // Most of these calls leave out the confirmation, reason or receipt that they would need. They
  // still give 403 and not 400, so ownership is checked before the body.
  const tries = await Promise.all([
    ...['approve', 'reject'].map((action) => own('POST', `/rewards/withdrawals/${ownIds[1]}/${action}`)),
    ...['carry', 'approve', 'reject'].map((action) =>
      own('POST', `/affiliates/payout-requests/referral/${ownIds[0]}/${action}`),
    ),
    own('POST', `/affiliates/rally-payouts/${ownIds[0]}/complete`),
    own('PATCH', `/affiliates/${affiliateId}`, { customCommissionRate: 1 }),
  ])
  expect(tries.map(({ status }) => status)).toEqual(tries.map(() => 403))
})

it('lets nobody pay out a commission that they have assigned, or whose rate they have set', async () => {
  const { records } = platform
  const [sample] = records.of(PAYOUTS).list({ status: 'pending', program: 'referral', method: 'rally' })
  // Makes a new pending request for the person, which Stella tries to approve first and Adam
  // second. Her refusal leaves the request open, so [403, 200] means that only she is barred.
  const approvals = async (ownerId: string) => {
    const { id } = records.of(PAYOUTS).create({ ...sample!, ownerId, approvedAt: undefined })
    const path = `/payout-requests/referral/${id}/approve`
    return [(await stella('POST', path, { confirmedUnsent: true })).status, await approve(id)]
  }

  const [order] = (await read('/operations')).uncredited
  const { id: friendId, email } = records.of(USERS).find({ email: 'other@example.com' })!
  await stella('POST', `/uncredited/${order._id}/referrer`, { email, reason: 'Told us' })
  expect(await approvals(friendId)).toEqual([403, 200])

  const { id, userId } = records.of(AFFILIATES).find({ ownerId: sample!.ownerId })!
  const { customerId } = records.of(REFERRALS).find({ ownerId: userId })!
  // The rate has to be set before the payment is recorded. A payment keeps the rate of its own
  // time, and only one made at Stella's rate ties her to the payout.
  await stella('PATCH', `/${id}`, { customCommissionRate: 1 })
  // Only the two functions given here are supplied, hence the cast. They follow real time, not the
  // platform's clock.
  const clock = { now: Date.now, isoNow: () => new Date().toISOString() } as Books['clock']
  recordPayment({ records, clock }, { customerId, tier: 'Pro', isAnnual: false, paidCents: 9_900 })
  expect(await approvals(userId)).toEqual([403, 200])
})

it('lets nobody pay out rewards that they have given, as long as a colleague can', async () => {
  const { records } = platform
  const payee = records.of(USERS).find({ email: 'other@example.com' })!
  const give = (name: string) =>
    as(name)('POST', '/admin/rewards/adjust', { userId: payee.id, amount: 1_000, reason: 'Well done' })
  await give('adam')
  const request = { amount: 1_000, walletAddress: `0x${'a'.repeat(40)}` }
  const { _id: id } = (await as('other')('POST', '/rewards/withdrawals', request)).body.request
  const approve = async (name: string, path: string, confirmedUnsent = true) =>
    (await as(name, '/admin')('POST', `${path}/${id}/approve`, { confirmedUnsent })).status
  const [byHand, inRun] = ['/rewards/withdrawals', '/affiliates/payout-requests/studio'] as const
  // Adam gave the reward, so he is refused on both ways to pay it: by hand and through a run.
  expect([await approve('adam', byHand), await approve('adam', inRun)]).toEqual([403, 403])
  // The page shows this before staff send anything.
  const isOwnGift = async (name: string) =>
    (await as(name, '/admin')('GET', byHand)).body.requests.find(({ _id }: { _id: string }) => _id === id)
      .isOwnGift
  expect([await isOwnGift('adam'), await isOwnGift('stella')]).toEqual([true, false])
  // Stella didn't give the reward, so she gets past that rule. She is then held to the usual
  // confirmation, and her approval puts the request into a run.
  expect([await approve('stella', inRun, false), await approve('stella', inRun)]).toEqual([400, 200])
  // The list of withdrawals shows that a run pays this one. Otherwise staff would send it a second
  // time.
  const { requests } = (await as('adam', '/admin')('GET', byHand)).body
  expect(requests).toContainEqual(expect.objectContaining({ _id: id, isInRun: true }))

  const colleagues = records
    .of(USERS)
    .list()
    .filter(({ adminRole }) => adminRole && adminRole !== 'viewer')
  for (const { id: staffId, email } of colleagues) {
    // Stella keeps her role but her account is disabled, while the others lose their role. Both
    // ways of leaving must count, or Adam would still be refused.
    const hasLeft = email === 'stella@example.com' ? { staffBlock: 'disabled' as const } : { adminRole: null }
    if (email !== 'adam@example.com') records.of(USERS).update(staffId, hasLeft)
  }
  // Nobody else is left who could decide, so the rule gives way and Adam can pay the reward that
  // he gave himself.
  expect(await approve('adam', byHand)).toBe(200)
})

it('assigns no commission to somebody who has left', async () => {
  const { records } = platform
  const payments = records.of(CUSTOMER_PAYMENTS)
  const petra = records.of(USERS).find({ email: 'petra@example.com' })!.id
  const own = payments.list({ ownerId: petra })
  // Splits Petra's commissions before she leaves: those already paid out to her and those still
  // available. The two kinds are treated differently afterwards.
  const [paid, open] = [
    own.filter(({ state }) => state === 'Paid'),
    own.filter(({ state }) => state === 'Available'),
  ]
  await as('petra')('POST', '/auth/delete-account', { password: PASSWORD, confirmation: 'DELETE' })
  // The account isn't removed within the request. The clock moves six seconds ahead, and the poll
  // waits until the user record is gone.
  await moveClockTo(Date.now() + 6_000)
  await expect.poll(() => records.of(USERS).get(petra)).toBeNull()

  const offered = (await read('/operations')).uncredited.map(({ _id }: { _id: string }) => _id)
  expect(offered).toEqual(expect.arrayContaining(open.map(({ id }) => id)))
  const assign = async (id: string) =>
    (await stella('POST', `/uncredited/${id}/referrer`, { email: 'rafael@example.com', reason: 'Told us' }))
      .status
  // A commission that was paid out can't be given to somebody else, since it would be paid twice.
  // One that was still open can.
  expect(await assign(paid[0]!.id)).toBe(409)
  expect(await assign(open[0]!.id)).toBe(200)
  const rafael = records.of(USERS).find({ email: 'rafael@example.com' })!.id
  expect(payments.get(open[0]!.id)).toMatchObject({ ownerId: rafael })
  const [notice] = (await as('rafael')('GET', '/entities/notification?sort=-created_date')).body
  expect(notice).toMatchObject({
    title: 'You were credited a commission',
    message: expect.stringMatching(/^\$[\d.,]+ · Told us$/),
  })
  // The paid commissions stay on record without an owner, also after the refused attempt to assign
  // one.
  expect(paid.map(({ id }) => payments.get(id)?.ownerId)).toEqual(paid.map(() => null))
})
