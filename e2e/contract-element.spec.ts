/*
 * Follows two contracts from sending to signature: one shown on the stage of a meeting, one opened
 * from an emailed link. Both tests start from the data of the seed 'checks' and give each person a
 * page of their own. What one person does is mostly checked by what the other then reads, so the
 * steps of the two alternate and can't be reordered freely.
 */
import { linkIn, readMessage } from './support/outbox'
import type { Visitor } from './support/people/Visitor'
import { expect, test } from './support/test'

test.use({ seed: 'checks' })

/**
 * Draws one stroke of two straight parts, from (40, 120) up to (110, 50) and down to (200, 130).
 * The positions count from the corner of the pad, so the stroke lands on it wherever it lies on
 * the screen. The pad must be big enough to hold these points.
 */
async function drawOnPad({ page }: Pick<Visitor, 'page'>) {
  const pad = page.getByLabel('Signature drawing area')
  await pad.hover({ position: { x: 40, y: 120 } })
  await page.mouse.down()
  await pad.hover({ position: { x: 110, y: 50 } })
  await pad.hover({ position: { x: 200, y: 130 } })
  await page.mouse.up()
}

test('a host sends a shared contract to a guest, and both sign it on stage', async ({ person }) => {
  const [hana, gus] = await Promise.all([person('Hana', { signedIn: true }), person('Gus')])
  await hana.enters('demo')
  await gus.enters('demo')
  await hana.findsElement('Guest release')
  await hana.elementCard('Guest release').locator('button[aria-pressed]').first().click()
  await gus.reads(/agrees to be recorded/)
  // Sharing alone lets the guest read the contract. The button to sign comes with "Send for
  // signature".
  await expect(gus.button('Sign contract')).toBeHidden()

  await hana.presses('Open full view')
  // The sixty line breaks push the last sentence out of view. Without them there would be nothing
  // to scroll, and no hint to do so.
  await hana.fills('Contract text', `The guest agrees to a second take.${'\n'.repeat(60)}It is unpaid.`)
  await hana.reads('Who signs')
  await hana.presses('Send for signature')
  await gus.reads('The guest agrees to a second take.')
  await gus.reads('Scroll for more')
  await gus.text('It is unpaid.').evaluate((terms) => terms.scrollTo(0, terms.scrollHeight))
  await gus.doesNotRead('Scroll for more')
  // Guests are often made co-host to share something. They still sign for themselves.
  await hana.presses('Back to the stage')
  await hana.actsOn('Gus', 'Make co-host')
  await gus.reads('Co-host')
  await gus.presses('Sign contract')
  await drawOnPad(gus)
  await gus.presses('Save signature')
  await hana.reads('Partially signed')

  await hana.presses('Sign contract')
  await hana.page.getByRole('tab', { name: 'Type Name' }).click()
  await hana.fills('Type your signature', 'Hana Host')
  await hana.presses('Save signature')
  await gus.reads('Fully Executed')
})

test('an uploaded contract is signed by its link, and then shows its evidence', async ({
  person,
  platform,
}) => {
  const [hana, tomas] = await Promise.all([
    person('Hana', { signedIn: true }),
    person('Tomas', { phone: true }),
  ])
  // Loads the dashboard afresh on each call, so the second call shows the host what was signed
  // since the first.
  const openEarlier = async () => {
    await hana.opens('/Dashboard?tab=signed-contracts')
    await hana.text('Earlier contracts and signing evidence').click()
  }
  await openEarlier()
  await hana.presses('Send link')
  await tomas.opens(linkIn(await readMessage(platform, 'tomas@example.com'), '/contracts/sign/'))
  // The empty pad is tried on purpose: it must be refused with a message, and the same button must
  // work once there is a stroke.
  await tomas.presses('Complete signature')
  await tomas.reads('Draw your signature first.')
  await drawOnPad(tomas)
  await tomas.presses('Complete signature')
  await tomas.reads('The contract is signed and the host has been notified.')

  await openEarlier()
  await hana.presses('View contract Mutual NDA')
  await expect(hana.page.getByRole('img', { name: 'Captured signature' })).toBeVisible()
})
