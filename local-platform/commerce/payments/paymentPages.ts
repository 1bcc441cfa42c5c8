import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { formatMinorAmount } from '@/lib/money'
import { OPEN_TO_VISITORS } from '../../ground/http/openToVisitors'
import { sendOutsidePage } from '../../ground/http/outsidePage'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { capturePayment, needPayment, type Payment, PAYMENTS, settlePayment } from './payments'

type PageRequest = FastifyRequest<{ Params: { session: string; choice?: string } }>

const SERVICES = { stripe: 'Card payment', paypal: 'PayPal' }

const ENDED: Record<Exclude<Payment['status'], 'open' | 'approved'>, { title: string; text: string }> = {
  held: { title: 'Payment pending', text: 'This payment has not cleared yet. You can close this tab.' },
  paid: { title: 'Already paid', text: 'This payment is complete. You were charged once.' },
  failed: {
    title: 'Payment declined',
    text: 'Nothing was charged. Close this tab and try again in the event.',
  },
  cancelled: { title: 'Payment cancelled', text: 'Nothing was charged. You can close this tab.' },
}

function sendPage(reply: FastifyReply, payment: Stored<Payment>, session: string) {
  const { provider, status, payee, lines, amountMinor, currency } = payment
  const service = SERVICES[provider]
  if (status !== 'open' && status !== 'approved') return sendOutsidePage(reply, { service, ...ENDED[status] })
  const money = (minor: number) => formatMinorAmount(minor, currency, 'en-US')
  const action = (label: string, choice: string) => ({
    label,
    address: `/api/outside/pay/${session}/${choice}`,
  })
  return sendOutsidePage(reply, {
    service,
    title: `Pay ${payee}`,
    text: 'No real money moves here. Choose how this payment ends.',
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

/** Carries a choice out, and answers where the buyer goes next. */
function choose(platform: Platform, payment: Stored<Payment>, session: string, choice: string): string {
  const { id, provider, purpose, subjectId, status } = payment
  const isOpen = status === 'open' || status === 'approved'
  // The return page takes or drops the PayPal payment of an order; nobody would do so for other purposes.
  if (provider === 'paypal' && purpose === 'order' && isOpen && choice !== 'fail') {
    if (choice === 'pay') platform.records.of(PAYMENTS).update(id, { status: 'approved' })
    return `/checkout/${choice === 'pay' ? 'success' : 'cancel'}?order_id=${subjectId}&token=${session}`
  }
  if (isOpen && choice === 'pay' && provider === 'paypal')
    capturePayment(platform, { ...payment, status: 'approved' })
  else if (isOpen)
    settlePayment(platform, id, choice === 'pay' ? 'paid' : choice === 'fail' ? 'failed' : 'cancelled')
  const { status: now } = platform.records.of(PAYMENTS).need(id)
  if (now === 'paid') return '/checkout/success'
  return now === 'cancelled' ? '/checkout/cancel' : `/api/outside/pay/${session}`
}

/** The stand-ins for the pages of the payment services: a person can pay, fail or walk away. */
export function paymentPages(api: FastifyInstance, platform: Platform) {
  api.get('/outside/pay/:session', ({ params: { session } }: PageRequest, reply) =>
    sendPage(reply, needPayment(platform, session), session),
  )

  api.post('/outside/pay/:session/:choice', OPEN_TO_VISITORS, (request: PageRequest, reply) => {
    const { session, choice = '' } = request.params
    return reply.redirect(choose(platform, needPayment(platform, session), session, choice), 303)
  })
}
