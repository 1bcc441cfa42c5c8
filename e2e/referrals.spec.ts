/*
 * Follows referral rewards from both ends: a visitor who signs up and pays brings a referrer a
 * commission, and a payout request travels from a member to staff and back. Payments and lost
 * answers are brought about through the platform's faults, while results are read from the pages
 * of the people concerned.
 */
import { expect, test } from './support/test'

test.use({ seed: 'checks', settings: { STUDIO_SIGNUP_DISABLED: '' } })

test('somebody comes by a referral link, and their payment earns a commission', async ({
  person,
  platform,
}) => {
  const rafael = await person('Rafael', { signedIn: 'rafael@example.com' })
  await rafael.opens('/AffiliateDashboard')
  const link = await rafael.text(/\/r\/rafael-moreno$/).innerText()

  const gus = await person('Gus')
  await gus.opens(new URL(link).pathname)
  await gus.page.getByRole('link', { name: 'Get started' }).first().click()
  await gus.page.getByLabel('Full name').fill('Gus Guest')
  await gus.page.getByLabel('Email').fill('gus@example.com')
  for (const field of ['Password', 'Confirm Password']) await gus.fills(field, 'Ready-for-the-stage-9')
  for (const name of [/18 or older/, /I accept/]) await gus.page.getByRole('checkbox', { name }).check()
  await gus.presses('Create account')
  // Sign-up has to be finished before the payment below, which names its customer by e-mail
  // address.
  await expect(gus.page).toHaveURL(/Onboarding/)
  await platform.fault({ switch: 'billing.paid', email: 'gus@example.com', cents: 4_900 })

  await rafael.presses('See every sale')
  const sale = rafael.page.getByRole('row', { name: /Gus Guest/ })
  // A tenth of the 4,900 cents paid is 490 cents, shown as $4.90.
  await expect(sale).toContainText('$4.90')
  await expect(sale).toContainText('Maturing')
  await rafael.page.getByRole('tab', { name: 'Overview' }).click()
  await rafael.presses('See your payout history')
  await rafael.reads('Referral payout history')
})

test('a payout whose answer is lost is requested once, and staff see the same request', async ({
  person,
  platform,
}) => {
  const orla = await person('Orla', { signedIn: 'orla@example.com' })
  await orla.opens('/Dashboard?tab=referrals-rewards')
  await orla.page.getByRole('tab', { name: 'Payouts' }).click()
  await orla.presses('Request 250.00 Digital Rewards payout')
  // There is no `times` limit, so the fault is cleared by hand before the second confirmation,
  // which needs its answer.
  await platform.fault({ on: 'POST /affiliate/payouts', loseAnswer: 'cut' })
  await orla.presses('Confirm request')
  await orla.reads("Couldn't reach the server. Check your connection.")
  await platform.call('DELETE', '/local/faults')
  await orla.presses('Confirm request')
  await orla.reads('Your request is in. It will wait for team review and its payout date.')

  const stella = await person('Stella', { signedIn: 'stella@example.com' })
  await stella.opens('/RewardsAdmin')
  await stella.page.getByRole('tab', { name: 'Withdrawal Requests' }).click()
  await stella.page
    .getByRole('row', { name: /Orla Quinn/ })
    .getByRole('button', { name: 'Review' })
    .click()
  await stella.presses('Reject & Refund')
  await stella.page.getByRole('textbox', { name: 'Enter rejection reason:' }).fill('Wrong wallet')
  await stella.page.keyboard.press('Enter')
  await stella.reads('Withdrawal request rejected and digital rewards refunded')

  await orla.page.reload()
  await orla.page.getByRole('tab', { name: 'Payouts' }).click()
  // The patterns must match the rows one for one: the heading and a single request. If the second
  // confirmation had made another request, a third row would fail this.
  await expect(orla.page.getByRole('table', { name: 'Payout history' }).getByRole('row')).toHaveText([
    /Status/,
    /Rejected/,
  ])
  // The rejection gave the 250.00 back, so the same amount can be requested again.
  await expect(orla.button('Request 250.00 Digital Rewards payout')).toBeEnabled()
})
