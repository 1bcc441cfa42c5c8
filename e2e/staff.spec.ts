/*
 * Plays staff and customer on two signed-in pages and checks that what staff do in the system
 * dashboard reaches the customer. Both tests lean on the seed 'checks' for Demo Host's account and
 * the ticket about an echo. The first one reads its own earlier steps back from the audit log, so
 * the read-only view and the logout must both be over by then.
 */
import { expect, test } from './support/test'

test.use({ seed: 'checks' })

test('staff find a customer, look at their account, and sign their open page out', async ({ person }) => {
  const hana = await person('Hana', { signedIn: true })
  const adam = await person('Adam', { signedIn: 'adam@example.com' })
  await hana.enters('demo')
  await adam.opens('/Dashboard?tab=system&platformTab=users')
  await adam.fills('Search users', 'host@')
  await adam.reads('1 matching account')
  await adam.presses('Open Demo Host details')

  await adam.presses('View as')
  await adam.reads('Viewing as Demo Host · Read-only')
  await adam.presses('Events & Webinars')
  await expect(adam.button('Schedule a session')).toBeDisabled()
  await adam.presses('Exit')

  await adam.presses('Force logout')
  await adam.reads('No active sessions')
  // Hana has had the room open since before the logout and presses nothing, so the news must reach
  // a page that is already open.
  await hana.reads("You're signed out")
  await adam.presses('Audit Log')
  await adam.reads('Ended all sessions')
  await adam.reads('Closed the read-only view')

  await hana.follows('Sign in')
  // %2F is an encoded slash: the address keeps /demo, where she was signed out.
  await expect(hana.page).toHaveURL('/Login?returnTo=%2Fdemo')
})

test('a resolved ticket and an announcement reach the customer', async ({ person }) => {
  const adam = await person('Adam', { signedIn: 'adam@example.com' })
  await adam.opens('/Dashboard?tab=system&platformTab=support-tickets')
  await adam.presses(/A guest heard an echo/)
  await expect(adam.page.getByRole('link', { name: 'Reply by email' })).toHaveAttribute(
    'href',
    /^mailto:host@example\.com/,
  )
  await adam.presses('Resolved')
  await adam.reads('Ticket status updated.')

  await adam.presses('News Bar')
  await adam.presses('New News Bar')
  await adam.fills('Message', 'Maintenance tonight at ten')
  await adam.fills('Link URL (optional)', 'javascript:alert(1)')
  await adam.presses('Create')
  await adam.reads('Enter a web address that begins with https://')
  // Message is not filled in again, so the refused link must leave the form open with its text.
  await adam.fills('Link URL (optional)', 'https://example.com/status')
  await adam.presses('Create')
  await adam.reads('Announcement created')

  const hana = await person('Hana', { signedIn: true })
  await hana.opens('/Dashboard?tab=support')
  await hana.reads('Maintenance tonight at ten')
  await expect(hana.page.getByRole('listitem').filter({ hasText: 'A guest heard an echo' })).toContainText(
    'Resolved',
  )
})
