/*
 * Takes a signed-in host through seeded recordings: finding one, following its transcript,
 * exporting, sharing, filing, deleting, and recovering from a video that won't play. Downloads are
 * caught as browser events and read from disk, and the VTT file is also loaded into a bare video
 * element, so the browser's own parser judges it. The sharing test also asks the server directly
 * with the copied token, to see that the video's address opens and closes with the setting.
 */
import { readFile } from 'node:fs/promises'
import { expect, test } from './support/test'

test.use({ seed: 'checks' })

/** Runs in a page: the lines that a video element without any player around it reads from a subtitle file. */
async function readInPlainVideo(file: string) {
  const video = document.createElement('video')
  const element = video.appendChild(document.createElement('track'))
  element.src = URL.createObjectURL(new Blob([file]))
  // A track starts out disabled, and the browser doesn't load its cues in that mode; 'hidden'
  // loads them without drawing them.
  element.track.mode = 'hidden'
  // Either event ends the wait. After `error` there are no cues to list, so the caller's check of
  // the seventh entry fails instead of hanging.
  await new Promise((done) => ['load', 'error'].forEach((name) => element.addEventListener(name, done)))
  return Array.from(element.track.cues ?? [], (cue) => `${cue.startTime} ${(cue as VTTCue).text}`)
}

test('a host finds a recording, watches it by its transcript, and saves subtitles and video', async ({
  person,
}) => {
  const hana = await person('Hana', { signedIn: true })
  const { page } = hana
  await hana.opens('/Dashboard?tab=recordings')
  await hana.fills('Search recordings...', 'launch')
  await hana.reads('1 recording')
  await hana.presses('Open Recording')

  await hana.presses(/In the pricing test/)
  await hana.presses('Subtitles')
  const video = page.locator('video')
  const subtitle = () =>
    video.evaluate(
      ({ textTracks }: HTMLVideoElement) => (textTracks[0]?.activeCues?.[0] as VTTCue | undefined)?.text,
    )
  await expect.poll(subtitle).toContain('In the pricing test')
  // The line just chosen lasts from 30 to 34.7 seconds, so the skip lands well past it and the
  // transcript has to move its marker along.
  await hana.presses('Skip forward 10 seconds')
  await hana.button('Play video').last().click()
  await expect(page.getByRole('region', { name: 'Transcript' }).locator('[aria-current]')).toContainText(
    'I will rewrite the pricing page',
    { timeout: 15_000 },
  )
  await hana.presses('Pause video')

  async function saves(press: () => Promise<unknown>) {
    // The wait is set up before the press, or a quick download could be missed.
    const [download] = await Promise.all([page.waitForEvent('download'), press()])
    return { name: download.suggestedFilename(), content: await readFile(await download.path()) }
  }
  expect(String((await saves(() => hana.presses('SRT'))).content)).toContain(
    '7\r\n00:00:30,000 --> 00:00:34,700\r\nPriya Nair: In the pricing test',
  )
  const subtitles = String((await saves(() => hana.presses('VTT'))).content)
  // Index 6 is the cue that the SRT file numbers 7. Its start prints as plain 30, and its text
  // begins without the speaker's name that SRT puts in front.
  expect((await page.evaluate(readInPlainVideo, subtitles))[6]).toMatch(/^30 In the pricing test/)
  const file = await saves(() => hana.button('Download').first().click())
  expect([file.name, file.content.length > 500_000]).toEqual(['Spring launch review.webm', true])

  await page.getByRole('tab', { name: 'Summary' }).click()
  await hana.presses('Regenerate Summary')
  await hana.reads('Summary generated.')
})

test('a host shares a recording and takes that back, sorts it into a new folder, and deletes it', async ({
  person,
  platform,
}) => {
  const hana = await person('Hana', { signedIn: true })
  const { page } = hana
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await hana.opens('/Dashboard?tab=recordings')
  const card = page.getByRole('listitem').filter({ hasText: 'Spring launch review' })
  async function sharesAs(level: string, save: string) {
    await card.getByRole('button', { name: 'Sharing', exact: true }).click()
    await page.getByRole('combobox', { name: 'Who can view' }).click()
    await page.getByRole('option', { name: level }).click()
    await hana.presses(save)
    await expect(card.getByText(level)).toBeVisible()
    await expect(page.getByRole('dialog')).toBeHidden()
  }

  await sharesAs('Public Link', 'Save & Copy Link')
  // Whatever follows '/recording/' in the copied address is the token, so an address ending in
  // '/recording/abc' gives 'abc'.
  const token = (await page.evaluate(() => navigator.clipboard.readText())).split('/recording/')[1]
  const shared = await fetch(`${platform.origin}/api/recording/share/${token}`)
  const { recording } = (await shared.json()) as { recording: { s3VideoUrl: string } }
  // Both checks use the address handed out while the recording was public, so the later 404 shows
  // that an old address stops working too.
  const videoStatus = async () => (await fetch(recording.s3VideoUrl, { method: 'HEAD' })).status
  expect(await videoStatus()).toBe(200)
  await sharesAs('Private', 'Save Changes')
  expect(await videoStatus()).toBe(404)

  await hana.presses('New Folder')
  await hana.fills('Folder Name', 'Board')
  await hana.presses('Create')
  await hana.presses('Open recording actions for Spring launch review')
  await page.getByRole('menuitem', { name: 'Move to Board' }).click()
  await hana.reads('Moved to Board')
  await hana.presses('Board')
  await hana.reads('1 recording')

  await hana.presses('Open recording actions for Spring launch review')
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  await hana.presses('Delete recording')
  await hana.reads('This folder is empty')
})

test('a broken video says so after one fresh address, and plays when it is tried again', async ({
  person,
}) => {
  const hana = await person('Hana', { signedIn: true })
  let loads = 0
  await hana.page.route('**/api/recording/*/video?*', (route) => {
    loads += 1
    // The request itself succeeds with a video content type, so the player fails at decoding and
    // not at fetching.
    return route.fulfill({ contentType: 'video/webm', body: 'no video' })
  })
  await hana.opens('/Dashboard?tab=recordings')
  await hana.follows('Spring launch review')
  await hana.reads("Can't play this video")
  // One load for the page and one for a fresh address make 2; a third would mean that the player
  // keeps asking.
  expect(loads).toBeLessThanOrEqual(2)
  await hana.page.unrouteAll()
  await hana.presses('Try again')
  await expect(hana.page.getByRole('slider', { name: 'Video position' })).toBeVisible()
})
