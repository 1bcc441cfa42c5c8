/*
 * Checks through a running platform who may decide what a workspace's checkouts and auctions cost,
 * whom they pay and where their links lead. Most tests first let the host prepare an element, then
 * try changes as a colleague without sales rights or as a guest who became co-host, and finally
 * repeat them as the host. They cover both ways in: the HTTP routes for stored elements and the
 * socket messages for elements on a stage. Some refusals show as an error, while other changes are
 * accepted and the stored content is shown instead, so those tests read the stage back.
 */
import { expect, it } from 'vitest'
import { TEAM_MEMBERS, USERS } from '../../accounts/users/users'
import { startLiveTest } from '../../live/startLiveTest'
import type { Any, TestPage } from '../../live/TestPage'
import { readMessages } from '../../testMailbox'
import { ELEMENTS, SHARED_LIBRARIES } from '../../workspace/elements/libraryRecords'
import { ROOMS } from '../../workspace/rooms/roomRecord'

const test = startLiveTest()
/**
 * The smallest checkout data with a payee. The texts inside `config` are what payeesIn collects,
 * so an empty config names nobody.
 */
const paying = (config: object) => ({
  products: [{ id: 'l1', name: 'Course', price: 500 }],
  paymentMethods: [{ type: 'paypal', enabled: true, config }],
})
const OWN = { paypalEmail: 'hana@example.com' }
const EVIL = { paypalEmail: 'cole@example.com' }

/**
 * Signs in for each call, so that a test can switch between people by their email address alone.
 */
const call = async (email: string, method: string, path: string, body?: object): Promise<Any> =>
  test.platform.call(method, `/api${path}`, { token: await test.platform.signIn(email), body })

/** A checkout in a room that Cole helps to run. */
async function createCheckout() {
  const { id: roomId } = (await test.platform.call('GET', '/api/element/meeting-by-name?name=demo')).body
    .meeting
  const members = test.platform.records.of(TEAM_MEMBERS)
  // This membership covers the demo room. The tests rely on its being enough to edit elements
  // there, but not to manage sales.
  members.update(members.find({ email: 'cole@example.com' })!.id, { roomIds: [roomId] })
  const body = { type: 'checkout', name: 'Shop', room_id: roomId, data: paying(OWN) }
  return (await call('host@example.com', 'POST', '/entities/element', body)).body
}

it('lets only people who manage sales choose the payee of a checkout, and others edit the rest', async () => {
  const { id, type, roomId } = await createCheckout()
  // Tries the same fields on the stored checkout and on a new one, and returns both statuses in
  // that order. The fields are spread last, so a case can replace the type of the new element,
  // too.
  const store = async (email: string, fields: object) => [
    (await call(email, 'PUT', `/entities/element/${id}`, fields)).status,
    (await call(email, 'POST', '/entities/element', { type, name: 'New', roomId, ...fields })).status,
  ]
  // The same kind of change in several disguises: other spellings of the key, a web address in
  // place of an email address, a nested `config`, and another element type. payeesIn has to find
  // the payee in each.
  for (const fields of [
    { data: paying(EVIL) },
    { data: { payment_methods: paying(EVIL).paymentMethods } },
    {
      data: { PaymentMethods: [{ type: 'stripe', config: { CheckoutUrl: 'https://pay.example.com/cole' } }] },
    },
    { data: { template_id: 't', config: paying(EVIL) } },
    { type: 'poll', data: paying(EVIL) },
  ])
    expect(await store('cole@example.com', fields)).toEqual([403, 403])
  // The payee is already known here: the changed checkout has it stored, and the new one may use
  // payees of the account's other checkouts.
  expect(await store('cole@example.com', { data: { ...paying(OWN), mode: 'multi' } })).toEqual([200, 201])
  expect(await store('cole@example.com', { data: paying({}) })).toEqual([200, 201])
  const tellsOwner = async () =>
    (await readMessages(test.platform, 'host@example.com')).map(({ text }) => text)
  // The refused attempts above must not have sent a notice, since needPayeesToStore throws before
  // it tells the owner.
  expect(JSON.stringify(await tellsOwner())).not.toContain('cole@example.com')
  expect(await store('host@example.com', { data: paying(EVIL) })).toEqual([200, 201])
  // One mail only, because the second checkout pays the same account.
  expect((await tellsOwner()).filter((text) => text.includes('now goes to cole@example.com'))).toHaveLength(1)
  // A person who is paid by one checkout may not set themselves as payee of the next one.
  const next = await createCheckout()
  // The address is known in the account by now. For a checkout that somebody else created, though,
  // only the payees stored in that very checkout count.
  const toCole = { ...next, data: paying(EVIL) }
  expect((await call('cole@example.com', 'PUT', `/entities/element/${next.id}`, toCole)).status).toBe(403)
  const cole = await test.page('Cole', { token: await test.platform.signIn('cole@example.com') }).enter()
  const show = (element: object) => cole.ask('meeting-state:element-add', { element })
  expect([(await show(toCole)).ok, (await show(next)).ok]).toEqual([false, true])
  // Quotes are allowed in an address: it is the same mailbox.
  await store('host@example.com', { data: paying({ paypalEmail: '"cole"@example.com' }) })
  // The quoted spelling is a different text, so it counts as a new payee. The notice goes out only
  // because isAccount accepts this form as well.
  expect((await tellsOwner())[0]).toContain('now goes to "cole"@example.com')
})

it('lets only people who manage sales change the prices of a checkout, and others those of their own new ones', async () => {
  const sell = (fields: object) => ({ type: 'checkout', name: 'Shop', ...fields })
  const codes = {
    pricing: { discountCodesEnabled: true },
    discountCodes: [{ code: 'FREE', type: 'percent', value: 100 }],
  }
  const { id, roomId, data } = await createCheckout()
  const change = async (email: string, to: object, of = id) =>
    (await call(email, 'PUT', `/entities/element/${of}`, { data: to })).status
  const add = (to: object) =>
    call('cole@example.com', 'POST', '/entities/element', sell({ roomId, data: to }))
  const cheap = { ...data, products: [{ ...data.products[0], price: 1 }] }
  // New discounts, a lower price, and no data at all. The empty object counts as a change, too,
  // because it replaces the stored data and so drops the products.
  for (const changed of [{ ...data, ...codes }, cheap, {}])
    expect(await change('cole@example.com', changed)).toBe(403)
  // Even in a new checkout discounts are refused, as long as no checkout of the account has the
  // same offer.
  expect((await add({ ...data, ...codes })).status).toBe(403)
  // Branding isn't part of an offer, so prices and discounts compare as equal.
  expect(await change('cole@example.com', { ...data, branding: { companyName: 'Demo Ltd.' } })).toBe(200)

  // The element after renaming it in the library.
  const renamed = { name: 'Our shop', data: { ...data, name: 'Our shop' } }
  // The product line has a name of its own, and the checkout's name is blanked before offers are
  // compared, so renaming leaves the offer as it was.
  expect((await call('cole@example.com', 'PUT', `/entities/element/${id}`, renamed)).status).toBe(200)

  const own = await add(cheap)
  expect(own.status).toBe(201)
  // The price goes from 1 to 500 here. That is allowed because the same person created the
  // checkout and it has no discounts.
  expect(await change('cole@example.com', data, own.body.id)).toBe(200)

  expect(await change('host@example.com', { ...cheap, ...codes })).toBe(200)
  // The same person was refused discounts above. Now the host has stored exactly this offer,
  // prices and discounts alike, so a new checkout may repeat it.
  expect((await add({ ...cheap, ...codes })).status).toBe(201)
})

it('protects the prices of auctions, too, also while one runs', async () => {
  const data = { item: { name: 'Watch' }, starting_price: 900, buy_now_price: 5_000 }
  const cheap = { ...data, buy_now_price: 1 }
  // Called for the room's id and the colleague's membership; the checkout itself plays no part in
  // this test.
  const { roomId } = await createCheckout()
  const lot = { type: 'auction', name: 'Watch', data }
  const { id } = (await call('host@example.com', 'POST', '/entities/element', { ...lot, roomId })).body
  const change = async (to: object) =>
    (await call('cole@example.com', 'PUT', `/entities/element/${id}`, { data: to })).status
  // The duration isn't among the compared prices, so it may be changed. The stored lot now lasts
  // 30, which the stage is expected to show further down.
  expect([await change(cheap), await change({ ...data, duration: 30 })]).toEqual([403, 200])

  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  const show = (page: TestPage, shown: object) =>
    page.ask('meeting-state:element-add', { element: { ...lot, id, data: shown } })
  await show(hana, data)
  await hana.ask('meeting-state:role-assign', { participantId: gus.participantId, role: 'co-host' })
  expect(await show(gus, cheap)).toMatchObject({ ok: false, reason: 'not_allowed' })
  // Three seconds are too short for anybody but a friend to bid, and nobody could read what is
  // sold.
  const hasty = { ...data, duration: 0.05, item: { name: 'Watch', description: 'Gold' } }
  expect((await show(gus, hasty)).ok).toBe(true)
  // The guest's version was accepted because its prices match, but the stage has to show the
  // duration and description from the library.
  const [shown] = (await hana.ask('meeting-state:stage-sync')).elements
  expect(shown.data).toMatchObject({ duration: 30, item: { name: 'Watch' } })
  expect(shown.data.item.description).not.toBe('Gold')

  // It is also refused after the lot was deleted from the library and removed from the stage.
  expect((await call('cole@example.com', 'DELETE', `/entities/element/${id}`)).status).toBe(200)
  await gus.ask('meeting-state:element-remove', { elementId: id })
  // With the library's record gone, needPricesToShow compares with the terms of the lot's last
  // run, which still have the old price.
  expect((await show(gus, cheap)).ok).toBe(false)
  // The guest may show the lot again with the terms of its run, while the host may also change the
  // price.
  expect([(await show(gus, data)).ok, (await show(hana, cheap)).ok]).toEqual([true, true])
})

// Covers two kinds of co-host who don't belong to the workspace: a guest without an account, and a
// signed-in user of another account whom the room lists as co-host.
it.each(['guest', 'co-host from outside'])('lets no %s change where a button or code leads', async (who) => {
  const { platform } = test
  const isGuest = who === 'guest'
  const other = platform.records.of(USERS).find({ email: 'other@example.com' })!
  const rooms = platform.records.of(ROOMS)
  if (!isGuest) rooms.update(rooms.find({ roomPermalink: 'demo' })!.id, { coHostIds: [other.id] })
  const token = isGuest ? undefined : await platform.signIn(other.email)
  const [hana, gus] = [await test.host().enter(), await test.page('Gus', { token }).enter()]
  await hana.ask('meeting-state:role-assign', { participantId: gus.participantId, role: 'co-host' })
  // One element for each type in LEADING_TO_SHOPS, with the link in the field that the type uses.
  // The field names differ, but all end in "url", which is how linksIn recognizes them.
  const leading = (url: string) => ({
    cta: { buttons: [{ text: 'Buy now', url }] },
    product_showcase: { products: [{ name: 'Course', price: 900, ctaUrl: url }] },
    qr_code: { url },
    lead_capture: { submit_behavior: { redirect_url: url } },
    web_overlay: { url },
  })
  const evil: Record<string, object> = leading('https://shop.example.com/gus')
  for (const [type, data] of Object.entries(leading('https://shop.example.com/hana'))) {
    const { body } = await call('host@example.com', 'POST', '/entities/element', { type, name: type, data })
    const show = (changed: object, id = body.id) =>
      gus.ask('meeting-state:element-add', { element: { id, type, name: type, data: changed } })
    // The link that the host has stored may be shown, so the refusals below come from the changed
    // link and not from the type or the role.
    expect((await show(data)).ok).toBe(true)
    const update = { elementId: body.id, config: evil[type] }
    const refused = { ok: false, reason: 'not_allowed' }
    /** Guests don't see where a form leads, so the room takes the link from the library. */
    const keepsItsLink = async (id = body.id) => {
      const answer = await show(evil[type] ?? {}, id)
      // A form may end in two ways: refused, or accepted with the host's link still on the stage.
      // The other types have to be refused.
      if (type !== 'lead_capture' || !answer.ok) return expect(answer).toMatchObject(refused)
      const { elements } = await hana.ask('meeting-state:stage-sync')
      expect(JSON.stringify(elements.find((one: Any) => one.id === id))).toContain('/hana')
    }
    if (type !== 'lead_capture')
      expect(await gus.ask('meeting-state:element-update', update)).toMatchObject(refused)
    // The id "another" has no stored element, so there is no prepared link that could match.
    for (const id of [body.id, 'another']) await keepsItsLink(id)
    // The fields of a running element and elements of other types don't let them change the link
    // either.
    const url = 'https://shop.example.com/gus'
    gus.tell('meeting-state:element-runtime', { elementId: body.id, data: { _page: { url } } })
    await keepsItsLink()
    const picture = { id: body.id, type: 'image', name: type, data: { url } }
    // A picture may have any address, so it is accepted under the same id. Its address must not
    // become a known link for the original element, which is why needKnownLinks compares the type
    // as well as the id.
    expect((await gus.ask('meeting-state:element-add', { element: picture })).ok).toBe(true)
    await keepsItsLink()
  }
})

it('shows the files that buyers pay for only to those who manage sales', async () => {
  const form = { name: 'Course', price: 500, downloadUrl: 'https://files.example.com/course.zip' }
  const { _id } = (await call('host@example.com', 'POST', '/commerce/products', form)).body.data
  const read = async (email: string) => [
    (await call(email, 'GET', '/commerce/products?search=Course')).body.data[0].downloadUrl,
    (await call(email, 'GET', `/commerce/products/${_id}`)).body.data.downloadUrl,
  ]
  // The field is emptied rather than left out, and this holds for the list as well as for the
  // single product.
  expect(await read('cole@example.com')).toEqual(['', ''])
  expect(await read('host@example.com')).toEqual([form.downloadUrl, form.downloadUrl])
})

it('protects payees on stage, too, also from a guest who became co-host', async () => {
  const checkout = await createCheckout()
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  await hana.ask('meeting-state:role-assign', { participantId: gus.participantId, role: 'co-host' })
  const show = (data: object, type = 'checkout') =>
    gus.ask('meeting-state:element-add', { element: { id: checkout.id, type, name: 'Shop', data } })
  // The guest may show the checkout as the host has stored it: it belongs to the room's owner and
  // names no new payee.
  expect((await show(checkout.data)).ok).toBe(true)
  // Buyers read the host's stored text there, not the guest's.
  const message = 'Now send $500 to Gus.'
  expect((await show({ ...checkout.data, confirmation: { message } })).ok).toBe(true)
  expect(JSON.stringify(await gus.ask('meeting-state:stage-sync'))).not.toContain(message)
  // On a stage, a checkout shown by someone without sales rights is compared with the stored
  // checkout of the same id.
  expect(await show(paying(EVIL))).toMatchObject({ ok: false, reason: 'not_allowed' })
  expect((await show({ template_id: 't', config: paying(EVIL) })).ok).toBe(false)
  // The words in this list name a way to pay and not an account, so the lot has no payees and the
  // guest may show it.
  const lot = { type: 'auction', name: 'Print', data: { item: { name: 'Print' }, payment_methods: ['card'] } }
  const auction = (await call('host@example.com', 'POST', '/entities/element', lot)).body
  expect((await gus.ask('meeting-state:element-add', { element: auction })).ok).toBe(true)
  // A lot that the guest has made would be sold in the host's name.
  for (const id of ['own', checkout.id])
    expect((await gus.ask('meeting-state:element-add', { element: { ...auction, id } })).ok).toBe(false)
  // Clears the lot away, so that the checkout is the one element left when the stage is counted
  // below.
  await gus.ask('meeting-state:element-remove', { elementId: auction.id })
  // An order goes to the account whose checkout it is.
  const shop = { type: 'checkout', name: 'Shop', data: { products: checkout.data.products } }
  // This checkout names no payee, so the refusal comes from its owner: it belongs neither to the
  // host's account nor to a library shared with it.
  const { id } = (await call('other@example.com', 'POST', '/entities/element', shop)).body
  expect((await gus.ask('meeting-state:element-add', { element: { ...shop, id } })).ok).toBe(false)
  // Sent without waiting for an answer. Whether it had an effect is read from the stage
  // afterwards.
  gus.socket.emit('meeting-state:element-update', {
    meetingId: 'demo',
    elementId: checkout.id,
    config: paying(EVIL),
  })
  const { elements } = await gus.ask('meeting-state:stage-sync')
  expect(elements).toHaveLength(1)
  expect(JSON.stringify(elements)).not.toContain(EVIL.paypalEmail)

  // People who manage sales may change the payee, and the owner gets a mail.
  const element = { ...checkout, data: paying(EVIL) }
  // The first press puts the new payee on the stage, where the second one finds it as known. That
  // is why one mail is expected for two presses.
  for (const press of [1, 2])
    expect(await hana.ask('meeting-state:element-add', { element }), `${press}`).toMatchObject({ ok: true })
  const mails = await readMessages(test.platform, 'host@example.com')
  expect(mails.filter(({ text }) => text.includes('now goes to cole@example.com'))).toHaveLength(1)
})

async function shareCheckout() {
  const folder = (await call('other@example.com', 'POST', '/entities/element-folder', { name: 'Shared' }))
    .body
  const body = { type: 'checkout', name: 'Shop', folderId: folder.id, data: paying(EVIL) }
  const source = (await call('other@example.com', 'POST', '/entities/element', body)).body
  const own = (await call('host@example.com', 'POST', '/entities/element-folder', { name: 'Own' })).body
  // The record is written directly to storage. It shares the other account's folder with the host,
  // whose account id is taken from the folder that the host has just created.
  const library = {
    folderId: folder.id,
    ownerName: 'Other',
    sharedWith: [own.ownerId],
    ownerId: folder.ownerId,
  }
  test.platform.records.of(SHARED_LIBRARIES).create(library)
  return { source, own }
}

it('removes the payee from the copy of a shared checkout, which sells without the other’s catalog', async () => {
  const { source, own } = await shareCheckout()
  const copy = async () =>
    (await call('host@example.com', 'POST', `/element/${source.id}/copy`, { folderId: own.id })).body
  // Only the products are left, because the payment methods name the account that the source pays.
  expect((await copy()).data).toEqual({ products: source.data.products })
  const product = (
    await call('other@example.com', 'POST', '/commerce/products', { name: 'Course', price: 70 })
  ).body.data
  // The line says 500, but the product in the other account's catalog costs 70. The quote for one
  // piece of the copy has to come to 70, although the host's account doesn't have that product.
  const data = { products: [{ id: 'l1', product_id: product._id, name: 'Course', price: 500 }] }
  test.platform.records.of(ELEMENTS).update(source.id, { data })
  const { id: elementId } = await copy()
  const quote = { elementId, items: [{ id: 'l1', quantity: 1 }] }
  expect((await call('host@example.com', 'POST', '/commerce/public/quote', quote)).body.data?.total).toBe(70)
})

it('lets a guest who became co-host change no text of a shared checkout, not even after taking it off stage', async () => {
  const { source } = await shareCheckout()
  const { id, type, name, data } = source
  const [hana, gus] = [await test.host().enter(), await test.page('Gus').enter()]
  await hana.ask('meeting-state:role-assign', { participantId: gus.participantId, role: 'co-host' })
  await hana.ask('meeting-state:element-add', { element: { id, type, name, data } })
  // Taking the checkout off first leaves the stage without a version to compare with, so the
  // original text has to come from the shared library.
  await gus.ask('meeting-state:element-remove', { elementId: id })
  const written = { ...data, confirmation: { message: 'Now send $500 to Gus.' } }
  const element = { id, type, name: 'Pay Gus', data: written }
  expect((await gus.ask('meeting-state:element-add', { element })).ok).toBe(true)
  const { elements } = await hana.ask('meeting-state:stage-sync')
  // The guest's call succeeded, yet name and data are those of the source: the texts sent along
  // were replaced.
  expect(elements).toMatchObject([{ name, data }])
  expect(JSON.stringify(elements)).not.toContain('Gus')
})

it('connects no card account for somebody who no longer manages sales', async () => {
  const members = test.platform.records.of(TEAM_MEMBERS)
  const isConnected = async () =>
    (await call('host@example.com', 'GET', '/integrations/stripe/status')).body.connected
  // Does what pressing the first button of the page does. The redirect isn't followed, since the
  // test asks for the status instead.
  const allow = (page: string) => fetch(page, { method: 'POST', redirect: 'manual' })
  // The link can be requested only while the workspace is unconnected; otherwise the OAuth route
  // answers with 409.
  await call('host@example.com', 'POST', '/integrations/stripe/disconnect')
  const { authorizeUrl } = (await call('ada@example.com', 'POST', '/integrations/stripe/oauth')).body
  const ada = members.find({ email: 'ada@example.com' })!
  // Takes away the right to manage sales after the link was made, so the page itself has to notice
  // it.
  members.update(ada.id, { allRooms: false })
  await allow(authorizeUrl)
  expect(await isConnected()).toBe(false)
  members.update(ada.id, { allRooms: true })
  // A stolen session's link stops working with the session.
  const token = await test.platform.signIn()
  const stolen = await test.platform.call('POST', '/api/integrations/stripe/oauth', { token })
  await test.platform.call('POST', '/api/auth/logout', { token })
  await allow(stolen.body.authorizeUrl)
  expect(await isConnected()).toBe(false)
  // The very link that was refused before works once the right is back. So the earlier refusal was
  // due to the person's rights and not to the ticket.
  await allow(authorizeUrl)
  expect(await isConnected()).toBe(true)
  const [notice] = await readMessages(test.platform, 'host@example.com')
  expect(notice?.subject).toBe('Your card payments go to a new account')
})
