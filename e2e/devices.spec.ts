import { probeMedia } from './support/mediaProbe'
import { cameraShownOn, microphoneHeardOn, plugInDevices, watchCorners } from './support/pluggableDevices'
import { expect, type Person, test } from './support/test'

test.beforeEach(({ platform }) => platform.reset())

/** Hana has two cameras and two microphones; Gus tells which of them reach him. */
async function meet(hana: Person, gus: Person) {
  const desk = await plugInDevices(hana.page)
  await probeMedia(gus.page)
  await hana.enters()
  await gus.enters()
  const arriving = async () => [await cameraShownOn(gus.page), await microphoneHeardOn(gus.page)]
  const gusGets = (camera: string | null, microphone: string | null) =>
    expect.poll(arriving, { timeout: 20_000 }).toEqual([camera, microphone])
  await gusGets('Red camera', 'Low microphone')
  return { desk, gusGets }
}

async function choosesSecondDevices(hana: Person) {
  await hana.presses('Choose camera')
  await hana.presses('Blue camera')
  await hana.presses('Choose microphone and speaker')
  await hana.presses('High microphone')
}

test('mute, camera and a change of devices arrive on the other side', async ({ person }) => {
  const [hana, gus] = [await person('Hana', { signedIn: true }), await person('Gus')]
  const { desk, gusGets } = await meet(hana, gus)

  await hana.presses('Mute')
  await hana.presses('Turn camera off')
  await expect(gus.tileOf('Hana').getByRole('img', { name: 'Muted' })).toBeVisible()
  await gusGets(null, null)
  expect(await desk.inUse()).toEqual(['Low microphone'])

  await hana.presses('Turn camera on')
  await choosesSecondDevices(hana)
  await expect.poll(desk.inUse).toEqual(['Blue camera', 'High microphone'])
  await gusGets('Blue camera', null)

  await hana.presses('Unmute')
  await gusGets('Blue camera', 'High microphone')

  await hana.leaves()
  expect(await desk.inUse()).toEqual([])
})

test('unplugged devices are replaced without a reload', async ({ person }) => {
  const [hana, gus] = [await person('Hana', { signedIn: true }), await person('Gus')]
  const { desk, gusGets } = await meet(hana, gus)
  await choosesSecondDevices(hana)
  await gusGets('Blue camera', 'High microphone')

  await desk.unplug('Blue camera')
  await desk.unplug('High microphone')
  await gusGets('Red camera', 'Low microphone')
  expect(await desk.inUse()).toEqual(['Low microphone', 'Red camera'])
})

test('behind a chosen background nobody sees the room, whenever a camera starts', async ({ person }) => {
  const [hana, gus] = [await person('Hana', { signedIn: true }), await person('Gus')]
  await hana.enters()
  const cornersSeen = await watchCorners(hana.page)
  const desk = await plugInDevices(gus.page)
  await gus.opens('/demo')
  await gus.presses('Background and touch-up')
  await gus
    .button(/ backdrop$/)
    .first()
    .click()
  await gus.page.keyboard.press('Escape')
  await gus.joins()
  await hana.sees('Gus')

  await gus.presses('Choose camera')
  await gus.presses('Blue camera')
  await expect.poll(() => cameraShownOn(hana.page), { timeout: 20_000 }).toBe('Blue camera')
  await desk.unplug('Blue camera')
  await expect.poll(() => cameraShownOn(hana.page), { timeout: 20_000 }).toBe('Red camera')
  expect(await cornersSeen()).toEqual(['background'])
})
