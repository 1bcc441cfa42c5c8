/*
 * Follows a campaign from its making to its numbers. Hana publishes it and creates a share link
 * for Ada, Gus signs up through the link in Ada's mail, and Hana then finds him in the leaderboard
 * and the leads. The exported files are read as well, since their content can differ from the
 * page.
 */
import { readFile } from 'node:fs/promises'
import { linkIn, readMessage } from './support/outbox'
import type { Visitor } from './support/people/Visitor'
import { expect, test } from './support/test'

test.use({ seed: 'checks' })

/**
 * Waits for the download and presses the button together, so that a fast download isn't missed.
 * Gives back the bytes, which callers turn into text where they need it.
 */
async function downloads(visitor: Visitor, button: string) {
  const [file] = await Promise.all([visitor.page.waitForEvent('download'), visitor.presses(button)])
  return readFile(await file.path())
}

test('a stranger comes to a new campaign by a share link, and shows in its report and among the leads', async ({
  person,
  platform,
}) => {
  const hana = await person('Hana', { signedIn: true })
  const { page } = hana
  const card = page.getByRole('group', { name: 'Spring clinic' })
  await hana.opens('/Dashboard?tab=event-landing')
  await hana.presses('Create Campaign')
  await hana.presses(/^Live Webinar/)
  await hana.presses('Next')
  // The second press is refused, as the campaign still has no name.
  await hana.presses('Next')
  await hana.reads('Give your campaign a name.')
  await hana.fills('Campaign name', 'Spring clinic')
  await hana.field('Linked session').click()
  await page.getByRole('option', { name: /Customer research in a week/ }).click()
  await hana.presses(/^Review/)
  await hana.presses(/^Published/)
  await hana.presses('Create Campaign')
  await hana.reads(/is published\./)
  await hana.presses('Done')

  await card.getByRole('button', { name: 'Attribution' }).click()
  await hana.field('Enable Team Share Links for this event').click()
  await hana.presses('Save Settings')
  await hana.reads('Settings saved')
  await hana.presses('Close')
  await card.getByRole('button', { name: 'Share' }).click()
  await hana.presses('+ Add Members')
  await hana.fills('Email *', 'ada@example.com')
  await hana.fills('Display Name', 'Ada')
  await hana.presses('Create Link & Send Email')
  await hana.reads('Tier 1 Members (1)')
  const qrPicture = await downloads(hana, 'Download QR')
  // A PNG keeps its width in the four bytes from 16 on, after 8 bytes of signature and 4 each for
  // the length and type of the first chunk.
  expect(qrPicture.readUInt32BE(16)).toBe(1_000)
  // An empty picture is about 22 kB.
  expect(qrPicture.length).toBeGreaterThan(25_000)
  await hana.presses('Close')

  const gus = await person('Gus', { phone: true })
  await gus.opens(linkIn(await readMessage(platform, 'ada@example.com'), '/EventLanding'))
  // A spreadsheet would run a cell that starts with = as a formula. The export must therefore put
  // an apostrophe in front, and quote the name because of its comma.
  await gus.fills('Full name', '=SUM(1,2) Guest')
  await gus.fills('Work email', 'gus@example.com')
  await gus.field('Work email').press('Enter')
  await gus.reads("You're in.")

  await card.getByRole('button', { name: 'Attribution' }).click()
  await page.getByRole('tab', { name: 'Leaderboard' }).click()
  expect(String(await downloads(hana, 'Export leaderboard'))).toContain(
    '"Ada","ada@example.com","","tier1","1","1","0","0.00"',
  )

  await hana.opens('/Dashboard?tab=leads')
  // Part of an address is enough to find the lead.
  await hana.fills('Search by name, email, or company...', 'gus@example')
  await hana.reads('1 lead matching your filters')
  expect(String(await downloads(hana, 'Export CSV'))).toContain(`"'=SUM(1,2) Guest","gus@example.com"`)
})
