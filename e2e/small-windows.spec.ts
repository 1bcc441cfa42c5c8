import { makePdf, storeFile } from './support/mediaFiles'
import { expect, test } from './support/test'

test.use({ equipment: 'sized' })

const OPTIONS = ['Tuesday morning', 'Wednesday evening', 'Friday afternoon']

test('in a small window with panels open, nothing that a host needs is cut or covered', async ({
  person,
}) => {
  const hana = await person('Hana', { signedIn: true, viewport: { width: 1366, height: 768 } })
  const gus = await person('Gus', { viewport: { width: 1366, height: 768 } })
  const data = { question: 'Which day suits you?', options: OPTIONS.map((text) => ({ text })) }
  await hana.hasElement({ type: 'poll', name: 'Days', data })
  await hana.enters()
  await gus.enters()
  await hana.opensPeople()
  await hana.putsOnStage('Days')
  await gus.hasScreen('green')
  await gus.presses('Share screen')
  await hana.seesSlide('green')

  const { page } = hana
  const boxOf = async (target: ReturnType<typeof page.locator>) => {
    const box = await target.boundingBox()
    if (!box) throw new Error(`${target} is out of sight.`)
    return { ...box, right: box.x + box.width, bottom: box.y + box.height }
  }
  const controls = page.getByRole('group', { name: 'Meeting controls' })
  const poll = page.getByRole('region', { name: 'Which day suits you?' })
  for (const [width, height] of [
    [1366, 768],
    [1100, 768],
    [820, 1100],
  ] as const) {
    await test.step(`${width} × ${height}`, async () => {
      await page.setViewportSize({ width, height })
      // A trial click fails where something else lies over the button, or where it is cut.
      for (const name of ['Settings', 'Layout', 'Leave'])
        await controls.getByRole('button', { name, exact: true }).click({ trial: true })
      const bar = await boxOf(controls)
      for (const button of await controls.getByRole('button').all()) {
        const box = await boxOf(button)
        expect(box.x).toBeGreaterThanOrEqual(bar.x)
        expect(box.right).toBeLessThanOrEqual(bar.right)
      }
      for (const option of OPTIONS)
        expect((await boxOf(poll.getByText(option))).height, `"${option}" stands on one line`).toBeLessThan(
          30,
        )

      const stop = await boxOf(hana.button('Stop this share'))
      const slide = await boxOf(page.locator('[data-share-picture]'))
      expect(stop.y).toBeGreaterThanOrEqual(slide.bottom)
      const card = await boxOf(poll)
      expect(slide.bottom <= card.y || slide.right <= card.x, 'no card lies on the slide').toBe(true)
    })
  }
})

test('between open panels, a card stands beside the slides of its own host', async ({ person, platform }) => {
  const hana = await person('Hana', { signedIn: true, viewport: { width: 1366, height: 768 } })
  const fileUrl = await storeFile(platform.origin, hana.token, makePdf('talk.pdf', 2))
  await hana.hasElement({ type: 'presentation', name: 'Talk', data: { fileUrl } })
  const data = { question: 'Which day suits you?', options: OPTIONS.map((text) => ({ text })) }
  await hana.hasElement({ type: 'poll', name: 'Days', data })
  await hana.enters()
  await hana.opensPeople()
  await hana.putsOnStage('Talk')
  await hana.putsOnStage('Days')
  const room = async () => {
    const slide = await hana.page.getByRole('img', { name: 'Presentation page 1 of 2' }).boundingBox()
    const poll = await hana.page.getByRole('region', { name: 'Which day suits you?' }).boundingBox()
    return slide && poll && { isFree: slide.x + slide.width <= poll.x, isReadable: slide.width > 250 }
  }
  await expect.poll(room).toEqual({ isFree: true, isReadable: true })
})

test('on a phone held sideways, a slide takes the height that there is', async ({ person, platform }) => {
  const hana = await person('Hana', { signedIn: true, viewport: { width: 1366, height: 768 } })
  const fileUrl = await storeFile(platform.origin, hana.token, makePdf('talk.pdf', 2))
  await hana.hasElement({ type: 'presentation', name: 'Talk', data: { fileUrl } })
  await hana.enters()
  await hana.putsOnStage('Talk')
  await hana.page.setViewportSize({ width: 640, height: 360 })
  const slide = hana.page.getByRole('img', { name: 'Presentation page 1 of 2' })
  await expect.poll(async () => (await slide.boundingBox())?.height).toBeGreaterThan(250)
})
