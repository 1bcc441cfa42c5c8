/*
 * Lets up to three people use one whiteboard and checks on each page which ink and text can be
 * seen there. Points are fractions of the board, and most strokes are level lines at heights of
 * their own, so that a look at one point tells about one stroke. Each test builds on its earlier
 * strokes, so moving one means checking the later erasers and looks that cross it.
 */
import { readFile } from 'node:fs/promises'
import type { Locator } from '@playwright/test'
import { expect, test } from './support/test'

test.describe.configure({ timeout: 150_000 })

const switchIn = (root: Pick<Locator, 'getByRole'>) => root.getByRole('switch', { name: 'Whiteboard' })

test('two people draw together while a third watches, through a restart, until the host clears and ends it', async ({
  person,
  platform,
}) => {
  const [hana, cleo, gus] = [
    await person('Hana', { signedIn: true }),
    await person('Cleo'),
    await person('Gus'),
  ]
  await hana.enters()
  await cleo.enters()
  await hana.actsOn('Cleo', 'Make co-host')
  await hana.opensTools()
  await switchIn(hana.page).click()
  await cleo.reads('Editing enabled')

  // Cleo must see the line while Hana still holds the button down, not only once it is finished.
  await hana.drawsOnBoard([0.2, 0.3], [0.8, 0.3], { whileDown: () => cleo.seesInk([0.4, 0.3], 'red') })
  await cleo.presses('Use Sky Blue pen')
  await cleo.drawsOnBoard([0.2, 0.6], [0.8, 0.6], { by: 'pen' })
  await hana.seesInk([0.4, 0.6], 'blue')
  await cleo.presses('Add a text box')
  // The start and the end are the same point, so this is a tap that places the text box.
  await cleo.drawsOnBoard([0.2, 0.8], [0.2, 0.8])
  await cleo.page.keyboard.type('Ship on Monday')
  // Changes the tool while the text box is still being typed in; the text must reach Hana all the
  // same.
  await cleo.presses('Use eraser')
  await hana.reads('Ship on Monday')
  // Crosses the red line at (0.4, 0.3) and cuts a gap there. Gus later finds no ink at that point,
  // but still red at (0.6, 0.3).
  await cleo.drawsOnBoard([0.4, 0.2], [0.4, 0.4])
  await hana.presses('Add a text box')
  await hana.drawsOnBoard([0.95, 0.9], [0.95, 0.9])
  await hana.page.keyboard.type('Begun at the very edge')
  await hana.page.keyboard.press('Escape')
  await expect(cleo.text('Begun at the very edge')).toBeInViewport({ ratio: 0.99 })

  await gus.enters()
  await gus.seesInk([0.6, 0.3], 'red')
  await gus.reads('View-only')
  await gus.reads('Ship on Monday')
  await gus.seesInk([0.4, 0.3], null)
  await gus.drawsOnBoard([0.2, 0.45], [0.8, 0.45])
  await gus.seesInk([0.4, 0.45], null)

  await platform.restart()
  await hana.presses('Remove whole strokes and text boxes')
  // Runs down from 0.5 to 0.8, over the blue line at 0.6 and onto the text, but stays below the
  // red line at 0.3. The look at (0.4, 0.6) is away from the eraser's path, so it shows that the
  // whole stroke went.
  await hana.drawsOnBoard([0.22, 0.5], [0.22, 0.8])
  await gus.seesInk([0.4, 0.6], null)
  await gus.doesNotRead('Ship on Monday')
  await gus.seesInk([0.6, 0.3], 'red')

  // Starts to listen before the click, because the download could otherwise begin unnoticed.
  const download = hana.page.waitForEvent('download')
  await hana.presses('Export whiteboard as PNG image')
  // A PNG file has these three letters in its bytes 1 to 3, after a first byte that is no letter.
  expect((await readFile(await (await download).path())).toString('latin1', 1, 4)).toBe('PNG')
  await hana.presses('Clear whiteboard canvas')
  await hana.presses('Clear')
  await gus.seesInk([0.6, 0.3], null)
  await hana.presses('Close whiteboard')
  await gus.doesNotRead('View-only')
})

test('a host who stays shows the next client none of the drawing for the one before, and keeps it', async ({
  person,
}) => {
  const [hana, cleo, gus] = [
    await person('Hana', { signedIn: true }),
    await person('Cleo'),
    await person('Gus'),
  ]
  await hana.enters()
  await hana.opensTools()
  await switchIn(hana.page).click()
  await hana.presses('Use Sky Blue pen')
  // Drawn before any client is there, so later clients may see it. What follows Cleo's arrival is
  // hidden from Gus.
  await hana.drawsOnBoard([0.2, 0.3], [0.8, 0.3])
  await cleo.enters()
  await cleo.seesInk([0.5, 0.3], 'blue')
  await hana.presses('Use Halvo Pink pen')
  await hana.drawsOnBoard([0.2, 0.5], [0.8, 0.5])
  await hana.presses('Add a text box')
  await hana.drawsOnBoard([0.2, 0.7], [0.2, 0.7])
  await hana.page.keyboard.type('Cleo pays in March')
  await hana.page.keyboard.press('Escape')
  await cleo.reads('Cleo pays in March')
  await cleo.seesInk([0.5, 0.5], 'red')
  await cleo.leaves()

  await gus.enters()
  await gus.seesInk([0.5, 0.3], 'blue')
  await gus.seesInk([0.5, 0.5], null)
  await gus.doesNotRead('Cleo pays in March')
  await hana.seesInk([0.5, 0.5], 'pale')
  await hana.seesInk([0.5, 0.3], 'blue')
  // Her eraser and her saved picture only affect what both of them see.
  await hana.presses('Use eraser')
  // Crosses both lines, at 0.3 and at 0.5, but only the blue one, which Gus sees too, may lose
  // ink.
  await hana.drawsOnBoard([0.5, 0.2], [0.5, 0.6])
  await gus.seesInk([0.5, 0.3], null)
  await hana.seesInk([0.5, 0.3], null)
  await hana.seesInk([0.5, 0.5], 'pale')
  await hana.presses('Clear whiteboard canvas')
  await hana.presses('Clear')
  // Looks at 0.3 across, because the eraser had already emptied the point at 0.5.
  await gus.seesInk([0.3, 0.3], null)
  await gus.leaves()
  await hana.seesInk([0.5, 0.5], 'red')
  await hana.reads('Cleo pays in March')
})

test('a guest on a phone draws with a finger while the host allows it, and finds back after a failure', async ({
  person,
}) => {
  const [hana, gus] = [await person('Hana', { signedIn: true }), await person('Gus', { phone: true })]
  await hana.enters()
  await gus.enters()
  // Fails only the first request, so that Reconnect can succeed.
  await gus.page.route('**/boardScript*', (route) => route.fulfill({ status: 404 }), { times: 1 })
  await hana.opensTools()
  await hana.presses('Interactive')
  await switchIn(hana.page).click()
  await gus.reads('The whiteboard could not load. Please reconnect.')
  await gus.presses('Reconnect')

  await gus.presses('Show drawing tools')
  await gus.presses('Use Mint pen')
  await gus.presses('Hide drawing tools')
  await gus.drawsOnBoard([0.2, 0.4], [0.8, 0.4], { by: 'finger' })
  await hana.seesInk([0.4, 0.4], 'green')

  await gus.context.setOffline(true)
  await gus.reads('Connection lost. What you draw is kept on this page, and sent as soon as it is back.')
  await gus.drawsOnBoard([0.2, 0.6], [0.8, 0.6], { by: 'finger' })
  await gus.context.setOffline(false)
  await hana.seesInk([0.4, 0.6], 'green')
  await gus.reads('Editing enabled')

  await hana.presses('Static')
  await gus.reads('View-only')
  await gus.presses('Leave whiteboard')
  await gus.doesNotRead('View-only')
  await hana.seesInk([0.4, 0.4], 'green')
})
