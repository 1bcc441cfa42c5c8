/*
 * Drives checkouts against scripted server answers under a faked clock, and checks the requests
 * sent, the step and progress shown, and the calls made on the meeting room. The tests that place
 * an order by hand start from atPayButton, which prices a cart, moves on to the details and
 * returns helpers that read back what was sent. They then submit, change a variable that their
 * routes read on each request, and advance the clock until the checkout has asked again. A page
 * load is played by building a second Checkout while sessionStorage stays as it was. The last
 * three tests render the whole stage instead and need real timers.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { recordOf } from '@protocol/fields'
import { createLive } from '@/lib/live/Live'
import { markLiveSession } from '@/lib/live/liveSession'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { DISCONNECTED } from '@/realtime/room/client/MeetingStateValue'
import { MeetingStateContext } from '@/realtime/room/MeetingStateContext'
import { readCheckout } from '../../records/selling/checkout'
import { UnfinishedForms } from '../UnfinishedForms'
import { shownRun } from './after-purchase/shownRun'
import { Cart } from './Cart'
import { Checkout } from './Checkout'
import CheckoutStage from './CheckoutStage'
import { openOrderMemory } from './orderMemory'
import { ConfirmationStep } from './panel/ConfirmationStep'
import { unfinishedCheckout } from './unfinishedCheckout'

const PUBLIC = '/commerce/public'
/**
 * The answer to a started order. Tests spread it and set checkoutUrl to undefined where the order
 * has no payment page; orderId and sessionId come back later as o1 and s1.
 */
const STARTED = {
  orderId: 'o1',
  orderNumber: '1001',
  sessionId: 's1',
  checkoutUrl: 'https://pay.example.com/1',
}
/**
 * What the stubbed open returns. This one object serves the whole file, so its mocks and its
 * closed flag must be reset before each test. It shares the page's own sessionStorage, as a tab
 * opened by the page would start with a copy of it.
 */
const tab = {
  closed: false,
  close: vi.fn(),
  location: { replace: vi.fn() },
  document: document.implementation.createHTMLDocument(),
  sessionStorage,
}

beforeEach(() => {
  vi.useFakeTimers()
  // Empties the call lists of the tab's mocks, which outlive a test; counts such as "closed once"
  // would otherwise add up over the file.
  vi.clearAllMocks()
  // The tests share the buyer Gus and the order o1, so an order stored by one test could turn up
  // in the next.
  sessionStorage.clear()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.stubGlobal('open', () => tab)
  tab.closed = false
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/** A buyer at the pay button of a checkout with one way to pay. */
async function atPayButton(method: object, routes: Parameters<typeof fakeApi>[0], more = {}) {
  // The routes are spread after the default quote of 10 USD, so a test that brings its own quote
  // route replaces it. The array returned here collects the requests that asked reads later.
  const sent = fakeApi({
    [`POST ${PUBLIC}/quote`]: () => ({ data: { total: 10, currency: 'USD', items: [] } }),
    ...routes,
  })
  // The fields in more come last and can replace paymentMethods as a whole, not just add to it.
  // The sale makes this a real checkout whose prices come from the server; the tests without one
  // work as a preview.
  const offer = {
    checkout: readCheckout({ paymentMethods: [{ ...method, enabled: true }], ...more }),
    sale: { elementId: 'e1', eventId: 'r1' },
  }
  // Two calls share neither a Checkout nor a memory object. An order that the second one knows
  // must therefore have been kept outside both.
  const open = () => new Checkout(offer, { name: 'Gus', email: 'gus@example.com' }, openOrderMemory('Gus'))
  const checkout = open()
  // The same room serves the pages opened anew as well, so call counts on its mocks add up over
  // reloads. That is how the tests can tell that something ran once in total.
  const room = { participantId: 'p1', bindOrder: vi.fn(), notifyHost: vi.fn(), awaitBreakout: vi.fn() }
  const close = checkout.open(room)
  // The quote has to be in before the buyer moves on, because the order sends along the total that
  // they were shown.
  await checkout.cart.askForQuote()
  checkout.goTo('details')
  return {
    checkout,
    room,
    close,
    /** As the page has it that is loaded anew. */
    openAnew() {
      // The earlier checkout is neither closed nor stopped by this. A test in which the old page
      // is gone has to call stopFollowing on its order first.
      const anew = open()
      anew.open(room)
      return anew
    },
    // Matches any part of the path and keeps the order of sending, so 'create-' finds both kinds
    // of order request. For status requests mainly the length is of use, as it counts how often
    // the server was asked.
    asked: (name: string) => sent.filter(({ path }) => path.includes(name)).map(({ body }) => recordOf(body)),
    // Looks the order up afresh on each call, so it follows a change of order and gives undefined
    // while there is none.
    progress: () => checkout.state.get().order?.state.get().progress.at,
  }
}

it('does not call an unrecorded order placed, and tries again under the same key', async () => {
  // Three answers for four submits: each request takes one off the list, so the fourth submit must
  // get by without sending anything.
  const answers = [
    () => Promise.reject(new TypeError('Failed to fetch')),
    () => refusal(500, { message: 'Down' }),
    () => ({ data: STARTED }),
  ]
  const { checkout, room, asked, progress } = await atPayButton(
    { type: 'manual' },
    { [`POST ${PUBLIC}/create-manual-order`]: () => answers.shift()!() },
  )
  // A failed fetch leaves open whether the order was recorded, hence 'unconfirmed'; a 500 is an
  // answer, hence 'refused'. The third try succeeds, and the fourth submit finds the order pending
  // and leaves it so.
  for (const expected of ['unconfirmed', 'refused', 'pending', 'pending']) {
    await checkout.submitCheckoutPayment()
    expect(progress()).toBe(expected)
  }
  // One key for all three requests lets a server recognise a repeat of an order whose answer got
  // lost. The room learns of the order once, when an order id has come back.
  const keys = asked('manual-order').map(({ requestId }) => requestId)
  expect(keys).toEqual([expect.any(String), keys[0], keys[0]])
  expect(room.bindOrder.mock.calls).toEqual([['o1']])
})

// Each row gives the server's answer, the step the buyer ends on and the error shown. The first
// answer is a success whose address is no web page, and it counts as a failure. A changed price
// leads back to the cart, where the buyer can see it; the other two stay at the details.
it.each([
  [
    { data: { ...STARTED, checkoutUrl: 'javascript:alert(1)' } },
    'details',
    /Failed to create checkout session/,
  ],
  [refusal(409, { code: 'CHECKOUT_PRICE_CHANGED', message: 'New price' }), 'cart', /New price/],
  [refusal(400, { message: 'STRIPE_NOT_CONNECTED' }), 'details', /The host needs to connect/],
])('closes the waiting tab when no payment page comes (%#)', async (answer, step, error) => {
  const { checkout, room } = await atPayButton(
    { type: 'stripe' },
    { [`POST ${PUBLIC}/create-checkout-session`]: () => answer },
  )
  await checkout.submitCheckoutPayment()
  expect(checkout.state.get()).toMatchObject({ step, order: null, error: expect.stringMatching(error) })
  // The tab is opened before the answer is there, since browsers tend to block a window that is
  // opened long after the click. When no page follows, it must be closed once, sent nowhere, and
  // no order bound to the room.
  expect([tab.close, tab.location.replace, room.bindOrder].map(({ mock }) => mock.calls.length)).toEqual([
    1, 0, 0,
  ])
})

it('asks for no payment when there is nothing to pay', async () => {
  // The method is a card, yet the total of 0 sends the order to the manual route. No route for a
  // checkout session is given.
  const { checkout, asked, progress } = await atPayButton(
    { type: 'stripe' },
    {
      [`POST ${PUBLIC}/quote`]: () => ({ data: { total: 0, currency: 'USD', items: [], notice: 'By card' } }),
      [`POST ${PUBLIC}/create-manual-order`]: () => ({ data: { ...STARTED, checkoutUrl: undefined } }),
      [`GET ${PUBLIC}/orders/o1/payment-status`]: () => ({
        data: { orderId: 'o1', paymentStatus: 'paid', items: [] },
      }),
    },
  )
  await checkout.submitCheckoutPayment()
  // Advancing by nothing still lets waiting promises and due timers run, so the first status
  // answer is in before progress is read.
  await vi.advanceTimersByTimeAsync(0)
  // One create request in all, and no tab that had to be closed again.
  expect([progress(), asked('create-').length, tab.close.mock.calls.length]).toEqual(['paid', 1, 0])
  expect(checkout.state.get().order?.bill?.quote?.notice, 'no card is charged').toBeUndefined()
})

it('names the unpaid order that a buyer leaves for another, so that they pay only one', async () => {
  const { checkout, asked } = await atPayButton(
    { type: 'stripe' },
    {
      [`POST ${PUBLIC}/create-checkout-session`]: () => ({ data: STARTED }),
      [`GET ${PUBLIC}/orders/o1/payment-status`]: () => ({
        data: { orderId: 'o1', paymentStatus: 'pending' },
      }),
    },
  )
  await checkout.submitCheckoutPayment()
  // Going back while the payment is pending does not end the first order: the buyer could still
  // pay it in the other tab.
  checkout.goTo('details')
  await checkout.submitCheckoutPayment()
  const [first, second] = asked('create-checkout-session')
  expect(first).not.toHaveProperty('replaces')
  // Both requests carry the same key, and only the second names what it replaces, with the o1 and
  // s1 that the first answer returned.
  expect(second).toMatchObject({ requestId: first?.requestId, replaces: { orderId: 'o1', session: 's1' } })
})

it("shows each step at once in the preview of the host's editor", () => {
  // With no sale, buyer or order memory this is a preview. The step must change within the call,
  // without waiting for a quote.
  const preview = new Checkout({ checkout: readCheckout({}) })
  preview.goTo('details')
  expect(preview.state.get().step).toBe('details')
})

// The second column selects what the buyer does before the payment arrives: nothing more, a second
// submit, or closing the panel for 20 seconds and opening it again.
it.each([
  ['is back at the cart', ''],
  ['has ordered the same again', 'orders'],
  ['has closed the panel for a while', 'closes'],
])('shows a payment that was made on an earlier page to a buyer who %s', async (_, then) => {
  // The route reads this variable on each request, so assigning it later changes what the next
  // status request is told.
  let paymentStatus = 'pending'
  const { checkout, room, close, openAnew, progress } = await atPayButton(
    { type: 'stripe' },
    {
      [`POST ${PUBLIC}/create-checkout-session`]: () => ({ data: STARTED }),
      [`GET ${PUBLIC}/orders/o1/payment-status`]: () => ({
        data: { orderId: 'o1', paymentStatus, status: paymentStatus, items: [] },
      }),
    },
  )
  await checkout.submitCheckoutPayment()
  checkout.goTo('cart')
  if (then === 'orders') await checkout.submitCheckoutPayment()
  if (then === 'closes') {
    close()
    await vi.advanceTimersByTimeAsync(20_000)
    checkout.open(room)
  }
  // Forgets the calls made while the order was pending, so that the count below covers only what
  // the payment sets off.
  room.bindOrder.mockClear()
  paymentStatus = 'paid'
  await vi.advanceTimersByTimeAsync(20_000)
  // The buyer was at the cart or away. The arriving payment alone must bring the confirmation up.
  expect([checkout.state.get().step, progress()]).toEqual(['confirmation', 'paid'])
  expect(room.bindOrder, 'what follows the payment runs once').toHaveBeenCalledOnce()
  // The new page is read without advancing the clock, so 'paid' has to come from what was stored
  // and not from a fresh status answer.
  expect(openAnew().state.get().order?.state.get().progress.at).toBe('paid')
})

it('does not ask a buyer to pay again whose payment PayPal still holds, and waits on for it', async () => {
  // A pending order that already has a capture id is one whose money is on its way. That id is
  // what sets 'held' apart from a plain 'pending'.
  const order = {
    orderId: 'o1',
    paymentStatus: 'pending',
    status: 'pending',
    paypalCaptureId: 'c1',
    items: [],
  }
  const { checkout, progress } = await atPayButton(
    { type: 'stripe' },
    {
      [`POST ${PUBLIC}/create-checkout-session`]: () => ({ data: STARTED }),
      [`GET ${PUBLIC}/orders/o1/payment-status`]: () => ({ data: order }),
    },
  )
  await checkout.submitCheckoutPayment()
  await vi.advanceTimersByTimeAsync(7_000)
  expect(progress()).toBe('held')
  // The route returns this same object, so the change reaches the next answer. Only paymentStatus
  // changes while status stays 'pending', so progress must go by the former.
  order.paymentStatus = 'paid'
  await vi.advanceTimersByTimeAsync(7_000)
  expect(progress()).toBe('paid')
})

it("records one order however often the host's own link is opened", async () => {
  // A PayPal method with its own checkoutUrl leads to the host's link, so the order is recorded
  // through the manual route and no session is created.
  const method = { type: 'paypal', config: { checkoutUrl: 'https://pay.example.com/own' } }
  const { checkout, asked } = await atPayButton(method, {
    [`POST ${PUBLIC}/create-manual-order`]: () => ({ data: STARTED }),
  })
  await checkout.submitCheckoutPayment()
  await checkout.submitCheckoutPayment()
  // The second submit may open the link again but must not record a second order. The buyer also
  // stays at the details and does not move to a confirmation.
  expect(asked('manual-order')).toHaveLength(1)
  expect(checkout.state.get().step).toBe('details')
})

it("opens the host's link as it is now, not as it was when the checkout went on stage", async () => {
  const linkTo = (checkoutUrl: string) => ({ type: 'paypal', enabled: true, config: { checkoutUrl } })
  // The offer holds the outdated link and the quote brings the current one, so the methods of the
  // quote must win over those the checkout began with.
  const { checkout } = await atPayButton(linkTo('https://pay.example.com/wrong'), {
    [`POST ${PUBLIC}/quote`]: () => ({
      data: {
        total: 10,
        currency: 'USD',
        items: [],
        paymentMethods: [linkTo('https://pay.example.com/right')],
      },
    }),
    [`POST ${PUBLIC}/create-manual-order`]: () => ({ data: STARTED }),
  })
  await checkout.submitCheckoutPayment()
  // The answer to the order has an address of its own, ending in /1. The tab goes to the host's
  // link all the same, and just once.
  expect(tab.location.replace.mock.calls).toEqual([['https://pay.example.com/right']])
})

it('takes another order from a buyer who has yet to pay the host for the last one', async () => {
  const { checkout, asked } = await atPayButton(
    { type: 'manual' },
    {
      [`POST ${PUBLIC}/create-manual-order`]: () => ({ data: { ...STARTED, checkoutUrl: undefined } }),
      [`GET ${PUBLIC}/orders/o1/payment-status`]: () => ({
        data: { orderId: 'o1', paymentStatus: 'pending' },
      }),
    },
  )
  await checkout.submitCheckoutPayment()
  render(<ConfirmationStep checkout={checkout} order={checkout.state.get().order!} />)
  // Unlike going back from an unpaid card payment, this asks for a further order, so the next
  // submit needs a new key.
  fireEvent.click(screen.getByRole('button', { name: 'Order again' }))
  cleanup()
  await checkout.submitCheckoutPayment()
  // Two different keys give a set of 2. A repeated key would leave 1 and could be taken for a
  // retry of the first order.
  expect(new Set(asked('manual-order').map(({ requestId }) => requestId)).size).toBe(2)
})

it('tells a buyer not to pay a host who has been disabled, and asks anew what their shop offers', async () => {
  // Returned by reference from the status route, so the change made further down shows in the next
  // answer.
  const order = { orderId: 'o1', paymentStatus: 'pending', status: 'pending', isShopClosed: false }
  let isGone = false
  const { checkout } = await atPayButton(
    { type: 'manual' },
    {
      [`POST ${PUBLIC}/quote`]: () =>
        isGone ? refusal(404, { message: 'Gone' }) : { data: { total: 10, currency: 'USD', items: [] } },
      [`POST ${PUBLIC}/create-manual-order`]: () => ({ data: { ...STARTED, checkoutUrl: undefined } }),
      [`GET ${PUBLIC}/orders/o1/payment-status`]: () => ({ data: order }),
    },
  )
  await checkout.submitCheckoutPayment()
  render(<ConfirmationStep checkout={checkout} order={checkout.state.get().order!} />)
  expect(screen.getByText(/You pay the host directly/)).toBeTruthy()
  Object.assign(order, { isShopClosed: true })
  isGone = true
  // Four seconds are enough for another status request. The act wrapper lets React render the new
  // state before the text is looked up.
  await act(() => vi.advanceTimersByTimeAsync(4_000))
  expect(screen.getByText(/Please don’t pay/)).toBeTruthy()
  cleanup()
  // Returning to the cart must ask for the price again. The route now refuses, so the cart reports
  // a failure and does not go on showing the quote of 10.
  checkout.goTo('cart')
  await vi.advanceTimersByTimeAsync(0)
  expect(checkout.cart.state.get()).toMatchObject({ pricing: 'failed', error: 'Gone' })
})

it('runs the actions once, after the payment, also when panel and tab have closed', async () => {
  let paymentStatus = 'pending'
  const items = [
    { name: 'Guide', type: 'digital', download_url: 'https://example.com/a' },
    { name: 'Call', type: 'digital' },
  ]
  const routes = {
    [`POST ${PUBLIC}/create-checkout-session`]: () => ({ data: STARTED }),
    [`GET ${PUBLIC}/orders/o1/payment-status`]: () => ({
      data: { orderId: 'o1', paymentStatus, customer_email: 'gus@example.com', items },
    }),
    'POST /integrations/send-email': () => ({ success: true }),
  }
  // The five actions end differently here: crm_tag and move_to_breakout are reported to the host
  // as failures, and the other three are not.
  const kinds = ['grant_access', 'crm_tag', 'send_email', 'deliver_digital', 'move_to_breakout']
  const { checkout, room, close, asked } = await atPayButton({ type: 'stripe' }, routes, {
    automationEnabled: true,
    automationConfig: { actions: kinds.map((type) => ({ type })) },
  })
  const message = 'They only watch.'
  // Makes the breakout action fail with a message meant for reading, which must reach the host as
  // it stands.
  room.awaitBreakout.mockRejectedValue(Object.assign(new Error(message), { code: 'NOT_POSSIBLE_HERE' }))
  // Both submits start before either has an answer, like a double click. Only one session may be
  // requested, as the single entry checked below shows.
  await Promise.all([checkout.submitCheckoutPayment(), checkout.submitCheckoutPayment()])
  close()
  // The return page cuts the tab off before it has taken the money.
  tab.closed = true
  await vi.advanceTimersByTimeAsync(7_000)
  // While the payment is pending nothing may be announced, even though the panel and the tab are
  // both closed.
  expect(room.notifyHost).not.toHaveBeenCalled()

  paymentStatus = 'paid'
  await vi.advanceTimersByTimeAsync(60_000)
  expect(asked('checkout-session')).toMatchObject([{ expectedTotal: 10, expectedCurrency: 'USD' }])
  // Four requests in 67 seconds of faked time. The number stays this low because the asking stops
  // once the order is paid.
  expect(asked('payment-status')).toHaveLength(4)
  // There is one letter although send_email and deliver_digital are both among the actions. A
  // second entry would mean that the buyer gets two mails.
  expect(asked('send-email')).toEqual([{ orderId: 'o1', session: 's1', letter: 'receipt' }])
  // 'Call' is digital too but has no download_url, so only 'Guide' is listed. The run is read from
  // shownRun because the panel that started it is closed.
  expect(shownRun.get()?.state.get().downloads).toEqual([{ name: 'Guide', url: 'https://example.com/a' }])
  // Array lengths must match here, so the host hears exactly two things: the purchase, and one
  // report that gathers both failures.
  expect(room.notifyHost.mock.calls).toMatchObject([
    ['o1', { type: 'purchase', product: 'Guide' }],
    ['o1', { type: 'automation_unavailable', failures: [{ type: 'crm_tag' }, { message }] }],
  ])
})

it('leads to the payment page by a link where a browser opens no window, as those inside other apps', async () => {
  // A browser that blocks a window returns null from open, so there is no tab to send to the
  // payment page.
  vi.stubGlobal('open', () => null)
  const leave = markLiveSession()
  const { checkout } = await atPayButton(
    { type: 'stripe' },
    {
      [`POST ${PUBLIC}/create-checkout-session`]: () => ({ data: STARTED }),
      [`GET ${PUBLIC}/orders/o1/payment-status`]: () => ({
        data: { orderId: 'o1', paymentStatus: 'pending' },
      }),
    },
  )
  await checkout.submitCheckoutPayment()
  render(<ConfirmationStep checkout={checkout} order={checkout.state.get().order!} />)
  const link = (name: string) => screen.getByRole<HTMLAnchorElement>('link', { name })
  expect(link('Open secure checkout').href).toBe(STARTED.checkoutUrl)
  // The click changes the label but not the address, so a buyer who comes back unpaid can still
  // reach the same page.
  fireEvent.click(link('Open secure checkout'))
  expect(link('Reopen secure checkout').href).toBe(STARTED.checkoutUrl)
  // The link is the normal way in such a browser, so no complaint about a window may appear beside
  // it.
  expect(screen.queryByText(/could not open/)).toBeNull()
  cleanup()
  leave()
})

it('asks nobody to pay again whose phone has dropped the page meanwhile, and runs the actions once', async () => {
  let paymentStatus = 'pending'
  const { checkout, room, openAnew } = await atPayButton(
    { type: 'stripe' },
    {
      [`POST ${PUBLIC}/create-checkout-session`]: () => ({ data: STARTED }),
      [`GET ${PUBLIC}/orders/o1/payment-status`]: () => ({
        data: { orderId: 'o1', paymentStatus, items: [] },
      }),
    },
  )
  await checkout.submitCheckoutPayment()
  // Plays the page that was dropped: the first checkout asks no more, so only the pages opened
  // later can notice the payment.
  checkout.state.get().order?.stopFollowing()
  const atOf = ({ state }: Checkout) => state.get().order?.state.get().progress.at

  const second = openAnew()
  await vi.advanceTimersByTimeAsync(0)
  // Order and step are back from storage, and the payment is still open. Nothing has asked the
  // buyer to start again.
  expect([second.state.get().step, atOf(second)]).toEqual(['confirmation', 'pending'])
  paymentStatus = 'paid'
  await vi.advanceTimersByTimeAsync(4_000)
  expect(atOf(second)).toBe('paid')
  const third = openAnew()
  // The third page shows 'paid' before the clock moves, because the second one has stored it.
  expect(atOf(third)).toBe('paid')
  const openNextPage = vi.fn()
  third.state.get().order?.leadOn(openNextPage)
  await vi.advanceTimersByTimeAsync(4_000)
  // The host is told once over three pages that share the room mock. The third page found the
  // payment already made, so it must not lead the buyer on to a next page again.
  expect([room.notifyHost, openNextPage].map(({ mock }) => mock.calls.length)).toEqual([1, 0])
  // Leaving a paid order for the cart forgets it, so the page after that begins with no order. A
  // pending one, by contrast, is followed further from the cart.
  third.goTo('cart')
  expect(openAnew().state.get()).toMatchObject({ step: 'cart', order: null })
})

it('offers no second payment after a reload until the server has said that the first has not come', async () => {
  let isOnline = false
  const { checkout, openAnew } = await atPayButton(
    { type: 'stripe' },
    {
      [`POST ${PUBLIC}/create-checkout-session`]: () => ({ data: STARTED }),
      [`GET ${PUBLIC}/orders/o1/payment-status`]: () => {
        // Throws what a browser's fetch throws without a connection, so the checkout learns
        // nothing about the payment.
        if (!isOnline) throw new TypeError('Failed to fetch')
        return { data: { orderId: 'o1', paymentStatus: 'pending' } }
      },
    },
  )
  await checkout.submitCheckoutPayment()
  checkout.state.get().order?.stopFollowing()
  const anew = openAnew()
  render(<ConfirmationStep checkout={anew} order={anew.state.get().order!} />)
  // This button is the way to a second payment. It may appear only after a status answer, since
  // silence could hide a payment that has come.
  const isOffered = () => screen.queryByRole('button', { name: 'Back to cart' }) !== null
  await act(() => vi.advanceTimersByTimeAsync(4_000))
  expect(isOffered()).toBe(false)
  isOnline = true
  // Long enough for a later attempt to get through. Its 'pending' is the server's word that no
  // money has come, and that permits the way back.
  await act(() => vi.advanceTimersByTimeAsync(30_000))
  expect(isOffered()).toBe(true)
  cleanup()
})

it('still shows an order after a reload whose buyer pays the host directly', async () => {
  const { checkout, openAnew } = await atPayButton(
    { type: 'manual' },
    {
      [`POST ${PUBLIC}/create-manual-order`]: () => ({ data: { ...STARTED, checkoutUrl: undefined } }),
      [`GET ${PUBLIC}/orders/o1/payment-status`]: () => ({
        data: { orderId: 'o1', paymentStatus: 'pending' },
      }),
    },
  )
  await checkout.submitCheckoutPayment()
  const anew = openAnew()
  render(<ConfirmationStep checkout={anew} order={anew.state.get().order!} />)
  expect(screen.getByText(/You pay the host directly/)).toBeTruthy()
  // Ordering again also clears the stored order, so that a further reload opens the cart and does
  // not bring back the old order.
  fireEvent.click(screen.getByRole('button', { name: 'Order again' }))
  cleanup()
  expect(openAnew().state.get()).toMatchObject({ step: 'cart', order: null })
})

it('tells a buyer whose card still stands there that the order was refunded', async () => {
  let order = { orderId: 'o1', status: 'paid', paymentStatus: 'paid', items: [] }
  const { checkout, progress } = await atPayButton(
    { type: 'stripe' },
    {
      [`POST ${PUBLIC}/create-checkout-session`]: () => ({ data: STARTED }),
      [`GET ${PUBLIC}/orders/o1/payment-status`]: () => ({ data: order }),
    },
  )
  await checkout.submitCheckoutPayment()
  await vi.advanceTimersByTimeAsync(4_000)
  expect(progress()).toBe('paid')
  // The route reads the variable anew, so a replaced object is returned from the next request on.
  order = { ...order, status: 'refunded', paymentStatus: 'refunded' }
  // A paid order is no longer asked about by the clock. Coming back to the window has to trigger
  // the request, which is why advancing by nothing is enough here.
  window.dispatchEvent(new Event('focus'))
  await vi.advanceTimersByTimeAsync(0)
  expect(progress()).toBe('refunded')
})

it('offers no way to pay that is closed, unless there is no other', async () => {
  // With takesCards false, Stripe cannot be used. PayPal is available according to the server, but
  // the host's own settings for it still count.
  const quote = { total: 10, currency: 'USD', items: [], takesCards: false }
  const routes = {
    [`POST ${PUBLIC}/quote`]: () => ({ data: quote }),
    [`GET ${PUBLIC}/payment-availability`]: () => ({ data: { paypal: true } }),
  }
  const stripe = { type: 'stripe', enabled: true }
  const manual = { type: 'manual', enabled: true }
  const payPal = (config = {}) => ({ type: 'paypal', enabled: true, config })
  // Stripe alone stays, since an empty list would leave no way to pay. With others present it
  // goes, and so does PayPal without any settings. Once PayPal has an email address, both it and
  // manual remain, in their given order.
  const cases = [
    [[stripe], ['stripe']],
    [[stripe, payPal(), manual], ['manual']],
    [
      [stripe, payPal({ paypal_email: 'shop@example.com' }), manual],
      ['paypal', 'manual'],
    ],
  ] as const
  for (const [paymentMethods, expected] of cases) {
    // The method passed first has no effect, because paymentMethods in the last argument replaces
    // the list built from it.
    const { checkout } = await atPayButton({}, routes, { paymentMethods })
    expect(checkout.methods.map(({ type }) => type)).toEqual(expected)
  }
})

it('orders at no price, and no product, that the host has changed while the buyer was typing', async () => {
  const line = { id: 'line', name: 'Red mug' }
  const quote = { total: 10, currency: 'USD', items: [line] }
  const { checkout, asked } = await atPayButton(
    { type: 'manual' },
    {
      [`POST ${PUBLIC}/quote`]: () => ({ data: quote }),
      [`POST ${PUBLIC}/create-manual-order`]: () =>
        refusal(409, { code: 'CHECKOUT_PRICE_CHANGED', message: 'Changed' }),
    },
    { products: [{ id: 'line', name: 'A name that the catalog had earlier' }] },
  )
  // The buyer is already at the details and has seen 10 USD for a red mug. From here on the server
  // quotes 100 for a blue one.
  quote.total = 100
  quote.items = [{ ...line, name: 'Blue mug' }]
  // Taking the same offer again makes the cart ask for a new quote, which arrives while the buyer
  // is still at the details.
  checkout.cart.take(checkout.cart.state.get().offer)
  await vi.advanceTimersByTimeAsync(0)
  await checkout.submitCheckoutPayment()
  // The order must state what the buyer saw: 10 and 'Red mug'. Neither the later quote nor the
  // older catalog name may slip in, or the server could not notice the difference and refuse.
  expect(asked('manual-order')).toMatchObject([{ expectedTotal: 10, expectedNames: { line: 'Red mug' } }])
  expect(checkout.state.get()).toMatchObject({ step: 'cart', error: 'Changed' })
})

it('takes away the tick of a box that the host has changed, and keeps the other answers', async () => {
  // The placeholder holds the words that the buyer agrees to, so a tick is valid only for the text
  // it was given to. Only 'terms' gets a new text here.
  const formWith = (placeholder: string) => ({
    formFields: [
      { name: 'note', type: 'text', label: 'Note' },
      { name: 'terms', type: 'checkbox', label: 'Terms', placeholder },
      { name: 'news', type: 'checkbox', label: 'News' },
    ],
  })
  const { checkout } = await atPayButton({ type: 'manual' }, {}, formWith('I can return it.'))
  const answers = { note: 'Blue', terms: true, news: true }
  for (const [name, value] of Object.entries(answers)) checkout.answer(name, value)
  checkout.take({ checkout: readCheckout(formWith('I can’t return it.')) })
  // Leaves out just the tick for 'terms'. The note, the unchanged 'news' box and the name and
  // email from the start must survive the new form.
  const { terms: _, ...kept } = answers
  expect(checkout.state.get().answers).toEqual({ name: 'Gus', email: 'gus@example.com', ...kept })
})

it.each([
  ['stripe', 'create-checkout-session'],
  ['manual', 'create-manual-order'],
])('leads a buyer whose discount code has ended back to the cart (%s)', async (type, path) => {
  let isOver = false
  const refused = () => refusal(400, { code: 'DISCOUNT_REFUSED', message: 'Invalid discount code' })
  const { checkout } = await atPayButton(
    { type },
    {
      // With the code the total is 9 and without it 10. Once the offer is over, a quote with the
      // code is refused, and one without it still works.
      [`POST ${PUBLIC}/quote`]: ({ body }) => {
        const { discountCode } = recordOf(body)
        if (isOver && discountCode) return refused()
        return { data: { total: discountCode ? 9 : 10, currency: 'USD', items: [], discountCode } }
      },
      [`POST ${PUBLIC}/${path}`]: refused,
    },
  )
  await checkout.cart.applyDiscountCode('LIVE')
  isOver = true
  await checkout.submitCheckoutPayment()
  // The submit ends with the refusal; the new quote without the code arrives only after this.
  await vi.advanceTimersByTimeAsync(0)
  // The checkout itself shows no error. The reason stands with the discount field, the code is
  // gone, and the total is back from 9 to 10.
  expect(checkout.state.get()).toMatchObject({ step: 'cart', error: null })
  expect(checkout.cart.state.get()).toMatchObject({
    discountCode: '',
    discountError: 'Invalid discount code',
    quote: { total: 10 },
  })
})

it('adds up no two currencies in a preview', async () => {
  const products = [
    { id: 'a', price: 10, currency: 'USD' },
    { id: 'b', price: 10, currency: 'EUR' },
  ]
  // A preview adds up its prices without a server. 10 USD and 10 EUR must not become 20 of either,
  // so pricing fails and leaves no quote.
  const { cart } = new Checkout({ checkout: readCheckout({ products }) })
  await cart.askForQuote()
  expect(cart.state.get()).toMatchObject({ pricing: 'failed', quote: null })
})

it('shows what products cost now, also when they cannot be paid together', async () => {
  const items = [{ id: 'a', price: 34, currency: 'EUR' }]
  fakeApi({ [`POST ${PUBLIC}/quote`]: () => refusal(400, { message: 'Other currencies', items }) })
  const products = [
    { id: 'a', price: 30 },
    { id: 'b', price: 10 },
  ]
  const sale = { elementId: 'e1', eventId: 'r1' }
  const cart = new Cart({ checkout: readCheckout({ products }), sale })
  await cart.askForQuote()
  // The refusal still brings the current price of 'a', so 34 EUR replaces 30. It does not mention
  // 'b', which keeps its 10 and counts as USD although its product names no currency.
  expect(cart.offered).toMatchObject([items[0], { price: 10, currency: 'USD' }])
})

// Without a sale the page itself checks the code, and with one the server does. Both must lead to
// the same words.
it.each([
  ['the page', undefined],
  ['the server', { elementId: 'e1', eventId: 'r1' }],
])('a code that %s refuses says what the cart lacks, with the amount', async (_, sale) => {
  const words = { text: 'Minimum purchase of {amount} required', vars: { amount: '$60' } }
  fakeApi({ [`POST ${PUBLIC}/quote`]: () => refusal(400, { message: 'Too little', details: words }) })
  // One item at 20 stays below the minimum of 60, so the page has to refuse the code and name $60
  // as the amount.
  const checkout = readCheckout({
    products: [{ price: 20, quantity: 1 }],
    pricing: { discountCodesEnabled: true },
    discount_codes: [{ code: 'BIG', value: 5, minPurchase: 60 }],
  })
  const cart = new Cart({ checkout, sale })
  await cart.applyDiscountCode('BIG')
  // The text keeps its {amount} placeholder and the value travels beside it. From the server,
  // these details take precedence over the plain message 'Too little'.
  expect(cart.state.get().discountError).toEqual(words)
})

it('keeps the order that somebody is filling in for the page after the session', async () => {
  // The findBy queries and waitFor look again on timers, which would stand still under the faked
  // clock.
  vi.useRealTimers()
  fakeApi({ [`POST ${PUBLIC}/quote`]: () => ({ data: { total: 10, currency: 'USD', items: [] } }) })
  const element = { id: 'late', type: 'checkout', data: { products: [{ id: 'a', name: 'Mug', price: 10 }] } }
  const stage = {
    view: 'attendee',
    isPlaybackAuthority: false,
    room: { key: 'demo', recordId: null },
    person: { participantId: 'gus', userId: null, name: 'Gus', email: '' },
    actions: { bindOrder: () => {} },
  } as const
  const showOnStage = () => render(<CheckoutStage element={element} isStaged={false} stage={stage} />)
  const stageView = showOnStage()
  fireEvent.click(await screen.findByRole('button', { name: 'Continue to payment' }))
  fireEvent.change(screen.getByLabelText(/^Email/), { target: { value: 'gus@example.com' } })
  // Taking the stage down hands the half-filled form on, and the exit page rendered next must show
  // the address that was typed.
  stageView.unmount()
  const exitPage = render(<UnfinishedForms isOffered />)
  expect((await screen.findByLabelText<HTMLInputElement>(/^Email/)).value).toBe('gus@example.com')
  fireEvent.click(screen.getByRole('button', { name: 'Close checkout' }))
  // The panel has only just loaded, and React may follow the press a moment later.
  await waitFor(() => expect(screen.queryByLabelText(/^Email/)).toBeNull())

  // Somebody who has left before the end must not find it after another session.
  showOnStage().unmount()
  expect(unfinishedCheckout.get()).not.toBeNull()
  // Where the forms are not offered, mounting and unmounting this component has to discard what
  // was kept.
  render(<UnfinishedForms isOffered={false} />).unmount()
  expect(unfinishedCheckout.get()).toBeNull()
  // Nor may the next person at the same computer, who comes in from the exit page.
  exitPage.unmount()
  showOnStage()
  fireEvent.click(await screen.findByRole('button', { name: 'Continue to payment' }))
  // The person on this stage has no email of their own, so anything but an empty field would be
  // the address typed earlier.
  expect(screen.getByLabelText<HTMLInputElement>(/^Email/).value).toBe('')
})

it('shows an order again in its session, and begins the next one with the offer', async () => {
  // The test before ends with its stage still rendered, and its buttons could be found by the
  // queries here.
  cleanup()
  vi.useRealTimers()
  fakeApi({
    [`POST ${PUBLIC}/quote`]: () => ({ data: { total: 10, currency: 'USD', items: [] } }),
    [`POST ${PUBLIC}/create-manual-order`]: () => ({ data: { ...STARTED, checkoutUrl: undefined } }),
    [`GET ${PUBLIC}/orders/o1/payment-status`]: () => ({ data: { orderId: 'o1', paymentStatus: 'pending' } }),
  })
  const data = { products: [{ id: 'a', name: 'Mug', price: 10 }] }
  const stage = {
    view: 'attendee',
    isPlaybackAuthority: false,
    room: { key: 'weekly', recordId: null },
    person: { participantId: 'gus', userId: null, name: 'Gus', email: 'gus@example.com' },
    actions: { bindOrder: () => {} },
  } as const
  // Only the session id differs between calls; room, element and person stay the same. The cast is
  // needed because the snapshot holds nothing but that id.
  const showIn = (sessionId: string) =>
    render(
      <MeetingStateContext value={createLive({ ...DISCONNECTED.get(), snapshot: { sessionId } }) as never}>
        <CheckoutStage element={{ id: 'give', type: 'checkout', data }} isStaged={false} stage={stage} />
      </MeetingStateContext>,
    )
  const first = showIn('monday')
  fireEvent.click(await screen.findByRole('button', { name: 'Continue to payment' }))
  fireEvent.click(await screen.findByRole('button', { name: /^Place order/ }))
  await screen.findByText(/You pay the host directly/)
  first.unmount()
  // Leaving by the exit page, or a reload, leaves only what the tab has stored.
  render(<UnfinishedForms isOffered={false} />).unmount()
  const again = showIn('monday')
  await screen.findByText(/You pay the host directly/)
  again.unmount()
  // The order belongs to Monday's session. On Tuesday the same buyer must meet the offer again,
  // although the order is still in this tab's storage or has been cleared from it by now.
  showIn('tuesday')
  expect(await screen.findByRole('button', { name: 'Continue to payment' })).toBeTruthy()
})

it.each([
  ['attendee', 1],
  ['host', 0],
] as const)('lets only buyers who attend close their checkout to go on watching: %s', async (view, count) => {
  cleanup()
  vi.useRealTimers()
  const paid = { orderId: 'o1', paymentStatus: 'paid', items: [] }
  fakeApi({
    [`POST ${PUBLIC}/quote`]: () => ({ data: { total: 0, currency: 'USD', items: [] } }),
    [`POST ${PUBLIC}/create-manual-order`]: () => ({ data: { ...STARTED, checkoutUrl: undefined } }),
    [`GET ${PUBLIC}/orders/o1/payment-status`]: () => ({ data: paid }),
  })
  // The view serves as element and participant id too, so the two runs do not share an order.
  const element = { id: view, type: 'checkout', data: { products: [{ id: 'a', name: 'Mug', price: 0 }] } }
  const stage = {
    view,
    isPlaybackAuthority: false,
    room: { key: 'demo', recordId: null },
    person: { participantId: view, userId: null, name: 'Gus', email: 'gus@example.com' },
    actions: { bindOrder: () => {} },
  }
  // Both runs pass onClose, so a missing button for the host can only come from the view.
  render(<CheckoutStage {...{ element, stage }} isStaged={false} onClose={() => {}} />)
  // With a total of 0 the button reads 'Continue' and makes no mention of payment.
  fireEvent.click(await screen.findByRole('button', { name: 'Continue' }))
  fireEvent.click(await screen.findByRole('button', { name: /^Place order/ }))
  // Waits until the confirmation is there. Without this the host's expected 0 would also hold on a
  // page that has not rendered yet.
  await screen.findByRole('button', { name: 'Order again' })
  expect(screen.queryAllByRole('button', { name: 'Continue Watching' })).toHaveLength(count)
})
