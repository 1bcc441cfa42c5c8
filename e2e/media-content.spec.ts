/*
 * Takes decks, videos, sounds and images from upload to stage and compares what the host and a
 * guest get. Hana puts something on stage before Gus enters, so his page has to catch up with a
 * state whose beginning it never saw. The state of a video or a sound is read from the media
 * element itself, not from the buttons around it. Uploading and saving are separate helpers,
 * because some editors have a further page between the two.
 */
import { makePdf, makeSound, makeVideo, storeFile, type TestFile } from './support/mediaFiles'
import type { Person } from './support/test'
import { expect, test } from './support/test'

// Called outside a test, this triples the time limit for all tests of the file.
test.slow()

/**
 * Where several dialogs are open, the one that stands last in the document is taken as the editor.
 */
const editorOf = ({ page }: Person) => page.getByRole('dialog').last()
const videoOf = ({ page }: Person) => page.locator('[data-stage-video] video')
const soundOf = ({ page }: Person) => page.locator('audio[data-stage-audio]')
const slideOf = ({ page }: Person, number: number, count: number) =>
  page.locator('[data-element-layer]').getByRole('img', { name: `Presentation page ${number} of ${count}` })
/**
 * Returns a function, so that expect.poll can read the player anew at each try. Seconds are
 * rounded down: 30.2 and 30.9 both count as 30, and two pages need not agree to the fraction.
 */
const stateOf = (media: ReturnType<typeof videoOf>) => () =>
  media.evaluate(({ paused, currentTime }: HTMLMediaElement) => ({ paused, second: Math.floor(currentTime) }))

async function uploads(person: Person, kind: string, file: TestFile) {
  await person.startsElement(kind)
  await editorOf(person).locator('input[type=file]').setInputFiles(file)
  // The first PDF also loads and starts the code that reads it.
  await expect(person.button('Replace')).toBeVisible({ timeout: 30_000 })
}

async function saves(person: Person, button = 'Create') {
  await editorOf(person).getByRole('button', { name: button, exact: true }).click()
  // Waits until no dialog is left, so that the next step does not meet an editor that is still
  // closing.
  await expect(person.page.getByRole('dialog')).toHaveCount(0)
}

test('a deck is uploaded and presented, a late guest follows it, and takes it over as co-host', async ({
  person,
}) => {
  const [hana, gus] = [await person('Hana', { signedIn: true }), await person('Gus')]
  await hana.enters()
  await uploads(hana, 'Slides', makePdf('Review.final.pdf', 40))
  await hana.reads('PDF · 40 slides')
  await hana.presses('Next')
  await saves(hana)
  await hana.putsOnStage('Review.final')
  await slideOf(hana, 1, 40).click()
  // The click on the slide turns no page. The two keys go from 1 to 2 and from 2 to 3, which is
  // where Gus must find the deck when he enters.
  for (const key of ['ArrowRight', 'Space']) await hana.page.keyboard.press(key)

  await gus.enters()
  await expect(slideOf(gus, 3, 40)).toBeVisible()
  // Checks that nothing covers the presenter's tile.
  await gus.tileOf('Hana').click({ trial: true })
  await expect(gus.button('Next (→)')).toHaveCount(0)
  // The deck is renamed while it is on stage. The guest must get the new name, and the next press
  // must lead from 3 to 4: an edit does not start the deck over.
  await hana.editsElement('Review.final')
  await hana.fills('Presentation Name *', 'Review')
  await hana.presses('Next')
  await saves(hana, 'Save Changes')
  await expect(gus.page.getByRole('group', { name: 'Review', exact: true })).toBeVisible()
  await hana.presses('Next (→)')
  await expect(slideOf(gus, 4, 40)).toBeVisible()
  await hana.page.keyboard.press('End')
  await expect(slideOf(gus, 40, 40)).toBeVisible()

  await hana.actsOn('Gus', 'Make co-host')
  await gus.presses(/Take over|Carry on presenting/)
  // Gus continues from page 40, where Hana stopped, so one step back is 39. Hana's page follows
  // and loses its own buttons for turning pages.
  await gus.presses(/^Previous/)
  await expect(slideOf(hana, 39, 40)).toBeVisible()
  await expect(hana.button('Next (→)')).toHaveCount(0)
  await gus.page.keyboard.press('Escape')
  await expect(slideOf(hana, 39, 40)).toHaveCount(0)
})

test('a video is uploaded, trimmed and played in step with a late guest', async ({ person }) => {
  const [hana, gus] = [await person('Hana', { signedIn: true }), await person('Gus')]
  await hana.enters()
  await uploads(hana, 'Video', await makeVideo(hana.page, 'Intro.webm', 60))
  await hana.presses('Next')
  await saves(hana)
  await hana.editsElement('Intro')
  await hana.presses('Next')
  await hana.fills('Start At', '20')
  await saves(hana, 'Save Changes')
  await hana.putsOnStage('Intro')
  await hana.presses('Pause video')
  await hana.presses('Forward 10 seconds')
  const paused = await stateOf(videoOf(hana))()
  // The start at 20 and the skip of 10 make 30. It may be more, because the video ran for a moment
  // before it was paused.
  expect(paused.second).toBeGreaterThanOrEqual(30)

  await gus.enters()
  // While both players stand still, the guest's state can be compared exactly, second included.
  await expect.poll(stateOf(videoOf(gus))).toEqual(paused)
  await hana.presses('Play video')
  await expect.poll(stateOf(videoOf(gus))).toMatchObject({ paused: false })
  // It leaves the stage by itself at its end.
  for (let skips = 0; skips < 3 && (await stateOf(videoOf(hana))()).second < 50; skips += 1)
    await hana.presses('Forward 10 seconds')
  // The loop above skips from 30 to 40 to 50 and then stops, so that no skip passes the end at 60.
  // At most ten seconds are left to play, which fits into the 15 allowed below.
  await hana.page.getByRole('slider', { name: 'Playback position' }).press('ArrowRight')
  await expect(videoOf(gus)).toHaveCount(0, { timeout: 15_000 })
})

test('a sound starts at its offset, and a late guest hears it from where it is', async ({ person }) => {
  const [hana, gus] = [await person('Hana', { signedIn: true }), await person('Gus')]
  await hana.enters()
  await uploads(hana, 'Audio', makeSound('Tune.wav', 180))
  await hana.presses('Next')
  await saves(hana)
  await hana.editsElement('Tune')
  await hana.presses('Next')
  await hana.page.getByRole('switch', { name: 'Autoplay' }).click()
  await hana.fills('Start At', '15')
  await saves(hana, 'Save Changes')
  await hana.putsOnStage('Tune')
  // Nobody has pressed play: after the change to Autoplay, putting the sound on stage must be
  // enough to start it.
  await expect.poll(stateOf(soundOf(hana))).toMatchObject({ paused: false })

  await gus.enters()
  await gus.reads('Playing: Tune')
  // Just a lower bound, since the sound goes on while Gus enters. A guest who heard it from the
  // file's beginning would be below 15.
  expect((await stateOf(soundOf(gus))()).second).toBeGreaterThanOrEqual(15)
  await hana.presses('Pause audio')
  await gus.doesNotRead('Playing: Tune')
  // A pause takes away the words but not the player; Stop must remove the audio element too.
  await hana.presses('Stop')
  await expect(soundOf(gus)).toHaveCount(0)
})

test('a PDF is shown, notes stay with the presenter, and broken files leave the stage standing', async ({
  person,
  platform,
}) => {
  const [hana, gus] = [await person('Hana', { signedIn: true }), await person('Gus')]
  const store = (file: TestFile) => storeFile(platform.origin, hana.token, file)
  // The name has a fitting ending but the content is four bytes of text, so storing it works and
  // opening it fails.
  const broken = (name: string) =>
    store({ name, mimeType: 'application/octet-stream', buffer: Buffer.from('junk') })
  // There is a note for the first of the three pages alone, so page 2 must say that it has none.
  const talk = { fileUrl: await store(makePdf('talk.pdf', 3)), notes: ['Smile first'] }
  await hana.hasElement({ type: 'presentation', name: 'Talk', data: talk })
  await hana.hasElement({ type: 'presentation', name: 'Bad deck', data: { fileUrl: await broken('a.pdf') } })
  await hana.hasElement({ type: 'video', name: 'Bad video', data: { file_url: await broken('a.webm') } })
  await hana.hasElement({ type: 'audio', name: 'Bad sound', data: { file_url: await broken('a.wav') } })
  await hana.enters()
  // A PDF goes in as an image here, and the guest is shown its page 1 of 2.
  await uploads(hana, 'Image', makePdf('Terms.pdf', 2))
  await saves(hana)
  await hana.editsElement('Terms')
  await hana.fills('Element Name *', 'Handout')
  await saves(hana, 'Save Changes')
  await hana.putsOnStage('Handout')

  await gus.enters()
  await expect(slideOf(gus, 1, 2)).toBeVisible()
  await hana.page.locator('[data-element-kind="image"]').getByRole('button', { name: 'Close' }).click()
  await hana.putsOnStage('Talk')
  await hana.presses('Toggle notes')
  await hana.reads('Smile first')
  await expect(slideOf(gus, 1, 3)).toBeVisible()
  await gus.doesNotRead('Smile first')
  await hana.presses('Next (→)')
  await hana.reads('No notes for this slide')
  await hana.presses('End')

  // Each message must be gone again before the next file is put up. After all three, Hana's tile
  // must still be on the guest's stage.
  for (const [name, panel] of [
    ['Bad deck', "This file isn't a PDF that can be opened."],
    ['Bad video', 'Failed to load video'],
    ['Bad sound', 'Failed to load audio'],
  ] as const) {
    await hana.putsOnStage(name)
    await gus.reads(panel)
    await hana.takesOffStage(name)
    await gus.doesNotRead(panel)
  }
  await gus.sees('Hana')
})
