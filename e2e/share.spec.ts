import { expect, test } from './support/test'

test.describe.configure({ timeout: 90_000 })

test('a shared screen arrives with what is drawn and pointed at, and stopping lets go of it', async ({
  person,
}) => {
  const [hana, gus] = [
    await person('Hana', { signedIn: true }),
    await person('Gus', { viewport: { width: 900, height: 900 } }),
  ]
  await hana.enters()
  await gus.enters()
  await hana.hasScreen('blue')
  await hana.page.keyboard.press('Alt+s')
  await hana.reads('Screen share is live')
  await gus.seesSlide('blue')

  await hana.presses('Annotate')
  await hana.drags([0.2, 0.4], [0.4, 0.6])
  await expect.poll(() => gus.spotOf('[data-stroke=pen] path')).toEqual([3, 5])
  await hana.presses('Text')
  hana.page.once('dialog', (prompt) => void prompt.accept('Look here'))
  await hana.drags([0.5, 0.3])
  await gus.reads('Look here')
  await hana.presses('Eraser')
  await hana.drags([0.4, 0.6])
  await expect(gus.page.locator('[data-stroke=pen]')).toHaveCount(0)
  await hana.presses('Clear all annotations')
  await gus.doesNotRead('Look here')

  await hana.presses('Laser pointer')
  await expect.poll(() => gus.spotOf('.hv-laser-dot')).toEqual([5, 5])
  await hana.pointsAt(0.8, 0.2)
  await expect.poll(() => gus.spotOf('.hv-laser-dot')).toEqual([8, 2])

  await hana.presses('Stop sharing')
  await hana.capturesNothing()
  await expect(gus.page.getByRole('region', { name: 'Shared screen' })).toHaveCount(0)
  await gus.sees('Hana')
})

test('the host takes the stage over from a guest, and freezes her screen also for whoever comes later', async ({
  person,
}) => {
  const [hana, gus] = [await person('Hana', { signedIn: true }), await person('Gus')]
  await hana.enters()
  await gus.enters()
  await gus.hasScreen('green')
  await gus.presses('Share screen')
  await hana.seesSlide('green')

  await hana.hasScreen('blue')
  await hana.presses('Share screen')
  await hana.presses('Take over')
  await gus.reads('The host stopped your share or took over the stage.')
  await gus.capturesNothing()
  await gus.seesSlide('blue')
  await gus.presses('Share screen')
  await gus.reads('Hana has the share slot right now.')

  await hana.presses('Share Options')
  await hana.presses(/^Freeze for Viewers/)
  await hana.reads('Your screen is frozen for viewers')
  await hana.turnsSlide('red')
  const ida = await person('Ida')
  await ida.enters()
  await ida.seesSlide('blue')
  await hana.presses('Resume for Viewers')
  await ida.seesSlide('red')
})

test('the computer’s sound is shared without its screen, and the host stops what a guest shares', async ({
  person,
}) => {
  const [hana, gus] = [await person('Hana', { signedIn: true }), await person('Gus')]
  await hana.enters()
  await gus.enters()
  await hana.hasScreen('red')
  await hana.presses('Share Options')
  await hana.presses(/^Computer Audio/)
  await hana.reads('Computer audio is live')
  await expect(gus.page.getByText(/computer audio/i)).toBeVisible()
  await expect(gus.page.getByRole('region', { name: 'Shared screen' })).toHaveCount(0)
  await hana.presses('Stop shared audio')
  await hana.capturesNothing()
  await expect(gus.page.getByText(/computer audio/i)).toHaveCount(0)

  await gus.hasScreen('green')
  await gus.presses('Share screen')
  await hana.presses('Stop this share')
  await gus.reads('The host stopped your share or took over the stage.')
  await gus.capturesNothing()
  await expect(hana.page.getByRole('region', { name: 'Shared screen' })).toHaveCount(0)
})

test('on a phone two fingers enlarge a shared screen, and it fills the display under the captions', async ({
  person,
}) => {
  const [hana, gus] = [await person('Hana', { signedIn: true }), await person('Gus', { phone: true })]
  await hana.enters()
  await gus.enters()
  await hana.hasScreen('green')
  await hana.presses('Share screen')
  await gus.seesSlide('green')

  const picture = gus.page.locator('[data-share-picture]')
  const { x = 0, y = 0, width = 0, height = 0 } = (await picture.boundingBox()) ?? {}
  const display = await gus.context.newCDPSession(gus.page)
  const touches = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...offsets: number[]) =>
    display.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: offsets.map((offset, id) => ({ id, x: x + width / 2 + offset, y: y + height / 2 })),
    })
  const enlargement = async () => Math.round(((await picture.boundingBox())?.width ?? 0) / width)
  await touches('touchStart', -30, 30)
  for (const offset of [45, 60, 90]) await touches('touchMove', -offset, offset)
  await touches('touchEnd')
  await expect.poll(enlargement).toBe(3)
  await gus.button('Reset zoom on the shared content').tap()
  await expect.poll(enlargement).toBe(1)

  await gus.presses('More')
  await gus.turnsCaptionsOn()
  await hana.speaks('Look at the green one.')
  await gus.button('Fullscreen').tap()
  await expect(gus.page.locator(':fullscreen [data-share-picture]')).toBeVisible()
  // Captions lie in the browser's own layer above it.
  await expect(gus.page.locator(':popover-open').getByText('Look at the green one.')).toBeVisible()
  await gus.button('Exit fullscreen').tap()
  await expect(gus.page.locator(':fullscreen')).toHaveCount(0)
})
