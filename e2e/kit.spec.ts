/*
 * Drives the page at /__kit and checks what shows only in a real browser: contrast, focus,
 * scrolling, overlap and touch. Each test loads the page itself, so none relies on what another
 * left behind. Two loops generate tests, one for each theme and one for each window size. The
 * block for phones at the end turns on touch and taps instead of clicking.
 */
import type { Page } from '@playwright/test'
import { expect, test } from './support/test'

for (const theme of ['dark', 'light']) {
  test(`every ink can be read on its ground in the ${theme} theme`, async ({ page }) => {
    await page.goto(`/__kit?theme=${theme}`)
    const ratios = page.locator('[data-contrast]')
    // Waits for the first ratio to be worked out, because evaluateAll below reads once and does
    // not retry. A ratio still at 0.00 would be listed as unreadable.
    await expect(ratios.first()).not.toHaveAttribute('data-contrast', '0.00')
    // Collects the text around each ratio under 4.5, so that a failure names the pairs: 4.49 is
    // listed, 4.5 is not.
    const unreadable = await ratios.evaluateAll((all) =>
      all.filter((one) => Number(one.dataset.contrast) < 4.5).map((one) => one.parentElement?.textContent),
    )
    expect(unreadable).toEqual([])
  })
}

test('a dialog and the list inside it work with the keyboard alone', async ({ page }) => {
  await page.goto('/__kit')
  const opener = page.getByRole('button', { name: 'A dialog with a form' })
  await opener.focus()
  await page.keyboard.press('Enter')
  await expect(page.getByRole('textbox', { name: 'E-mail' })).toBeFocused()
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('option', { name: 'Speaker' })).toBeFocused()
  await page.keyboard.press('ArrowDown')
  await expect(page.getByRole('option', { name: 'Guest' })).toBeFocused()
  await page.keyboard.press('Enter')
  await expect(page.getByRole('combobox', { name: 'Role' })).toHaveText('Guest')
  // The choice has already closed the list, so this Escape reaches the dialog, which must hand the
  // focus back to the button that opened it.
  await page.keyboard.press('Escape')
  await expect(opener).toBeFocused()
})

test('a menu closes when its trigger scrolls away', async ({ page }) => {
  await page.goto('/__kit')
  await page.getByRole('button', { name: 'More', exact: true }).click()
  await expect(page.getByRole('menu')).toBeVisible()
  // Playwright scrolls a button into view before it clicks, so a jump to the top carries the
  // trigger away again.
  await page.evaluate(() => window.scrollTo(0, 0))
  await expect(page.getByRole('menu')).toHaveCount(0)
})

/** Scrolls a long menu's button to the middle, where the menu fits neither above nor below it, and opens it. */
async function opensLongMenu(page: Page) {
  await page.goto('/__kit')
  const opener = page.getByRole('button', { name: 'Twelve' })
  await opener.evaluate((button) => button.scrollIntoView({ block: 'center' }))
  await opener.click()
  return page.getByRole('menuitem')
}

for (const [name, viewport] of Object.entries({
  desk: { width: 1280, height: 520 },
  phone: { width: 390, height: 664 },
}))
  test.describe(`in the window of a ${name}`, () => {
    test.use({ viewport, hasTouch: name === 'phone', isMobile: name === 'phone' })

    test('a long menu shows all that the window has room for', async ({ page }) => {
      const entries = await opensLongMenu(page)
      // A menu that ran over either edge would leave its first or last entry partly outside, which
      // a ratio of 1 does not accept.
      await expect(entries.first()).toBeInViewport({ ratio: 1 })
      await expect(entries.last()).toBeInViewport({ ratio: 1 })
    })
  })

test('an inline command list leaves the page where it is, and the zone list opens at the chosen zone', async ({
  page,
}) => {
  await page.goto('/__kit')
  await expect(page.locator('[cmdk-item][data-selected=true]')).toBeAttached()
  // Read only after an item is selected: by then a list that pulls the page towards its selection
  // would have moved it.
  expect(await page.evaluate(() => scrollY)).toBe(0)
  await page
    .getByRole('button', { name: /^Timezone:/ })
    .first()
    .click()
  const zones = page.getByRole('dialog')
  await expect.poll(() => zones.getByRole('option').count()).toBeGreaterThan(100)
  // Both marks must sit on one option, so the keyboard starts from the chosen zone and not from
  // the top of the list.
  await expect(zones.locator('[data-chosen][aria-selected=true]')).toBeInViewport({ ratio: 0.9 })
  await page.keyboard.press('End')
  await expect(zones.getByRole('option').last()).toBeInViewport()
})

test('a later toast does not cover an error', async ({ page }) => {
  await page.goto('/__kit')
  await page.getByRole('button', { name: 'Error', exact: true }).click()
  await page.getByRole('button', { name: 'Success', exact: true }).click()
  const boxOf = (type: string) => page.locator(`[data-sonner-toast][data-type=${type}]`).boundingBox()
  // Two toasts are apart when one begins where the other has ended, or lower. A success at y 520
  // with height 64 ends at 584, so an error at 600 is clear of it. A box that is null counts as
  // not apart, and the poll goes on.
  const areApart = async () => {
    const [error, success] = await Promise.all([boxOf('error'), boxOf('success')])
    return (
      !!error && !!success && (error.y >= success.y + success.height || success.y >= error.y + error.height)
    )
  }
  await expect.poll(areApart).toBe(true)
})

test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true })

  test('every dialog has its confirming button last', async ({ page }) => {
    await page.goto('/__kit')
    for (const [opener, cancel, confirm] of [
      ['A question', 'Keep it', 'Delete event'],
      ['A dialog with a form', 'Cancel', 'Send invite'],
    ]) {
      await page.getByRole('button', { name: opener }).tap()
      // A button without a box counts as 0, so a confirming button that cannot be seen fails the
      // comparison below.
      const topOf = async (name?: string) => (await page.getByRole('button', { name }).boundingBox())?.y ?? 0
      expect(await topOf(cancel)).toBeLessThan(await topOf(confirm))
      await page.keyboard.press('Escape')
      // The dialog must be gone before the next round, or it would lie over the next opener.
      await expect(page.getByRole('button', { name: cancel })).toHaveCount(0)
    }
  })

  test('a list opens inside a drawer, and a tap beside the drawer closes it', async ({ page }) => {
    await page.goto('/__kit')
    await page.getByRole('button', { name: 'A drawer' }).tap()
    const drawer = page.getByRole('dialog', { name: 'Share the stage' })
    await drawer.getByRole('combobox').tap()
    await page.getByRole('option', { name: 'Guest' }).tap()
    await expect(drawer.getByRole('combobox')).toHaveText('Guest')
    // Half of the 390 wide window and near its top, above the drawer.
    await page.touchscreen.tap(195, 100)
    await expect(drawer).toHaveCount(0)
  })
})
