/*
 * Checks that access ends together with a team role or an account. The first test takes Olga from
 * the invitation mail to a dashboard with one room, then has Hana remove her while that page stays
 * open. The second deletes an account and afterwards tries to sign in with it.
 */
import { linkIn, readMessage } from './support/outbox'
import { HOST } from './support/platform'
import { expect, test } from './support/test'

test.use({ seed: 'checks' })

test('an invited co-host gets exactly their rooms, and loses them in the open page', async ({
  person,
  platform,
}) => {
  const hana = await person('Hana', { signedIn: true })
  await hana.opens('/Dashboard?tab=team-users&action=invite')
  await hana.fills('Email Address', 'other@example.com')
  await hana.fills('Full Name', 'Olga Other')
  await hana.field('Role').click()
  await hana.page.getByRole('option', { name: 'Co-host' }).click()
  await hana.page.getByRole('checkbox', { name: 'Design Workshop' }).check()
  await hana.presses('Send Invitation')
  await hana.reads('Invitation sent')

  const olga = await person('Olga')
  await olga.opens(linkIn(await readMessage(platform, 'other@example.com'), '/invite/'))
  await olga.page.getByLabel('Halvo password').fill(HOST.password)
  await olga.presses('Accept & Sign In')
  await expect(olga.page).toHaveURL('/Dashboard')
  await olga.opens('/Dashboard?tab=other-rooms')
  // An array has to match all rows, in order, so one room too many fails just like a missing one.
  await expect(olga.page.locator('main tbody tr')).toHaveText([/Design Workshop/])

  await hana.page.reload()
  await hana.presses('Open actions for Olga Other')
  await hana.page.getByRole('menuitem', { name: 'Remove' }).click()
  await hana.presses('Remove')
  await hana.reads('Team member removed')
  // Olga's page is neither reloaded nor navigated after the removal, so the room has to vanish
  // from it by itself.
  await olga.doesNotRead('Design Workshop')
})

test('somebody deletes their account and can sign in no more', async ({ person, platform }) => {
  const olga = await person('Olga', { signedIn: 'other@example.com' })
  await olga.opens('/Dashboard?tab=account')
  await olga.presses('Delete Account')
  await olga.fills('Enter your password to confirm', HOST.password)
  // Lower case must not count: the button stays disabled until the word is typed in capitals.
  await olga.fills('Type DELETE to confirm', 'delete')
  await expect(olga.button('Delete My Account')).toBeDisabled()
  await olga.fills('Type DELETE to confirm', 'DELETE')
  await olga.presses('Delete My Account')
  await olga.reads('Deletion is in progress')
  await platform.call('POST', '/local/clock', { aheadMs: 6_000 })
  await expect(platform.signIn('other@example.com')).rejects.toThrow()
})
