/*
 * Serves simulated payment pages, on which a buyer chooses how a payment ends, and receipts for
 * payments that are paid. Each route finds its payment by the session in the address. Showing a
 * page changes nothing; the POST route carries out the choice and then redirects to wherever the
 * resulting state belongs. PayPal orders differ from the rest, because paying only approves them
 * here before they are handed on to the order code.
 */
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { formatInEnglish } from '@/lib/minorUnits'
import { OPEN_TO_VISITORS } from '../../ground/http/openToVisitors'
import { sendOutsidePage } from '../../ground/http/outsidePage'
import { notFound } from '../../ground/refusal'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { takeApproved } from '../orders/payOrder'
import { refundedMinorOf } from './paymentRefunds'
import {
  capturePayment,
  isTooLate,
  needPayment,
  type Payment,
  type PaymentOutcome,
  PAYMENTS,
  settlePayment,
} from './payments'

type PageRequest = FastifyRequest<{ Params: { session: string; choice?: string } }>

const SERVICES = { stripe: 'Card payment', paypal: 'PayPal' }

/**
 * The type demands a text for every status except the two that still offer a choice, so a new
 * status can't be added without one.
 */
const ENDED: Record<Exclude<Payment['status'], 'open' | 'approved'>, { title: string; text: string }> = {
  held: { title: 'Payment pending', text: 'This payment has not cleared yet. You can close this tab.' },
  paid: { title: 'Already paid', text: 'This payment is complete. You were charged once.' },
  failed: {
    title: 'Payment declined',
    text: 'Nothing was charged. You can close this tab and try again.',
  },
  cancelled: { title: 'Payment cancelled', text: 'Nothing was charged. You can close this tab.' },
}

function sendPage(platform: Platform, reply: FastifyReply, payment: Stored<Payment>, session: string) {
  const { provider, payee, lines, amountMinor, currency, objection, notice = '' } = payment
  // A payment whose time has run out shows as cancelled, whatever status is still stored.
  const status = isTooLate(platform, payment) ? 'cancelled' : payment.status
  const service = SERVICES[provider]
  // An objection comes before the status, so even an open payment then shows no actions.
  if (objection) return sendOutsidePage(reply, { service, title: objection, text: 'Nothing was charged.' })
  if (status !== 'open' && status !== 'approved') return sendOutsidePage(reply, { service, ...ENDED[status] })
  const money = (minor: number) => formatInEnglish(minor, currency)
  const action = (label: string, choice: string) => ({
    label,
    address: `/api/outside/pay/${session}/${choice}`,
  })
  return sendOutsidePage(reply, {
    service,
    title: `Pay ${payee}`,
    text: `No real money moves here. Choose how this payment ends. ${notice}`.trim(),
    bill: [
      ...lines.map((line) => [line.label, money(line.amountMinor)] as const),
      ['Total', money(amountMinor)],
    ],
    actions: [
      action(provider === 'stripe' ? 'Pay' : 'Approve', 'pay'),
      action('Let the payment fail', 'fail'),
      action('Cancel', 'cancel'),
    ],
  })
}

function sendReceipt(reply: FastifyReply, payment: Stored<Payment>) {
  const { provider, status, payee, lines, amountMinor, currency, refunds, notice = '' } = payment
  if (status !== 'paid') throw notFound('This payment has no receipt.')
  const refunded = refundedMinorOf(refunds)
  // Amounts are in minor units. With 5000 paid and 1200 refunded, the rows after the lines are
  // -1200 and 3800; without refunds, the refund row is left out.
  const rows = [
    ...lines,
    ...(refunded > 0 ? [{ label: 'Refunded', amountMinor: -refunded }] : []),
    { label: 'Paid', amountMinor: amountMinor - refunded },
  ]
  return sendOutsidePage(reply, {
    service: SERVICES[provider],
    title: `Receipt from ${payee}`,
    text: `No real money has moved. ${notice}`.trim(),
    bill: rows.map((row) => [row.label, formatInEnglish(row.amountMinor, currency)]),
  })
}

/**
 * Anything other than "pay" and "fail" counts as cancelling, including an empty or unknown choice.
 */
function outcomeOf(choice: string): PaymentOutcome {
  if (choice === 'pay') return 'paid'
  return choice === 'fail' ? 'failed' : 'cancelled'
}

/** Carries out a buyer's choice and returns the address of the next page. */
function choose(platform: Platform, payment: Stored<Payment>, session: string, choice: string): string {
  const { id, provider, purpose, subjectId, status } = payment
  // When a payment has already ended, both branches below are skipped. A second click therefore
  // settles nothing again and only leads to the page for the stored status.
  const isOpen = status === 'open' || status === 'approved'
  // For PayPal orders, the return page completes or cancels the payment. Other payments have no
  // such page.
  const hasReturnPage = provider === 'paypal' && purpose === 'order'
  // A failure doesn't wait for the return page; it falls through and is settled at once.
  if (isOpen && hasReturnPage && choice !== 'fail') {
    // Cancelling also withdraws an earlier approval. Otherwise the event's page could take the
    // money before the return page has loaded.
    platform.records.of(PAYMENTS).update(id, { status: choice === 'pay' ? 'approved' : 'open' })
    // Only the id is passed on, so the approval has to be in the records before this call.
    if (choice === 'pay') takeApproved(platform, id)
    return `/checkout/${choice === 'pay' ? 'success' : 'cancel'}?order_id=${subjectId}&token=${session}`
  }
  // The approval isn't stored on this path, so the capture gets a copy of the payment that is
  // marked as approved.
  if (isOpen && choice === 'pay' && provider === 'paypal')
    capturePayment(platform, { ...payment, status: 'approved' })
  else if (isOpen) settlePayment(platform, id, outcomeOf(choice))
  // The status is read afresh, because the one taken at the start is out of date after a capture
  // or settlement, and the result may differ from the choice.
  const { status: now } = platform.records.of(PAYMENTS).need(id)
  if (now === 'paid') return '/checkout/success'
  // Failed and held payments lead back to their own page, which now shows the closing text instead
  // of the actions.
  return now === 'cancelled' ? '/checkout/cancel' : `/api/outside/pay/${session}`
}

/** The stand-ins for the pages of the payment services: a person can pay, fail or walk away. */
export function paymentPages(api: FastifyInstance, platform: Platform) {
  api.get('/outside/pay/:session', ({ params: { session } }: PageRequest, reply) =>
    sendPage(platform, reply, needPayment(platform, session), session),
  )

  api.get('/outside/receipt/:session', ({ params: { session } }: PageRequest, reply) =>
    sendReceipt(reply, needPayment(platform, session)),
  )

  api.post('/outside/pay/:session/:choice', OPEN_TO_VISITORS, (request: PageRequest, reply) => {
    const { session, choice = '' } = request.params
    // Status 303 makes the browser fetch the next page with GET, so reloading that page doesn't
    // send the choice again.
    return reply.redirect(choose(platform, needPayment(platform, session), session, choice), 303)
  })
}
