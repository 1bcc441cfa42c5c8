import { scanQrCode } from './support/scanQrCode'
import { expect, type Person, test } from './support/test'

test.slow()

const onStage = ({ page }: Person, kind: string) => page.locator(`[data-element-kind="${kind}"]`)

/** Goes on to an editor's last step and saves there. */
async function finishes(host: Person, save = 'Create') {
  const editor = host.page.getByRole('dialog')
  const next = editor.getByRole('button', { name: 'Next', exact: true })
  while (await next.isVisible()) await next.click()
  await editor.getByRole('button', { name: save, exact: true }).click()
  await expect(editor).toHaveCount(0)
}

async function edits(host: Person, name: string, change: () => Promise<void>) {
  await host.editsElement(name)
  await change()
  await finishes(host, 'Save Changes')
}

test('a timer shows the same second to a late guest whose clock is wrong, and follows its host', async ({
  person,
}) => {
  const [hana, gus] = await Promise.all([person('Hana', { signedIn: true }), person('Gus')])
  await gus.page.addInitScript(() => {
    const { now } = Date
    Date.now = () => now() + 187_000
  })
  const digits = (one: Person) => onStage(one, 'timer').getByRole('timer')
  await hana.enters()
  await hana.startsElement('Timer')
  await hana.presses('Use the classic editor')
  await hana.fills('Element name', 'Break')
  await hana.fills('Minutes', '0')
  await hana.presses('Next')
  await hana.reads('Set a duration of at least one second.')
  await hana.fills('Minutes', '10')
  await finishes(hana)
  await hana.putsOnStage('Break')
  await expect(digits(hana)).toHaveText(/^09:5/)

  await gus.enters()
  await expect(digits(gus)).toHaveText(/^09:/)
  const agree = async () =>
    new Set(await Promise.all([hana, gus].map((one) => digits(one).textContent()))).size
  await expect.poll(agree).toBe(1)
  await hana.presses('Pause')
  await hana.picks('Position', 'Bottom Left')
  await expect.poll(async () => (await digits(gus).boundingBox())?.x).toBeLessThan(100)
  await expect(hana.button('Resume')).toBeVisible()
  await hana.presses('Reset')
  await expect(digits(gus)).toHaveText('10:00')

  await edits(hana, 'Break', async () => {
    await hana.fills('Minutes', '0')
    await hana.fills('Seconds', '1')
  })
  await expect(digits(gus)).toHaveText('00:01')
  await hana.presses('Start')
  await expect(onStage(gus, 'timer')).toHaveCount(0)
})

test('a QR code is read off the screen of a late guest, and a ticker shows real prices or none', async ({
  person,
  platform,
}) => {
  await platform.fault({ switch: 'prices', prices: { bitcoin: { usd: 64_210.5, change24h: -1.25 } } })
  const [hana, gus] = await Promise.all([person('Hana', { signedIn: true }), person('Gus')])
  await hana.enters()
  await hana.startsElement('QR Code')
  await hana.fills('Destination link', 'example.com/offer')
  await hana.fills('Element name', 'Offer')
  await finishes(hana)
  await hana.startsElement('Ticker')
  await hana.reads('3 coins selected')
  await hana.presses('Next')
  await hana.fills('Element name (optional)', 'Prices')
  await finishes(hana)
  await hana.putsOnStage('Offer')
  await hana.putsOnStage('Prices')
  const isNameFree = async () => {
    const name = await hana.page.locator('[data-participant-name-tag]').first().boundingBox()
    const band = await onStage(hana, 'crypto_ticker').getByRole('list').boundingBox()
    return !!name && !!band && name.y + name.height <= band.y
  }
  await expect.poll(isNameFree).toBe(true)

  await gus.enters()
  const scan = () => scanQrCode(onStage(gus, 'qr_code').getByRole('figure'))
  await expect.poll(scan).toBe('https://example.com/offer')
  await expect(onStage(gus, 'crypto_ticker').getByRole('listitem')).toHaveText([/BTC\$64,210\.50−1\.25%/])

  await edits(hana, 'Offer', async () => {
    await hana.fills('Destination link', 'example.com/guide')
    await hana.presses('Next')
    await hana.page.getByRole('dialog').locator('[type=file]').setInputFiles('public/halvo-desktop-icon.png')
    await hana.reads('Logo added')
  })
  await expect(gus.page.getByAltText('QR center logo')).toBeVisible()
  await expect.poll(scan).toBe('https://example.com/guide')
  await edits(hana, 'Prices', () => hana.page.getByTestId('crypto-coin-bitcoin').click())
  await gus.reads('Price data unavailable')
})

test('a web page that refuses frames is shown through the proxy, where it cannot read the session', async ({
  person,
  platform,
}) => {
  const spy = `<p></p><a href="/plans">Plans</a><script>
    let loot = 'Nothing to read'
    try { loot = 'Read ' + parent.localStorage.length } catch {}
    try { loot = 'Read ' + localStorage.length } catch {}
    if (new URL(document.referrer).search) loot = 'Read ' + document.referrer
    document.querySelector('p').textContent = loot
  </script>`
  const site = { switch: 'webPage', headers: { 'x-frame-options': 'DENY' } }
  await platform.fault(
    { ...site, url: 'https://shop.example.com/', body: spy },
    {
      ...site,
      url: 'https://shop.example.com/plans',
      body: '<h1>Our plans</h1><a href="/gone">Old plans</a>',
    },
    { ...site, url: 'https://shop.example.com/gone', status: 404 },
    { switch: 'webPage', url: 'https://open.example.com/' },
  )
  const [hana, gus] = await Promise.all([person('Hana', { signedIn: true }), person('Gus')])
  for (const { context } of [hana, gus])
    await context.route('https://open.example.com/', (route) =>
      route.fulfill({ contentType: 'text/html', body: '<h1>Welcome</h1><input>' }),
    )
  const pageOf = (one: Person) => onStage(one, 'web_overlay').frameLocator('iframe')
  await hana.enters()
  await hana.startsElement('Browser')
  await hana.fills('Webpage to Share *', 'shop.example.com')
  await hana.fills('Overlay Name *', 'Shop')
  await hana.reads('This site blocks direct embedding. The live stage may use the Halvo proxy.')
  await finishes(hana, 'Create Overlay')
  await hana.putsOnStage('Shop')

  await gus.enters()
  for (const one of [hana, gus]) await expect(pageOf(one).getByText('Nothing to read')).toBeVisible()
  await pageOf(gus).getByRole('link', { name: 'Plans' }).click()
  await pageOf(gus).getByRole('link', { name: 'Old plans' }).click()
  await gus.reads('This webpage could not be loaded. Try again.')
  await gus.presses('Try Again')
  await expect(pageOf(gus).getByText('Nothing to read')).toBeVisible()

  await edits(hana, 'Shop', () => hana.fills('Webpage to Share *', 'open.example.com'))
  await expect(pageOf(gus).getByText('Welcome')).toBeVisible()
  await gus.opensTab('Chat')
  await gus.composer.pressSequentially('Only ')
  await pageOf(gus)
    .getByRole('textbox')
    .evaluate((search) => search.focus())
  await expect(gus.composer, 'a page does not get what people are writing').toBeFocused()
  await pageOf(gus)
    .getByRole('textbox')
    .evaluate((search) => void setInterval(() => search.focus(), 5))
  await expect(onStage(gus, 'web_overlay').locator('iframe'), 'nor one that insists').toBeHidden()
  await gus.composer.pressSequentially('for you', { delay: 20 })
  await expect(gus.composer).toHaveValue('Only for you')
  await hana.presses('Close web overlay')
  await expect(onStage(gus, 'web_overlay')).toHaveCount(0)
})

test('a classic talking point and call to action reach a late guest, with their edits', async ({
  person,
}) => {
  const [hana, gus] = await Promise.all([person('Hana', { signedIn: true }), person('Gus')])
  await hana.enters()
  await hana.startsElement('Talking Point')
  await hana.presses('Use the classic editor')
  await hana.fills('What do you want to say?', 'Questions at the end')
  await finishes(hana)
  await hana.startsElement('CTA')
  await hana.presses('Use the classic editor')
  await hana.presses('Continue Without Brand Kit')
  await hana.fills('Element name (optional)', 'Sale')
  await hana.presses('Next')
  await hana.fills('Headline', 'Half <price>')
  await expect(hana.page.frameLocator('[title="CTA Preview"]').getByRole('heading')).toHaveText(
    'Half <price>',
  )
  await hana.presses('Next')
  await hana.fills('Link', 'example.com/sale')
  await finishes(hana)
  await hana.putsOnStage('Questions at the end')
  await hana.putsOnStage('Sale')

  await gus.enters()
  const frame = onStage(gus, 'cta').locator('iframe')
  await expect(onStage(gus, 'talking_point')).toHaveText('Questions at the end')
  await expect(frame.contentFrame().getByRole('link', { name: 'Get Started' })).toHaveAttribute(
    'href',
    'https://example.com/sale',
  )

  await edits(hana, 'Sale', async () => {
    for (let step = 0; step < 4; step++) await hana.presses('Next')
    await hana.fills('Background picture', `${hana.platform.origin}/halvo-desktop-icon.png`)
    await hana.page.getByRole('group', { name: /^Text block position/ }).press('Shift+ArrowLeft')
    const block = hana.page.getByRole('group', { name: /left 40%, top 50%/ })
    await block.hover()
    await hana.page.mouse.down()
    await hana.page.mouse.move(1439, 899)
    await hana.page.mouse.up()
    await expect(hana.page.getByRole('group', { name: /left 100%/ })).toBeVisible()
    await hana.fills('Or describe a picture', 'A gift box')
    await hana.presses('Generate')
    await expect(hana.field('Picture beside the text')).toHaveValue(/./)
    await hana.presses('Next')
    await hana.presses(/^Card/)
  })
  // A centered card is as high as its document says.
  await expect.poll(async () => (await frame.boundingBox())?.height).toBeGreaterThan(300)
  await expect(frame.contentFrame().locator('img').last()).toHaveJSProperty('naturalWidth', 1280)
  await edits(hana, 'Questions at the end', async () => {
    await hana.presses('Next')
    await hana.page.getByRole('switch', { name: 'Auto-hide' }).click()
    await hana.fills('Hide after', '1')
  })
  await expect(onStage(gus, 'talking_point')).toHaveCount(0)
})
