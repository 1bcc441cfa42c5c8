/*
 * Plays two agency stories through real pages. In the first, Alma's colors, logo and subdomain are
 * saved, then José is onboarded from a CSV, and the mail he gets leads him to a password and a
 * sign-in on the agency's own host. Each stage feeds the next, so the order can't change: the mail
 * carries the subdomain, and the later checks look for the saved name and colors. The second test
 * shares no state with the first and follows a co-host's link from its first opening to a counted
 * conversion.
 */
import { storeFile } from './support/mediaFiles'
import { linkIn, readMessage } from './support/outbox'
import { expect, test } from './support/test'

test.use({ seed: 'checks' })

test('an agency brands itself and onboards a file, and a new member signs in under that brand', async ({
  person,
  platform,
}) => {
  const alma = await person('Alma', { signedIn: 'alma@example.com' })
  await alma.opens('/agency?tab=branding')
  await alma.fills('Company Name', 'Aurora Rooms')
  // The short form doubles each digit, so #c00 is #cc0000. As cc is 204, the sign-in button is
  // later expected in rgb(204, 0, 0).
  await alma.fills('Primary Color', '#c00')
  await alma.fills('Sidebar Color', '#fff')
  const logo = Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 2 2"><circle r="2"/></svg>')
  await alma.page
    .locator('input[name=logoUrl]')
    .setInputFiles({ name: 'logo.svg', mimeType: 'image/svg+xml', buffer: logo })
  await alma.reads('Company logo uploaded.')
  await alma.presses('Save Branding')
  await alma.reads('Branding saved.')

  await alma.presses('Configure Domain')
  await alma.fills('Subdomain', 'portal')
  // The three buttons are pressed strictly one after the other, since each press is awaited before
  // the next begins.
  for (const step of ['Save Domain', 'Verify DNS', 'Generate SSL Certificate']) await alma.presses(step)
  await alma.reads(/Your members sign in at/)

  await alma.presses('Bulk Onboard')
  // In latin1 the é is the single byte E9, which isn't valid UTF-8 here, so the name only reads
  // "José" if the import copes with that encoding. Fields are split by semicolons. The second
  // person has no usable address, which is why just 1 of the 2 rows can be committed.
  const buffer = Buffer.from('First Name;Email\nJosé;jose@example.com\nNobody;no address', 'latin1')
  await alma.page
    .locator('input[type=file]')
    .setInputFiles({ name: 'people.csv', mimeType: 'text/csv', buffer })
  await alma.reads('José')
  await alma.presses('Commit 1 Row')
  await alma.reads('Commit Result')

  // Same port as the platform, but under the subdomain saved above. The welcome mail must contain
  // exactly this origin.
  const site = `http://portal.example.com:${platform.port}`
  const jose = await person('José')
  const welcome = await readMessage(platform, 'jose@example.com')
  expect(welcome).toContain(site)
  await jose.page.goto(linkIn(welcome, '/ResetPassword'))
  // Waiting for both fields matters, because all() takes what is on the page at that moment and
  // doesn't wait. Without it the loop could run over none or one of them.
  await expect(jose.page.locator('input[type=password]')).toHaveCount(2)
  for (const field of await jose.page.locator('input[type=password]').all())
    await field.fill('a password of my own')
  await jose.page.keyboard.press('Enter')
  // The new-password fields disappear once the form is done. Going to another page before that
  // could cut off the request that stores the password.
  await expect(jose.page.locator('input[autocomplete=new-password]')).toHaveCount(0)

  await jose.page.goto(site)
  await jose.reads('Go live with Aurora Rooms')
  await jose.follows('Sign In')
  await expect(jose.button('Sign In')).toHaveCSS('background-color', 'rgb(204, 0, 0)')
  await jose.page.locator('input[type=email]').fill('jose@example.com')
  await jose.page.locator('input[type=password]').fill('a password of my own')
  await jose.presses('Sign In')
  await expect(jose.page).toHaveURL(new RegExp(`^${site}/(Dashboard|Onboarding)`))
  await expect(jose.page).toHaveTitle(/Aurora Rooms/)
  await expect(jose.page.getByRole('img', { name: 'Aurora Rooms' }).first()).toBeVisible()

  await jose.page.goto(`${site}/Dashboard?tab=rooms`)
  // 97 is hex 61, so the text is a mid grey, #616161, which can be read on the white chosen as
  // sidebar color.
  await expect(jose.text('Member workspace')).toHaveCSS('color', 'rgb(97, 97, 97)')

  // A separate sign-in gives a token for direct calls, with the password José has just chosen.
  const { token } = await platform.signIn('jose@example.com', 'a password of my own')
  const { data: rooms } = await platform.call<{ data: { roomId: string }[] }>(
    'GET',
    '/api/rooms',
    undefined,
    token,
  )
  await jose.page.goto(`${site}/${rooms[0]?.roomId}`)
  await jose.presses(/^(Join|Start)/)
  await expect(jose.button('Leave')).toBeVisible()
  await expect(jose.page.getByRole('img', { name: 'Aurora Rooms' })).toBeVisible()

  // Uploaded files have the platform's own address, which is another site here.
  const sunrise = { name: 'sunrise.svg', mimeType: 'image/svg+xml', buffer: logo }
  // The same picture bytes as the logo, stored under the platform's origin and not under the
  // agency's host.
  const file_url = await storeFile(platform.origin, token, sunrise)
  const element = { type: 'image', name: 'Sunrise', data: { file_url } }
  await platform.call('POST', '/api/entities/element', element, token)
  await jose.putsOnStage('Sunrise')
  const picture = jose.page.locator(`img[src="${file_url}"]`).first()
  // An image that failed to load or is still loading has a natural width of 0, so a visible img
  // element alone would prove nothing.
  await expect.poll(() => picture.evaluate((img: HTMLImageElement) => img.naturalWidth)).toBeGreaterThan(0)
})

test('a co-host hands out a smart link, and sees who opened it, and who joined', async ({
  person,
  platform,
}) => {
  const { token: host } = await platform.signIn()
  const { data: rooms } = await platform.call<{ data: { id: string; roomId: string }[] }>(
    'GET',
    '/api/rooms',
    undefined,
    host,
  )
  const demo = rooms.find(({ roomId }) => roomId === 'demo')
  // The invitation goes out by email address before Alma's first visit to the co-host dashboard,
  // which needs it.
  await platform.call('POST', `/api/rooms/${demo?.id}/cohost-invites`, { email: 'alma@example.com' }, host)

  const alma = await person('Alma', { signedIn: 'alma@example.com' })
  await alma.opens('/CoHostDashboard')
  await alma.presses('How does attribution work?')
  await alma.reads(/Your link carries a code of your own/)
  await alma.page.getByRole('tab', { name: 'My Smart Links' }).click()

  const gus = await person('Gus')
  // Starts listening before the link is opened, as the response could otherwise arrive unnoticed.
  // The pattern ends at a query or the end of the address, so a longer path doesn't match.
  const counted = gus.page.waitForResponse(/entities\/attribution(\?|$)/)
  await gus.page.goto(await alma.text(/\/Viewer\?/).innerText())
  await counted

  const conversions = async () => {
    const path = '/api/rooms/cohost-attribution/demo'
    const { data } = await platform.call<{ data: { conversions: number } }>(
      'GET',
      path,
      undefined,
      alma.token,
    )
    return data.conversions
  }
  // The opening has been recorded by now, and it must not count as a conversion. Only joining the
  // room raises this to 1.
  expect(await conversions()).toBe(0)

  const hana = await person('Hana', { signedIn: true })
  await hana.enters()
  await gus.joins()
  await expect.poll(conversions, { timeout: 30_000 }).toBe(1)
  // The tab was opened before Gus came, so the reload fetches the numbers afresh.
  await alma.page.reload()
  await alma.reads('1 click · 1 conversion')
})
