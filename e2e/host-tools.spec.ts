/*
 * Checks the tools that a host and guests use on each other during a call, and the help for a
 * blocked camera. An action is taken on one person's page and its effect is mostly read on
 * another's, so everybody concerned must have entered before the first step.
 */
import { plugInDevices } from './support/pluggableDevices'
import { expect, test } from './support/test'

test.use({ seed: 'checks' })

test('an announcement, a reaction, a hand and a break reach the other side', async ({ person }) => {
  const hana = await person('Hana', { signedIn: true })
  const gus = await person('Gus', { phone: true })
  await hana.enters()
  await gus.enters()

  await hana.presses('Announce')
  await hana.fills('Message', 'We start again at ten.')
  await hana.presses('Send')
  const card = gus.page.getByRole('region', { name: 'Session Announcement' })
  await expect(card).toContainText('We start again at ten.')
  await card.getByRole('button', { name: 'Dismiss' }).click()
  await expect(card).toBeHidden()

  await gus.presses('Effects')
  await gus.presses('Applause')
  // The reaction has to show twice on Hana's page, on the tile of Gus and in the layer of effects.
  await expect(hana.tileOf('Gus').getByRole('img', { name: 'Gus reacted with 👏' })).toBeVisible()
  await expect(hana.page.locator('.hv-effect-layer')).toContainText('👏')

  const marks = hana.tileOf('Gus').locator('[data-tile-status-badges]')
  for (const [on, off] of [
    ['Raise Hand', 'Lower'],
    ['Be Right Back', "I'm Back"],
  ] as const) {
    // The Effects menu is opened again before each choice, for switching on as well as off.
    await gus.presses('Effects')
    await gus.presses(on)
    await expect(marks).toBeVisible()
    await gus.presses('Effects')
    await gus.presses(off)
    await expect(marks).toBeHidden()
  }
})

test('the host sees raised hands in their order, lowers one or all, and removes somebody', async ({
  person,
}) => {
  const hana = await person('Hana', { signedIn: true })
  const [gus, ida] = [await person('Gus'), await person('Ida')]
  await hana.enters()
  // Ida goes first although Gus is first in the alphabet, so a queue sorted by name would fail the
  // check of the order.
  for (const guest of [ida, gus]) {
    await guest.enters()
    await guest.presses('Raise Hand')
  }

  await hana.presses('Show raised hands (2)')
  const queue = hana.page.getByRole('region', { name: 'Raised Hands', exact: true })
  await expect(queue.getByRole('listitem')).toHaveText([/1\..*Ida/, /2\..*Gus/])
  await expect(hana.button('Minimize raised hands')).toBeFocused()
  await hana.opensPeople()
  await hana.presses('Announce')
  await hana.fills('Message', 'We start again at ten.')
  await hana.presses('Send')
  const card = await hana.page.getByRole('region', { name: 'Session Announcement' }).boundingBox()
  // The right edge of the card must lie left of the queue. A card at x 300 that is 400 wide ends
  // at 700, so the queue has to begin beyond 700.
  expect(card!.x + card!.width).toBeLessThan((await queue.boundingBox())!.x)
  await queue.getByRole('button', { name: 'Participant actions' }).first().click()
  await hana.page.getByRole('menuitem', { name: 'Lower hand' }).click()
  await expect(queue.getByRole('listitem')).toHaveText([/1\..*Gus/])
  // With one hand left there is no button for all, which is why Ida raises hers again before the
  // next step.
  await expect(hana.button('Lower all')).toBeHidden()
  await ida.presses('Raise Hand')
  await hana.presses('Lower all')
  await expect(queue).toBeHidden()
  await gus.presses('Raise Hand')
  await hana.presses('Show raised hands (1)')
  await hana.picks('Participant actions', 'Remove from meeting')
  await hana.reads('Remove Gus?')
  await hana.presses('Remove')
  // Removing Gus must also take his hand out of the queue, and with no hand left both the list and
  // its button disappear.
  await hana.doesNotSee('Gus')
  await expect(queue).toBeHidden()
  await expect(hana.button(/^Show raised hands/)).toBeHidden()
})

test('somebody whose camera is blocked is shown how to allow it', async ({ person }) => {
  const hana = await person('Hana', { signedIn: true })
  const desk = await plugInDevices(hana.page)
  await hana.enters()
  await hana.presses('Turn camera off')
  // Both cameras are refused, so that the page cannot fall back on the other one.
  await desk.refuses({ 'Red camera': 'NotAllowedError', 'Blue camera': 'NotAllowedError' })
  await hana.presses('Turn camera on')

  await hana.presses('Show me how')
  const help = hana.page.getByRole('dialog', { name: 'Camera Access Required' })
  await expect(help).toContainText('Select Always allow for this site')
  // An empty set of refusals lifts the block before the camera is tried again.
  await desk.refuses({})
  await hana.presses('Try camera again')
  await expect(hana.button('Turn camera off')).toBeVisible()
  await hana.doesNotRead('Your camera is blocked')
})
