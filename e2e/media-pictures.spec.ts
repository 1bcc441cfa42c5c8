import type { MediaLab } from '../src/realtime/media/lab/MediaLab'
import { ANNA, BEN, CARL, PATIENTLY, test } from './support/mediaLab'
import { expect } from './support/test'

// Sizes and effects need a full camera. Each of these meetings keeps several cores busy, so they take turns.
test.use({ equipment: 'full' })
test.describe.configure({ mode: 'default', timeout: 120_000 })

test('the small stream is small, and the full one comes back', async ({ join }) => {
  const anna = await join(ANNA)
  const ben = await join(BEN)
  const carl = await join(CARL)
  await ben.sees(ANNA)
  const smallStream = ben.tile(ANNA).getByRole('switch', { name: 'Small stream' })
  await smallStream.click()
  await expect.poll(() => ben.receivedWidth(ANNA)).toBe(320)
  await carl.sees(ANNA)
  await expect.poll(() => carl.receivedWidth(ANNA)).toBeGreaterThan(320)
  await smallStream.click()
  await expect.poll(() => ben.receivedWidth(ANNA)).toBeGreaterThan(320)
  await anna.sees(BEN)
})

test('effects change what others get', async ({ join }) => {
  const anna = await join(ANNA)
  const ben = await join(BEN)
  await ben.sees(ANNA)
  const brightness = async () => Math.max(...(await ben.colour(ben.tile(ANNA))))
  const plain = await brightness()

  await anna.flip('Touch-up')
  await expect.poll(brightness).toBeGreaterThan(plain + 8)
  await anna.flip('Background')
  // Slate, where the fake camera is green.
  await expect
    .poll(async () => {
      const [red = 0, green = 0, blue = 0] = await ben.colour(ben.tile(ANNA))
      return blue > green && green > red
    })
    .toBe(true)
  await anna.flip('Touch-up')
  await anna.flip('Background')
  await expect.poll(async () => Math.abs((await brightness()) - plain)).toBeLessThan(8)

  await anna.flip('Noise suppression')
  await ben.hears(ANNA)
  await ben.sees(ANNA)
})

test('a chain of effects gives a new live picture at each switch, and none when an effect is stuck', async ({
  join,
  platform,
}) => {
  const anna = await join(ANNA)
  await expect(anna.page.getByRole('switch', { name: 'Camera', exact: true })).toBeVisible(PATIENTLY)
  const tryChain = () =>
    anna.page.evaluate(async () => {
      const { engine, get } = (window as unknown as { mediaLab: MediaLab }).mediaLab
      const { camera } = get()
      if (!engine || !camera) throw new Error('Nobody has joined.')
      const touchUp = (await engine.loadTouchUp()).createProcessor()
      const background = (await engine.loadVirtualBackground()).createProcessor()
      camera.unpipe()
      camera.pipe(touchUp).pipe(background).pipe(camera.processorDestination)
      const isAliveWhileOff = (await background.getProcessedTrack())?.readyState === 'live'
      const seen = [camera.getMediaStreamTrack()]
      for (const change of [
        () => background.enable(),
        () => touchUp.enable(),
        () => touchUp.disable(),
        () => background.disable(),
      ]) {
        await change()
        seen.push(camera.getMediaStreamTrack())
      }
      await background.enable()
      const hasPictures = await engine.checkVideoTrackIsActive?.(camera, 1_500)
      await background.release()
      camera.unpipe()
      camera.pipe(camera.processorDestination)
      const isNewEachTime = seen.every((track, index) => index === 0 || track !== seen[index - 1])
      return { isAliveWhileOff, isNewEachTime, hasPictures }
    })
  expect(await tryChain()).toEqual({ isAliveWhileOff: true, isNewEachTime: true, hasPictures: true })
  await platform.call('POST', '/local/faults', {
    switch: 'media.effect',
    effect: 'background',
    problem: 'no-frames',
  })
  expect(await tryChain()).toEqual({ isAliveWhileOff: true, isNewEachTime: true, hasPictures: false })
})
