/*
 * Follows a checkout from the host's editor to a guest's payment on a separate page, and in the
 * first test on to the refund. That test runs one price through its stages: 49.90, 39.92 after the
 * discount, 19.96 after half is given back. The second starts from a ready-made offer and puts a
 * declined payment and an early removal from the stage in the buyer's way. Both end by requiring
 * the same download link, which the guest must not get before paying.
 */
import type { Visitor } from './support/people/Visitor'
import { expect, test } from './support/test'

const DOWNLOAD = 'https://files.example.com/masterclass.zip'

/**
 * Expects the element's editor to be open at its first step and Masterclass to be in the catalog.
 * The order is that of the wizard, and each Next relies on the step before it being filled in.
 */
async function editsCheckout(host: Visitor) {
  await host.fills('New folder name...', 'Offers')
  await host.presses('Add')
  await host.fills('Checkout name', 'Live offer')
  await host.field('From your catalog').click()
  await host.page.getByRole('option', { name: 'Masterclass' }).click()
  await host.presses('Next')
  await host.field('Discount codes').click()
  await host.presses('Add code')
  // Entered in small letters here and as "Live20" by the guest later, so the comparison must not
  // depend on case.
  await host.fills('Code', 'live20')
  await host.fills('Discount', '20')
  await host.presses('Next')
  await host.field('Stripe').click()
  // The three remaining steps keep what they were given.
  for (let step = 0; step < 3; step += 1) await host.presses('Next')
  await host.presses('Save Changes')
  // The closed dialog shows that saving is over. Callers look for the element under its new name
  // right after this.
  await expect(host.page.getByRole('dialog')).toHaveCount(0)
}

test('a product goes from the catalog to a guest, and half of its price goes back', async ({ person }) => {
  // Triples the time limit, as this one test covers the whole sale.
  test.slow()
  const hana = await person('Hana', { signedIn: true })
  await hana.connectsStripe()
  await hana.addsProduct('Masterclass', '49.90', DOWNLOAD)
  await hana.hasElement({ type: 'checkout', name: 'Checkout draft', data: {} })
  await hana.enters()
  await hana.editsElement('Checkout draft')
  await editsCheckout(hana)
  await hana.putsOnStage('Live offer')

  const gus = await person('Gus')
  const heard: string[] = []
  // Listens before Gus enters, because a socket opened earlier would not be reported. A frame can
  // be text or binary, so it is turned into a string before it is kept.
  gus.page.on('websocket', (socket) =>
    socket.on('framereceived', ({ payload }) => heard.push(String(payload))),
  )
  await gus.enters()
  await gus.fills('Discount code', 'nope')
  await gus.presses('Apply')
  await gus.reads('Invalid discount code')
  // By now his page has received the offer and the refusal of a wrong code. Neither the right code
  // nor the download address may have been among the frames, even if the page shows neither.
  expect(heard.join()).not.toMatch(/LIVE20|masterclass\.zip/)
  await gus.fills('Discount code', 'Live20')
  await gus.presses('Apply')
  // 20 percent of 49.90 is 9.98, which leaves 39.92.
  await gus.reads('$39.92')
  await gus.presses('Continue to payment')
  await gus.fills('Email *', 'gus@example.com')

  // A double click opens only one page. Closing that page pays nothing.
  const download = gus.page.getByRole('link', { name: '📥 Masterclass' })
  const first = await gus.opensPaymentPage(() => gus.button('Pay $39.92').dblclick())
  // The two are the room itself and one payment page. A second payment page would make three.
  expect(gus.context.pages()).toHaveLength(2)
  await first.close()
  await gus.reads('The checkout tab was closed before you paid.')
  await gus.reads('Your order is pending until payment is confirmed.')
  await expect(download).toHaveCount(0)

  // Goes on with the pending order after the first page was closed unpaid.
  const second = await gus.opensPaymentPage(() => gus.presses('Reopen secure checkout'))
  await second.getByRole('button', { name: 'Pay', exact: true }).click()
  await expect(second.getByText('Payment received')).toBeVisible()
  await gus.reads('Your order has been confirmed.')
  await hana.reads('New Purchase!')
  // This notice stays until she closes it, and must not cover the ones about her connection.
  await hana.page.setViewportSize({ width: 1280, height: 800 })
  await hana.opensPeople()
  await hana.platform.fault({ switch: 'media.cut', seconds: 5 })
  // A trial click makes the usual checks, including whether something covers the element, but does
  // not press it. It fails if the purchase notice lies on top.
  await hana.text('Reconnecting…').first().click({ trial: true })
  await gus.presses('Close checkout')
  await gus.presses('Open checkout')
  // The download has to be there again after the checkout was closed and reopened, without another
  // payment.
  await expect(download).toHaveAttribute('href', DOWNLOAD)

  const office = await person('Hana at her desk', { signedIn: true })
  await office.opens('/Dashboard?tab=orders')
  // Finds the figure as the `dd` that directly follows the `dt` with the given label.
  const figure = (label: string) => office.page.locator('dt', { hasText: label }).locator('+ dd')
  await expect(figure('Total Revenue')).toHaveText('$39.92')
  // Two payment pages were opened for one purchase, and they must not count as two orders.
  await expect(figure('Total Orders')).toHaveText('1')
  await office.presses(/#1001.*Gus/)
  await office.presses('Refund')
  await office.fills('Amount to refund', '40')
  await office.reads('That is more than the $39.92 left on this order.')
  // A comma has to be understood as the decimal point: the button then reads $19.96.
  await office.fills('Amount to refund', '19,96')
  // The double click may refund only once. 39.92 less 19.96 leaves 19.96, while a second refund
  // would leave nothing.
  await office.button('Refund $19.96').dblclick()
  await office.reads('Refunded $19.96 of $39.92. $19.96 left.')
  await office.reads('Buyer emailed')
  await expect(figure('Total Revenue')).toHaveText('$19.96')
})

test('a declined PayPal payment is tried again, and the actions follow the paid one', async ({ person }) => {
  const hana = await person('Hana', { signedIn: true })
  // Describes the offer directly, with price, payment method and follow-up actions, so no catalog
  // or editor is needed here.
  const data = {
    products: [{ id: 'guide', name: 'Guide', price: 12.5, download_url: DOWNLOAD }],
    paymentMethods: [{ type: 'paypal', enabled: true, config: { paypalEmail: 'shop@example.com' } }],
    automationEnabled: true,
    automationConfig: {
      actions: ['deliver_digital', 'send_email', 'thank_you_message'].map((type) => ({ type })),
    },
  }
  await hana.hasElement({ type: 'checkout', name: 'Guide offer', data })
  await hana.enters()
  await hana.putsOnStage('Guide offer')
  const gus = await person('Gus')
  await gus.enters()
  await gus.presses('Continue to payment')
  await gus.fills('Email *', 'gus@example.com')
  // Somebody who is still filling in the form keeps it.
  await hana.takesOffStage('Guide offer')
  // The form is still there although the offer has left the stage, so what Gus typed is not lost.
  await gus.reads('Pay $12.50')
  await hana.putsOnStage('Guide offer')
  const declined = await gus.opensPaymentPage(() => gus.presses('Pay $12.50'))
  await declined.getByRole('button', { name: 'Let the payment fail' }).click()
  await gus.reads('Payment failed')
  // Returns to the form, from which a new payment page is opened. The declined one is not used
  // again.
  await gus.presses('Try again')
  const approval = await gus.opensPaymentPage(() => gus.presses('Pay $12.50'))

  // The checkout leaves the stage while Gus is still paying.
  await hana.takesOffStage('Guide offer')
  // The room no longer shows that it is waiting, but the open payment page can still be approved.
  await gus.doesNotRead('Waiting for your payment')
  await approval.getByRole('button', { name: 'Approve' }).click()
  await expect(approval.getByText('Order #1002')).toBeVisible()
  // The thanks and the download have to reach Gus in the room, although the offer is no longer on
  // stage there.
  const thanks = gus.page.getByRole('dialog', { name: 'Thank You!' })
  await expect(thanks.getByRole('link', { name: '📥 Guide' })).toHaveAttribute('href', DOWNLOAD)
})
