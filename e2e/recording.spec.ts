/*
 * Records a meeting of two, then plays the finished MP4, and a clip cut from it, inside a page to
 * measure length, size, picture and sound. The recording clock paces the test and is later
 * compared with the file's length. `lookInto` is handed to `page.evaluate`, which sends its source
 * and not its surroundings, so it can use nothing but its argument and browser globals. The clip
 * is cut from the recording that the earlier steps leave behind, so the stages can't be reordered.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from '@playwright/test'
import { humAt } from './support/soundProbe'
import { expect, test } from './support/test'

/** The platform starts a whole browser and loads the Studio in it, which is slow beside other meetings. */
const CAPTURE_START_MS = 90_000

/** Runs in a page: plays a file as a viewer's browser would, and says what is in it. */
async function lookInto(bytes: Uint8Array<ArrayBuffer>) {
  const video = Object.assign(document.createElement('video'), { muted: true })
  const until = (event: string) => new Promise((done) => video.addEventListener(event, done, { once: true }))
  video.src = URL.createObjectURL(new Blob([bytes]))
  await until('loadeddata')
  video.currentTime = video.duration - 1
  await until('seeked')
  // A picture of 1280 by 720 shrinks by 20 here, so x = 16 and x = 48 are the middles of its left
  // and right halves.
  const canvas = new OffscreenCanvas(64, 36).getContext('2d')
  canvas?.drawImage(video, 0, 0, 64, 36)
  const hasFaceAt = (x: number) => {
    const [red = 0, , blue = 0] = canvas?.getImageData(x, 17, 1, 1).data ?? []
    return red > blue + 30
  }
  // Decoding detaches `bytes.buffer`, so the blob above has to be made first. The context's rate
  // makes the samples come out at 48,000 a second, which the arithmetic below relies on.
  const sound = await new OfflineAudioContext(1, 1, 48_000).decodeAudioData(bytes.buffer)
  const second = sound.getChannelData(0).subarray(48_000, 96_000)
  // Sums the sound against a cosine and a sine of one pitch; with both, it doesn't matter where in
  // its cycle the tone begins. At 500 Hz a cycle is 96 samples, so index 24 is a quarter turn.
  const loudnessOf = (hertz: number) => {
    const turns = Array.from(second, (_, index) => (2 * Math.PI * hertz * index) / 48_000)
    const sumOf = (wave: (turn: number) => number) =>
      second.reduce((sum, sample, index) => sum + sample * wave(turns[index] ?? 0), 0)
    return Math.hypot(sumOf(Math.cos), sumOf(Math.sin))
  }
  // The candidates run from 400 to 600 Hz. Each fits whole cycles into one second, so a steady 500
  // Hz tone nearly cancels out at 490 and 510. Silence ties them, and the stable sort then leaves
  // 400.
  const pitches = Array.from({ length: 21 }, (_, index) => 400 + 10 * index)
  return {
    seconds: video.duration,
    size: [video.videoWidth, video.videoHeight],
    faces: [hasFaceAt(16), hasFaceAt(48)],
    pitch: pitches.toSorted((one, other) => loudnessOf(other) - loudnessOf(one))[0],
    loudest: sound.getChannelData(0).reduce((most, sample) => Math.max(most, sample), 0),
  }
}

/** 0 while the capture starts and there is no clock yet. */
async function recordedSecondsOn(page: Page): Promise<number> {
  // `allTextContents` doesn't wait for a match, so a missing clock gives '' here and 0 below.
  const [clock = ''] = await page.getByRole('timer', { name: 'Recording duration' }).allTextContents()
  // "01:05" becomes 1, then 1 * 60 + 5 = 65.
  return clock.split(':').reduce((sum, part) => sum * 60 + Number(part), 0)
}

test('a meeting of two is recorded around a pause, and a stop whose answer is lost stops once', async ({
  person,
  platform,
}) => {
  test.setTimeout(180_000)
  const hana = await person('Hana', { signedIn: true })
  const gus = await person('Gus')
  await humAt(hana.page, 500)
  await hana.enters()
  await gus.enters()
  await hana.sees('Gus')
  const hasRecorded = (seconds: number) =>
    expect
      .poll(() => recordedSecondsOn(hana.page), { timeout: CAPTURE_START_MS })
      .toBeGreaterThanOrEqual(seconds)

  await hana.presses('Start recording')
  await gus.reads('This session is being recorded.', { timeout: CAPTURE_START_MS })
  await hasRecorded(3)
  await expect(gus.page.locator('[data-tile-root]'), 'the recorder has no tile').toHaveCount(2)

  await hana.presses('Pause recording')
  await gus.reads('The host has paused recording.')
  await gus.doesNotRead('The host has paused recording.')
  await hana.presses('Resume recording')
  await gus.reads('The host has resumed recording this session.')
  await hasRecorded(7)

  await platform.fault({ on: 'POST /recording/stop', loseAnswer: 'cut', times: 1 })
  // Read before the stop, because a clock that has gone would count as 0.
  const seconds = await recordedSecondsOn(hana.page)
  await hana.presses('Stop recording')
  // Both notices are shown for only some seconds.
  await Promise.all([
    gus.reads('This session is no longer being recorded.'),
    expect(hana.page.getByTestId('recording-status')).toContainText('Recording stopped.'),
  ])

  const library = () =>
    platform.call<{ recordings: { id: string }[] }>('GET', '/api/recording/user/list', undefined, hana.token)
  // The array has to match in length too, so a second recording would fail this.
  await expect.poll(async () => (await library()).recordings).toMatchObject([{ status: 'completed' }])
  const folder = join(platform.dataFolder, 'files')
  const [name = ''] = readdirSync(folder).filter((file) => file.endsWith('.mp4'))
  const bytes = new Uint8Array(readFileSync(join(folder, name)))
  await test.info().attach('recording.mp4', { path: join(folder, name) })
  const file = await gus.page.evaluate(lookInto, bytes)
  expect(file.size).toEqual([1280, 720])
  expect(Math.abs(file.seconds - seconds), 'the pause is left out').toBeLessThan(4)
  expect(file.faces, 'the two stand side by side, and nobody else').toEqual([true, true])
  expect(file.loudest).toBeGreaterThan(0.01)
  // Sound taken at 44,100 samples a second but played at 48,000 would rise from 500 Hz to about
  // 544, and 540 would win.
  expect(file.pitch, "Hana's voice is as high as it was").toBe(500)

  // What the capturing browser wrote can be cut between its key frames.
  const clips = <Answer>(method: string, body?: object) =>
    platform.call<Answer>(method, '/api/entities/repurposed-clip', body, hana.token)
  const clipAddress = async () => (await clips<{ fileUrl: string | null }[]>('GET'))[0]?.fileUrl ?? ''
  await clips('POST', {
    recordingId: (await library()).recordings[0]?.id,
    startTimeSeconds: 1.4,
    endTimeSeconds: 5.4,
  })
  await expect.poll(clipAddress, { timeout: 30_000 }).not.toBe('')
  const cut = await (await fetch(await clipAddress())).arrayBuffer()
  const clip = await gus.page.evaluate(lookInto, new Uint8Array(cut))
  expect(Math.abs(clip.seconds - 4), 'the last frame is kept whole').toBeLessThan(1)
  expect(clip.size).toEqual([1280, 720])
  expect(clip.loudest).toBeGreaterThan(0.01)
})
