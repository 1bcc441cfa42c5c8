/*
 * Checks breakout rooms by what people see and by the media their browsers receive. Gus and Ida
 * are probed before they enter, then split up, helped, messaged and brought back, with sound
 * measured at each turn. The second test leaves a guest in a room without a host and checks the
 * way out.
 */
import type { Page } from '@playwright/test'
import { countReceived, probeMedia } from './support/mediaProbe'
import { expect, test } from './support/test'

const NOTHING = { pictures: 0, sound: 0 }

/**
 * Takes a first reading and waits for a higher one: after 40, another 40 isn't enough but 41 is.
 * Sound has to be arriving now, not just earlier.
 */
async function expectSound(page: Page) {
  const { sound } = await countReceived(page)
  await expect.poll(async () => (await countReceived(page)).sound, { timeout: 20_000 }).toBeGreaterThan(sound)
}

test('two rooms open, cannot hear each other, call for help and come back', async ({ person }) => {
  test.slow()
  const hana = await person('Hana', { signedIn: true })
  const gus = await person('Gus')
  const ida = await person('Ida')
  const card = (name: string) => hana.page.getByRole('dialog').getByRole('region', { name, exact: true })
  await Promise.all([probeMedia(gus.page), probeMedia(ida.page)])
  await hana.enters()
  await Promise.all([gus.enters(), ida.enters()])
  await ida.sees('Gus')
  await expectSound(ida.page)

  // Muted before the first move, so that the last check can tell whether the state outlived both
  // moves.
  await ida.presses('Mute')
  await hana.opensPeople()
  await hana.presses('Breakout rooms')
  await card('Unassigned').getByText('Gus', { exact: true }).dragTo(card('Room 1'))
  await expect(card('Room 1')).toContainText('Gus')
  await hana.picks('Move Ida', 'Room 2')
  await hana.presses('Open Rooms')
  await gus.reads('Moving you to Room 1.')
  // Fits 15:00 and anything from 14:59 down to 14:00, as the countdown may already have started
  // when it is read.
  await expect(ida.page.getByRole('timer').filter({ hasText: /^1[45]:\d\d$/ })).toBeVisible()
  await Promise.all([gus.doesNotSee('Ida'), ida.doesNotSee('Gus'), ida.doesNotSee('Hana')])
  // Polled because media can still trickle in for a moment after the move.
  await expect.poll(() => countReceived(gus.page)).toEqual(NOTHING)

  await gus.presses('Ask for help')
  await gus.reads('Help requested')
  await hana.reads('Gus needs assistance')
  await card('Room 1').getByRole('button', { name: 'Join Room' }).click()
  await expect(card('Room 1')).not.toContainText('help request')
  await gus.reads('The host has seen your help request.')
  await expect(card('Room 1')).toContainText("You're here")
  await gus.sees('Hana')
  await expectSound(gus.page)
  // Hana's arrival in Room 1 must give Gus sound without letting any through to Room 2.
  expect(await countReceived(ida.page)).toEqual(NOTHING)

  await hana.fills('Message', 'Two more minutes')
  await hana.presses('Room 2')
  await hana.presses('Send to selected rooms')
  await ida.reads('Two more minutes')
  await expect(hana.field('Message')).toHaveValue('')
  // Asked after Ida has the message, so it had time to reach the wrong room as well.
  await gus.doesNotRead('Two more minutes')

  // Closes one room while the other goes on, so Ida gets a different notice from the one Gus gets
  // at the end.
  await hana.presses('Delete Room 2')
  await ida.reads('Your breakout room has closed. Other rooms are still running.')
  await hana.presses('End All Rooms')
  await gus.reads('The breakout session has ended.')
  await Promise.all([ida.sees('Gus'), ida.sees('Hana'), gus.sees('Ida')])
  await expectSound(ida.page)
  await expect(ida.button('Unmute'), 'Ida stays muted through both moves').toBeVisible()
})

test('people in a room go back to the main one by themselves when their host is gone', async ({ person }) => {
  const hana = await person('Hana', { signedIn: true })
  const gus = await person('Gus')
  await hana.enters()
  await gus.enters()
  await hana.opensPeople()
  await hana.presses('Breakout rooms')
  await hana.picks('Move Gus', 'Room 1')
  await hana.presses('Open Rooms')
  await gus.reads('Moving you to Room 1.')
  // While the host is there, guests have no such button. The press further down waits until it
  // appears after she has left.
  await expect(gus.button('Leave Room')).toBeHidden()
  await hana.presses('Close')
  await hana.leaves()
  await gus.presses('Leave Room')
  await gus.reads('Returning to Main Room')
})
