/*
 * Takes one host through the contracts of the seed 'checks': she finds a copy by its signer's
 * name, reads the proposal, saves an amendment as a new revision and downloads another copy. The
 * amendment is saved while answers get lost, so the page must admit that it doesn't know the
 * outcome.
 */
import { expect, test } from './support/test'

test.use({ seed: 'checks' })

test('a host answers a proposal although an answer is lost, and downloads what was signed', async ({
  person,
  platform,
}) => {
  const hana = await person('Hana', { signedIn: true })
  const { page } = hana
  await hana.opens('/Dashboard?tab=signed-contracts')
  const search = page.getByRole('searchbox', { name: 'Search contracts' })
  await search.fill('tomás')
  await hana.presses('View proposal')
  await hana.reads(/Could we pay within 45 days/)
  await page.keyboard.press('Escape')
  await expect(hana.button('View proposal')).toBeFocused()

  await hana.presses('Actions for Services agreement')
  await page.getByRole('menuitem', { name: 'Update amendments' }).click()
  await hana.fills('Amendment wording', 'Invoices are due within 45 days.')
  await hana.presses('Review new wording')
  // Every answer is lost: a browser may repeat a request by itself when its connection breaks.
  await platform.fault({ on: 'POST /contracts-v1/copies/*/amendments', loseAnswer: 'cut', times: 100 })
  await hana.presses('Save new revision')
  await hana.reads(/could not be confirmed/)
  // The wording stays locked while the outcome is unknown, so the second press sends the same
  // text.
  await expect(hana.button('Edit wording')).toBeDisabled()
  // Ends the fault long before its 100 times are used up. The revision is number 2 however often
  // the request was repeated.
  await platform.call('DELETE', '/local/faults')
  await hana.presses('Save new revision')
  await hana.reads('Revision 2 saved. Everyone must sign the new revision.')
  await hana.presses('Done')
  await expect(hana.button('Sign as host')).toBeVisible()

  await search.fill('jonas')
  await hana.presses('Expand copies of Services agreement')
  await hana.presses('Jonas Weber')
  await hana.reads('Jonas Weber signed.')
  // The wait begins before the press, because a download that starts earlier would be missed.
  const download = page.waitForEvent('download')
  await hana.presses('Download PDF')
  expect((await download).suggestedFilename()).toBe('Services agreement PARTIAL.pdf')
})
