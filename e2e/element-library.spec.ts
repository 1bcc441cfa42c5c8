/*
 * Runs a host's work with elements inside a room while a guest watches: editing a live poll,
 * ordering and filling the library, and opening a store. Hana acts through helpers that find
 * elements by name, so each rename changes the name that later steps use. What Gus reads or no
 * longer reads shows what has really reached the room. The last test also measures the layout, to
 * prove that the host's controls stay within reach.
 */
import { expect, test } from './support/test'

test.use({ seed: 'checks' })
test.slow()

test('a host makes a poll, previews it, shows it, corrects it while it is live and reads its results', async ({
  person,
}) => {
  const hana = await person('Hana', { signedIn: true })
  const gus = await person('Gus')
  await hana.enters('demo')
  await gus.enters('demo')

  await hana.startsElement('Poll')
  await hana.presses('Use the classic editor')
  await hana.fills('Question', 'Tea or coffee?')
  // This misspelling is what Gus votes for, and it is corrected later while the poll is live.
  await hana.fills('Option 1', 'Tae')
  await hana.fills('Option 2', 'Coffee')
  // Creating a folder meanwhile must not clear what was typed.
  await hana.presses('New')
  await hana.fills('New folder name...', 'Drinks')
  await hana.presses('Add')
  // The new folder is chosen at once, without a further step by the host.
  await expect(hana.page.getByRole('combobox', { name: /^Folder/ })).toHaveText('Drinks')
  await hana.presses('Next')
  await hana.presses('Create')
  await hana.reads('Tea or coffee? created')

  await hana.picksForElement('Tea or coffee?', 'Preview (only you)')
  await hana.reads('Preview · only you can see this')
  // Checked while the preview is open on Hana's side, so it proves that the preview stays with
  // her.
  await gus.doesNotRead('Tea or coffee?')
  await hana.presses('Go live')
  await gus.page.getByText('Tae', { exact: true }).click()
  await expect(hana.page.locator('[data-element-kind=poll]')).toContainText('100%')

  await hana.editsElement('Tea or coffee?')
  await hana.fills('Question', 'Tea or coffee today?')
  await hana.fills('Option 1', 'Green tea')
  await hana.presses('Go to Results')
  // The question and the voted option have been reworded by now, but the vote still counts.
  await hana.reads('1 vote across 1 session')
  await hana.presses('Save Changes')
  // The correction reaches Gus without a reload on his side.
  await gus.reads('Green tea')

  await hana.page.reload()
  // After the reload, the page must still know that the poll is live, or there would be nothing to
  // take off.
  await hana.takesOffStage('Tea or coffee today?')
  await gus.doesNotRead('Green tea')
})

test('a host keeps the library in order, and is told what could not be stored', async ({
  person,
  platform,
}) => {
  const hana = await person('Hana', { signedIn: true })
  const { page } = hana
  await hana.enters('demo')

  await hana.picksForElement('Welcome', 'Rename')
  await hana.fills('Rename', 'Hello')
  await page.keyboard.press('Enter')
  // Reordering by keyboard: Space picks the card up, the arrow moves it one place down, and Space
  // drops it. Counting from 0, index 1 below is the second place.
  await page.getByRole('button', { name: 'Drag to reorder Hello' }).press('Space')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Space')
  await expect(page.locator('.element-card').nth(1)).toContainText('Hello')

  await hana.picksForElement('Icebreaker', 'Copy to my elements')
  await page.getByRole('dialog').getByRole('button', { name: 'Ideas' }).click()
  await hana.reads('Find your editable copy in Ideas.')
  // Copying leaves the original where it is, so two cards now have the name.
  await expect(hana.elementCard('Icebreaker')).toHaveCount(2)

  await hana.presses('Asset Library')
  // Only the first upload fails. The second file would succeed if it were sent, so the message
  // about two.png shows that the batch stops at the first failure.
  await platform.fault({ on: 'POST /upload/single', status: 500, times: 1 })
  const files = ['one.png', 'two.png'].map((name) => ({
    name,
    mimeType: 'image/png',
    buffer: Buffer.from('png'),
  }))
  await page.locator('input[type=file]').setInputFiles(files)
  await hana.reads('Couldn’t upload one.png')
  await hana.reads('Not uploaded either: two.png')
  await page.getByTitle('Forest cover').click()
  await expect(hana.elementCard('Forest cover')).toContainText('Image / File')

  await hana.putsOnStage('Hello')
  // Deleted while it is on stage, the harder case, since the card has to go from a running
  // session.
  await hana.picksForElement('Hello', 'Delete')
  await hana.presses('Delete element')
  await expect(hana.elementCard('Hello')).toHaveCount(0)
  await hana.doesNotRead('Tell us in the chat')
})

test('the store opens for all and closes for one; the host’s controls cover neither each other nor a card', async ({
  person,
}) => {
  const hana = await person('Hana', { signedIn: true })
  const gus = await person('Gus')
  const { page } = hana
  await hana.hasElement({
    type: 'product_showcase',
    name: 'Shop',
    data: { products: [{ name: 'Notebook' }] },
  })
  await hana.enters('demo')
  await gus.enters('demo')

  await hana.findsElement('Shop')
  await hana.presses('Store')
  await gus.reads('Notebook')
  // Gus closes the store for himself only; for the room it stays open until Hana closes it below.
  await gus.presses('Store')
  await gus.doesNotRead('Notebook')

  await hana.putsOnStage('Coffee break')
  await hana.putsOnStage('Welcome')
  await expect(page.getByRole('region', { name: 'Timer controls' })).toBeVisible()
  // Repeated until it holds, as the layout may still be moving. The card must end where the shelf
  // begins or above it: a card at 100 with a height of 400 needs a shelf at 500 or lower down the
  // page. A missing box counts as a failure and is tried again.
  await expect(async () => {
    const card = await page.locator('.hve-wrap').boundingBox()
    const shelf = await page.locator('[data-control-shelf]').boundingBox()
    expect(card && shelf && card.y + card.height <= shelf.y).toBe(true)
  }).toPass()
  // A press waits until nothing lies over its button.
  await hana.presses(/^(Start|Pause)$/)
  await hana.presses('Close showcase')
  // Once the showcase is closed for the room, Gus loses the button too and cannot open the store
  // again.
  await expect(gus.button('Store')).toHaveCount(0)
})
