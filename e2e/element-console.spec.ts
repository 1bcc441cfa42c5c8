/*
 * Follows library elements through their life: ordering, creating, copying and moving them in the
 * console, playing them in a room, and sharing a deck with a stranger. The console test is one
 * long chain in which each step builds on the folder counts left by the one before. The other two
 * store a generated file through the platform first, then give Hana an element that points to it.
 */
import { makePdf, makeSound, storeFile } from './support/mediaFiles'
import { expect, test } from './support/test'

test.use({ seed: 'checks' })
// Triples the time allowed for each test in this file.
test.slow()

test('in the console an element is made, filed, duplicated and moved in bulk', async ({ person }) => {
  const hana = await person('Hana', { signedIn: true })
  const { page } = hana
  // The count is part of the button's name and must match exactly, so finding a folder also checks
  // how many elements it holds. folder('Ideas', 2) finds nothing while only one is there.
  const folder = (name: string, count: number) =>
    page
      .getByRole('navigation', { name: 'Library' })
      .getByRole('button', { name: `${name} ${count}`, exact: true })
  await hana.opens('/Dashboard?tab=elements')
  await expect(hana.button(/^Demo [1-9]/)).toBeVisible()
  // It moves the page down when it comes, and a folder's handle is there only under the pointer.
  await hana.reads(/^Welcome to the checks workspace/)

  // A drop ends with its transition. Light browsers have none, so one is added here.
  await page.evaluate(() => {
    // Added behind the sheets already in use, which stay in force; assigning the new one alone
    // would drop them.
    const sheet = new CSSStyleSheet()
    sheet.replaceSync('[data-rfd-draggable-id] { transition-duration: 50ms !important }')
    document.adoptedStyleSheets = [...document.adoptedStyleSheets, sheet]
  })
  await folder('Weekly show', 4).hover()
  // The handle appears only while its folder is hovered, so the folder comes first. The pointer
  // then rests on the handle, which is where the button is pressed.
  await hana.button('Drag to reorder folder Weekly show').hover()
  const grip = await hana.button('Drag to reorder folder Weekly show').boundingBox()
  await page.mouse.down()
  // Moves in 20 small steps, because a drag is recognized by movement and not by a jump. The
  // fallback of 0 is for a handle without a box; the drag would then miss, and the next check
  // would fail.
  await page.mouse.move((grip?.x ?? 0) + 10, (grip?.y ?? 0) + 65, { steps: 20 })
  // The drop waits until the new place is announced. Attached is enough, as such an announcement
  // may be hidden from view.
  await expect(page.getByText('Now at place 3.')).toBeAttached()
  await page.mouse.up()
  await expect(page.getByRole('navigation', { name: 'Library' })).toContainText(/Spring launch.*Weekly show/)

  await folder('Ideas', 0).click()
  await hana.reads('Build out Ideas')
  // The text may appear on more than one button, and the last is the one wanted. Enter then goes
  // to whatever has the focus.
  await hana.button('Poll: Python vs Rust vs Go').last().click()
  await page.keyboard.press('Enter')
  await hana.reads(/is ready in Ideas/)
  await hana.presses(/^Open element actions for/)
  await page.getByRole('menuitem', { name: 'Duplicate here' }).click()
  await expect(folder('Ideas', 2)).toBeVisible()

  await hana.presses('Table')
  // Selects the new poll and its duplicate, which is why the button below says 2.
  await page.getByRole('checkbox', { name: 'Select all visible elements' }).click()
  await hana.presses('Move selected')
  await page.getByRole('dialog').getByRole('button', { name: 'Spring launch' }).click()
  await hana.presses('Move 2 Elements')
  await hana.reads('Moved 2 elements')

  // A reload shows that the order of the folders and the move were stored, and not just drawn.
  await page.reload()
  await expect(folder('Ideas', 0)).toBeVisible()
  await expect(page.getByRole('navigation', { name: 'Library' })).toContainText(/Spring launch.*Weekly show/)
  await hana.presses('Edit Next topic')
  await page.getByRole('dialog').getByLabel('Question').fill('What comes next?')
  await hana.presses(/^Save/)
  await hana.reads('Saved in Weekly show')
})

test('a pack is installed and its poll takes a guest’s vote; a sound effect plays once and leaves', async ({
  person,
  platform,
}) => {
  const hana = await person('Hana', { signedIn: true })
  const gus = await person('Gus')
  const file_url = await storeFile(platform.origin, hana.token ?? '', makeSound('ding.wav', 2))
  // Given before entering, so that the sound is already in the library when the room opens.
  await hana.hasElement({ type: 'sound_effect', name: 'Ding', data: { file_url } })
  await hana.enters('demo')
  await gus.enters('demo')
  await hana.opensElements()
  await hana.presses('Marketplace')
  await hana.page.getByRole('article', { name: 'Classroom' }).getByRole('button', { name: 'Install' }).click()
  await hana.reads('My Packs (1)')
  await hana.presses('Close')

  await hana.putsOnStage('Pace check')
  await gus.reads('How is the pace?')
  await gus.presses(/Just right/)
  // Gus's vote is the only one, so his answer holds the full share.
  await hana.reads('100%')

  await hana.putsOnStage('Ding')
  // The card's button returns to unpressed without Hana doing anything, which means that the sound
  // has left the stage.
  await expect(hana.elementCard('Ding').locator('button[aria-pressed=false]')).toBeVisible()
})

test('a stranger pages through a shared deck with its password, until the link is revoked', async ({
  person,
  platform,
}) => {
  const hana = await person('Hana', { signedIn: true })
  const fileUrl = await storeFile(platform.origin, hana.token ?? '', makePdf('plans.pdf', 3))
  await hana.hasElement({ type: 'presentation', name: 'Plans', data: { fileUrl, fileType: 'pdf' } })
  await hana.enters('demo')
  await hana.picksForElement('Plans', 'Preview')
  await hana.reads('Slide 1 of 3')
  await hana.presses('Close')
  await hana.picksForElement('Plans', 'Share')
  // Protection is turned on before the link is made, so the link asks for the password from its
  // first use.
  await hana.page.getByRole('switch', { name: 'Password Protection' }).click()
  await hana.fills('Password', 'open sesame')
  await hana.presses('Generate Shareable Link')
  const link = await hana.field('Shareable Link').inputValue()

  const sam = await person('Sam')
  // Only the path is used, so the page opens on the host under test whatever host the link names.
  await sam.opens(new URL(link).pathname)
  await sam.fills('Password', 'guess')
  await sam.presses('View Presentation')
  await sam.reads('That password is not right. Check it and try again.')
  await sam.fills('Password', 'open sesame')
  await sam.presses('View Presentation')
  await sam.reads('1 / 3')
  // Each way of turning counts once: the arrow key goes from 1 to 2, the button from 2 to 3.
  await sam.page.keyboard.press('ArrowRight')
  await sam.presses('Next slide')
  await sam.reads('Page 3')

  await hana.presses('Revoke Link')
  await expect(hana.button('Generate Shareable Link')).toBeVisible()
  // Sam has already given the right password, but after the revocation a reload must show neither
  // the slides nor the deck's name.
  await sam.page.reload()
  await sam.reads('This link has expired or is no longer available.')
  await sam.doesNotRead('Plans')
})
