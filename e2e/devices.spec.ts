/*
 * Puts two people in a room and checks which of one person's cameras and microphones reach the
 * other. Most tests start from meet, which plugs pretend devices into Hana's page, probes Gus's
 * page and returns two handles: desk to unplug, refuse or list devices, and gusGets to wait for
 * what arrives. They then act on Hana's page and judge the result on Gus's. The background test
 * turns this round, with Gus sending and Hana watching, and the Session test needs no devices.
 */
import { probeMedia } from './support/mediaProbe'
import { cameraShownOn, microphoneHeardOn, plugInDevices, watchCorners } from './support/pluggableDevices'
import { expect, type Person, test } from './support/test'

// These tests look at the videos, so they need their full size.
test.use({ equipment: 'sized' })

/** Hana has two cameras and two microphones; Gus tells which of them reach him. */
async function meet(hana: Person, gus: Person) {
  // Devices and probe are set up before anyone enters, so they are in place when the room first
  // starts a camera.
  const desk = await plugInDevices(hana.page)
  await probeMedia(gus.page)
  await hana.enters()
  await gus.enters()
  const arriving = async () => [await cameraShownOn(gus.page), await microphoneHeardOn(gus.page)]
  // Both values are read again until they match as a pair, for up to 20 seconds, because a change
  // takes time to cross the room. Null means that nothing arrives: gusGets(null, 'Low microphone')
  // is a dark camera with sound.
  const gusGets = (camera: string | null, microphone: string | null) =>
    expect.poll(arriving, { timeout: 20_000 }).toEqual([camera, microphone])
  // Later steps rely on this starting point: the red camera and the low microphone are in use
  // before anything is chosen.
  await gusGets('Red camera', 'Low microphone')
  return { desk, gusGets }
}

/**
 * Returns without waiting for the switch to take effect, so callers poll for the new devices
 * afterwards.
 */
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
  // Muting keeps the microphone open, while turning the camera off lets the camera go. That is why
  // one device is still listed though Gus gets neither.
  expect(await desk.inUse()).toEqual(['Low microphone'])

  await hana.presses('Turn camera on')
  // The microphone is changed while muted. The new one is opened, but Gus must still hear nothing
  // until Hana unmutes.
  await choosesSecondDevices(hana)
  await expect.poll(desk.inUse).toEqual(['Blue camera', 'High microphone'])
  await gusGets('Blue camera', null)

  await hana.presses('Unmute')
  await gusGets('Blue camera', 'High microphone')

  await hana.leaves()
  expect(await desk.inUse()).toEqual([])
})

test('unplugged devices are replaced without a reload, and taken back when they return', async ({
  person,
}) => {
  const [hana, gus] = [await person('Hana', { signedIn: true }), await person('Gus')]
  const { desk, gusGets } = await meet(hana, gus)
  await choosesSecondDevices(hana)
  await gusGets('Blue camera', 'High microphone')

  // Only the chosen pair goes, so the first pair is still there to fall back on.
  await desk.unplug('Blue camera')
  await desk.unplug('High microphone')
  await gusGets('Red camera', 'Low microphone')
  // The comparison depends on order, and the lists expected in this file are alphabetical,
  // whichever device started first.
  expect(await desk.inUse()).toEqual(['Low microphone', 'Red camera'])

  // Hana presses nothing here: her earlier choice has to outlast the fallback and win again once
  // the devices are back.
  await desk.plugBackIn()
  await gusGets('Blue camera', 'High microphone')

  // With all four gone there is no fallback left, so Hana is told. Her choice must survive this as
  // well.
  for (const label of ['Red camera', 'Blue camera', 'Low microphone', 'High microphone'] as const)
    await desk.unplug(label)
  await hana.reads('Your microphone is not available')
  await desk.plugBackIn()
  await gusGets('Blue camera', 'High microphone')
})

test('a busy or blocked device says what to do, and starts once it is free', async ({ person }) => {
  const [hana, gus] = [await person('Hana', { signedIn: true }), await person('Gus')]
  const { desk, gusGets } = await meet(hana, gus)

  // NotReadableError is what browsers report for a device they cannot open, typically because
  // another program holds it.
  await desk.refuses({ 'Blue camera': 'NotReadableError' })
  await hana.presses('Choose camera')
  await hana.presses('Blue camera')
  await hana.reads('Your camera is in use')
  await hana.presses('Choose camera')
  // A choice that failed must not be shown as made, so the red camera stays the pressed one.
  await expect(hana.button('Red camera')).toHaveAttribute('aria-pressed', 'true')
  // An empty object lifts the refusals, and the same press that failed before now succeeds.
  await desk.refuses({})
  await hana.presses('Blue camera')
  await gusGets('Blue camera', 'Low microphone')

  await desk.refuses({ 'Blue camera': 'NotAllowedError', 'High microphone': 'NotAllowedError' })
  // Switching off and on makes the page ask for the camera again, which is when the refusal takes
  // effect.
  await hana.presses('Turn camera off')
  await hana.presses('Turn camera on')
  await hana.reads('Your camera is blocked')
  await hana.presses('Choose microphone and speaker')
  await hana.presses('High microphone')
  await hana.reads('Your camera and microphone are blocked')
  await desk.refuses({})
  // The button is looked up inside the message about both devices, so that a "Try again" elsewhere
  // cannot be hit. One click has to bring back camera and microphone together.
  await hana.page
    .getByRole('status')
    .filter({ hasText: 'are blocked' })
    .getByRole('button', { name: 'Try again' })
    .click()
  await gusGets('Blue camera', 'High microphone')
  await hana.doesNotRead('are blocked')
})

test('behind a chosen background nobody sees the room, whenever a camera starts', async ({ person }) => {
  const [hana, gus] = [await person('Hana', { signedIn: true }), await person('Gus')]
  await hana.enters()
  // Watching begins before Gus joins, so his first frames count too.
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
  // Losing the chosen camera starts the red one without a press from Gus, and the background has
  // to cover that start as well.
  await desk.unplug('Blue camera')
  await expect.poll(() => cameraShownOn(hana.page), { timeout: 20_000 }).toBe('Red camera')
  // The list covers the whole time since watching began. A single glimpse of the room would add a
  // second entry and fail the test.
  expect(await cornersSeen()).toEqual(['background'])
})

test('a background that does not start leaves the camera dark, and the Studio says so', async ({
  person,
}) => {
  const [hana, gus] = [await person('Hana', { signedIn: true }), await person('Gus')]
  const { gusGets } = await meet(hana, gus)
  // The browser claims that it can draw backgrounds, and fails when it has to.
  await hana.page.evaluate(() => Reflect.set(window, 'MediaStreamTrackGenerator', {}))
  await hana.presses('Choose camera')
  await hana.presses('Device Settings')
  await hana.presses('Violet backdrop')
  await hana.page.keyboard.press('Escape')
  await hana.reads('Others cannot see you')
  // Only the picture is held back; the sound goes on.
  await gusGets(null, 'Low microphone')

  await hana.presses('Device Settings')
  // Without a background there is nothing left to fail, so the camera comes back without a reload.
  await hana.presses('None')
  await gusGets('Red camera', 'Low microphone')
  await hana.doesNotRead('Others cannot see you')
})

test('the switches of the Session tab reach the room', async ({ person }) => {
  const [hana, gus] = [await person('Hana', { signedIn: true }), await person('Gus')]
  await hana.enters()
  await gus.enters()
  await hana.presses('Choose camera')
  await hana.presses('Device Settings')
  await hana.page.getByRole('tab', { name: 'Session' }).click()

  const guestsShare = hana.page.getByRole('switch', { name: 'Guest screen sharing' })
  await expect(guestsShare).toBeChecked()
  await guestsShare.click()
  await expect(guestsShare).not.toBeChecked()
  // Gus tries the shortcut on his own page, which proves that the switch on Hana's page has
  // reached him.
  await gus.page.keyboard.press('Alt+KeyS')
  await gus.reads('Attendees cannot share their screen in this session.')

  await hana.page.getByRole('switch', { name: 'Live transcription' }).click()
  await hana.presses('Turn off transcription')
  await hana.reads('Off for the rest of this session.')
})
