import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  buildAttributionSettingsPayload,
  normalizeAttributionSettings,
} from '@/public/model/landing/attributionSettings'
import { OFFERS } from '../../commerce/orders/offeredCheckouts'
import { ORDERS } from '../../commerce/orders/orders'
import { TestPage } from '../../live/TestPage'
import { startTestPlatform, type TestPlatform } from '../../startTestPlatform'
import { readMessages } from '../../testMailbox'
import { entityKind } from '../../workspace/entities/entityRules'
import { registrationsIn } from '../registrations/registration'

/**
 * Both are set once before the first test and are only read afterwards. Records, mails and
 * accounts therefore outlive a test, and a new test has to pick addresses that don't disturb the
 * others.
 */
let platform: TestPlatform
let token: string
beforeAll(async () => {
  platform = await startTestPlatform({ seed: 'checks' })
  token = await platform.signIn()
})
afterAll(() => platform.stop())

/**
 * Acts as the signed-in host and returns only the body, so a refusal shows up as the content of
 * the answer and not as an error.
 */
const call = async (method: string, path: string, body?: object) =>
  (await platform.call(method, `/api${path}`, { body, token })).body
/**
 * Sends no token, so the platform sees a stranger. It returns the whole answer, because some tests
 * check its status.
 */
const visit = (path: string, body: object) => platform.call('POST', `/api${path}`, { body })

/**
 * The event needs the id of its session, and the settings need the id of the event, so the three
 * are created in this order. `rules` changes the attribution settings and `page` the event itself.
 */
async function startCampaign(rules: object = {}, page: object = {}) {
  // The start lies far ahead, so the session is still to come in any run of the tests.
  const webinar = { title: 'Clinic', session_type: 'webinar', scheduled_start: '2099-01-01T10:00:00Z' }
  const session = await call('POST', '/entities/scheduled-meeting', webinar)
  const { id } = await call('POST', '/entities/event', {
    title: 'Clinic',
    status: 'scheduled',
    linked_meeting_id: session.id,
    ...page,
  })
  const settings = await call(
    'POST',
    '/entities/event-attribution-settings',
    buildAttributionSettingsPayload({ enabled: true, ...rules }, id),
  )
  const manage = (action: string, fields: object) =>
    call('POST', '/functions/eventShareLinkManager', { action, event_id: id, ...fields })
  // Registers without signing in, as a visitor of the campaign's page would. The link's token
  // travels in the custom fields. The first name is the same for everybody, so tests tell people
  // apart by their address.
  const register = (email: string, attribution_token?: string, attribution_type?: string) =>
    visit('/auth/pre-register', {
      email,
      firstName: 'Gus',
      meetingId: session.id,
      customFields: { sourceEventId: id, attribution_token, attribution_type },
    })
  return { id, session, settings, manage, register }
}

it('keeps one settings record with its window, and shows visitors only window and model', async () => {
  const { id, settings } = await startCampaign({ attribution_window: 'live_only' })
  expect(normalizeAttributionSettings(settings).attribution_window).toBe('live_only')
  const rules = { attribution_window: '48h', attribution_model: 'last_touch' }
  // The id in the payload is the campaign's, while the address names the settings record.
  await call(
    'PUT',
    `/entities/event-attribution-settings/${settings.id}`,
    buildAttributionSettingsPayload(rules, id),
  )
  const path = `/entities/event-attribution-settings?event_id=${id}`
  // `toEqual` is strict here: any further field in the visitors' answer, such as the cap or the
  // tiers, would fail the test.
  expect((await platform.call('GET', `/api${path}`)).body).toEqual([rules])
  // A second POST for the same campaign must end up in the known record. Two records would leave
  // it open which rules apply.
  await call('POST', '/entities/event-attribution-settings', { event_id: id })
  expect(await call('GET', path)).toHaveLength(1)
})

it("mails a link in its host's name, and removes links from names", async () => {
  const { manage } = await startCampaign()
  // The name is free text that goes into a mail to an address of the host's choice, so it could
  // carry a message of its own with a link in it.
  const holder_name = 'Vic, your password expires today: confirm it at https://halvo-secure.example at once'
  await manage('create', { holder_email: 'vic@x.org', holder_name })
  const mails = (await platform.call('GET', '/local/outbox')).body
  const mail = mails.find(({ to }: { to: string }) => to === 'vic@x.org')
  expect(mail.fromName).toBe('Demo Host')
  expect(mail.text).not.toContain('halvo-secure.example')
})

it('shows an admin of all rooms the settings and the report of a campaign, and nothing to admins of other rooms', async () => {
  const { id, manage, register } = await startCampaign()
  const { data: link } = await manage('create', { holder_email: 'ada@x.org' })
  await visit('/functions/event-share-link-click', { event_id: id, token: link.token })
  await register('gus@x.org', link.token)
  const kinds = ['event-attribution-settings', 'event-attribution', 'event-link-click']
  // Returns the number of settings records, credits and clicks that this account can see, in the
  // order of `kinds`. One click and one registration came before, so full sight gives 1, 1, 1.
  const countsFor = async (email: string) => {
    const as = { token: await platform.signIn(email) }
    const answers = kinds.map((kind) => platform.call('GET', `/api/entities/${kind}?event_id=${id}`, as))
    return (await Promise.all(answers)).map(({ body }) => body.length)
  }
  expect(await countsFor('ada@example.com')).toEqual([1, 1, 1])
  expect(await countsFor('cole@example.com')).toEqual([0, 0, 0])
})

it('gives an address one link, keeps to the limit, and lets no stranger manage links', async () => {
  const { id, manage } = await startCampaign({ tier_structure: 'two_tier', tier2_cap: 1 })
  const { data: ada } = await manage('create', { holder_email: 'ada@x.org' })
  // Ada has a link already, and capitals don't make hers another address. "nobody" is no address
  // at all. Only Bo gets a link, which leaves one created and two errors.
  const members = ['ADA@x.org', 'bo@x.org', 'nobody'].map((email) => ({ email, first_name: 'Bo' }))
  expect((await manage('bulk_create', { members })).data).toMatchObject({ created: 1, errors: [{}, {}] })
  const under = (holder_email: string) =>
    manage('create', { holder_email, holder_type: 'tier2', parent_token: ada.token })
  // The cap is 1, so Cy takes the only place under Ada and Di is refused.
  expect(await under('cy@x.org')).toMatchObject({ success: true })
  expect((await under('di@x.org')).message).toContain('cap')
  // One address has one link per campaign, whatever its tier: Cy's link of the second tier stands
  // in the way of one of the first.
  expect((await manage('create', { holder_email: 'cy@x.org' })).message).toContain('already has a link')

  const next = await startCampaign()
  // Ada, Bo and Cy have links in the first campaign, yet two are imported and no error is
  // reported. The second copy finds both addresses taken and reports each of them.
  const copy = async () => (await next.manage('copy_from_event', { source_event_id: id })).data
  expect(await copy()).toEqual({ imported: 2, errors: [] })
  expect(await copy()).toMatchObject({ imported: 0, errors: [{}, {}] })
  const stranger = {
    token: await platform.signIn('other@example.com'),
    body: { action: 'remove', event_id: id, link_id: ada.id },
  }
  // The answer is 404 and not 403, so a stranger doesn't learn that the campaign exists.
  expect((await platform.call('POST', '/api/functions/eventShareLinkManager', stranger)).status).toBe(404)
  await manage('remove', { link_id: ada.id })
  // The same request was refused while Ada's link was active. Removing her link also frees the
  // address of Cy, who was under her.
  expect((await manage('create', { holder_email: 'cy@x.org' })).data).toMatchObject({ holderType: 'tier1' })
  // She gets the same link again, with everything that it has earned, because people still come by
  // it.
  const { token: known, linkId } = ada
  expect((await manage('create', { holder_email: 'ada@x.org', holder_name: 'Ada' })).data).toMatchObject({
    token: known,
    linkId,
    holderName: 'Ada',
    status: 'active',
  })
})

it('counts clicks and registrations once, and only for active links', async () => {
  const { id, manage, register } = await startCampaign()
  const { data: ada } = await manage('create', { holder_email: 'ada@x.org' })
  // Three clicks leave one record: the second comes from the same browser session as the first,
  // and the last token belongs to no link.
  for (const clicked of [ada.token, ada.token, 'made-up'])
    await visit('/functions/event-share-link-click', {
      event_id: id,
      token: clicked,
      analytics_session_id: 's',
    })
  // Holders who open their own link while signed in don't add to its clicks.
  const { data: own } = await manage('create', { holder_email: 'host@example.com' })
  await call('POST', '/functions/event-share-link-click', { event_id: id, token: own.token })
  await register('gus@x.org', ada.token)
  await register('gus@x.org', ada.token)
  await manage('remove', { link_id: ada.id })
  // The token belongs to a removed link by now. The registration itself goes through, but counts
  // as organic.
  await register('ivy@x.org', ada.token)
  expect(await call('GET', `/entities/event-link-click?event_id=${id}`)).toMatchObject([
    { linkId: ada.linkId },
  ])
  expect(await call('GET', `/entities/event-attribution?event_id=${id}`)).toMatchObject([
    { linkId: ada.linkId, conversionType: 'registration' },
    { track: 'organic' },
  ])
  // Ivy is a lead all the same, although no link earned her. The name is Gus because `register`
  // sends it for everybody.
  expect(await call('GET', '/leads')).toContainEqual(
    expect.objectContaining({ webinarTitle: 'Clinic', formData: { name: 'Gus', email: 'ivy@x.org' } }),
  )
})

/**
 * Sells a course for $49.50. The returned function places an order in the session's room, for
 * buyer@x.org by default.
 */
async function openShop(session: { ownerId: string; roomId: string }) {
  const product = (await call('POST', '/commerce/products', { name: 'Course', price: 49.5 })).data
  // The email field is optional, so that an order without an address can be placed too.
  const data = {
    products: [{ id: 'line', product_id: product._id, name: 'Course', price: 49.5 }],
    paymentMethods: [
      ...['stripe', 'manual'].map((type) => ({ type, enabled: true })),
      { type: 'paypal', enabled: true, config: { paypal_email: 'shop@x.org' } },
    ],
    formFields: [{ name: 'email', label: 'Email', type: 'email', required: false }],
  }
  // Element and offer are written straight into the records, which spares the test a page that
  // puts the checkout into a room.
  const element = platform.records
    .of(entityKind('element'))
    .create({ ownerId: session.ownerId, type: 'checkout', data })
  platform.records.of(OFFERS).create({ elementId: element.id, seenAt: Date.now() })
  const request = { elementId: element.id, eventId: session.roomId, items: [{ id: 'line', quantity: 1 }] }
  return async (road: string, email = 'Buyer@x.org') => {
    const customer = { name: 'Gus', email }
    return (await visit(`/commerce/public/create-${road}`, { ...request, customer })).body.data
  }
}

it('forgets a registration that the host removes, and counts the person again when they come back', async () => {
  const { id, session, manage, register } = await startCampaign()
  const { data: ada } = await manage('create', { holder_email: 'ada@x.org' })
  await register('gus@x.org', ada.token)
  await call('DELETE', `/rooms/webinars/${session.id}/registrants/gus@x.org`)
  const credits = () => call('GET', `/entities/event-attribution?event_id=${id}`)
  expect(await credits()).toEqual([])
  await register('gus@x.org', ada.token)
  expect(await credits()).toHaveLength(1)
})

it('credits who first came for a replay to the link by which they register, else to the one by which they came', async () => {
  const { id, session, manage, register } = await startCampaign()
  const [ada, ben] = [
    (await manage('create', { holder_email: 'ada@x.org' })).data,
    (await manage('create', { holder_email: 'ben@x.org' })).data,
  ]
  const registrations = registrationsIn(platform)
  // Each row has a name, the token of the first visit, the token of the later registration, and
  // its type. Gus has only the first and Ivy only the second, so both go to Ada. Leo has both, and
  // the later one wins for Ben. Eve's token comes with the type "affiliate", which becomes her
  // track.
  for (const [name, first, second, type] of [
    ['gus', ada.token, undefined],
    ['ivy', undefined, ada.token],
    ['leo', ada.token, ben.token],
    ['eve', undefined, 'partner', 'affiliate'],
  ]) {
    const email = `${name}@x.org`
    await register(email, first)
    const known = registrations.find({ webinarId: session.id, email })
    // Turns the registration into one for the replay, with a note by the host. Registering again
    // must make it "pre" without losing that note.
    registrations.update(known?.id ?? '', { type: 'replay', customFields: { host_note: 'VIP' } })
    await register(email, second, type)
    expect(registrations.need(known?.id ?? '')).toMatchObject({
      type: 'pre',
      customFields: { host_note: 'VIP' },
    })
  }
  const credits = await call('GET', `/entities/event-attribution?event_id=${id}`)
  // The array must have exactly four entries, so nobody is counted twice for having registered
  // twice.
  expect(credits).toMatchObject([
    { linkId: ada.linkId },
    { linkId: ada.linkId },
    { linkId: ben.linkId },
    { track: 'affiliate' },
  ])
})

it('credits a paid order to the link of its buyer, less what is refunded', async () => {
  const { id, session, manage, register } = await startCampaign()
  const { data: ada } = await manage('create', { holder_email: 'ada@x.org' })
  await register('buyer@x.org', ada.token)
  const order = await openShop(session)
  const { orderId, checkoutUrl } = await order('checkout-session')
  const purchases = () => call('GET', `/entities/event-attribution?event_id=${id}&conversion_type=purchase`)
  // The order exists but isn't paid yet, and only money that came in makes a purchase.
  expect(await purchases()).toEqual([])
  // The payment page answers with a redirect, which the test doesn't need to follow.
  await fetch(`${checkoutUrl}/pay`, { method: 'POST', redirect: 'manual' })
  expect(await purchases()).toMatchObject([{ linkId: ada.linkId, saleAmount: 49.5 }])
  // The co-hosts' figures show the same link, and mean the same by a conversion.
  const shown = await call('GET', `/rooms/cohost-attribution/${session.room_id ?? session.roomId}`)
  expect(shown.data).toMatchObject({ conversions: 1 })
  // Refunds are in minor units, while credits are in major units. `seenRefundedMinor` is what the
  // caller knows to be refunded already. First 950 of 4,950 goes back, which leaves 40. Then the
  // other 4,000 follows, and the credit disappears instead of staying at 0.
  const refund = (amountMinor: number, seenRefundedMinor: number) =>
    call('POST', `/commerce/orders/${orderId}/refunds`, { amountMinor, seenRefundedMinor })
  await refund(950, 0)
  expect(await purchases()).toMatchObject([{ saleAmount: 40 }])
  await refund(4_000, 950)
  expect(await purchases()).toEqual([])
})

it('marks a credited sale of which PayPal has refunded an unknown part', async () => {
  const { id, session, manage, register } = await startCampaign()
  const { data: ada } = await manage('create', { holder_email: 'ada@x.org' })
  await register('buyer@x.org', ada.token)
  const { orderId, paypalOrderId, checkoutUrl } = await (await openShop(session))('paypal-order')
  await fetch(`${checkoutUrl}/pay`, { method: 'POST', redirect: 'manual' })
  await visit('/commerce/public/capture-paypal-order', { orderId, paypalOrderId })
  // Makes the payment service report a refund that the platform didn't start. The order only
  // learns of it when the host asks for a check.
  const body = [{ switch: 'payments.refunded-outside', amountMinor: 500 }]
  await platform.call('POST', '/local/faults', { body })
  await call('PATCH', `/commerce/orders/${orderId}`, { status: 'check_refund' })
  // The sale keeps its full 49.5 and is marked as an upper bound, because the amount of 500 is not
  // known to the platform.
  expect(
    await call('GET', `/entities/event-attribution?event_id=${id}&conversion_type=purchase`),
  ).toMatchObject([{ saleAmount: 49.5, isUpperBound: true }])
})

it('credits what a guest buys in the meeting, whatever address they leave, if any', async () => {
  const { id, session, manage, register } = await startCampaign()
  const { data: ada } = await manage('create', { holder_email: 'ada@x.org' })
  await register('gus@work.example', ada.token)
  // The mail is the only place where the guest gets the token of their registration, so the test
  // reads it from the link there.
  const mail = (await readMessages(platform, 'gus@work.example')).at(-1)
  const registrationToken = new URL(/http\S+[?&]r=\S+/.exec(mail?.text ?? '')?.[0] ?? '').searchParams.get(
    'r',
  )
  const room = session.roomId
  const join = { scheduledMeetingId: session.id }
  const hana = await new TestPage(platform, 'Hana', { room, token, join }).enter()
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  // The token ties this page to the registration. Orders bound from here can be credited without
  // comparing addresses.
  const gus = await new TestPage(platform, 'Gus', { room, join, door: { registrationToken } }).enter()
  const order = await openShop(session)
  // The first order has an address that differs from the registered one, the second has none.
  const bought = [await order('checkout-session'), await order('checkout-session', '')]
  const [{ orderId }] = bought
  for (const one of bought) await gus.ask('checkout:bind-order', { orderId: one.orderId })
  // A phone may reach the room only after the payment.
  const boundLate = await order('checkout-session', '')
  await fetch(`${boundLate.checkoutUrl}/pay`, { method: 'POST', redirect: 'manual' })
  await gus.ask('checkout:bind-order', { orderId: boundLate.orderId })
  const lot = { id: 'lot', type: 'auction', name: 'Print', data: { item: { name: 'Print' } } }
  await hana.ask('meeting-state:element-add', { element: lot })
  // Starting and ending the auction takes the id of its session, which the platform adds to the
  // element, so the test reads it back.
  const [{ data }] = (await hana.ask('meeting-state:stage-sync')).elements
  const { id: sessionId } = data._auctionSession
  await hana.ask('auction:start', { sessionId })
  await gus.ask('meeting-state:auction-bid', { amount: 100 })
  await hana.ask('auction:end', { sessionId })
  await hana.ask('meeting-state:end')
  // These two were bound during the meeting and are paid after its end, so the binding has to
  // outlast the room.
  for (const { checkoutUrl } of bought)
    await fetch(`${checkoutUrl}/pay`, { method: 'POST', redirect: 'manual' })
  expect(
    await call('GET', `/entities/event-attribution?event_id=${id}&conversion_type=purchase`),
  ).toMatchObject([{ linkId: ada.linkId }, { linkId: ada.linkId }, { linkId: ada.linkId }])
  // An auction's lot is billed after everybody has left the room. The order still belongs to its
  // winner.
  const orders = platform.records.of(ORDERS)
  const latest = () => orders.list({}, { descending: true, limit: 1 })[0]
  // The bill is made some time after the meeting ends, so the test asks repeatedly until the order
  // is there.
  await expect.poll(() => latest()?.lines[0]?.name).toBe('Print')
  expect(latest()?.registrationId).toBe(orders.need(orderId).registrationId)
  for (const page of [hana, gus]) page.close()
})

it('credits what was ordered within the window, however late the host gets the money', async () => {
  const { id, session, manage, register } = await startCampaign({ attribution_window: 'live_only' })
  const { data: ada } = await manage('create', { holder_email: 'ada@x.org' })
  await register('buyer@x.org', ada.token)
  const order = await openShop(session)
  const during = await order('manual-order')
  // One millisecond ahead, so that the first order surely lies before the end. The wait below is
  // longer than that, which puts the second order after it.
  const endedAt = new Date(Date.now() + 1).toISOString()
  platform.records.of(entityKind('scheduled-meeting')).update(session.id, { endedAt })
  await new Promise((resolve) => setTimeout(resolve, 10))
  const afterwards = await order('manual-order')
  // Both are paid after the end. Only the time of the order can tell them apart.
  for (const { orderId } of [during, afterwards])
    await call('PATCH', `/commerce/orders/${orderId}`, { status: 'paid' })
  expect(
    await call('GET', `/entities/event-attribution?event_id=${id}&conversion_type=purchase`),
  ).toMatchObject([{ subjectId: during.orderId }])
})

it('counts the seats of a campaign itself, and gives none beyond them', async () => {
  const { id, register } = await startCampaign({}, { capacity_total: 1 })
  expect((await register('gus@x.org')).status).toBe(200)
  // The host claims that a seat is free, but Gus holds the only one. The platform answers with its
  // own count, 1 - 1 = 0, and Ivy is refused.
  expect(await call('PUT', `/entities/event/${id}`, { capacity_remaining: 1 })).toMatchObject({
    capacityRemaining: 0,
  })
  expect((await register('ivy@x.org')).status).toBe(409)
})

it('offers featured templates without their owner, and lets no host feature one', async () => {
  const featured = (await call('GET', '/entities/event')).filter(
    (one: Record<string, unknown>) => one.is_global_default,
  )
  expect(featured).toMatchObject([{ title: 'Product launch' }])
  expect(featured[0]).not.toHaveProperty('ownerId')
  // The copy sends the template's mark and a foreign `user_id` along. Neither may be taken over
  // from the request.
  const copy = await call('POST', '/entities/event', {
    ...featured[0],
    landingPageSlug: 'copy',
    user_id: 'other',
  })
  expect(copy.isGlobalDefault).toBeUndefined()
  expect(copy.userId).toBe(copy.ownerId)
})

it('limits the mails with share links to one address', async () => {
  const { manage } = await startCampaign()
  // Creating the link sends the first mail. No other test writes to this address, so the count
  // starts here.
  const { data: link } = await manage('create', { holder_email: 'flo@x.org' })
  const answers = []
  for (let mails = 1; mails <= 20; mails += 1)
    answers.push((await manage('resend_notification', { link_id: link.id })).success)
  // With the mail from the creation, 19 more make 20, and the twentieth repetition is refused.
  expect(answers).toEqual([...Array<boolean>(19).fill(true), false])
})
