import { cleanup, render, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { fakeApiAnswer, refusal } from '@/lib/testing/fakeApi'
import { ANSWER_LOST, commerceApi, orderInError } from './commerceApi'
import PartnerCheckoutReturn from './PartnerCheckoutReturn'
import { sanitizeRedirectUrl } from './sanitizeRedirectUrl'

afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

const order = { _id: 'o1', status: 'paid', paymentStatus: 'paid', total: 10 }
const refund = () =>
  commerceApi.refundOrder('o1', { amountMinor: 100, seenRefundedMinor: 0, requestKey: 'r1' })

it.each([
  ['another order', { success: true, data: { ...order, _id: 'o2' } }],
  ['a total as text', { success: true, data: { ...order, total: '10' } }],
  ['no word of success', { data: order }],
  ['the page of a proxy', new Response('Bad Gateway', { status: 502 })],
  ['no connection', () => Promise.reject(new TypeError('Failed to fetch'))],
])('calls a refund unconfirmed when the answer is %s', async (_, answer) => {
  fakeApiAnswer(answer)
  await expect(refund()).rejects.toThrow(ANSWER_LOST)
})

it('tells a refusal from that, with the order as it stands', async () => {
  fakeApiAnswer(refusal(409, { error: 'Stale', code: 'REFUND_STALE', data: order }))
  const failure: unknown = await refund().catch((error: unknown) => error)
  expect(failure).toMatchObject({ message: 'Stale', code: 'REFUND_STALE', status: 409 })
  expect(orderInError(failure)).toEqual(order)
})

it.each([
  ['success', 'paid', 'Payment received'],
  ['success', 'refunded', 'Refunded'],
  ['success', 'pending', 'Payment not completed'],
  // They have paid in another tab.
  ['cancel', 'paid', 'Payment received'],
  ['cancel', 'pending', 'Checkout cancelled'],
  ['success', 'refused', 'Payment not completed'],
  // They may have paid.
  ['success', 'unknown', 'Payment not confirmed yet'],
] as const)(
  'tells a buyer who comes back by "%s" of an order that is %s',
  async (outcome, paymentStatus, heading) => {
    const answers = { refused: refusal(409, { error: 'Too late' }), unknown: refusal(502) }
    fakeApiAnswer(
      paymentStatus === 'refused' || paymentStatus === 'unknown'
        ? answers[paymentStatus]
        : { success: true, data: { ...order, orderId: 'o1', paymentStatus } },
    )
    render(
      <MemoryRouter initialEntries={[`/checkout/${outcome}?order_id=o1&token=pp_1`]}>
        <PartnerCheckoutReturn outcome={outcome} />
      </MemoryRouter>,
    )
    expect(await screen.findByRole('heading', { name: heading })).toBeTruthy()
  },
)

it.each([
  ['example.com/thanks', 'https://example.com/thanks'],
  ['localhost:3000', 'https://localhost:3000'],
  ['/thanks', '/thanks'],
  ['thanks', 'thanks'],
  ['//evil.example', null],
  ['javascript:alert(1)', null],
  ['javascript:alert(document.cookie)', null],
  ['/\\evil.example', null],
  ['https://user:secret@example.com', null],
  ['ftp://example.com', null],
])('sends a viewer from "%s" to %s', (typed, address) => expect(sanitizeRedirectUrl(typed)).toBe(address))
