/*
 * Signs in with a password and then passes, sets up, replaces or postpones the second factor.
 * Texted codes and mailed links come from the platform's outbox, and app codes are computed here
 * from the key shown at setup. signOut forgets the session but not the browser, which makes the
 * difference between being asked again and being let through. Waiting periods pass by moving the
 * platform's clock, while the browser keeps its own.
 */
import type { Page } from '@playwright/test'
import { DAY_MS, HOUR_MS } from '@protocol/durations'
import { codeOfStep, fromBase32, stepAt } from '../local-platform/accounts/second-factor/totp'
import { codeIn, linkIn, readMessage } from './support/outbox'
import { HOST, type PlatformProcess } from './support/platform'
import { scanQrCode } from './support/scanQrCode'
import { expect, test } from './support/test'

test.use({ seed: 'checks' })
test.setTimeout(90_000)

const TESS_PHONE = '+12015550123'

const moveClock = (platform: PlatformProcess, aheadMs: number) =>
  platform.call('POST', '/local/clock', { aheadMs })

/** Signs in with the password; the second factor comes after it. */
async function signIn(page: Page, name: string) {
  await page.goto('/Login')
  await page.getByLabel('Email').fill(`${name}@example.com`)
  // Without `exact`, a label that merely contains the word would match as well.
  await page.getByLabel('Password', { exact: true }).fill(HOST.password)
  await page.getByRole('button', { name: 'Sign In' }).click()
}

async function signOut(page: Page) {
  // The pattern matches names that do not begin with the given prefix, so those cookies go and the
  // one that marks a remembered browser stays.
  await page.context().clearCookies({ name: /^(?!halvo_device)/ })
  // Storage belongs to the page's current origin, so the page must still be showing the
  // application when this runs.
  await page.evaluate(() => {
    localStorage.clear()
    sessionStorage.clear()
  })
}

const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).click()
const textedCode = async (platform: PlatformProcess, phone: string) =>
  codeIn(await readMessage(platform, phone))
/**
 * Codes go by numbered time steps, counted here from the test's own clock. With `stepsAhead` 1 the
 * code is that of the following step, so a second sign-in does not have to wait for the time to
 * pass.
 */
const appCode = (key: string, stepsAhead = 0) => codeOfStep(fromBase32(key), stepAt(Date.now()) + stepsAhead)

test('a text message proves the phone by keyboard alone, and a remembered browser is asked no more', async ({
  page,
  platform,
}) => {
  await signIn(page, 'tess')
  await expect(page.getByRole('button', { name: 'Text me a code' })).toBeFocused()
  // Enter is pressed without a click, so it works only if the button has received the focus by
  // itself.
  await page.keyboard.press('Enter')

  const field = page.getByLabel('6-digit code')
  await expect(field).toBeFocused()
  await expect(field).toHaveAttribute('autocomplete', 'one-time-code')
  const code = await textedCode(platform, TESS_PHONE)
  // Has to be wrong for certain: should the real code be 000000, 000001 is typed instead.
  await page.keyboard.type(code === '000000' ? '000001' : '000000')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('alert')).toContainText('That code didn’t work')
  await expect(field).toBeFocused()

  // Ticked before the right code is sent, as that is the attempt which makes the browser
  // remembered.
  await page.getByRole('checkbox', { name: /Skip this step/ }).check()
  await field.fill(code)
  await page.keyboard.press('Enter')
  await expect(page).toHaveURL('/Dashboard')

  await signOut(page)
  // Tess reaches the dashboard with the password alone, because signOut kept the mark of this
  // browser.
  await signIn(page, 'tess')
  await expect(page).toHaveURL('/Dashboard')
})

test('an authenticator app is set up by its QR code, and asked for at the next sign-in', async ({ page }) => {
  await signIn(page, 'emil')
  await press(page, /Use an authenticator app/)
  // Reads the picture as a phone's camera would, so an unreadable or wrong QR code fails here.
  const address = new URL(await scanQrCode(page.getByRole('img', { name: 'Authenticator setup QR code' })))
  // `protocol` keeps its colon and `host` drops the slashes, hence the joined form.
  expect(address.protocol + address.host).toBe('otpauth:totp')
  await expect(page.getByRole('button', { name: 'Verify and continue' })).toBeInViewport({ ratio: 1 })
  const key = address.searchParams.get('secret') ?? ''
  // The key is also printed in groups of four for typing by hand: ABCDEFGH would read ABCD EFGH.
  // The pattern takes whole groups only, so it counts on a length divisible by four.
  await expect(page.getByText(key.match(/.{4}/g)!.join(' '))).toBeVisible()

  const field = page.getByLabel('Your 6-digit code')
  await field.fill(appCode(key))
  await press(page, 'Verify and continue')
  await expect(page).toHaveURL('/Dashboard')

  await signOut(page)
  await signIn(page, 'emil')
  await expect(field).toBeFocused()
  // Each code counts once.
  await field.fill(appCode(key, 1))
  await page.keyboard.press('Enter')
  await expect(page).toHaveURL('/Dashboard')
})

test('texts can be chosen instead, and another number after a typing slip', async ({ page, platform }) => {
  await signIn(page, 'emil')
  await press(page, /Text me a code/)
  await expect(page.getByLabel('Mobile number')).toBeFocused()
  // Typed with brackets and a dash here and with dots further down, both times without a country
  // code.
  await page.keyboard.type('(201) 555-0190')
  await page.keyboard.press('Enter')
  await expect(page.getByText('ending in 0190')).toBeVisible()
  await press(page, 'Use a different number')
  await page.getByLabel('Mobile number').fill('201.555.0191')
  await page.keyboard.press('Enter')
  await expect(page.getByText('ending in 0191')).toBeVisible()
  // The outbox is read under the full international form, so the dotted number must have been
  // completed before the text was sent. The code also has to be the one for the corrected number.
  await page.getByLabel('Your 6-digit code').fill(await textedCode(platform, '+12015550191'))
  await page.keyboard.press('Enter')
  await expect(page).toHaveURL('/Dashboard')
})

test('a lost phone is replaced: request, mail, waiting time, approval, new phone', async ({
  page,
  context,
  person,
  platform,
}) => {
  await signIn(page, 'tess')
  await press(page, 'I no longer have this phone')
  await press(page, 'Email me a recovery link')
  // Noted now because the approval comes much later, and the code is then entered in another tab.
  const code = await page.getByLabel('Your recovery code').inputValue()

  // The new tab belongs to the same context, so it shares its cookies with the first page.
  const mail = await context.newPage()
  await mail.goto(linkIn(await readMessage(platform, 'tess@example.com'), 'action=confirm'))
  // The page has to take the token out of its address, where it would otherwise stay in the
  // history.
  expect(mail.url()).not.toContain('token')
  await press(mail, 'Yes, this was me. Confirm request')
  await expect(mail.getByRole('heading', { name: 'Request confirmed' })).toBeFocused()
  // The confirmation happened in the other tab, so this one learns of it by asking.
  await press(page, 'Check status')
  await expect(page.getByText(/There is a waiting period until/)).toBeVisible()

  // Moves past the waiting period before Adam looks at the request, so that it can be approved.
  await moveClock(platform, 26 * HOUR_MS)
  const adam = await person('Adam', { signedIn: 'adam@example.com' })
  await adam.opens('/Dashboard?tab=system&platformTab=mfa-help')
  const request = adam.page.getByRole('listitem').filter({ hasText: 'tess@example.com' })
  await request.getByRole('button', { name: 'Approve new phone' }).click()
  // The confirmation repeats the button's name, so the click is confined to the dialog.
  await adam.page.getByRole('alertdialog').getByRole('button', { name: 'Approve new phone' }).click()
  await expect(request).toBeHidden()

  await mail.getByRole('link', { name: 'Go to Sign In' }).click()
  await signIn(mail, 'tess')
  await press(mail, 'I no longer have this phone')
  await press(mail, 'I already have a recovery code')
  // The spaces imitate a careless paste. The code has to be accepted with them.
  await mail.getByLabel('Recovery code').fill(` ${code} `)
  await mail.keyboard.press('Enter')
  await press(mail, 'Continue')
  await mail.getByLabel('Mobile phone number').fill('+1 (201) 555-0188')
  await mail.keyboard.press('Enter')
  await mail.getByLabel('6-digit code').fill(await textedCode(platform, '+12015550188'))
  await mail.keyboard.press('Enter')
  await expect(mail).toHaveURL('/Dashboard')

  await signOut(mail)
  await signIn(mail, 'tess')
  // The browser was not marked as remembered, so it is asked again. The ending shows that texts
  // now go to the new phone.
  await expect(mail.getByText('0188')).toBeVisible()
})

test('a phone can be added later while there is time, and must be added afterwards', async ({
  page,
  platform,
}) => {
  await signIn(page, 'greta')
  await press(page, 'Verify now')
  const gate = page.getByRole('dialog', { name: 'Verify your phone' })
  await expect(gate.getByRole('heading', { name: /Add your phone/ })).toBeFocused()
  // While there is time left, the dialog may be dismissed and nothing has to be entered.
  await page.keyboard.press('Escape')
  await expect(gate).toBeHidden()

  // Four days use up the time allowed. After the reload the password is asked for again, and the
  // way to the dashboard leads through adding a phone.
  await moveClock(platform, 4 * DAY_MS)
  await page.reload()
  await page.getByLabel('Password', { exact: true }).fill(HOST.password)
  await press(page, 'Verify my phone')
  await page.getByLabel('Mobile phone number').fill('+12015550177')
  await page.keyboard.press('Enter')
  await page.getByLabel('6-digit code').fill(await textedCode(platform, '+12015550177'))
  await page.keyboard.press('Enter')
  await expect(page.getByRole('heading', { name: 'Dashboard' })).toBeVisible()
  // Loads once more to show that the phone was saved, and that the dashboard was not merely open
  // for the moment.
  await page.reload()
  await expect(page.getByRole('heading', { name: 'Dashboard' })).toBeVisible()
})
