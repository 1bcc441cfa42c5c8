/*
 * Builds scenes and overlays as the host and checks on a guest's page what reaches the audience.
 * The first test saves three scenes, takes them through preview, program and a scheduled change,
 * then edits a fourth one under difficulties. The second takes an overlay live and binds it to a
 * scene. Entrance animations are too brief for ordinary checks, so they are recorded from the
 * browser's own animation events and compared at the end of the run of scenes.
 */
import type { Page } from '@playwright/test'
import { expect, test } from './support/test'

test.describe.configure({ timeout: 120_000 })
test.use({ settings: { ENABLED_FEATURES: 'SCENES OVERLAYS' } })

/** The entrances that the page's stage plays from now on; they are over too soon to be waited for. */
async function noteSceneEntrances(page: Page): Promise<Set<string>> {
  const played = new Set<string>()
  // This uses the Chrome DevTools Protocol, which Playwright offers only for Chromium.
  const browser = await page.context().newCDPSession(page)
  // The listener is in place before the events are enabled, so none slips through between the two.
  // Animations with other names are passed over, and the set keeps a repeated entrance once.
  browser.on('Animation.animationStarted', ({ animation: { name } }) => {
    if (name.startsWith('scene-')) played.add(name)
  })
  await browser.send('Animation.enable')
  return played
}

test('three scenes run through preview, program and a timed transition while a guest watches', async ({
  person,
  platform,
}) => {
  // Gus states that he has no wish for reduced motion, since a page may leave out its animations
  // for those who have, and his page has to play the slide.
  const [hana, gus] = [
    await person('Hana', { signedIn: true }),
    await person('Gus', { reducedMotion: 'no-preference' }),
  ]
  // Recording begins before Gus enters, so entrances played on his arrival would be noted as well.
  const entrancesOfGus = await noteSceneEntrances(gus.page)
  await hana.enters()
  await gus.enters()
  await hana.opensProduction()
  await hana.reads('No saved scenes yet')

  await hana.addsScene('Blank Canvas', 'Opening')
  await hana.presses('Text')
  await hana.page.getByRole('textbox', { name: 'Text', exact: true }).fill('Doors are open')
  await hana.button('Move Text').dragTo(hana.button('Move Host'))
  // The field has to follow the drag: it shows the new position without anything being typed into
  // it.
  await expect(hana.page.getByRole('spinbutton', { name: 'X', exact: true })).toHaveValue('33')
  await hana.presses('Save canvas')
  await hana.addsScene('Sales Offer', 'Offer')
  await hana.presses('Cancel')
  await hana.addsScene('Q&A Session', 'Questions')
  await hana.presses('Cancel')

  await hana.pressesOnScene('Offer', 'Edit scene details')
  await expect(hana.sceneCard('Offer').getByRole('combobox', { name: 'Type' })).toBeInViewport()
  await hana.presses('Add Schedule')
  await hana.page.getByRole('switch', { name: 'Enable Auto-Transition' }).click()
  await hana.fills('Duration (seconds)', '4')
  // The first attempt has a duration but no scene to go to, and must be refused. The same form is
  // then completed and saved.
  await hana.presses('Save Schedule')
  await hana.reads('Choose the next scene.')
  await hana.page.getByRole('combobox', { name: 'Transition To' }).click()
  await hana.page.getByRole('option', { name: 'Questions' }).click()
  await hana.page.getByRole('combobox', { name: 'Transition Style' }).click()
  await hana.page.getByRole('option', { name: 'Slide' }).click()
  await hana.presses('Save Schedule')
  await expect(hana.sceneCard('Offer')).toContainText('Edit Schedule')

  await hana.presses('Take Opening')
  await gus.reads('Doors are open')
  // A preview must not reach the audience: the program is still Opening, and Gus goes on reading
  // its text until Take is pressed.
  await hana.pressesOnScene('Offer', 'Preview scene')
  await expect(hana.page.getByRole('region', { name: 'Preview and program' })).toContainText(/Offer.*Opening/)
  await gus.reads('Doors are open')
  await hana.presses('Take')
  // A locator is looked up anew at each use, so this one serves for Offer, for Questions after the
  // four seconds and for the empty stage.
  const boxes = gus.page.locator('.hv-scene-box')
  await expect(boxes.filter({ hasText: 'Offer' }).first()).toBeVisible()
  await expect(boxes.filter({ hasText: 'Question' }).first()).toBeVisible()
  await expect(hana.sceneCard('Questions')).toContainText('On screen')

  await hana.presses('Clear scene')
  await expect(boxes).toHaveCount(0)
  // The set has to hold this one name alone. Taking Opening and Offer by hand must therefore not
  // have played a scene entrance of another kind.
  expect([...entrancesOfGus], 'the scheduled change slides in').toEqual(['scene-slide'])

  await hana.addsScene('Blank Canvas', 'Encore')
  await hana.presses('Text')
  const words = hana.page.getByRole('textbox', { name: 'Text', exact: true })
  await words.fill('One more')
  // The window shrinks while the text is still unsaved. The sidebar may go, but the words typed so
  // far must survive.
  await hana.page.setViewportSize({ width: 700, height: 900 })
  await expect(hana.page.locator('aside[aria-label="Elements"]'), 'the sidebar closes').toHaveCount(0)
  await expect(words).toHaveValue('One more')

  // A function, because the list is fetched twice: first for the id to delete, then for the final
  // count.
  const listEncores = () =>
    platform.call<{ id: string }[]>('GET', '/api/entities/scene-template?name=Encore', undefined, hana.token)
  const [encore] = await listEncores()
  // Deletes the template behind the open editor's back. The count of Encore templates falls from 1
  // to 0, the first save fails, and the second has to bring it back to exactly 1.
  await platform.call('DELETE', `/api/entities/scene-template/${encore?.id}`, undefined, hana.token)
  await hana.presses('Save canvas')
  await hana.reads("Couldn't update scene")
  await hana.presses('Save canvas')
  await expect(words).toBeHidden()
  expect(await listEncores(), 'what a colleague has deleted meanwhile is kept').toHaveLength(1)
})

test('an overlay goes live, stays when its tab is opened again, and follows the scene it is bound to', async ({
  person,
}) => {
  const [hana, gus] = [await person('Hana', { signedIn: true }), await person('Gus')]
  await hana.enters()
  await hana.opensProduction()
  await hana.addsScene('Blank Canvas', 'Opening')
  await hana.presses('Cancel')
  await hana.opensProductionTab('Overlays')
  await hana.presses('Add')
  await hana.presses('Lower Third')
  // Sends the keys one by one where `fill` would set the text at once, so the field has to keep up
  // with each stroke.
  await hana.field('Title').pressSequentially('Dr. Hana Ito')
  const shown = hana.page.getByRole('checkbox', { name: 'Show New Lower Third' })
  await shown.check()
  // Gus comes in after the overlay went live, so he has to be given what is already showing, not
  // just later changes.
  await gus.enters()
  await gus.reads('Dr. Hana Ito')

  await hana.opensProductionTab('Scenes')
  await hana.opensProductionTab('Overlays')
  await expect(shown).toBeChecked()
  await hana.page.reload()
  await hana.opensProduction()
  // The button's name carries the number of bound overlays, so it reads 0 here and 1 after the box
  // is ticked.
  await hana.pressesOnScene('Opening', '0 bound overlays')
  await hana.page.getByRole('checkbox', { name: 'New Lower Third' }).click()
  await expect(hana.button('1 bound overlay')).toBeVisible()
  await hana.page.keyboard.press('Escape')
  await hana.presses('Take Opening')
  await gus.reads('Dr. Hana Ito')
  // Once bound, the overlay goes off with its scene and comes back with it, without its own
  // checkbox being touched.
  await hana.presses('Clear scene')
  await gus.doesNotRead('Dr. Hana Ito')
  await hana.presses('Take Opening')
  await gus.reads('Dr. Hana Ito')
})
