/*
 * Covers two ways in which a live room brings in business: an auction with payment and refund, and
 * a lead form whose answers reach a CRM. Both tests have the host put something on stage and
 * guests respond to it, then check the outcome on the host's side as well. The auction forces two
 * purchases to overlap, and the form is sent with a double click, so both prove that a repeated
 * action counts once.
 */
import { expect, test } from './support/test'

test.use({ seed: 'checks' })
// Triples the time limit of both tests.
test.slow()

test('two people bid and press "Buy now" at once: one wins, pays and is refunded', async ({ person }) => {
  const hana = await person('Hana', { signedIn: true })
  const [gus, eve] = [await person('Gus'), await person('Eve')]
  await hana.enters('demo')
  await Promise.all([gus.enters('demo'), eve.enters('demo')])
  await hana.putsOnStage('Signed print')
  await hana.presses('Start auction')

  await gus.presses('Place bid')
  await gus.reads('You are the highest bidder')
  // Gus's opening bid puts the minimum at $110, so 105 is refused and changes nothing. 150 clears
  // it and makes Gus the one who was outbid.
  await eve.fills('Your bid', '105')
  await eve.presses('Place bid')
  await eve.reads('Minimum bid is $110')
  await eve.fills('Your bid', '150')
  await eve.presses('Place bid')
  await gus.reads('You have been outbid')
  await hana.reads('Reserve met')

  // Delays both purchases, so that the second one is sent before the first is decided.
  await hana.platform.fault({ on: 'auction:buy-now', delayMs: 3_000, times: 2 })
  for (const buyer of [gus, eve]) await buyer.presses('Buy now for $400')
  // The exact name leaves out the "Buy now for $400" button and matches just the confirming one.
  const answersOf = ({ page }: typeof gus) => page.getByRole('button', { name: 'Buy now', exact: true })
  // Dispatching the event skips the checks and the pointer movement of a normal click, so both
  // confirmations go out almost together.
  await Promise.all([gus, eve].map((buyer) => answersOf(buyer).dispatchEvent('click')))
  const sold = hana.text(/^Sold to /)
  await expect(sold).toBeVisible()
  // Either buyer may win, so the roles are read from the host's "Sold to" line. All later steps
  // use winner and loser, never a name.
  const [winner, loser] = (await sold.textContent())?.includes('Gus') ? [gus, eve] : [eve, gus]
  await loser.reads('Failed to complete purchase')

  await winner.presses('Pay Now')
  const answers = {
    Email: 'winner@example.com',
    'Street address': '1 Main St',
    City: 'Salem',
    'Postal code': '97301',
  }
  for (const [field, answer] of Object.entries(answers)) await winner.fills(field, answer)
  // Payment opens in a new tab. The wait for it starts together with the press, or the event could
  // be missed.
  const [tab] = await Promise.all([
    winner.context.waitForEvent('page'),
    winner.presses('Continue to payment'),
  ])
  // Must be seen before the tab's Pay button is pressed, since paying ends this state.
  await hana.reads('Payment pending')
  await tab.getByRole('button', { name: 'Pay', exact: true }).click()
  await winner.reads('Verified')
  await hana.reads('New Purchase!')

  await hana.presses('Refund')
  await hana.presses('Issue refund')
  await hana.reads('Refunded')
  await winner.reads('Refunded')
})

test('a host builds a lead form, and a guest fills it once and becomes a contact in the CRM', async ({
  person,
  platform,
}) => {
  const hana = await person('Hana', { signedIn: true })
  const location = { apiKey: 'pit-00000000-0000-0000-0000-000000000000', locationId: 'lumen-labs' }
  // The CRM is connected before any lead exists, so the one sent below can be passed on.
  await platform.call('POST', '/api/integrations/ghl/connect', location, hana.token)
  const gus = await person('Gus', { phone: true })
  await hana.enters('demo')
  await gus.enters('demo')
  await hana.startsElement('Lead Capture')
  await hana.presses('Use the classic editor')
  await hana.presses('Free download')
  await hana.fills('Download address', 'https://example.com/guide.pdf')
  // Three steps of the editor keep their defaults. The names merely tell which ones, and the loop
  // doesn't use them.
  for (const _ of ['fields', 'look', 'after sending']) await hana.presses('Next')
  await hana.presses('Create')
  await expect(hana.page.getByRole('dialog')).toBeHidden()
  await hana.putsOnStage('Download the Free Guide')

  const form = gus.page.getByRole('region', { name: 'Download the Free Guide' })
  const title = (await form.getByRole('heading').boundingBox())!
  const cross = (await form.getByRole('button', { name: 'Close' }).boundingBox())!
  // The title's right edge may touch the cross but not pass it: a title at 16 with a width of 250
  // ends at 266, which is fine for a cross at 280.
  expect(title.x + title.width, 'the title keeps clear of the cross').toBeLessThanOrEqual(cross.x)
  await gus.fills('Name', 'Gus Green')
  await gus.presses('Send Me the Guide')
  await gus.reads('This field is required')
  await gus.fills('Email Address', 'gus.green@example.com')
  // Somebody who is still writing keeps the form, also if they were made co-host meanwhile.
  await hana.actsOn('Gus', 'Make co-host')
  await hana.takesOffStage('Download the Free Guide')
  // Two quick clicks try to send the form twice.
  await gus.button('Send Me the Guide').dblclick()
  await expect(gus.page.getByRole('link', { name: 'Download Now' })).toBeVisible()

  const leads = await platform.call<{ participantName: string }[]>('GET', '/api/leads', undefined, hana.token)
  // An array must match in length too, so a second lead from the double click would fail here.
  expect(leads.filter(({ participantName }) => participantName === 'Gus Green')).toMatchObject([
    { leadCaptureType: 'lead_magnet', formData: { email: 'gus.green@example.com' } },
  ])
  await hana.leaves()
  await hana.opens('/Dashboard?tab=leads')
  await hana.presses(/Gus Green/)
  await hana.reads('Accepted by GoHighLevel')
})
