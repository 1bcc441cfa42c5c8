/*
 * Follows staff actions to their effect on the person concerned, with two people signed in at
 * once. The payout test moves one payout from approval through the queue to payment and reads the
 * result from the server, because the answer to the page is cut off on purpose. The logout test
 * makes sure that the owner's page has opened its socket before staff act.
 */
import { expect, test } from './support/test'

test.use({ seed: 'checks' })

test('a payout has one way out, and is paid once although an answer is lost', async ({
  person,
  platform,
}) => {
  const stella = await person('Stella', { signedIn: 'stella@example.com' })
  const ravi = await person('Ravi', { signedIn: 'ravi@example.com' })
  await stella.opens('/Dashboard?tab=system')
  await stella.follows('Referrals and payouts')
  await stella.page.getByRole('tab', { name: 'Payout runs' }).click()
  await stella.field('I confirmed this was never sent').first().check()
  // Two quick clicks must leave one approval, which can then be undone.
  await stella.button('Approve').dblclick()
  await expect(stella.button('Undo approval')).toBeEnabled()
  await ravi.opens('/Dashboard?tab=referrals-rewards')
  await ravi.page.getByRole('tab', { name: 'Payouts' }).click()
  await expect(ravi.text('Approved for payout run').first()).toBeVisible()

  await stella.page.getByRole('tab', { name: 'Payout Queue' }).click()
  const card = stella.page.getByRole('listitem').filter({ hasText: 'Ravi Chandra' })
  // Wanda's entry shows that the queue has loaded. Without it, the missing card for Ravi could
  // just mean that the list is still empty.
  await stella.reads('Wanda Kowalski')
  await expect(card).toHaveCount(0)
  await stella.page.getByRole('tab', { name: 'Payout runs' }).click()
  await stella.presses('Undo approval')
  await expect(stella.button('Approve')).toBeDisabled()
  await stella.page.getByRole('tab', { name: 'Payout Queue' }).click()
  const { token } = ravi
  // Asks the server with Ravi's token, whatever Stella's page shows, so the check sees the payout
  // as he would.
  const readOwn = async () =>
    (
      await stella.page.request.get('/api/affiliate/payouts?kind=referral', {
        headers: { Authorization: `Bearer ${token}` },
      })
    ).json()
  // The id is taken while the payout is still pending. Afterwards it is looked for among the
  // finished rows.
  const { _id: id } = (await readOwn()).data.pending
  await platform.fault({ on: `POST /admin/affiliates/rally-payouts/${id}/complete`, loseAnswer: 'cut' })
  await card.getByLabel('Rally Amount Sent').fill('313.95')
  await card.getByLabel('Transaction ID').fill('0xabc')
  await card.getByRole('button', { name: 'Complete' }).click()
  await expect(card).toHaveCount(0)
  // The expected list has one entry, so a second payment would fail the test as well as a missing
  // one.
  expect((await readOwn()).data.rows).toMatchObject([{ _id: id, status: 'completed' }])
})

test('an owner’s open console is out when staff end their sessions', async ({ person }) => {
  const hana = await person('Hana', { signedIn: true })
  const adam = await person('Adam', { signedIn: 'adam@example.com' })
  // Set up before the page opens and awaited before the logout is sent. A page that does not
  // listen yet could miss the message.
  const isListening = hana.page.waitForEvent('websocket')
  await hana.opens('/Dashboard')
  await adam.opens('/Dashboard?tab=system&platformTab=users')
  await adam.fills('Search users', 'host@')
  await adam.reads('1 matching account')
  await adam.presses('Open Demo Host details')
  await isListening
  await adam.presses('Force logout')
  await hana.reads("You're signed out")
})
