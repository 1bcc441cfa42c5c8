/*
 * Takes brand kits from creation to use. The first test builds one from a website, holds up an
 * upload and fails a save on the way, then gives the kit to a room and watches it through a
 * guest's page. The second starts from a template and checks that the default survives when a copy
 * of it is deleted. Faults are set just before the step they should hit.
 */
import type { Route } from '@playwright/test'
import { expect, test } from './support/test'

test('a kit is made from a website and given to a room, and a guest sees it and every live change', async ({
  person,
  platform,
}) => {
  const [hana, gus] = [await person('Hana', { signedIn: true }), await person('Gus')]
  // Answers for the website with a page that has one color, which the editor must then offer as
  // Primary.
  await platform.fault({
    switch: 'webPage',
    url: 'https://www.acme.test/',
    body: '<p style="color:#e11d48">',
  })
  await hana.opens('/Dashboard?tab=brand-kit')
  await hana.presses('Generate from URL')
  await hana.fills('Website URL', 'https://www.acme.test')
  await hana.presses('Generate')
  await expect(hana.field('Primary')).toHaveValue('#e11d48')
  await hana.fills('Name', 'Acme')
  await hana.page.getByRole('tab', { name: 'Frames' }).click()
  // Typed without the hash. ff, 88 and 00 are 255, 136 and 0, the border color looked for on the
  // guest's page.
  await hana.fills('Border color', 'ff8800')

  await test.step('a logo that is still on its way arrives while another tab is shown', async () => {
    // Resolves with the intercepted request, which stays pending until continue() is called. That
    // leaves time to switch tabs while the upload is under way. Only one request is caught.
    const heldUpload = new Promise<Route>(
      (hold) => void hana.page.route('**/upload/single', hold, { times: 1 }),
    )
    await hana.page.getByRole('tab', { name: 'Logos' }).click()
    await hana.page.locator('input[type=file]').first().setInputFiles('public/halvo-icon-192.png')
    const upload = await heldUpload
    await hana.page.getByRole('tab', { name: 'Fonts' }).click()
    await upload.continue()
    await expect(hana.field('Logo (Dark Background) (optional)')).toHaveValue(/\.png/)
  })

  // Fails just the first save, so the same button succeeds later without any change to the kit.
  await platform.fault({
    on: 'POST /entities/brand-kit',
    status: 500,
    message: 'The disk is full.',
    times: 1,
  })
  await hana.presses('Save')
  await hana.reads('The disk is full.')
  await hana.presses('Back to brand kits')
  await hana.presses('Keep editing')
  // The browser's own way back must ask as well, not only the button on the page. Staying both
  // times keeps the unsaved kit for the second save.
  await hana.page.evaluate(() => history.back())
  await hana.presses('Keep editing')
  await hana.presses('Save')
  await expect(hana.page.getByRole('article', { name: 'Acme' })).toBeVisible()

  await hana.opens('/Dashboard?tab=rooms')
  await hana.page
    .getByRole('article', { name: 'demo' })
    .getByRole('button', { name: 'Default brand' })
    .click()
  await hana.page.getByRole('combobox').click()
  await hana.page.getByRole('option', { name: 'Acme' }).click()
  await hana.presses('Apply')
  await expect(hana.button('Acme')).toBeVisible()

  await hana.enters()
  await gus.enters()
  await expect(gus.page.locator('[style*="solid rgb(255, 136, 0)"]')).toHaveCount(2)
  await hana.page.getByRole('tab', { name: 'Branding' }).or(hana.button('Branding')).first().click()
  await hana.page.getByText('Lower third', { exact: true }).click()
  // Types key by key, so the guest's lower third has to follow a series of changes and end on the
  // full name.
  await hana.field('Name').pressSequentially('Hana Sato')
  await hana.fills('Title', 'Founder')
  // Name and title are separate pieces whose texts are joined without a space.
  await expect(gus.page.locator('.hv-lower-third')).toHaveText('Hana SatoFounder')
})

test('a kit is started from a template, made the default, copied, and the copy deleted', async ({
  person,
}) => {
  const hana = await person('Hana', { signedIn: true })
  const kit = 'Boardroom Brand Kit'
  await hana.opens('/Dashboard?tab=brand-kit')
  await hana.page.getByRole('tab', { name: 'Templates' }).click()
  await hana.button('Preview').first().click()
  await hana.presses('Use This Template')
  await hana.picks(`Open brand kit actions for ${kit}`, 'Set as Global Default')
  await hana.presses('Set as Default')
  await hana.reads(`Global Default: ${kit}`)

  await hana.picks(`Open brand kit actions for ${kit}`, 'Duplicate')
  await hana.picks(`Open brand kit actions for ${kit} (Copy)`, 'Delete')
  await hana.presses('Delete')
  // The name matches as a part, so "Boardroom Brand Kit (Copy)" would count too. One article means
  // the copy is gone and the original is still there.
  await expect(hana.page.getByRole('article', { name: kit })).toHaveCount(1)
  await hana.reads(`Global Default: ${kit}`)
})
