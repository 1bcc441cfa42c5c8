import { saveTestTemplate } from '../local-platform/contracts/testing/sendTestContract'
import { SCREEN_SIZES } from './support/people/Visitor'
import { expect, type Person, test } from './support/test'

// Three meetings' worth of joining, and a PDF on each page: on a busy machine that alone takes most of the usual time.
test.slow()

/**
 * People speak of the number of the page at the top of the view, so turning the phone must not
 * change it.
 */
async function turnsPhoneAndStaysOnPage({ page, name }: Person, number: number) {
  const topOf = async (region: string) =>
    (await page.getByRole('region', { name: region, exact: true }).boundingBox())?.y ?? NaN
  for (const size of [{ width: 844, height: 390 }, SCREEN_SIZES.phone]) {
    await page.setViewportSize(size)
    await expect
      .poll(async () => Math.abs((await topOf(`PDF page ${number}`)) - (await topOf('Contract preview'))), {
        message: `${name} sees page ${number} in ${size.width} × ${size.height}`,
      })
      .toBeLessThan(2)
  }
}

test('two guests sign together on stage, although one of them came after the launch', async ({
  person,
  platform,
}) => {
  const sender = { origin: platform.origin, token: (await platform.signIn()).token }
  const [hana, gus, lea] = await Promise.all([
    person('Hana', { signedIn: true }),
    person('Gus', { phone: true }),
    person('Lea', { phone: true }),
    saveTestTemplate(sender, { name: 'Speaker release' }),
  ])
  await Promise.all([hana.enters(), gus.opens('/demo'), lea.opens('/demo')])
  await Promise.all([gus.joins().then(gus.isInside), hana.opensElements()])
  await hana.launchesContract('Speaker release')
  await hana.reads(/0 of 1 participants signed/)

  // The host takes the contract off the stage while a guest fills in the form.
  await expect(gus.button('Sign')).toBeVisible({ timeout: 60_000 })
  const frame = await gus.page.getByRole('region', { name: 'Live contract' }).boundingBox()
  const people = await gus.page.locator('[data-tile-root]').first().boundingBox()
  expect(people?.y, 'people stay in view').toBeGreaterThanOrEqual(frame!.y + frame!.height)
  await gus.presses('Sign')
  await hana.presses('Stop sharing')
  await gus.reads(/The host has stopped sharing this contract/)
  await hana.presses('Share live contract on stage')
  await gus.presses('Cancel')

  await Promise.all([hana.presses('Next page'), lea.joins().then(lea.isInside)])
  await Promise.all(
    [gus, lea].map(async (guest) => {
      await expect(guest.button('Sign')).toBeVisible({ timeout: 60_000 })
      await guest.reads('Page 2 of 3 · 100%')
      await turnsPhoneAndStaysOnPage(guest, 2)
      // They sign the last page, too, though the host has not turned to it.
      await guest.page.getByRole('region', { name: 'Contract preview' }).press('End')
      await guest.reads('Page 3 of 3 · 100%')
      await guest.signsOnStage()
      await guest.reads(new RegExp(`Your copy goes to ${guest.name.toLowerCase()}@example\\.com`))
    }),
  )
  await hana.reads(/2 of 2 participants signed/)
  await hana.reads(/2 copies need your signature/)

  // Even on a phone on its side, the document gets more than half of the frame.
  await hana.page.setViewportSize({ width: 844, height: 390 })
  const preview = hana.page.getByRole('region', { name: 'Contract preview' })
  await expect.poll(async () => (await preview.boundingBox())?.height).toBeGreaterThan(165)

  // On a phone, the library gives way to the contract that was launched from it.
  await hana.page.setViewportSize(SCREEN_SIZES.phone)
  await hana.presses('Stop sharing')
  await hana.launchesContract('Speaker release')
  await hana.presses('Stop sharing')
})

test('nobody loses the contract that they sign or write to another role, to the next session or to its end', async ({
  person,
  platform,
}) => {
  const sender = { origin: platform.origin, token: (await platform.signIn()).token }
  const [hana, gus] = await Promise.all([
    person('Hana', { signedIn: true }),
    person('Gus'),
    saveTestTemplate(sender, { name: 'Speaker release' }),
  ])
  await Promise.all([hana.enters(), gus.opens('/demo')])
  await gus.joins()
  await gus.isInside()
  await hana.launchesContract('Speaker release')

  const signature = gus.page.getByRole('textbox', { name: 'Type your signature' })
  await gus.presses('Sign')
  await signature.fill('Gus')
  await hana.actsOn('Gus', 'Make co-host')
  await gus.reads('Co-host')
  await expect(signature).toHaveValue('Gus')
  await gus.presses('Cancel')
  await gus.reads(/0 of 1 participants signed/)
  // Their copy still waits for their signature.
  await gus.presses('Sign')
  await gus.reads('Your turn to sign')
  await gus.presses('Close page')

  await hana.page.getByRole('region', { name: 'Contracts' }).getByRole('button').first().click()
  await hana.presses('Back')
  await hana.presses('New contract')
  await hana.fills('Contract name', 'Coaching agreement')
  await hana.page.keyboard.press('Tab')
  await platform.fault({ switch: 'room.restart-session' })
  await expect(gus.page.getByText(/participants signed/)).toBeHidden()
  await expect(hana.page.getByRole('textbox', { name: 'Contract name' })).toHaveValue('Coaching agreement')

  await platform.call('POST', '/api/agora/force-end-meeting/demo', {}, sender.token)
  await hana.reads('What you are writing is still here. Save it before you go on.')
  await hana.presses('Undo')
  await hana.isOnExitPage('ended')
})
