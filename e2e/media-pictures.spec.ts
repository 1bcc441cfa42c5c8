/*
 * Judges the pictures themselves, by width, colour and whether frames flow, and not by events. The
 * first two tests measure at the receiver what the sender's choices and effects do; the third
 * looks at the tracks in the sender's own page. Effects form a chain that starts at the camera,
 * runs through the processors and must end at the camera's own destination, or nothing would come
 * out of it.
 */
import { ANNA, BEN, CARL, PATIENTLY, test } from './support/networkPeers'
import { expect } from './support/test'

// Sizes and effects need a full camera. Each of these meetings keeps several cores busy, so they take turns.
test.use({ equipment: 'full' })
test.describe.configure({ mode: 'default', timeout: 120_000 })

test('the small stream is small, and the full one comes back', async ({ join }) => {
  await join(ANNA)
  const ben = await join(BEN, 'audience')
  const carl = await join(CARL, 'audience')
  await ben.sees(ANNA)
  // Type 1 asks for the small stream and 0 for the full one. Carl asks for nothing and must stay
  // above 320, so Ben's choice counts for Ben alone.
  await ben.does(({ client }, uid) => client.setRemoteVideoStreamType(uid, 1), ANNA)
  await expect.poll(() => ben.receivedWidth(ANNA), PATIENTLY).toBe(320)
  await expect.poll(() => carl.receivedWidth(ANNA), PATIENTLY).toBeGreaterThan(320)
  await ben.does(({ client }, uid) => client.setRemoteVideoStreamType(uid, 0), ANNA)
  await expect.poll(() => ben.receivedWidth(ANNA), PATIENTLY).toBeGreaterThan(320)
})

test('effects change what others get', async ({ join }) => {
  const anna = await join(ANNA)
  const ben = await join(BEN, 'audience')
  await ben.sees(ANNA)
  // The highest colour channel stands for the brightness: 40, 180, 60 gives 180.
  const brightness = async () => Math.max(...(await ben.color(ANNA)))
  // Measured before any effect, as the yardstick for both checks below. If it is 180, touching up
  // must lift it above 188, and without effects it must come back to between 172 and 188.
  const plain = await brightness()
  const applyEffects = (wanted: ('touchUp' | 'background')[]) =>
    anna.does(async ({ engine, camera }, names) => {
      const touchUp = (await engine.loadTouchUp()).createProcessor()
      const background = (await engine.loadVirtualBackground()).createProcessor()
      await background.init()
      touchUp.setOptions({ lighteningLevel: 0.6, smoothnessLevel: 0.6, rednessLevel: 0.2 })
      background.setOptions({ type: 'color', color: '#334155' })
      // Each call builds new processors, so the camera has to be taken off the old chain before it
      // is joined to the new one.
      camera.unpipe()
      camera.pipe(touchUp).pipe(background).pipe(camera.processorDestination)
      // Both processors are in the chain, but just the named ones are switched on. With an empty
      // list the picture passes through both unchanged.
      for (const name of names) await { touchUp, background }[name].enable()
    }, wanted)

  await applyEffects(['touchUp'])
  await expect.poll(brightness).toBeGreaterThan(plain + 8)
  await applyEffects(['touchUp', 'background'])
  // Slate, where the fake camera is green.
  await expect
    .poll(async () => {
      // The colour #334155 is red 51, green 65, blue 85, which fits this order. A green picture
      // fails it, and so does a missing colour, read as 0, 0, 0.
      const [red = 0, green = 0, blue = 0] = await ben.color(ANNA)
      return blue > green && green > red
    })
    .toBe(true)
  await applyEffects([])
  await expect.poll(async () => Math.abs((await brightness()) - plain)).toBeLessThan(8)

  await anna.does(async ({ engine, microphone }) => {
    const noiseSuppression = (await engine.loadNoiseSuppression()).createProcessor()
    microphone.pipe(noiseSuppression).pipe(microphone.processorDestination)
    await noiseSuppression.enable()
  })
  await ben.hears(ANNA)
})

test('a chain of effects gives a new live picture at each switch, and none when an effect is stuck', async ({
  join,
  platform,
}) => {
  const anna = await join(ANNA)
  const tryChain = (patienceMs: number) =>
    anna.does(async ({ engine, camera }, wait) => {
      const touchUp = (await engine.loadTouchUp()).createProcessor()
      const background = (await engine.loadVirtualBackground()).createProcessor()
      camera.unpipe()
      camera.pipe(touchUp).pipe(background).pipe(camera.processorDestination)
      // With both effects off, the chain must still hand on a live track.
      const isAliveWhileOff = (await background.getProcessedTrack())?.readyState === 'live'
      // Ends up with five tracks, the one at the start and one after each of the four switches.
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
      // A new track does not prove that frames flow, so that is asked separately, with the
      // background switched on and the given patience.
      await background.enable()
      const hasPictures = await engine.checkVideoTrackIsActive?.(camera, wait)
      // Takes the chain down again, because the poll below calls this repeatedly and each try has
      // to start from the bare camera.
      await background.release()
      camera.unpipe()
      camera.pipe(camera.processorDestination)
      // Compares each track with the one before it; the first has none and passes.
      const isNewEachTime = seen.every((track, index) => index === 0 || track !== seen[index - 1])
      return { isAliveWhileOff, isNewEachTime, hasPictures }
    }, patienceMs)
  const changes = { isAliveWhileOff: true, isNewEachTime: true }
  expect(await tryChain(10_000)).toEqual({ ...changes, hasPictures: true })
  // The background now gives no frames. Its tracks still change at each switch as before, so
  // hasPictures is the one value that turns false.
  await platform.call('POST', '/local/faults', {
    switch: 'media.effect',
    effect: 'background',
    problem: 'no-frames',
  })
  // The page learns only after a moment that effects may be stuck.
  await expect.poll(() => tryChain(1_500), PATIENTLY).toEqual({ ...changes, hasPictures: false })
})
