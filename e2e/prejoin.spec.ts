/*
 * Looks at what cameras and microphones really deliver before and after joining. A script placed
 * in the page ahead of its own code records each captured track and can refuse devices on demand.
 * Tests read the settings of the tracks that are still live, and sample the colour of a video at
 * one place to tell camera, backdrop and darkness apart. The script must therefore be added before
 * the page opens.
 */
import type { Locator } from '@playwright/test'
import type { Visitor } from './support/people/Visitor'
import { expect, test } from './support/test'

// Backgrounds need graphics, and the settings need devices that obey constraints.
test.use({ equipment: 'full' })
test.describe.configure({ timeout: 120_000 })

const PATIENT = { timeout: 20_000 }

declare global {
  interface Window {
    captures: MediaStreamTrack[]
    refusesDevices?: boolean
  }
}

/** Runs in the page. Stores every capture, and refuses new ones while it is told to. */
function watchCaptures(refusesDevices: boolean) {
  // This function is sent to the page as text, so it cannot use anything from this module. The
  // flag comes in as an argument and then lives on the window, where a test can flip it later.
  Object.assign(window, { captures: [], refusesDevices })
  // Kept before the replacement below, which would otherwise call itself. It is bound because
  // browsers reject this method when it is called without its object.
  const open = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices)
  navigator.mediaDevices.getUserMedia = async (wish) => {
    if (window.refusesDevices) throw new DOMException('Permission denied', 'NotAllowedError')
    const stream = await open(wish)
    // Stopped tracks stay in the list as well. Readers have to filter by state, as openDevices
    // does.
    window.captures.push(...stream.getTracks())
    return stream
  }
}

/** The settings of all open devices of this kind. */
const openDevices = ({ page }: Visitor, kind: 'audio' | 'video') =>
  page.evaluate(
    (wanted) =>
      window.captures
        .filter((track) => track.kind === wanted && track.readyState === 'live')
        .map((track) => track.getSettings()),
    kind,
  )

/** Places in a picture of 32 by 18: nobody sits in its corner. */
const CORNER = { x: 30, y: 1 }
/**
 * On this grid x runs from 0 to 31 and y from 0 to 17, so this is the middle near the lower edge,
 * where a person would be.
 */
const SHOULDERS = { x: 16, y: 16 }

/** What a picture shows at a place. All that the fake camera sees is green. */
const lookAt = (video: Locator, place = CORNER) =>
  video.evaluate((picture: HTMLVideoElement, { x, y }) => {
    // Shrinks the whole frame to the small grid, so one pixel stands for an area. A frame of 1280
    // by 720 gives 40 by 40 of its pixels to each.
    const canvas = new OffscreenCanvas(32, 18).getContext('2d')
    canvas?.drawImage(picture, 0, 0, 32, 18)
    // A video without a frame draws nothing, which leaves zeros and counts as dark.
    const [red = 0, green = 0, blue = 0] = canvas?.getImageData(x, y, 1, 1).data ?? []
    if (red + green + blue < 30) return 'dark'
    // Red 20, green 200, blue 30 is the camera, as green leads both others by more than 60. Red
    // 90, green 60, blue 200 is violet, as blue leads green by 140. Whatever fits neither, such as
    // 120, 110, 100, is called a picture.
    if (green > red + 60 && green > blue + 60) return 'the camera'
    return blue > green + 80 ? 'violet' : 'a picture'
  }, place)

test('somebody whose devices are blocked is told what to do, and gets in all the same', async ({
  person,
}) => {
  // The smallest window of the desktop shell.
  const hana = await person('Hana', { signedIn: true, viewport: { width: 800, height: 530 } })
  await hana.page.addInitScript(watchCaptures, true)
  await hana.opens('/demo')
  await hana.reads('Your camera and microphone are blocked')
  // The whole button must be visible, since a small window with a long notice could push it out.
  await expect(hana.button('Join')).toBeInViewport({ ratio: 1 })

  await hana.page.evaluate(() => (window.refusesDevices = false))
  await hana.presses('Try again')
  await expect(hana.field('Your camera preview')).toBeVisible()
  await hana.presses('Turn off camera')
  await hana.presses('Turn off microphone')
  // Switching off must stop the tracks. One that is merely silenced would still be live and appear
  // here.
  expect([...(await openDevices(hana, 'video')), ...(await openDevices(hana, 'audio'))]).toEqual([])

  await hana.page.evaluate(() => (window.refusesDevices = true))
  await hana.presses('Turn on camera')
  await hana.reads('You can join without it.')
  await hana.joins()
  await hana.isInside()
})

test('a background reaches the other side without a glimpse of the room, and changes live', async ({
  person,
}) => {
  // Hana is inside before Gus opens the page, so she can watch his very first frames. Her own
  // camera is off.
  const hana = await person('Hana', { signedIn: true })
  await hana.opens('/demo')
  await hana.presses('Turn off camera')
  await hana.joins()
  await hana.isInside()

  const gus = await person('Gus')
  await gus.page.addInitScript(watchCaptures, false)
  await gus.opens('/demo')
  await gus.presses('Background and touch-up')
  await gus.presses('Violet backdrop')
  await expect.poll(() => lookAt(gus.field('Your camera preview')), PATIENT).toBe('violet')
  await gus.page.getByRole('switch', { name: 'Touch up my appearance' }).click()
  await expect(gus.text('Applying…')).toBeHidden(PATIENT)
  // The corner proves the backdrop, and this place proves that the person still stands in front of
  // it.
  await expect.poll(() => lookAt(gus.field('Your camera preview'), SHOULDERS), PATIENT).toBe('the camera')
  await gus.page.keyboard.press('Escape')
  await gus.joins()

  // Collects every look at Gus as Hana sees him. The polls below look every 20 ms, so that even a
  // short glimpse of the bare camera would probably be caught.
  const seen = new Set<string>()
  const look = async () => {
    const corner = await lookAt(hana.tileOf('Gus').locator('video').first())
    seen.add(corner)
    return corner
  }
  await expect.poll(look, { ...PATIENT, intervals: [20] }).toBe('violet')
  // One live track means that joining did not open the camera a second time.
  expect(await openDevices(gus, 'video'), 'the session took over the camera of the preview').toHaveLength(1)

  await gus.presses('Choose camera')
  await gus.presses('Device Settings')
  await gus.presses('Minimal interior')
  await expect.poll(look, { ...PATIENT, intervals: [20] }).toBe('a picture')
  // Checked before the background is removed, because from then on the camera is what she should
  // see.
  expect(seen).not.toContain('the camera')
  await gus.presses('None')
  await expect.poll(look, PATIENT).toBe('the camera')
})

test('settings reach the live devices, and hold at the next visit', async ({ person }) => {
  const hana = await person('Hana', { signedIn: true })
  await hana.page.addInitScript(watchCaptures, false)
  await hana.enters()
  const { page } = hana
  // The exact name keeps a list whose name just contains the word from matching too.
  const choose = async (list: string, entry: string) => {
    await page.getByRole('combobox', { name: list, exact: true }).click()
    await page.getByRole('option', { name: entry }).click()
  }
  await hana.presses('Choose microphone and speaker')
  await hana.presses('Device Settings')

  // The level meter shows the same microphone, and must not keep the browser from processing it as asked.
  const originalSound = page.getByRole('switch', { name: 'Original sound' })
  // The first click turns original sound on and gain control off, and the second turns both back.
  // The expected list has one entry, so a second live microphone would fail it as well.
  for (const autoGainControl of [false, true]) {
    await originalSound.click()
    await expect
      .poll(() => openDevices(hana, 'audio'), PATIENT)
      .toMatchObject([{ echoCancellation: true, autoGainControl }])
  }

  await page.getByRole('switch', { name: 'Echo cancellation' }).click()
  await expect.poll(() => openDevices(hana, 'audio'), PATIENT).toMatchObject([{ echoCancellation: false }])
  const [before] = await openDevices(hana, 'audio')
  // The new track must have another device id and still have echo cancellation off, so a change of
  // microphone may not reset the choice made before it.
  await choose('Microphone', 'Fake Audio Input 2')
  await expect
    .poll(() => openDevices(hana, 'audio'), PATIENT)
    .toMatchObject([
      { deviceId: expect.not.stringMatching(`^${before?.deviceId}$`), echoCancellation: false },
    ])

  await page.getByRole('tab', { name: 'Camera' }).click()
  await choose('Resolution', '480p')
  await expect.poll(() => openDevices(hana, 'video'), PATIENT).toMatchObject([{ height: 480 }])

  await page.getByRole('tab', { name: 'General' }).click()
  // Recognises the saving by its request body and listens before the click. Its answer is awaited,
  // so the next visit cannot begin before the setting is stored.
  const saved = page.waitForResponse((answer) => !!answer.request().postData()?.includes('"muteOnJoin":true'))
  await page.getByRole('switch', { name: 'Join with my microphone muted' }).click()
  await saved

  // Signs in to the same account again without touching the switch, so the muted microphone must
  // come from what was saved.
  const elsewhere = await person('Hana', { signedIn: true })
  await elsewhere.opens('/demo')
  await expect(elsewhere.button('Turn on microphone')).toBeVisible()
})
