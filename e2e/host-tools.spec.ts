import { expect, test } from './support/test'

test.use({ platformOptions: { seed: 'checks' } })
test.beforeEach(({ platform }) => platform.reset())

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
  await expect(hana.tileOf('Gus').getByRole('img', { name: 'Gus reacted with 👏' })).toBeVisible()
  await expect(hana.page.locator('.hv-effect-layer')).toContainText('👏')

  const marks = hana.tileOf('Gus').locator('[data-tile-status-badges]')
  for (const [on, off] of [
    ['Raise Hand', 'Lower'],
    ['Be Right Back', "I'm Back"],
  ] as const) {
    await gus.presses('Effects')
    await gus.presses(on)
    await expect(marks).toBeVisible()
    await gus.presses('Effects')
    await gus.presses(off)
    await expect(marks).toBeHidden()
  }
})
