/*
 * Runs a guest's page inside a simulated phone app and plays the phone's part: calls, headsets,
 * heat and the end of a screen capture. Each event goes in through the phone object, and the
 * outcome is read from the page, from what the app was asked to do, or from Hana's side. The
 * second test lets the app refuse to join, so that the page must carry sound and picture itself.
 */
import { countOpenMedia, countReceived, probeMedia } from './support/mediaProbe'
import type { Visitor } from './support/people/Visitor'
import { runInPhoneApp } from './support/phoneApp'
import { expect, test } from './support/test'

/**
 * Takes a count first and waits until it is passed, so sound received before the call does not
 * help.
 */
async function hearsSomebody({ page, name }: Visitor) {
  const { sound } = await countReceived(page)
  await expect
    .poll(async () => (await countReceived(page)).sound, `${name} hears somebody`)
    .toBeGreaterThan(sound)
}

/**
 * The button of the microphone may change by itself. A press only counts after people had a moment
 * to read it.
 */
async function unmutes(guest: Visitor) {
  await expect(guest.button(/^Unmute/)).toBeVisible()
  await guest.page.waitForTimeout(1_100)
  await guest.presses(/^Unmute/)
}

test('a guest in the phone app is seen and heard, through a call, a share, a headset and heat', async ({
  person,
}) => {
  const [hana, gus] = await Promise.all([person('Hana', { signedIn: true }), person('Gus', { phone: true })])
  // The app is put around the page before Gus enters, so the meeting finds it when it starts.
  const phone = await runInPhoneApp(gus.page)
  await Promise.all([probeMedia(hana.page), probeMedia(gus.page)])
  await hana.enters()
  await gus.enters()
  await hana.sees('Gus')
  await hearsSomebody(hana)
  await expect.poll(phone.drawnVideos).toBe(2)

  await phone.hasCall(true)
  // Unmuting during a call is accepted but does not bring the sound back yet, which the notice
  // tells him.
  await unmutes(gus)
  await gus.reads('Meeting audio is still paused')
  await phone.hasCall(false)
  // Nobody presses anything here. The wish to speak from during the call must take effect by
  // itself when the call ends.
  await expect(gus.button(/^Mute/)).toBeVisible()
  await hearsSomebody(hana)

  await gus.presses('More')
  await gus.presses(/^Share screen/i)
  await hana.seesSlide('green')
  // The phone ends the capture, not the page, and the shared screen must still vanish for Hana.
  await phone.endsScreenCapture()
  await expect(hana.page.getByRole('region', { name: 'Shared screen' })).toHaveCount(0)

  await phone.hasHeat(3)
  // Polled because the request reaches the app some time after the heat is reported. All three
  // values must match exactly.
  await expect.poll(() => phone.wasGiven('setVideoEncoder')).toEqual({ width: 360, height: 640, fps: 10 })

  await gus.presses('More')
  await phone.hasHeadset('Earbuds')
  await expect(gus.button('Headset')).toBeVisible()
  await phone.hasHeadset(null)
  // The button names the route in use, so pressing Loudspeaker asks for the earpiece.
  await gus.presses('Loudspeaker')
  await expect.poll(() => phone.wasGiven('setRoute')).toMatchObject({ kind: 'earpiece' })

  await gus.leaves()
  // Compares just these two counts and ignores other fields.
  await expect.poll(() => countOpenMedia(gus.page)).toMatchObject({ tracks: 0, connections: 0 })
})

test('when the phone’s engine does not start, the page carries the meeting', async ({ person }) => {
  const [hana, gus] = await Promise.all([person('Hana', { signedIn: true }), person('Gus', { phone: true })])
  const phone = await runInPhoneApp(gus.page, { refuses: ['join'] })
  await probeMedia(hana.page)
  await hana.enters()
  await gus.enters()
  await gus.reads('Meeting audio switched to backup mode. Tap the mic to talk.')
  await unmutes(gus)
  await Promise.all([gus.sees('Hana'), hana.sees('Gus')])
  await hearsSomebody(hana)

  await gus.presses('More')
  // The same button now goes through a different request of the app, which carries on and off
  // instead of a route.
  await gus.presses('Loudspeaker')
  await expect
    .poll(() => phone.wasGiven('setSpeakerEnabled'))
    .toEqual({ enabled: false, userInitiated: true })
})
