/*
 * Walks through the ways into the app in a real browser: signing in, resetting a password,
 * accepting an invite, joining as a guest and passing the human check. Tests fill the forms
 * through signIn and setPassword, then judge the outcome mostly by the address reached. Mails are
 * read from the platform's outbox, and failures are arranged through its faults endpoint before
 * the step that should meet them.
 */
import type { Page } from '@playwright/test'
import { codeIn, linkIn, readMessage } from './support/outbox'
import { HOST } from './support/platform'
import { expect, test } from './support/test'

test.use({ seed: 'checks' })

/**
 * Playwright refuses a locator that matches twice when it checks text, so these checks also fail
 * if two alerts show at once.
 */
const alert = (page: Page) => page.getByRole('alert')

/**
 * Works on whichever page shows the sign-in form and does not wait for the outcome, so callers
 * check the address next. The exact label keeps "Password" from matching longer labels that
 * contain the word. The box is set to the wanted state whatever it was before.
 */
async function signIn(page: Page, { password = HOST.password, remember = true } = {}) {
  await page.getByLabel('Email').fill(HOST.email)
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.getByRole('checkbox', { name: 'Remember me' }).setChecked(remember)
  await page.getByRole('button', { name: 'Sign In' }).click()
}

/**
 * Serves both the first password and a reset, hence the two wordings of button and heading.
 * Waiting for the heading makes sure that the password is stored before a caller moves on.
 */
async function setPassword(page: Page, password: string) {
  await page.getByLabel('New Password').fill(password)
  await page.getByLabel('Confirm Password').fill(password)
  await page.getByRole('button', { name: /^(Set|Reset) Password$/ }).click()
  await expect(page.getByRole('heading', { name: /^(Password updated|Your password is set)$/ })).toBeVisible()
}

test('a remembered sign-in outlives reload, new tab and restart', async ({
  page,
  context,
  person,
  platform,
}) => {
  // Asking for a members' page while signed out leads to the sign-in, which must then return here
  // and not to the Dashboard.
  await page.goto('/Members')
  await signIn(page)
  await expect(page).toHaveURL('/Members')
  await page.reload()
  await expect(page).toHaveURL('/Members')
  // A tab of the same context shares its cookies and local storage, so no second sign-in is
  // expected.
  const tab = await context.newPage()
  await tab.goto('/Dashboard')
  await expect(tab).toHaveURL('/Dashboard')

  // Playwright's storage state holds cookies and local storage but not session storage. Handing it
  // to a new person stands for opening the browser again.
  const storageState = await context.storageState()
  await platform.restart()
  const { page: later } = await person('Hana', { storageState })
  await later.goto('/Dashboard')
  // A redirect to the sign-in could come late. Waiting until the network is quiet keeps the next
  // check from passing too early.
  await later.waitForLoadState('networkidle')
  await expect(later).toHaveURL('/Dashboard')
})

test('a sign-in that is not remembered ends with the browser', async ({ page, context, person }) => {
  await page.goto('/Login')
  await signIn(page, { remember: false })
  await expect(page).toHaveURL('/Dashboard')
  await page.reload()
  await expect(page).toHaveURL('/Dashboard')

  // The same handover as in the test before, but without "Remember me" it must end at the sign-in.
  // The reload above shows that the session did hold until then.
  const storageState = await context.storageState()
  const { page: later } = await person('Hana', { storageState })
  await later.goto('/Dashboard')
  await expect(later).toHaveURL(/\/Login\?/)
  await expect(later.getByRole('checkbox', { name: 'Remember me' })).not.toBeChecked()
})

test('the keyboard alone signs in, also after a wrong password', async ({ page }) => {
  await page.goto('/Login')
  await expect(page.getByLabel('Email')).toBeFocused()
  await page.keyboard.type(HOST.email)
  // A single Tab has to lead from the email to the password; anything focusable in between would
  // break this.
  await page.keyboard.press('Tab')
  await page.keyboard.type('not the password')
  await page.keyboard.press('Enter')
  await expect(alert(page)).toHaveText('Incorrect email or password')
  await expect(page.getByLabel('Password', { exact: true })).toBeFocused()
  await expect(page.getByLabel('Email')).toHaveValue(HOST.email)
  // Focus is back in the password field, so this selects the wrong password and typing replaces
  // it. ControlOrMeta is Meta on macOS and Control elsewhere.
  await page.keyboard.press('ControlOrMeta+a')
  await page.keyboard.type(HOST.password)
  await page.keyboard.press('Enter')
  await expect(page).toHaveURL('/Dashboard')
})

test('a lost connection costs nothing that was typed', async ({ page, context }) => {
  // Waits for the human check, too. If its loading were interrupted, the page would wait for it.
  await page.goto('/Login', { waitUntil: 'networkidle' })
  await page.getByLabel('Email').fill(HOST.email)
  await page.getByLabel('Password', { exact: true }).fill(HOST.password)
  await context.setOffline(true)
  await page.getByRole('button', { name: 'Sign In' }).click()
  // Any wording that speaks of the connection will do.
  await expect(alert(page)).toContainText(/connect/i)
  await context.setOffline(false)
  await expect(page.getByLabel('Password', { exact: true })).toHaveValue(HOST.password)
  // Nothing is filled in again, so this succeeds only if the form kept both values.
  await page.getByRole('button', { name: 'Sign In' }).click()
  await expect(page).toHaveURL('/Dashboard')
})

test('an agency signs people in on its own domain, under its name and in its color', async ({
  page,
  platform,
}) => {
  // The agency's site has another host than the other tests use, so its addresses are written in
  // full, with the platform's port.
  const site = `http://brand.example.com:${platform.port}`
  await page.goto(`${site}/Login`)
  await expect(page.getByRole('heading', { name: 'Northlight Live' })).toBeVisible()
  // Browsers report computed colors in rgb form, so a hex value would not match here.
  await expect(page.getByRole('button', { name: 'Sign In' })).toHaveCSS(
    'background-color',
    'rgb(15, 117, 109)',
  )
  await signIn(page)
  await expect(page).toHaveURL(`${site}/Dashboard`)
})

test('a guest with a link or a room’s name needs no account', async ({ page }) => {
  await page.goto('/Login')
  await page.getByRole('button', { name: 'Have a meeting link?' }).click()
  // Typed without clicking a field first, so the button must have moved the focus into it.
  await page.keyboard.type('two words')
  await page.keyboard.press('Enter')
  await expect(alert(page)).toContainText('No room called “two words”.')
  // As a host would say it, which isn't quite the address.
  await page.getByLabel('Room link or code').fill('Demo!')
  // Capitals and punctuation are dropped from what was typed: "Demo!" leads to /demo.
  await page.getByRole('button', { name: 'Join Meeting' }).click()
  await expect(page).toHaveURL('/demo')
})

test('a forgotten password is set anew by the link, once', async ({ page, platform }) => {
  // The page asked for here has to survive the whole reset, since the last sign-in is expected to
  // end on it.
  await page.goto('/Login?returnTo=/Members')
  await page.getByLabel('Email').fill(HOST.email)
  await page.getByRole('link', { name: 'Forgot password?' }).click()
  await expect(page.getByLabel('Email Address')).toHaveValue(HOST.email)
  await page.getByRole('button', { name: 'Send Reset Link' }).click()
  await expect(page.getByText('Check your email for next steps')).toBeVisible()

  const link = linkIn(await readMessage(platform, HOST.email), '/ResetPassword')
  await page.goto(link)
  // The token must be gone from the address once the page has loaded, so that it does not linger
  // in the address bar or in a copied link.
  expect(page.url()).not.toContain('token')
  await setPassword(page, 'A-new-stage-for-43')
  // It leads to the sign-in by itself, and from there to the page that asked for it.
  await expect(page).toHaveURL(/\/Login\?/)
  await expect(page.getByLabel('Email')).toHaveValue(HOST.email)
  await signIn(page, { password: 'A-new-stage-for-43' })
  await expect(page).toHaveURL('/Members')

  // The link has been used by now, so opening it again must give the message and not the form.
  const other = await page.context().newPage()
  await other.goto(link)
  await expect(alert(other)).toHaveText('This link is invalid or has expired.')
})

test('a forgotten password is set anew by the code', async ({ page, platform }) => {
  await page.goto(`/ForgotPassword?email=${HOST.email}`)
  await page.getByRole('button', { name: 'Send Reset Link' }).click()
  // The code comes in the same mail as the link, and this way never opens the link.
  await page.getByRole('link', { name: 'Have a code?' }).click()
  await page.getByLabel('6-Digit Code').fill(codeIn(await readMessage(platform, HOST.email)))
  await setPassword(page, 'A-new-stage-for-43')
  await page.getByRole('link', { name: 'Go to Sign In' }).click()
  await signIn(page, { password: 'A-new-stage-for-43' })
  // No page was asked for on this way, so the sign-in ends on the Dashboard.
  await expect(page).toHaveURL('/Dashboard')
})

test('an invited person with an account joins the team with its password', async ({ page, platform }) => {
  // No step here sends the invite. Its message is expected in the outbox from the start.
  await page.goto(linkIn(await readMessage(platform, 'nora@example.com'), '/invite/'))
  await expect(page.getByText('Come and help me on stage!')).toBeVisible()
  await page.getByLabel('Halvo password').fill(HOST.password)
  await page.getByRole('button', { name: 'Accept & Sign In' }).click()
  await expect(page).toHaveURL('/Dashboard')
})

test('whoever never heard that their invite was accepted is led to the sign-in', async ({
  page,
  platform,
}) => {
  await page.goto(linkIn(await readMessage(platform, 'nora@example.com'), '/invite/'))
  await page.getByLabel('Halvo password').fill(HOST.password)
  // Set only after the invite has loaded. The invite is accepted, but the answer is cut off once,
  // so a second request gets a real answer.
  await platform.call('POST', '/local/faults', { on: 'POST /invite/*/accept', loseAnswer: 'cut', times: 1 })
  const accept = page.getByRole('button', { name: 'Accept & Sign In' })
  const accepted = page.getByRole('heading', { name: 'This invite has already been accepted' })
  await accept.click()
  // The browser may repeat the request itself. Otherwise the person does.
  await expect(accepted.or(alert(page))).toBeVisible()
  // isVisible looks once and does not wait. That is enough here, because the line above has
  // already waited for one of the two outcomes.
  if (await alert(page).isVisible()) await accept.click()
  await expect(accepted).toBeVisible()
  await page.getByRole('link', { name: 'Sign In' }).click()
  await expect(page).toHaveURL('/Login')
})

test('an invited person without an account sets a password and comes back to the invite', async ({
  page,
  platform,
}) => {
  const email = 'ines@example.com'
  const password = 'On-stage-with-you-7'
  await page.goto(linkIn(await readMessage(platform, email), '/invite/'))
  // Kept to check later that the sign-in leads back to this very invite.
  const invite = page.url()
  await expect(page.getByText('to set your first password')).toBeVisible()
  await expect(page.getByRole('link', { name: 'Terms of Service' })).toBeVisible()
  await page.getByRole('link', { name: 'Reset your Studio password' }).click()
  await page.getByRole('button', { name: 'Send Reset Link' }).click()
  await expect(page.getByText('Check your email for next steps')).toBeVisible()
  // The mailbox now holds the invite as well as the reset mail. The page's confirmation is awaited
  // first, and the path picks out the right link.
  await page.goto(linkIn(await readMessage(platform, email), '/ResetPassword'))
  await setPassword(page, password)
  await page.getByRole('link', { name: 'Go to Sign In' }).click()
  await expect(page.getByLabel('Email')).toHaveValue(email)
  // Filled in by hand, because signIn would overwrite the invited person's email with the host's.
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.getByRole('button', { name: 'Sign In' }).click()
  await expect(page).toHaveURL(invite)
  await page.getByLabel('Halvo password').fill(password)
  // Somebody new must also confirm their age; the invited person who already has an account is not
  // asked to.
  await page.getByRole('checkbox', { name: /I am 18 or older/ }).check()
  await page.getByRole('button', { name: 'Accept & Sign In' }).click()
  await expect(page).toHaveURL('/Dashboard')
})

test('closed sign-up leads to the sign-in, with what is known', async ({ page }) => {
  await page.goto('/SignUp?email=ada@example.com&returnTo=/demo')
  // Both values move over to the sign-in, encoded for a query: "@" becomes %40 and "/" becomes
  // %2F.
  await expect(page).toHaveURL('/Login?email=ada%40example.com&returnTo=%2Fdemo')
  await expect(page.getByLabel('Email')).toHaveValue('ada@example.com')
  await expect(page.getByRole('link', { name: /Create/ })).toHaveCount(0)
})

test('an automation service is connected and gets nothing without a session', async ({ page }) => {
  await page.goto('/api/outside/automation')
  await page.getByRole('button', { name: 'Connect Halvo' }).click()
  await expect(page.getByText('Sign in to Halvo in this browser')).toBeVisible()
  await page.getByRole('link', { name: 'Sign In' }).click()
  await signIn(page)
  // After signing in, the person must come back to the connecting page by themselves, as nothing
  // here opens it again.
  await expect(page.getByText('Halvo is connected')).toBeVisible()
})

test.describe('the human check', () => {
  test('asks for a click only when it must', async ({ page, platform }) => {
    // The mood is set before the page opens, since the check starts with the page.
    await platform.call('POST', '/local/faults', { switch: 'humanCheck', mood: 'click' })
    await page.goto('/Login')
    await expect(page.getByText('One quick check')).toBeVisible()
    // The check lives in a frame of its own, which locators on the page do not look into.
    await page.frameLocator('iframe[title="Security check"]').getByRole('checkbox').click()
    await signIn(page)
    await expect(page).toHaveURL('/Dashboard')
  })

  test('says what to do when it fails, and keeps the form', async ({ page, platform }) => {
    await platform.call('POST', '/local/faults', { switch: 'humanCheck', mood: 'fail' })
    await page.goto('/Login')
    await signIn(page)
    // The focus moves to the way out, so someone using the keyboard can retry at once.
    await expect(page.getByRole('button', { name: 'Retry' })).toBeFocused()
    await expect(page.getByLabel('Password', { exact: true })).toHaveValue(HOST.password)
    // The failing mood is cleared before the passing one is set, so that the two cannot both
    // apply.
    await platform.call('DELETE', '/local/faults')
    await platform.call('POST', '/local/faults', { switch: 'humanCheck', mood: 'pass' })
    await page.getByRole('button', { name: 'Retry' }).click()
    // Retry repeats only the check. The form is sent by a press of its own, with the password
    // still in place.
    await page.getByRole('button', { name: 'Sign In' }).click()
    await expect(page).toHaveURL('/Dashboard')
  })
})
