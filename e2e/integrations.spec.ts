/*
 * Checks the connections to outside services and to the support console. The tests act as the
 * other side too: one listens for webhooks and verifies their signature, one takes a token from a
 * page that opens in a popup, and one makes the server's answer get lost. In each case the host's
 * page must report the true outcome.
 */
import { createHmac } from 'node:crypto'
import { listenForWebhooks } from '../local-platform/services/webhooks/listenForWebhooks'
import { expect, test } from './support/test'

test.use({ seed: 'checks' })

test('a host links a calendar, and a registration from outside arrives signed at their listener', async ({
  person,
}) => {
  // The listener has to run before its address can be entered as the endpoint.
  const receiver = await listenForWebhooks()
  const hana = await person('Hana', { signedIn: true })
  const card = (name: string) => hana.page.getByRole('article', { name })
  await hana.opens('/Dashboard?tab=integrations')

  await card('Google Calendar').getByRole('button', { name: 'Connect' }).click()
  // Waiting for the popup starts together with the press. If it started afterwards, a popup that
  // opens quickly could be missed.
  const [popup] = await Promise.all([
    hana.page.waitForEvent('popup'),
    hana.presses('Connect Google Calendar'),
  ])
  await popup.getByRole('button', { name: 'Allow' }).click()
  await hana.reads('Connected as host@example.com')
  await hana.button('Close').first().click()
  await card('Google Calendar').getByRole('button', { name: 'Disconnect' }).click()
  await hana.page.getByRole('alertdialog').getByRole('button', { name: 'Disconnect' }).click()
  await hana.reads('Google Calendar disconnected.')

  await card('Webhooks').getByRole('button', { name: 'Manage' }).click()
  await hana.fills('Endpoint URL *', receiver.url)
  await hana.presses('Add Webhook')
  // The secret is read from the page as soon as the webhook is added, because the signature is
  // checked with it below.
  const secret = await hana.text(/^whsec_/).innerText()
  await hana.page.getByRole('tab', { name: 'Inbound (new)' }).click()
  await hana.presses('Create')
  await hana.presses('Test')
  await hana.reads(/^20\d · /)

  // Looks through the raw bodies for the event's name, since other events may arrive at the same
  // listener.
  const registration = () => receiver.received.find(({ body }) => body.includes('"registration.created"'))
  await expect.poll(() => registration()?.body).toContain('jane.doe@example.com')
  const { body = '', signature } = registration() ?? {}
  // The digest is taken over the body exactly as received. Parsing and writing the JSON again
  // could change its bytes and so the digest. The key is the whole secret, including whsec_.
  expect(signature).toBe(createHmac('sha256', secret).update(body).digest('hex'))
  receiver.close()
})

test('a host links a GoHighLevel location with a token from its own page', async ({ person }) => {
  const hana = await person('Hana', { signedIn: true })
  await hana.opens('/Dashboard?tab=integrations&action=gohighlevel')
  // The promise is created before the press and awaited only after it, so the popup cannot slip
  // by.
  const popup = hana.page.waitForEvent('popup')
  await hana.follows(/stand-in answers/)
  const [token = ''] = /pit-[\d-]+/.exec(await (await popup).locator('body').innerText()) ?? []
  // Without its first letter a token such as pit-12-34 becomes it-12-34, which must be refused
  // before the complete one is accepted.
  await hana.fills('Private Integration Token', token.slice(1))
  await hana.fills('Location ID', 'lumen-labs')
  await hana.presses('Connect GoHighLevel')
  await hana.reads('GoHighLevel did not accept this token for this location.')
  await hana.fills('Private Integration Token', token)
  await hana.presses('Connect GoHighLevel')
  await hana.reads('Connected to lumen-labs')
})

test('a ticket from a call is filed once although its answer is lost, and stands in the console', async ({
  person,
  platform,
}) => {
  const hana = await person('Hana', { signedIn: true })
  await hana.enters()
  await hana.presses('Support')
  await hana.fills('Subject', 'No sound from guests')
  await hana.fills('Describe the issue', 'Since a minute I cannot hear anybody.')
  const shot = { name: 'shot.png', mimeType: 'image/png', buffer: await hana.page.screenshot() }
  await hana.page.getByRole('dialog').locator('input[type=file]').setInputFiles(shot)
  await hana.reads('Attached')
  // The fault cuts off the answer, so the host sees an error and cannot know whether the ticket
  // was filed.
  await platform.fault({ on: 'POST /support/tickets', loseAnswer: 'cut' })
  await hana.presses('Submit ticket')
  await expect(hana.page.getByRole('dialog').getByRole('alert')).toContainText('reach the server')
  await hana.presses('Cancel')
  // The fault is lifted before the second attempt, so that this one gets its answer.
  await platform.call('DELETE', '/local/faults')
  await hana.presses('Support')
  // Nothing is typed again. The dialog must have kept the subject, the text and the picture after
  // Cancel.
  await hana.presses('Submit ticket')
  await hana.reads('Support ticket submitted')

  await hana.opens('/Dashboard?tab=support')
  await hana.presses(/^No sound from guests/)
  await expect(hana.page.getByRole('link', { name: 'shot.png' })).toBeVisible()
})
