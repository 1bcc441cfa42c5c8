/*
 * Runs the shop from end to end against a local platform: a host sets up a checkout, buyers order
 * at it over the public routes, payment pages are pressed, and the outcome is read from orders,
 * figures, mails and room messages. Nearly all tests start with openShop, which puts a product, a
 * checkout element and its offer in place and returns the calls bound to them. Order, payment and
 * refund build on each other, so the ids and sessions from one answer go into the next call.
 * Waiting is done by moving the clock of the platform, and failures of payments are switched on by
 * faults. Amounts are compared to the cent, mostly against the one standard cart.
 */
import { describe, expect, it } from 'vitest'
import { HOUR_MS, MINUTE_MS } from '@protocol/durations'
import { listOf, recordOf } from '@protocol/fields'
import type { CommerceOrder } from '@/elements/records/selling/commerce'
import { TEAM_MEMBERS, USERS } from '../accounts/users/users'
import { watchWrites } from '../hostile/crashBeforeEachWrite'
import { startLiveTest } from '../live/startLiveTest'
import { entityKind } from '../workspace/entities/entityRules'
import { ROOMS } from '../workspace/rooms/roomRecord'
import { OFFERS } from './orders/offeredCheckouts'

/**
 * Shared by all tests here, yet they count orders, mails and stock from a fresh start, for
 * instance one order in total after the first purchase. A test must therefore not lean on what
 * another one has left behind.
 */
const live = startLiveTest()
/**
 * Also used as the beginning of other URLs, such as those of a video or a members page. A single
 * check that a text doesn't contain this one thereby covers them all.
 */
const DOWNLOAD = 'https://files.example.com/course.zip'

/**
 * A quote is expected to return exactly these entries, so a change here also changes what the test
 * of the catalog prices compares. Tests about shops with fewer methods pass their own list through
 * openShop.
 */
const PAYMENT_METHODS = [
  { type: 'stripe', enabled: true },
  { type: 'paypal', enabled: true, config: { paypal_email: 'shop@example.com' } },
  { type: 'manual', enabled: true },
]

/** A course of $33.33 with 8.25 % tax: two of them with the code LIVE come to $64.94. */
async function openShop(more: object = {}) {
  // Read at the call and not when the module loads, so the shop is opened on the platform of the
  // running test.
  const { platform } = live
  const token = await platform.signIn()
  // The two callers differ in the token alone: this one acts as the signed-in host, while asBuyer
  // sends none and reaches just the public routes. A refusal of asBuyer therefore shows what a
  // stranger gets.
  const asHost = (method: string, path: string, body?: object) =>
    platform.call(method, `/api/commerce${path}`, { token, body })
  const asBuyer = (path: string, body: object) =>
    platform.call('POST', `/api/commerce/public/${path}`, { body })
  // Has no currency, and sales from it count as USD. Tests spread it into later PUT requests,
  // because they save the whole product and change a field or two of it.
  const form = { name: 'Course', price: 33.33, downloadUrl: DOWNLOAD }
  const productId: string = (await asHost('POST', '/products', form)).body.data._id
  const { ownerId, id: roomId } = platform.records.of(ROOMS).find({ roomPermalink: 'demo' })!
  // The line gives a price of 1 and the cart even 0.01, while the product in the catalog costs
  // 33.33. A total of 64.94 can thus come from the catalog alone. The second code is there to be
  // refused, as it is switched off.
  const data = {
    products: [{ id: 'line', product_id: productId, name: 'Course', price: 1 }],
    pricing: { taxEnabled: true, taxRate: 8.25, discountCodesEnabled: true },
    discountCodes: [
      { code: 'LIVE', value: 10 },
      { code: 'OFF', value: 50, enabled: false },
    ],
    paymentMethods: PAYMENT_METHODS,
    ...more,
  }
  // Written straight into the records, without the route for elements, and owned by the owner of
  // the demo room. The spread of the caller's fields above comes last, so a test replaces a whole
  // field such as pricing, not a part of it.
  const { id: elementId } = platform.records
    .of(entityKind('element'))
    .create({ ownerId, type: 'checkout', data })
  // As if it had just been on a stage.
  platform.records.of(OFFERS).create({ elementId, seenAt: Date.now() })
  // The code is in lower case although the shop has LIVE, so each order with it also shows that
  // case doesn't matter. The tag in the name is for the test that looks for unescaped text in a
  // mail.
  const cart = {
    elementId,
    eventId: 'demo',
    items: [{ id: 'line', quantity: 2, price: 0.01 }],
    discountCode: 'live',
    customer: { name: 'Gus <b>', email: 'gus@example.com' },
  }
  // Gives undefined when the shop refuses, since a refusal carries no data. Tests use this to tell
  // refused orders from accepted ones, but those that need the reason must call asBuyer and read
  // the status or message.
  const order = async (path = 'create-checkout-session', changes: object = {}) =>
    (await asBuyer(path, { ...cart, ...changes })).body.data
  // Stands for the buyer's click on the payment page. The redirect isn't followed, as its target
  // is the result: the address to which the buyer would be sent, or null if the answer has none.
  const press = async (checkoutUrl: string, choice: string) =>
    (await fetch(`${checkoutUrl}/${choice}`, { method: 'POST', redirect: 'manual' })).headers.get('location')
  return {
    token,
    asHost,
    asBuyer,
    cart,
    form,
    productId,
    order,
    press,
    // Asks by the id of the room, while the cart names the room by its permalink. An order must be
    // filed under the same room for both, or it would be missing here.
    figures: async () => (await asHost('GET', `/analytics?eventId=${roomId}`)).body.data,
    // The order id alone isn't enough: the session must belong to it. For card orders that is the
    // sessionId of the answer, for PayPal orders the paypalOrderId, which callers pass under the
    // name sessionId.
    status: async ({ orderId, sessionId }: Record<string, string>) =>
      platform.call('GET', `/api/commerce/public/orders/${orderId}/payment-status?session=${sessionId}`),
    // Amounts are in cents, so 3247 means $32.47. The last argument is what the caller believes
    // has been refunded so far. The default of 0 fits a first refund, and a further one must give
    // the sum before it, or it is turned down as stale.
    refund: (id: string, amountMinor: number, seenRefundedMinor = 0) =>
      asHost('POST', `/orders/${id}/refunds`, { amountMinor, seenRefundedMinor }),
    // Pays by card with the standard cart, so it sells two pieces for 64.94. It returns just the
    // id: a test that needs the session or the payment page has to call order and press itself.
    async paidOrder(): Promise<string> {
      const { orderId, checkoutUrl } = await order()
      await press(checkoutUrl, 'pay')
      return orderId
    },
  }
}

/**
 * Leaves out mails to the host and the team, so a count of these is a count of what buyers got.
 * The newest mail comes first, on which the tests rely that read the first entry or compare a list
 * of subjects.
 */
async function mails(): Promise<{ to: string; subject: string; html: string; replyTo?: string }[]> {
  const { body } = await live.platform.call('GET', '/local/outbox')
  return (body.messages ?? body).filter(({ to }: { to: string }) => /^(gus|victim)@/.test(to))
}
const subjects = async () => (await mails()).map(({ subject }) => subject)

it('sends questions of buyers to the owner when the colleague who answered them has left', async () => {
  const { records } = live.platform
  const ada = 'ada@example.com'
  const shop = await openShop({ branding: { supportEmail: ada, companyName: 'Lumen' } })
  const answersTo = async () => (await mails()).map(({ replyTo }) => replyTo)
  const orderId = await shop.paidOrder()
  expect(await answersTo()).toEqual([ada])
  await live.platform.call('PUT', '/api/team/account', { token: shop.token, body: { ownerEmail: ada } })
  const { id } = records.of(TEAM_MEMBERS).find({ email: ada, status: 'active' })!
  await live.platform.call('DELETE', `/api/team/members/${id}`, { token: shop.token })
  expect((await shop.refund(orderId, 1_000)).status).toBe(200)
  // Just the newest mail is compared, the one about the refund. The confirmation from before was
  // sent with the colleague's address and is still in the outbox.
  expect((await answersTo()).slice(0, 1)).toEqual(['host@example.com'])
  // The address is changed in the stored checkout too, not merely when a mail is sent, and the
  // other branding stays as it was.
  expect(records.of(entityKind('element')).get(shop.cart.elementId)?.data).toMatchObject({
    branding: { supportEmail: 'host@example.com', companyName: 'Lumen' },
  })
})

it('sells a product under its latest name, and counts its sales together', async () => {
  const shop = await openShop()
  await shop.paidOrder()
  await shop.asHost('PUT', `/products/${shop.productId}`, { ...shop.form, name: 'Spring course' })
  const { items } = (await shop.asBuyer('quote', shop.cart)).body.data
  expect(items).toMatchObject([{ id: 'line', name: 'Spring course' }])
  expect(JSON.stringify(items)).not.toContain(DOWNLOAD)
  await shop.paidOrder()
  // Two orders of two pieces make 4, in one row under the new name. Were sales grouped by the name
  // at the time of the order, there would be two rows of 2.
  expect((await shop.figures()).topProducts).toMatchObject([{ _id: 'Spring course', sold: 4 }])
})

it('tells host and buyers which product has another currency than the rest of a checkout', async () => {
  const shop = await openShop()
  const checkouts = live.platform.records.of(entityKind('element'))
  const data = recordOf(checkouts.need(shop.cart.elementId).data)
  // This line has no product_id and brings its own price and currency, so saving the catalog
  // product can't change it. It stays in USD while the other line moves from currency to currency.
  const products = [...listOf(data.products), { id: 'apron', name: 'Apron', price: 20, currency: 'USD' }]
  checkouts.update(shop.cart.elementId, { name: 'Spring sale', data: { ...data, products } })
  const mixedBy = async (currency: string) =>
    (await shop.asHost('PUT', `/products/${shop.productId}`, { ...shop.form, currency })).body.mixedCheckouts
  // The three saves run one after another, and their order matters: USD in the middle agrees with
  // the apron and clears the list, and GBP at the end is the currency that the quotes below
  // expect.
  expect([await mixedBy('EUR'), await mixedBy('USD'), await mixedBy('GBP')]).toEqual([
    ['Spring sale'],
    [],
    ['Spring sale'],
  ])

  // Returns the whole body, not just its data, because a refused mix has its message and items
  // beside where the data would be. The code is emptied so that a discount plays no part.
  const quote = async (...ids: string[]) => {
    const items = ids.map((id) => ({ id, quantity: 1 }))
    return (await shop.asBuyer('quote', { ...shop.cart, items, discountCode: '' })).body
  }
  expect(await quote('apron', 'line')).toMatchObject({
    message: expect.stringContaining('Course is sold in GBP'),
    items: [{ currency: 'USD' }, { currency: 'GBP' }],
  })
  // Alone, either product can be quoted in its own currency. The mix is what is refused, not the
  // checkout.
  expect([await quote('apron'), await quote('line')]).toMatchObject([
    { data: { currency: 'USD' } },
    { data: { currency: 'GBP' } },
  ])
})

describe('buying', () => {
  it('uses the prices of the catalog, orders and charges once, and delivers only after the payment', async () => {
    // Puts addresses that a buyer should get after paying into places other than the product: an
    // action, the onboarding message and, below, the redirect. The status of the unpaid order must
    // contain none of them, and that of the paid order all.
    const automationConfig = {
      actions: [{ type: 'play_video', config: { videoUrl: `${DOWNLOAD}.mp4` } }],
      onboardingMessage: { actionUrl: `${DOWNLOAD}/start` },
    }
    const confirmation = { redirectUrl: `${DOWNLOAD}/members` }
    const shop = await openShop({ automationEnabled: true, automationConfig, confirmation })
    // Two pieces at 33.33 make 66.66. Ten percent of that is 6.666, rounded to 6.67, which leaves
    // 59.99. The tax of 8.25 % is taken after the discount: 4.949, rounded to 4.95. Together that
    // is 64.94.
    expect((await shop.asBuyer('quote', shop.cart)).body.data).toMatchObject({
      subtotal: 66.66,
      discountAmount: 6.67,
      taxAmount: 4.95,
      total: 64.94,
      discountCode: 'LIVE',
      paymentMethods: PAYMENT_METHODS,
    })
    const request = { requestId: 'once', expectedTotal: 64.94 }
    // Sent at the same time, as by a double click. Both carry the same requestId, so the second
    // must get the order of the first, with the same payment page, and not one of its own.
    const [first, second] = await Promise.all([
      shop.order(undefined, request),
      shop.order(undefined, request),
    ])
    expect(second).toEqual(first)
    expect(JSON.stringify((await shop.status(first)).body)).not.toContain(DOWNLOAD)

    // After the first press the order is paid. The second payment and the late cancellation both
    // lead to the success page and change nothing, as the single order and its revenue below show.
    for (const choice of ['pay', 'pay', 'cancel'])
      expect(await shop.press(first.checkoutUrl, choice)).toBe('/checkout/success')
    expect((await shop.status(first)).body.data).toMatchObject({
      paymentStatus: 'paid',
      items: [{ download_url: DOWNLOAD }],
      automations: automationConfig,
      ...confirmation,
    })
    // One more character in the session is enough for a 404, the same answer as for something that
    // doesn't exist. Whoever knows just the order id learns nothing of it.
    expect((await shop.status({ ...first, sessionId: `${first.sessionId}x` })).status).toBe(404)
    expect(await shop.figures()).toMatchObject({
      totalOrders: 1,
      totalRevenue: 64.94,
      topProducts: [{ revenue: 64.94, sold: 2 }],
    })
    expect(await mails(), 'a buyer can answer').toMatchObject([
      { subject: `Order Confirmation #${first.orderNumber}`, replyTo: 'host@example.com' },
    ])
  })

  it('shows a subscription, a tax and the shipping in the receipt and the order as in the checkout', async () => {
    const shop = await openShop({
      products: [{ id: 'line', name: 'Club', price: 20, isRecurring: true }],
      pricing: {
        taxEnabled: true,
        taxRate: 19,
        taxLabel: 'VAT',
        shippingEnabled: true,
        shippingOptions: [
          { id: 'express', name: 'Express', price: 9 },
          { id: 'studio', name: 'Pick up at the studio', price: 0 },
        ],
      },
    })
    // Picks the option that costs nothing. Its name must still appear in the order and the
    // receipt, so that the buyer knows where to go, although it adds nothing to the total.
    const { checkoutUrl, orderId } = await shop.order(undefined, {
      discountCode: '',
      shippingOptionId: 'studio',
    })
    const paymentPage = await (await fetch(checkoutUrl)).text()
    await shop.press(checkoutUrl, 'pay')
    const { items, shippingName, notice } = (await shop.asHost('GET', `/orders/${orderId}`)).body.data
    expect(items).toMatchObject([{ name: 'Club', interval: 'monthly' }])
    expect(shippingName).toBe('Pick up at the studio')
    const [receipt] = await mails()
    expect(receipt?.html).toContain('Club (monthly) × 2')
    // The notice is taken from the stored order and looked for in the other texts, so the wording
    // may change as long as it is the same in the payment page, the receipt, the order and the
    // quote.
    for (const said of [paymentPage, receipt?.html]) expect(said).toContain(notice)
    expect(receipt?.html).toContain('VAT')
    expect(receipt?.html).toContain('Shipping (Pick up at the studio)')

    const quote = { ...shop.cart, discountCode: '' }
    expect((await shop.asBuyer('quote', quote)).body.data.notice).toBe(notice)
    const withoutCards = await openShop({
      products: [{ id: 'line', name: 'Club', price: 20, isRecurring: true }],
      paymentMethods: [{ type: 'manual', enabled: true }],
    })
    // The rest of the cart comes from the first shop, so the elementId must be replaced. Otherwise
    // the quote would be for the checkout that takes cards, and would have the notice.
    const { data } = (
      await withoutCards.asBuyer('quote', { ...quote, elementId: withoutCards.cart.elementId })
    ).body
    expect(data.notice, 'it speaks of a card').toBeUndefined()
  })

  it('shows a checkout on stage as a colleague has changed it meanwhile: orders are checked by that', async () => {
    const { cart, token, asBuyer } = await openShop()
    const { id, ...element } = live.platform.records.of(entityKind('element')).get(cart.elementId)!
    const [hana, gus] = [await live.host().enter(), await live.page('Gus').enter()]
    await hana.ask('meeting-state:element-add', { element: { id, ...element } })
    const inConsole = (method: string, body?: object) =>
      live.platform.call(method, `/api/entities/element/${id}`, { token, body })
    const formFields = [{ id: 'address', name: 'address', label: 'Address', required: true }]
    // The whole data is sent again with the new field added, and the stage isn't touched. What the
    // guest sees afterwards must come from the change in the console.
    await inConsole('PUT', { data: { ...(element.data as object), formFields } })
    // The cart has no answers, so the address that is now required is missing. The order is
    // refused by the new form even though the checkout went on stage with the old one.
    expect((await asBuyer('create-manual-order', cart)).status).toBe(400)
    const { elements } = await gus.ask('meeting-state:stage-sync', {})
    // Looks at both ways in which a page learns of the change: the last message it was sent, and
    // the stage as it asks for it anew. If just one were up to date, a page would show another
    // form after a reconnect than before.
    for (const checkout of [gus.everHeard.at(-1)?.notice, ...elements])
      expect(checkout).toMatchObject({ data: { formFields } })
    expect(JSON.stringify(gus.everHeard)).not.toContain('LIVE')

    await inConsole('DELETE')
    expect((await gus.ask('meeting-state:stage-sync', {})).elements).toEqual([])
  })

  it('shows codes and downloads only to the team, not to others who help to run the room', async () => {
    const { cart, token } = await openShop({ confirmation: { downloadUrl: DOWNLOAD } })
    const { id: roomId } = live.platform.records.of(ROOMS).find({ roomPermalink: 'demo' })!
    const element = live.platform.records.of(entityKind('element')).update(cart.elementId, { roomId })
    const body = { email: 'other@example.com' }
    await live.platform.call('POST', `/api/rooms/${roomId}/cohost-invites`, { token, body })
    const partner = { token: await live.platform.signIn(body.email) }
    const hana = await live.host().enter()
    const [eve, olga] = [await live.page('Eve').enter(), await live.page('Olga', partner).enter()]
    await hana.ask('meeting-state:cohost-set', { participantId: eve.participantId, isCohost: true })
    await hana.ask('meeting-state:element-add', { element })
    // The update sends the codes on purpose, as a change by the host would. They have to be
    // removed from the message to the helpers as well, not just from the element when it is added.
    const { discountCodes } = element.data as Record<string, unknown>
    hana.tell('meeting-state:element-update', { elementId: element.id, config: { discountCodes } })
    await hana.all('')
    const known = async (details: object) =>
      JSON.stringify(
        (await live.platform.call('GET', '/api/element/all-elements?meetingId=demo', details)).body,
      )
    // Two kinds of helpers take different paths: a guest made co-host in the meeting, who has
    // nothing but an admission, and an invited co-host with an account. Either must be kept from
    // codes and downloads in the library, the messages and the snapshot.
    for (const [helper, details] of [
      [eve, { headers: { 'X-Halvo-Admission': eve.grant } }],
      [olga, partner],
    ] as const) {
      await helper.next('meeting-state:element-updated')
      const library = await known(details)
      // Shows that the helper does get the library. Without this, an empty or refused answer would
      // pass the check for codes below. The last check of the test does the same for the codes:
      // the host still sees them.
      expect(library).toContain('Course')
      const heard = [library, helper.everHeard, await helper.snapshot()]
      expect(JSON.stringify(heard)).not.toMatch(/LIVE|course\.zip/)
    }
    expect(await known({ token })).toContain('LIVE')
  })

  it('treats an order of nothing as paid, even in a shop that takes only cards', async () => {
    const pricing = { discountCodesEnabled: true, discountCodes: [{ code: 'GIFT', value: 100 }] }
    const shop = await openShop({
      pricing,
      discountCodes: pricing.discountCodes,
      paymentMethods: [PAYMENT_METHODS[0]],
    })
    // This shop takes just cards, so an order without payment by card is refused while it costs
    // something. With the code for 100 % below, the same request is accepted, since nothing is
    // left to pay.
    expect(await shop.order('create-manual-order')).toBeUndefined()
    const free = await shop.order('create-manual-order', { discountCode: 'gift', expectedTotal: 0 })
    expect(free).toMatchObject({ total: 0 })
    expect((await shop.status(free)).body.data).toMatchObject({
      paymentStatus: 'paid',
      items: [{ download_url: DOWNLOAD }],
    })
    expect(await subjects()).toEqual([`Order Confirmation #${free.orderNumber}`])

    // The address may be a stranger's, so the number of mails is limited.
    const again = () => shop.order('create-manual-order', { discountCode: 'gift' })
    // Refused orders come back as undefined and are filtered out, so this counts the accepted
    // ones. Of 30 more free orders, fewer than 20 may pass.
    expect((await Promise.all(Array.from({ length: 30 }, again))).filter(Boolean).length).toBeLessThan(20)
    // The limit for free orders must not prevent a paid one.
    expect(await shop.order(undefined, { discountCode: '' })).toMatchObject({ total: 66.66 })
  })

  it('cannot be used to mail everybody by a host without a proved address', async () => {
    const shop = await openShop()
    const users = live.platform.records.of(USERS)
    users.update(users.find({ email: 'host@example.com' })!.id, { isAddressUnproved: true })
    // Runs from 0 to 20, which makes 21 sales, one more than the mails that may be sent. Each sale
    // must still succeed: the limit holds back the mail, not the order.
    for (let sale = 0; sale <= 20; sale += 1) {
      const { orderId } = await shop.order('create-manual-order')
      expect((await shop.asHost('PATCH', `/orders/${orderId}`, { status: 'paid' })).status).toBe(200)
    }
    // The same limit as for invitations to one person.
    const sent = await mails()
    expect(sent).toHaveLength(20)
    expect(sent[0]?.replyTo, 'a buyer can answer them, too').toBe('host@example.com')
  })

  it('refuses what it must not sell, and stores nothing of it', async () => {
    const formFields = [
      { name: 'email', label: 'Email', type: 'email', required: true },
      { name: 'terms', label: 'Terms', type: 'checkbox', placeholder: 'I can’t return it.' },
    ]
    const shop = await openShop({ formFields })
    // The expected values are what the buyer has seen on the page. The shop compares them with
    // what holds now, and refuses on a difference of a single cent, another currency, name or
    // shipping, or a changed text beside a ticked box. The buyer would otherwise agree to
    // something else than what is stored.
    const cases: [changes: object, refusal: object][] = [
      [{ discountCode: 'OFF' }, { message: 'Invalid discount code' }],
      [{ expectedTotal: 64.93 }, { code: 'CHECKOUT_PRICE_CHANGED' }],
      [{ expectedTotal: 64.94, expectedCurrency: 'JPY' }, { code: 'CHECKOUT_PRICE_CHANGED' }],
      [{ items: [{ id: 'line', quantity: 11 }] }, { code: 'CHECKOUT_PRICE_CHANGED' }],
      [{ items: [{ id: 'line', quantity: -1 }] }, { code: 'CHECKOUT_PRICE_CHANGED' }],
      [{ expectedNames: { line: 'Another course' } }, { code: 'CHECKOUT_PRICE_CHANGED' }],
      [{ expectedShipping: 'Express' }, { code: 'CHECKOUT_PRICE_CHANGED' }],
      [
        { answers: { terms: true }, expectedTicks: { terms: 'Terms: I can return it.' } },
        { code: 'CHECKOUT_PRICE_CHANGED' },
      ],
      [
        { customer: { name: 'Gus', email: 'a@b.co,c@d.co' } },
        { message: 'Email: Enter a valid email address.' },
      ],
    ]
    const ask = async (changes = {}) =>
      (await shop.asBuyer('create-checkout-session', { ...shop.cart, ...changes })).body
    for (const [changes, refusal] of cases) expect(await ask(changes)).toMatchObject(refusal)
    // From here on the cards stay disconnected. The later refusal for the stock therefore also
    // shows an order of checks: with one piece left for a cart of two, the buyer hears of the
    // stock and not of the missing account.
    await live.platform.call('POST', '/api/integrations/stripe/disconnect', { token: shop.token })
    expect(await ask()).toMatchObject({ code: 'STRIPE_NOT_CONNECTED' })
    expect((await shop.asBuyer('quote', shop.cart)).body.data.takesCards).toBe(false)
    await shop.asHost('PUT', `/products/${shop.productId}`, {
      ...shop.form,
      trackInventory: true,
      stockCount: 1,
    })
    expect(await ask()).toMatchObject({ message: 'Only 1 left of Course.' })
    // Covers all refusals above at once. An order stored before its check failed would be counted
    // here.
    expect((await shop.figures()).totalOrders).toBe(0)
  })

  it('sells to a buyer who comes back to the same cart after the payment page has expired', async () => {
    const { order, press } = await openShop()
    const buy = async () => (await order(undefined, { requestId: 'same cart' })).checkoutUrl
    // The cancelled order gives up its requestId, so the next purchase with it gets a new page.
    // After that, the id leads to the same page again, both while it is open and once it is paid,
    // so one cart isn't charged twice.
    await press(await buy(), 'cancel')
    const page = await buy()
    expect(await buy()).toBe(page)
    expect(await press(page, 'pay')).toBe('/checkout/success')
    expect(await buy()).toBe(page)
  })

  it('ends the payment page that a buyer has left for another order, unless they have paid there', async () => {
    const { order, press, figures } = await openShop()
    const replacing = ({ orderId, sessionId: session }: Record<string, string>) => ({
      replaces: { orderId, session },
    })
    const first = await order(undefined, { requestId: 'card' })
    // The request names its own order as the one to be replaced, as a repeated request would. It
    // must get that order back unharmed: ending it first would leave the buyer with a dead page.
    expect(await order(undefined, { requestId: 'card', ...replacing(first) })).toEqual(first)
    const second = await order('create-paypal-order', replacing(first))
    await press(first.checkoutUrl, 'pay')
    expect((await figures()).totalPaidOrders).toBe(0)
    await press(second.checkoutUrl, 'pay')
    // The PayPal order is approved but not yet taken when the buyer asks for a card payment in its
    // place. It must survive that, and is taken without the buyer within the next six minutes, so
    // one order is paid in the end. The session of a PayPal order is its paypalOrderId.
    await order(undefined, replacing({ ...second, sessionId: second.paypalOrderId }))
    await live.moveClock(6 * 60_000)
    await expect.poll(async () => (await figures()).totalPaidOrders).toBe(1)
  })

  it('tells the host of a purchase, however many buyers have left the payment page since', async () => {
    const { order, press, figures } = await openShop()
    const bought = await order()
    await press(bought.checkoutUrl, 'pay')
    for (let more = 0; more < 10; more += 1) await order()
    // One purchase and ten abandoned orders make 11. The list of recent orders must hold exactly
    // the paid one, since an array has to match in length too. If abandoned orders were listed,
    // they could push the purchase out.
    expect(await figures()).toMatchObject({ totalOrders: 11, recentOrders: [{ _id: bought.orderId }] })
  })

  it('cancels a payment page whose account was replaced, and tells the buyer', async () => {
    const { token, order, status, figures } = await openShop()
    const started = await order()
    const ask = async (path: string) =>
      (await live.platform.call('POST', `/api/integrations/stripe/${path}`, { token })).body
    await ask('disconnect')
    // Connects an account again after the disconnect, so the shop can take cards when the old page
    // is opened. The page is cancelled nevertheless, because it was made for the account before.
    await fetch((await ask('oauth')).authorizeUrl, { method: 'POST', redirect: 'manual' })
    expect(await (await fetch(started.checkoutUrl)).text()).toContain('Payment cancelled')
    expect((await status(started)).body.data.status).toBe('cancelled')
    expect((await figures()).totalPaidOrders).toBe(0)
  })

  it('charges only the first of three people who ordered the last pieces', async () => {
    const shop = await openShop()
    const stock = { ...shop.form, trackInventory: true, stockCount: 3 }
    await shop.asHost('PUT', `/products/${shop.productId}`, stock)
    // An order reserves nothing: three orders of two pieces can be open for a stock of three. The
    // pieces are taken at the payment, which is why the shop has to check again there.
    const [first, byCard] = [await shop.order(), await shop.order()]
    const byPayPal = await shop.order('create-paypal-order')
    // The PayPal order is approved first, but approval takes neither money nor stock. The first
    // card payment then leaves 3 - 2 = 1 piece, too few for the second card and for the capture
    // below.
    for (const { checkoutUrl } of [byPayPal, first, byCard]) await shop.press(checkoutUrl, 'pay')
    expect(await (await fetch(byCard.checkoutUrl)).text()).toContain('Only 1 left of Course')
    expect(await shop.asBuyer('capture-paypal-order', byPayPal)).toMatchObject({
      status: 409,
      body: { message: 'This order can no longer be paid. You have not been charged.' },
    })
    const figures = await shop.figures()
    expect(figures).toMatchObject({ totalPaidOrders: 1, totalRevenue: 64.94 })
    expect(JSON.stringify(figures)).not.toContain(first.sessionId)
    expect((await shop.asHost('GET', `/products/${shop.productId}`)).body.data.stockCount).toBe(1)

    // A single piece can still be ordered, as one is left. The product is deleted between the
    // order and the payment, so the payment page has to look at the catalog once more.
    const late = await shop.order('create-checkout-session', { items: [{ id: 'line', quantity: 1 }] })
    await shop.asHost('DELETE', `/products/${shop.productId}`)
    await shop.press(late.checkoutUrl, 'pay')
    expect(await (await fetch(late.checkoutUrl)).text()).toContain('Course is no longer on sale')
  })

  it('keeps the stock as counted by sales while the host edits the product', async () => {
    const shop = await openShop()
    const save = async (changes: object) =>
      (await shop.asHost('PUT', `/products/${shop.productId}`, { ...shop.form, ...changes })).body.data
    const opened = await save({ trackInventory: true, stockCount: 5 })
    await shop.paidOrder()
    // Tells what the host saw when opening the product. A stockCount equal to it means that the
    // host didn't touch the stock, so the 3 left after the sale of two is kept. With 8, the number
    // differs from the 5 seen, and is taken as the host's own count.
    const edited = { ...opened, name: 'Masterclass', seenStockCount: 5 }
    expect(await save(edited)).toMatchObject({ name: 'Masterclass', stockCount: 3 })
    expect(await save({ ...edited, stockCount: 8 })).toMatchObject({ stockCount: 8 })
  })

  it('marks an order paid only while its products last', async () => {
    const shop = await openShop()
    const stock = { ...shop.form, trackInventory: true, stockCount: 2 }
    await shop.asHost('PUT', `/products/${shop.productId}`, stock)
    const orders = [await shop.order('create-manual-order'), await shop.order('create-manual-order')]
    const marks = []
    // One after the other, as the order decides: the first mark takes both pieces, and the second
    // finds none and gets a 409. Placing the two manual orders had not touched the stock.
    for (const { orderId } of orders)
      marks.push((await shop.asHost('PATCH', `/orders/${orderId}`, { status: 'paid' })).status)
    expect(marks).toEqual([200, 409])
  })

  it('tells the seller of an order that is paid to them directly: in the room, or else by mail', async () => {
    const shop = await openShop()
    // Needs its own look at the outbox, because mails() leaves out those to the host. The number
    // is compared with the one before the first order, so mails that were there already do no
    // harm.
    const mailsToSeller = async () => {
      const { body } = await live.platform.call('GET', '/local/outbox')
      const isAboutOrder = ({ subject }: { subject: string }) => subject.includes('waits for its payment')
      return (body.messages ?? body).filter(isAboutOrder).length
    }
    const before = await mailsToSeller()
    await shop.order('create-manual-order')
    expect(await mailsToSeller()).toBe(before + 1)
    const hana = await live.host().enter()
    await shop.order('create-manual-order')
    await shop.order()
    // Two orders were placed, by hand and by card, and just the first gives a notice. The card
    // order is still open and may yet be paid without the seller doing anything.
    expect(await hana.all('checkout:host-notice')).toMatchObject([{ type: 'unpaid', total: 64.94 }])
    expect(await mailsToSeller()).toBe(before + 1)
    // A guest who is still there as co-host gets no notice of orders, so the seller gets a mail.
    const { participantId } = await live.page('Gus').enter()
    await hana.ask('meeting-state:cohost-set', { participantId, isCohost: true })
    await hana.ask('meeting-state:leave', { leftOnPurpose: true })
    await shop.order('create-manual-order')
    expect(await mailsToSeller()).toBe(before + 2)
    // Nor does a colleague who may run the room, and can't open the orders.
    const cole = await live.page('Cole', { token: await live.platform.signIn('cole@example.com') }).enter()
    await shop.order('create-manual-order')
    expect(await mailsToSeller()).toBe(before + 3)
    expect(await cole.all('checkout:host-notice')).toEqual([])
    // The notice stays as long as at least one order waits.
    const { records } = live.platform
    const { ownerId } = records.of(ROOMS).find({ roomPermalink: 'demo' })!
    const { data: pending } = (await shop.asHost('GET', '/orders?status=pending')).body
    const waiting = []
    // The filter leaves out the card order, which is pending as well but isn't for the seller to
    // mark. The list holds all pending orders of the host, so it can have more than the four that
    // this test placed.
    for (const { _id } of pending.filter((order: CommerceOrder) => order.paymentMethod === 'manual')) {
      await shop.asHost('PATCH', `/orders/${_id}`, { status: 'paid' })
      waiting.push(records.of(entityKind('notification')).count({ ownerId, type: 'order_unpaid' }))
    }
    // However many orders wait, there is one notification for them. It stays at one after four of
    // the five marks and goes with the last, so marking a single order must not remove it.
    expect(waiting).toEqual([1, 1, 1, 1, 0])
  })

  it('limits wrong discount codes, and still sells without one', async () => {
    const shop = await openShop()
    const quote = async (discountCode: string) =>
      (await shop.asBuyer('quote', { ...shop.cart, discountCode })).status
    // Sixty wrong entries, but just two different ones, as when many people misread the same code.
    // The right code must still work after them.
    for (let buyer = 0; buyer < 60; buyer += 1) await quote(buyer % 2 ? 'LVIE' : 'LIFE')
    expect(await quote('LIVE'), 'a full hall that mistypes it').toBe(200)
    const guesses = []
    for (let code = 0; code < 49; code += 1) guesses.push(await quote(`GUESS${code}`))
    // The first guess is answered as a wrong code, the last as too many. From then on the right
    // code is turned down too, or a guesser could tell it from the others. An empty code isn't a
    // guess and still gets its quote.
    expect([guesses[0], guesses.at(-1), await quote('LIVE'), await quote('')]).toEqual([400, 429, 429, 200])
  })

  it('sells to a large audience in one network, but limits the orders', async () => {
    const shop = await openShop()
    const buy = async (requestId: string) =>
      (await shop.asBuyer('create-manual-order', { ...shop.cart, requestId })).status
    const statuses = new Set<number>()
    // Twenty batches of 50 make 1,000 orders with a requestId of their own. The batches keep the
    // number of open requests low. The set collects the different statuses, so a single refusal
    // would show beside 200.
    for (let buyer = 0; buyer < 1_000; buyer += 50)
      for (const status of await Promise.all(
        Array.from({ length: 50 }, (_, index) => buy(`${buyer + index}`)),
      ))
        statuses.add(status)
    expect([...statuses]).toEqual([200])
    expect((await shop.figures()).totalOrders).toBe(1_000)
    // Sent at once and with one requestId, so even repeated requests that would all lead to the
    // same order count towards the limit.
    const flood = await Promise.all(Array.from({ length: 1_001 }, () => buy('again')))
    expect(flood).toContain(429)
  })

  it('keeps the revenue of each currency apart, and names none in which only free orders came', async () => {
    const shop = await openShop({
      discountCodes: [
        { code: 'LIVE', value: 10 },
        { code: 'GIFT', value: 100 },
      ],
    })
    await shop.asHost('PUT', `/products/${shop.productId}`, { ...shop.form, currency: 'GBP' })
    await shop.order('create-manual-order', { discountCode: 'GIFT' })
    // With no paid order yet, the currency of the free one is shown with 0. Once there is revenue
    // in USD and EUR, GBP is left out, and the strict comparison at the end would fail if it still
    // came with 0.
    expect((await shop.figures()).revenueByCurrency).toEqual({ GBP: 0 })
    await shop.asHost('PUT', `/products/${shop.productId}`, shop.form)
    await shop.paidOrder()
    await shop.asHost('PUT', `/products/${shop.productId}`, { ...shop.form, currency: 'EUR' })
    await shop.paidOrder()
    expect((await shop.figures()).revenueByCurrency).toEqual({ USD: 64.94, EUR: 64.94 })
  })

  it('sells at a checkout only while it is on stage, or to people who were already filling it in', async () => {
    const shop = await openShop()
    const { elementId } = shop.cart
    // Takes away the offer that openShop has made, so the checkout counts as never shown. Its
    // element still exists, which alone must not be enough to sell it.
    live.platform.records.of(OFFERS).removeWhere({ elementId })
    const isSold = async () => (await shop.asBuyer('create-manual-order', shop.cart)).status === 200
    expect(await isSold()).toBe(false)
    const hana = await live.host().enter()
    const element = { id: elementId, type: 'checkout', name: 'Course', data: {} }
    await hana.ask('meeting-state:element-add', { element })
    await shop.asBuyer('quote', shop.cart)
    // The two hours pass on stage, before the removal. The time in which people may finish their
    // order runs from the removal: right after it a sale works, and three hours and a minute later
    // it doesn't.
    await live.moveClock(2 * HOUR_MS)
    await hana.ask('meeting-state:element-remove', { elementId })
    expect(await isSold()).toBe(true)
    await live.moveClock(3 * HOUR_MS + MINUTE_MS)
    expect(await isSold()).toBe(false)
    await hana.ask('meeting-state:element-add', { element })
    expect(await isSold()).toBe(true)
    // Longer than the time after which the sale was refused above. The order right after the end
    // of the meeting works nevertheless, so the end counts as the moment at which the checkout was
    // last seen, not the moment it was added.
    await live.moveClock(5 * HOUR_MS)
    await hana.ask('meeting-state:end')
    expect(await isSold(), 'the meeting has just ended').toBe(true)
    await live.moveClock(7 * HOUR_MS)
    // A stranger can't make it available again by showing it on their own stage.
    const token = await live.platform.signIn('other@example.com')
    await live.platform.call('POST', '/api/rooms', { token, body: { roomName: 'Mine' } })
    const otto = await live.page('Otto', { token, room: 'mine' }).enter()
    // Showing the element itself is allowed, so the refusal below is not due to a failed add. The
    // order names the stranger's room, and still the checkout isn't sold there.
    expect((await otto.ask('meeting-state:element-add', { element })).ok).toBe(true)
    await otto.ask('meeting-state:element-remove', { elementId })
    const order = { ...shop.cart, eventId: 'mine' }
    expect((await shop.asBuyer('create-manual-order', order)).status).toBe(404)
  })

  it('tells buyers who have yet to pay a host directly that staff have disabled the host', async () => {
    const shop = await openShop()
    // Placed before the host is disabled. This buyer could still send money directly, so the
    // status of the order has to carry the warning, while a new buyer doesn't even get a quote.
    const started = await shop.order('create-manual-order')
    const isClosed = async () => (await shop.status(started)).body.data.isShopClosed
    expect(await isClosed()).toBe(false)
    const users = live.platform.records.of(USERS)
    users.update(users.find({ email: 'host@example.com' })!.id, { staffBlock: 'disabled' })
    expect(await isClosed()).toBe(true)
    expect((await shop.asBuyer('quote', shop.cart)).status).toBe(404)
  })

  it("lets an order from a stranger's own shop do nothing in a room", async () => {
    const shop = await openShop()
    const token = await live.platform.signIn('other@example.com')
    const data = { products: [{ id: 'line', name: 'Nothing', price: 1 }] }
    const body = { type: 'checkout', name: 'Own', data }
    const { id: elementId } = (await live.platform.call('POST', '/api/entities/element', { token, body }))
      .body
    // Makes the stranger's checkout available for sale, so that an order can be placed there. What
    // is refused afterwards is the link between that order and this room.
    live.platform.records.of(OFFERS).create({ elementId, seenAt: Date.now() })
    const hana = await live.host().enter()
    const eve = await live.page('Eve').enter()
    // Places a new order at each call, in the name of the demo room but with the stranger's
    // element. The code is emptied, because the stranger's shop has none.
    const isTaken = async () => {
      const { orderId } = await shop.order('create-manual-order', { elementId, discountCode: '' })
      return (await eve.ask('checkout:bind-order', { orderId })).ok
    }
    expect(await isTaken()).toBe(false)
    // Once the host shows the element on this stage, orders from it count here. What matters is
    // that it is shown by the host, not who owns the shop.
    await hana.ask('meeting-state:element-add', { element: { ...body, id: elementId } })
    expect(await isTaken()).toBe(true)
  })

  it.each([
    ['fail', 'failed'],
    ['cancel', 'cancelled'],
  ])('never pays after "%s"', async (choice, status) => {
    const shop = await openShop()
    const order = await shop.order()
    await shop.press(order.checkoutUrl, choice)
    await shop.press(order.checkoutUrl, 'pay')
    // The seller can't revive the order by hand either. The buyer's view keeps a paymentStatus of
    // pending, as no payment came, while the seller's list gives the end of the order in both
    // fields.
    expect((await shop.asHost('PATCH', `/orders/${order.orderId}`, { status: 'paid' })).status).toBe(409)
    expect((await shop.status(order)).body.data).toMatchObject({ status, paymentStatus: 'pending' })
    const [listed] = (await shop.asHost('GET', '/orders')).body.data
    expect(listed, 'as the seller sees it').toMatchObject({ status, paymentStatus: status })
  })

  it('takes a PayPal payment only after its approval, and keeps it then', async () => {
    const shop = await openShop()
    const order = await shop.order('create-paypal-order')
    const capture = async () => (await shop.asBuyer('capture-paypal-order', order)).body.data
    // Asked before the buyer has approved anything. The answer must show no capture, and the order
    // stays open, so the approval below can still follow.
    expect(await capture()).not.toHaveProperty('paypalCaptureId')
    expect(await shop.press(order.checkoutUrl, 'pay')).toBe(
      `/checkout/success?order_id=${order.orderId}&token=${order.paypalOrderId}`,
    )
    // Holds one capture: PayPal has it, with an id, but the payment isn't complete. The next call
    // finds it cleared. The cancellation after that comes too late and returns the paid order
    // instead of ending it.
    await live.fault({ switch: 'paypal.held', times: 1 })
    expect(await capture()).toMatchObject({ paymentStatus: 'pending', paypalCaptureId: expect.any(String) })
    await capture()
    const tooLate = (await shop.asBuyer('cancel-paypal-order', order)).body.data
    expect(tooLate).toMatchObject({ status: 'paid' })
    expect(await capture()).toMatchObject({ status: 'paid' })
    const { paypalAccount } = (await shop.asHost('GET', `/orders/${order.orderId}`)).body.data
    expect(paypalAccount, 'each checkout may pay another one').toBe('shop@example.com')
    // Asks for $1.00 of $64.94. PayPal orders can be refunded here in full alone, so a part is
    // refused under its own code.
    expect((await shop.refund(order.orderId, 100)).body.code).toBe('REFUND_PAYPAL_FULL_ONLY')
    // Acts as if $5.00 had been paid back outside of the platform. After the host asks for a
    // check, the revenue isn't lowered to 59.94 but stays, and the figures say that it is
    // unconfirmed.
    await live.fault({ switch: 'payments.refunded-outside', amountMinor: 500 })
    await shop.asHost('PATCH', `/orders/${order.orderId}`, { status: 'check_refund' })
    expect(await shop.figures()).toMatchObject({ totalRevenue: 64.94, paypalBalanceUnconfirmed: true })
  })

  it('takes a PayPal payment even if the buyer closes the page right after approving it', async () => {
    const shop = await openShop()
    const { paypalOrderId, ...order } = await shop.order('create-paypal-order')
    // Reading the status does more than look: for an approved PayPal order it also takes the
    // payment. This is why the status turns to paid below without any call of the capture route.
    const read = async () => (await shop.status({ ...order, sessionId: paypalOrderId })).body.data.status
    expect(await read()).toBe('pending')
    // On a slow connection, the buyer cancels while the page after the approval is still loading.
    for (const choice of ['pay', 'cancel']) await shop.press(order.checkoutUrl, choice)
    expect(await read()).toBe('pending')
    await shop.press(order.checkoutUrl, 'pay')
    expect(await read()).toBe('paid')

    const stock = { ...shop.form, trackInventory: true, stockCount: 2 }
    await shop.asHost('PUT', `/products/${shop.productId}`, stock)
    // Both are approved for a stock that is enough for one, and nobody asks for them again. They
    // are settled in the background after some minutes: the first takes the two pieces, the second
    // fails, and its buyer is told by mail.
    const closed = [await shop.order('create-paypal-order'), await shop.order('create-paypal-order')]
    for (const { checkoutUrl } of closed) await shop.press(checkoutUrl, 'pay')
    await live.moveClock(6 * 60_000)
    const statusOf = async ({ orderId }: { orderId: string }) =>
      (await shop.asHost('GET', `/orders/${orderId}`)).body.data.status
    await expect.poll(() => Promise.all(closed.map(statusOf))).toEqual(['paid', 'failed'])
    expect(await subjects()).toContain(`Order #${closed[1].orderNumber} could not be completed`)
  })

  it("lets nobody keep payment pages in store to buy later at today's prices", async () => {
    const shop = await openShop()
    const [card, approved, open] = [
      await shop.order(),
      await shop.order('create-paypal-order'),
      await shop.order('create-paypal-order'),
    ]
    await shop.press(approved.checkoutUrl, 'pay')
    // More than a day goes by. Even the approved PayPal order ends as cancelled, although approved
    // orders are taken without the buyer after a few minutes in the tests above: an approval this
    // old no longer counts.
    await live.moveClock(25 * HOUR_MS)
    // The seller doesn't see them as open orders either.
    const { data: orders } = (await shop.asHost('GET', '/orders')).body
    const newest = orders.slice(0, 3).map((order: CommerceOrder) => order.status)
    expect(newest).toEqual(['cancelled', 'cancelled', 'cancelled'])
    expect(await (await fetch(card.checkoutUrl)).text()).toContain('Nothing was charged')
    // Tries all the ways that might still work, with the payment pages and with the capture. All
    // three orders remain in the figures, and none of them as paid.
    for (const { checkoutUrl } of [card, open]) await shop.press(checkoutUrl, 'pay')
    for (const order of [approved, open]) await shop.asBuyer('capture-paypal-order', order)
    expect(await shop.figures()).toMatchObject({ totalOrders: 3, totalPaidOrders: 0 })
  })

  it('counts a PayPal payment that clears after its buyer has left', async () => {
    const shop = await openShop()
    const order = await shop.order('create-paypal-order')
    await shop.press(order.checkoutUrl, 'pay')
    await live.fault({ switch: 'paypal.held', times: 1 })
    await shop.asBuyer('capture-paypal-order', order)
    // Nobody has called the capture a second time. The held payment has to be looked at again by
    // the platform itself, or the host would miss the revenue and the buyer the mail.
    expect(await shop.figures()).toMatchObject({ totalRevenue: 64.94 })
    expect(await subjects()).toEqual([`Order Confirmation #${order.orderNumber}`])
  })

  it('keeps the pieces for a buyer whose PayPal payment clears late', async () => {
    const shop = await openShop()
    const stock = { ...shop.form, trackInventory: true, stockCount: 3 }
    await shop.asHost('PUT', `/products/${shop.productId}`, stock)
    const orders = [await shop.order('create-paypal-order'), await shop.order('create-paypal-order')]
    // Keeps the payment pending for longer than one look, so that the time between capture and
    // clearing can be tested.
    await live.fault({ switch: 'paypal.held', times: 3 })
    const captures = []
    for (const order of orders) {
      await shop.press(order.checkoutUrl, 'pay')
      captures.push((await shop.asBuyer('capture-paypal-order', order)).status)
    }
    // The first capture is still pending but has already claimed two of the three pieces. The
    // second order needs two as well and is refused before any money is taken. Were the pieces
    // claimed at clearing, both would have been accepted.
    expect(captures, 'nothing is taken for what is sold').toEqual([200, 409])
    // The buyer gets the mail although nobody opens the order.
    await live.moveClock(1.5 * HOUR_MS)
    expect(await subjects()).toEqual([])
    await live.moveClock(3 * HOUR_MS)
    await expect.poll(subjects).toEqual([`Order Confirmation #${orders[0].orderNumber}`])
    // 3 - 2 = 1: the pieces were taken once, and not again when the payment cleared.
    expect((await shop.asHost('GET', `/products/${shop.productId}`)).body.data.stockCount).toBe(1)
  })

  it("mails a guest only about their own paid order, once, with the host's text", async () => {
    const actions = [{ type: 'send_email', config: { subject: 'Yours' } }]
    const shop = await openShop({
      automationEnabled: true,
      automationConfig: { actions },
      confirmation: { emailReceiptEnabled: false },
    })
    await shop.asHost('PUT', `/products/${shop.productId}`, { ...shop.form, currency: 'EUR' })
    const { orderId, sessionId, checkoutUrl } = await shop.order()
    const ask = async (more: object) => {
      const body = { to: 'victim@example.com', subject: 'Spam', html: 'Spam', ...more }
      return (await live.platform.call('POST', '/api/integrations/send-email', { body })).status
    }
    const own = { orderId, session: sessionId }
    // Without an order the request is refused as not signed in, with a wrong session the order
    // isn't found, and with the right one it is refused as long as the order is unpaid.
    expect([await ask({}), await ask({ orderId, session: 'x' }), await ask(own)]).toEqual([401, 404, 403])
    await shop.press(checkoutUrl, 'pay')
    // Both requests are answered with 200, yet there is one mail. Its recipient comes from the
    // order and its subject from the host's action: the victim's address and the text in the
    // request have no effect.
    expect([await ask(own), await ask(own)]).toEqual([200, 200])
    expect(await mails()).toMatchObject([
      { to: 'gus@example.com', subject: 'Yours', html: expect.not.stringContaining('<b>') },
    ])
    const [{ html } = { html: '' }] = await mails()
    for (const row of ['Discount: -€6.67', 'Tax: €4.95', 'Total: €64.94']) expect(html).toContain(row)
  })

  it.each([
    [true, ['Your Digital Products Are Ready', expect.stringContaining('Order')]],
    // The buyer has no other way to get the downloads.
    [false, ['Your Digital Products Are Ready']],
  ])(
    'mails downloads even if the buyer has closed the page and receipts are off: mails of its own %s',
    async (automationEnabled, expected) => {
      // The first action belongs to the automation and falls away when that is off. The mail with
      // the downloads is expected in both cases, and no receipt comes in either, as it is switched
      // off below.
      const actions = [{ type: 'send_email' }, { type: 'deliver_digital', config: { sendEmail: true } }]
      const shop = await openShop({
        automationEnabled,
        automationConfig: { actions },
        confirmation: { emailReceiptEnabled: false },
      })
      await shop.paidOrder()
      expect(await subjects()).toEqual(expected)
    },
  )

  it("tells the room only of this buyer's paid orders, and moves the buyer into the breakout room", async () => {
    const actions = [{ type: 'move_to_breakout', config: { roomName: 'vip' } }]
    const shop = await openShop({ automationEnabled: true, automationConfig: { actions } })
    const hana = await live.host().enter()
    const [gus, eve] = [await live.page('Gus').enter(), await live.page('Eve').enter()]
    // The action names the breakout room in lower case, so the move also has to find it regardless
    // of case.
    await hana.ask('breakout:add-room', { roomName: 'VIP' })
    await hana.ask('breakout:open-rooms')
    // A guest who helps to run the room doesn't read what others buy.
    await hana.ask('meeting-state:cohost-set', { participantId: eve.participantId, isCohost: true })
    const { orderId, checkoutUrl } = await shop.order()
    // The total is made up. What the host is told must come from the stored order, so 64.94 and
    // not a million, no matter what a page sends.
    const notice = { orderId, notice: { type: 'purchase', total: 1e6 } }
    // The buyer claims the order first, after which it can't be claimed by someone else who knows
    // its id. Before the payment, even the buyer can't announce it.
    await gus.ask('checkout:bind-order', { orderId })
    expect((await eve.ask('checkout:bind-order', { orderId })).ok).toBe(false)
    expect((await gus.ask('checkout:host-notice', notice)).ok).toBe(false)
    await shop.press(checkoutUrl, 'pay')
    await gus.next('breakout:session-updated', ({ rooms }) => rooms[0]?.participants[0]?.odName === 'Gus')
    const told = [{ product: 'Course × 2', total: 64.94 }]
    // Also if the buyer's page is closed by now.
    expect(await hana.all('checkout:host-notice')).toMatchObject(told)
    // The notice was already given at the payment. Repeats by the buyer and a try by the other
    // guest must add none, which the unchanged list shows.
    for (const page of [eve, gus, gus]) await page.ask('checkout:host-notice', notice)
    expect(await hana.all('checkout:host-notice')).toMatchObject(told)
    expect(await eve.all('checkout:host-notice')).toEqual([])

    // The order is tied to a session that ends before the payment. The host is in the next session
    // then, and the new audience's room must not get news of the one before.
    const late = await shop.order()
    await gus.ask('checkout:bind-order', { orderId: late.orderId })
    await live.platform.call('POST', '/api/agora/force-end-meeting/demo', { token: shop.token, body: {} })
    const next = await live.host().enter()
    await shop.press(late.checkoutUrl, 'pay')
    expect(await next.all('checkout:host-notice'), 'it was bought in the session before').toEqual([])
  })
})

describe('refunding', () => {
  it('refunds once for two presses, never more than is left, and keeps the figures to the cent', async () => {
    const shop = await openShop()
    const id = await shop.paidOrder()
    // Half of 64.94 is 32.47. Both requests say that nothing has been refunded so far, so the one
    // that comes second is stale and isn't carried out. The order of the answers is left open, as
    // either may win.
    const answers = await Promise.all([shop.refund(id, 3247), shop.refund(id, 3247)])
    expect(answers.map(({ body }) => body.code)).toEqual(expect.arrayContaining([undefined, 'REFUND_STALE']))
    expect((await shop.figures()).totalRevenue).toBe(32.47)
    // One cent more than the 3247 left. The sum already refunded is given correctly here, so the
    // refusal is due to the amount. Half a cent is turned down as well, as amounts are whole
    // cents.
    expect((await shop.refund(id, 3248, 3247)).body.code).toBe('REFUND_TOO_LARGE')
    expect((await shop.refund(id, 0.5, 3247)).status).toBe(400)
    expect((await shop.refund(id, 3247, 3247)).body.data).toMatchObject({
      status: 'refunded',
      refundedAmount: 64.94,
    })
    expect(await shop.figures()).toMatchObject({ totalRevenue: 0, totalPaidOrders: 0 })
    expect((await subjects()).filter((subject) => subject.startsWith('Refund of $32.47'))).toHaveLength(2)
  })

  it('puts the pieces of a fully refunded order back on sale, unless it was completed', async () => {
    const shop = await openShop()
    const product = `/products/${shop.productId}`
    await shop.asHost('PUT', product, { ...shop.form, trackInventory: true, stockCount: 4 })
    const left = async () => (await shop.asHost('GET', product)).body.data.stockCount
    // Two orders of two pieces use up the stock of four. One is then completed, so its goods count
    // as gone, and its full refund brings nothing back.
    const [unsent, sent] = [await shop.paidOrder(), await shop.paidOrder()]
    await shop.asHost('PATCH', `/orders/${sent}`, { status: 'completed' })
    await shop.refund(sent, 6494)
    await shop.refund(unsent, 3000)
    expect(await left()).toBe(0)
    // 3000 and 3494 make 6494, the full price. Only with this second part do the two pieces
    // return, since a partial refund leaves the buyer with the goods.
    await shop.refund(unsent, 3494, 3000)
    expect(await left()).toBe(2)
  })

  it('limits the mails to a buyer whose order is refunded cent by cent', async () => {
    const shop = await openShop()
    const id = await shop.paidOrder()
    // The counter is both the number of the refund and the cents refunded before it, so no request
    // is stale. All 25 go through, and the last one records that its mail wasn't sent.
    for (let cents = 0; cents < 25; cents += 1) await shop.refund(id, 1, cents)
    const { data } = (await shop.asHost('GET', `/orders/${id}`)).body
    expect(data).toMatchObject({ refundedAmount: 0.25 })
    expect(data.refunds.at(-1)).toMatchObject({ status: 'succeeded', buyerEmail: 'failed' })
    expect((await mails()).length).toBeLessThan(25)
  })

  it.each(['lost', 'unanswered'])(
    'retries a request that was %s without a second refund',
    async (outcome) => {
      const shop = await openShop()
      const id = await shop.paidOrder()
      await live.fault({ switch: 'payments.refund', outcome, times: 1 })
      const { refundAttemptId: retryAttemptId, ...order } = (await shop.refund(id, 1000)).body.data
      expect(order).toMatchObject({ refundStatus: 'pending', refundedAmount: 0 })
      // A new refund is refused while the outcome of the first is unknown, as both might go
      // through. The way on is a retry with the id of that attempt, which may be repeated: two
      // retries still come to $10.00.
      expect((await shop.refund(id, 1000)).status).toBe(409)
      const retry = () => shop.asHost('POST', `/orders/${id}/refunds/retry`, { retryAttemptId })
      await retry()
      expect((await retry()).body.data).toMatchObject({
        refundedAmount: 10,
        refunds: [{ buyerEmail: 'sent' }],
      })
    },
  )

  it('tells the buyer of a refund whose answer was lost, even if the host does not ask again', async () => {
    const shop = await openShop()
    const id = await shop.paidOrder()
    await live.fault({ switch: 'payments.refund', outcome: 'unanswered', times: 1 })
    await shop.refund(id, 1000)
    // Just past an hour, by which time the platform has asked about the open refund on its own.
    // The mail is sent in the background, so the test polls for it.
    await live.moveClock(HOUR_MS + 1)
    await expect.poll(subjects).toContainEqual(expect.stringContaining('Refund of $10.00'))
    expect((await shop.asHost('GET', `/orders/${id}`)).body.data).toMatchObject({ refundedAmount: 10 })
  })

  it('counts neither a failed nor a pending refund until it has gone through', async () => {
    const shop = await openShop()
    const id = await shop.paidOrder()
    // Both refunds say that nothing has been refunded before. The second is accepted after the
    // first has failed, which shows that a failed refund neither counts nor blocks the next.
    for (const outcome of ['failed', 'pending']) {
      await live.fault({ switch: 'payments.refund', outcome, waitMs: HOUR_MS, times: 1 })
      expect((await shop.refund(id, 1000)).body.data).toMatchObject({
        refundStatus: outcome,
        paymentStatus: 'paid',
      })
    }
    // Makes each write fail, as on a full disk, until makeRoom is called. The list of orders must
    // still open then, although a pending refund waits to be updated.
    const makeRoom = watchWrites(() => {
      throw new Error('database or disk is full')
    })
    expect((await shop.asHost('GET', '/orders')).status).toBe(200)
    makeRoom()
    // The pending refund must be picked up from the records after the restart, as nothing in
    // memory is left of it. An hour later it goes through, and the buyer is told.
    await live.platform.restart()
    await live.moveClock(HOUR_MS + 1)
    // The buyer hears of it before the host looks.
    await expect.poll(subjects).toContainEqual(expect.stringContaining('Refund of $10.00'))
    expect((await shop.asHost('GET', '/orders?search=gus&limit=1')).body.data).toMatchObject([
      { refundedAmount: 10 },
    ])
  })

  it('only records refunds of manual orders, and lets no co-host or stranger near them', async () => {
    const shop = await openShop()
    const { orderId } = await shop.order('create-manual-order')
    expect((await shop.refund(orderId, 100)).body.code).toBe('REFUND_NOT_PAID')
    // The colleague may know of the order but not change it, so gets a 403. To the stranger it
    // doesn't exist, hence the 404.
    for (const [email, status] of [
      ['cole@example.com', 403],
      ['other@example.com', 404],
    ] as const) {
      const details = { token: await live.platform.signIn(email), body: { status: 'paid' } }
      expect((await live.platform.call('PATCH', `/api/commerce/orders/${orderId}`, details)).status).toBe(
        status,
      )
    }
    // Marked as paid twice on purpose. The buyer gets one mail with the download, as the list at
    // the end has a single entry. The recorded refund sends none either: the money is given back
    // outside of the platform.
    for (const _ of [1, 2]) await shop.asHost('PATCH', `/orders/${orderId}`, { status: 'paid' })
    expect((await shop.refund(orderId, 100)).body.data).toMatchObject({
      refundStatus: 'manual',
      refundedAmount: 1,
    })
    expect(await mails()).toMatchObject([{ html: expect.stringContaining(DOWNLOAD) }])
  })
})
