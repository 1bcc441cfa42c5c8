/*
 * Shows registrants from the host's side: approving one, mailing those who stayed away, and
 * listing and exporting an event's attendees. `webinarIdOf` turns a seeded title into the id that
 * the page addresses need. Outcomes are checked where they arrive, in the platform's outbox or in
 * the downloaded file, and not just in the notices on the page.
 */
import { readFile } from 'node:fs/promises'
import { parse } from 'csv-parse/sync'
import { linkIn, readMessage } from './support/outbox'
import type { Visitor } from './support/people/Visitor'
import { expect, test } from './support/test'

test.use({ seed: 'checks' })

/**
 * Asks with the visitor's own token, so the visitor has to be signed in. The first match counts,
 * and with no match the id is '', which surfaces later as a page that can't find its webinar.
 */
async function webinarIdOf({ platform, token }: Visitor, title: string) {
  const path = `/api/entities/scheduled-meeting?title=${title}`
  const [webinar] = await platform.call<{ id: string }[]>('GET', path, undefined, token)
  return webinar?.id ?? ''
}

test('a stranger registers on a phone, the host approves, and the personal link is in the mail', async ({
  person,
  platform,
}) => {
  const hana = await person('Hana', { signedIn: true })
  const id = await webinarIdOf(hana, 'Scaling support without burnout')
  const zoe = await person('Zoe', { phone: true })
  await zoe.opens(`/Register?webinar_id=${id}`)
  await zoe.fills('First Name', 'Zoe')
  await zoe.fills('Last Name', 'Stranger')
  await zoe.fills('Email Address', 'zoe@example.org')
  await zoe.field('Email Address').press('Enter')
  await zoe.reads('Waiting for registration approval')

  await hana.opens(`/Dashboard?tab=schedule&manage=${id}`)
  await hana.reads('Manual approval is on')
  await hana.presses('Review')
  await hana.page
    .getByRole('row', { name: /Zoe Stranger/ })
    .getByRole('button', { name: 'Approve' })
    .click()
  await hana.reads('Zoe Stranger (zoe@example.org): Approved. Told by email')
  expect(linkIn(await readMessage(platform, 'zoe@example.org'), '/Viewer?')).toContain('&r=')
})

test('a follow-up that stops half way mails nobody twice', async ({ person, platform }) => {
  const hana = await person('Hana', { signedIn: true })
  await hana.opens(`/Dashboard?tab=schedule&manage=${await webinarIdOf(hana, 'Pricing teardown live')}`)
  await hana.presses('Follow-ups')
  await hana.presses('New Campaign')
  await hana.fills('Campaign Name', 'Missed you')
  await hana.field('Target Audience').click()
  await hana.page.getByRole('option', { name: 'No-shows' }).click()
  await hana.fills('Email Subject', 'Sorry we missed you')
  await hana.fills('Email Body', 'Hi {{name}}, here is the replay.')
  // Leaving the unsaved form raises the question below. Keeping on editing must preserve what was
  // typed, because the campaign is saved from the same form afterwards.
  await hana.presses('Share')
  await hana.reads('Discard your changes?')
  await hana.presses('Keep editing')
  await hana.presses('Save Campaign')

  // The worst moment to stop: the sixth mail is out, and its registration never hears of it.
  let marks = 0
  // Updates 1 to 5 go through and the sixth gets a 400. Six mails are then out but five
  // registrations are marked, which is why the page later says 5.
  await hana.page.route('**/entities/webinar-registration/*', (route) =>
    (marks += 1) > 5
      ? route.fulfill({ status: 400, json: { message: 'The line went dead.' } })
      : route.fallback(),
  )
  await hana.presses('Send Now')
  await hana.presses('Send to 16 recipients')
  await hana.reads('The line went dead.')
  await hana.page.unroute('**/entities/webinar-registration/*')

  await hana.presses('Send Now')
  await hana.reads('Already sent to 5 of them.')
  await hana.presses('Send to 16 recipients')
  await hana.reads('Sent to 16 people')
  const outbox = await platform.call<{ to: string; subject?: string }[]>('GET', '/local/outbox')
  const mailed = outbox.filter(({ subject }) => subject === 'Sorry we missed you').map(({ to }) => to)
  // The length catches a missing or extra mail, and the set catches a repeated address. Had the
  // sixth person been mailed again, this would be [17, 16].
  expect([mailed.length, new Set(mailed).size]).toEqual([16, 16])
})

test("an event's attendees are all counted, set by hand and exported", async ({ person, platform }) => {
  const hana = await person('Hana', { signedIn: true })
  const linked_meeting_id = await webinarIdOf(hana, 'Scaling support without burnout')
  const page = { name: 'Support Summit!', status: 'published', linked_meeting_id }
  await platform.call('POST', '/api/entities/event', page, hana.token)
  await hana.opens('/UserEvents')
  const card = hana.page.getByRole('listitem').filter({ hasText: page.name })
  await card.getByRole('button', { name: 'View attendees' }).click()
  await hana.reads('Showing 620 of 620 attendees')

  // Listening starts before the press, so the download can't slip by in between.
  const download = hana.page.waitForEvent('download')
  await hana.presses('Export CSV')
  const file = await download
  expect(file.suggestedFilename()).toBe('support-summit-attendees.csv')
  // `bom` strips a byte order mark that would otherwise stick to the first column's name.
  // `columns` takes the first row as headings, so 620 counts attendees alone.
  expect(parse(await readFile(await file.path()), { bom: true, columns: true })).toHaveLength(620)

  await hana.fills('Search attendees', 'amara.abara')
  await hana.field('Status of Amara Abara').click()
  await hana.page.getByRole('option', { name: 'No show' }).click()
  await hana.reads('1 override')
})
