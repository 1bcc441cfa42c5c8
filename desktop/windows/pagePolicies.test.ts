/*
 * Drives a test shell through the rules for its pages: which addresses leave the app, how many
 * windows a page may open, and what appears when a page fails. Each test starts its own shell, and
 * time passes only through the shell's clock, so the limits can be checked to the millisecond.
 */
import { expect, test } from 'vitest'
import { CHROME_STATE_CHANNEL } from '@protocol/desktopChannels'
import { startTestShell, type TestShell } from '../testing/startTestShell'

const START = 'halvo-studio://app/'

test.each([
  ['https://example.com/help', true],
  ['mailto:host@example.com', true],
  ['tel:+123', true],
  ['ftp://example.com/file', false],
  ['file:///etc/passwd', false],
  ['javascript:alert(1)', false],
  ['data:text/html,hello', false],
  ['halvo-studio://other/', false],
  ['vscode://run', false],
])('%s leaves the app through the system or not at all', async (address, isOpened) => {
  const shell = await startTestShell()
  expect(shell.openFrom(shell.page(), address)).toBeNull()
  expect(shell.page().follow(address)).toBe(false)
  // An opened address appears twice, once from the attempt to open a window and once from the
  // followed link.
  expect(shell.opened).toEqual(isOpened ? [address, address] : [])
  expect(shell.windows).toHaveLength(1)
  expect(shell.page().getURL()).toBe(START)
})

test('no server sends the app to another site; embedded pages go where they like', async () => {
  const shell = await startTestShell()
  const page = shell.page()
  expect(page.redirect('https://example.com/')).toBe(false)
  // The second argument marks the redirect as one in an embedded frame.
  expect(page.redirect('https://example.com/', false)).toBe(true)
  expect(page.redirect('halvo-studio://app/Login')).toBe(true)
  expect(shell.opened).toEqual(['https://example.com/'])
})

test('a site that is shown in a meeting opens few windows by itself, and one for each press', async () => {
  const shell = await startTestShell()
  const open = (times: number) => {
    const before = shell.opened.length
    for (let count = 0; count < times; count += 1) shell.openFrom(shell.page(), 'https://example.com/')
    return shell.opened.length - before
  }
  // No press came before, so only the three free openings succeed.
  expect(open(50)).toBe(3)
  shell.page().click()
  // The click allows one opening, and the free ones are still used up.
  expect(open(50)).toBe(1)
  shell.page().press('Enter')
  expect(open(50)).toBe(1)
  shell.page().press('a')
  await shell.clock.pass(10_000)
  // The letter key doesn't count as a press, and after 10 of 60 seconds the free openings haven't
  // come back.
  expect(open(50)).toBe(0)
  await shell.clock.pass(50_000)
  // Exactly 60 seconds have now passed since the three openings, and the limit counts only those
  // less than 60 seconds old.
  expect(open(50)).toBe(3)
})

test('an app page opens in a window of its own, which outlives its opener', async () => {
  const shell = await startTestShell()
  shell.page().hasUnsavedWork = false
  const second = shell.openFrom(shell.page(), 'halvo-studio://app/Studio')
  expect(second?.getURL()).toBe('halvo-studio://app/Studio')
  // The second window has a strip of its own, which has already received its state.
  expect(shell.strip(1).webContents.lastReceived(CHROME_STATE_CHANNEL)).toBeDefined()
  shell.window(0).close()
  expect(shell.windows).toHaveLength(1)
  expect(second?.isDestroyed()).toBe(false)
})

function errorPage(shell: TestShell): string {
  const address = shell.page().getURL()
  expect(address).toMatch(/^data:text\/html/)
  return decodeURIComponent(address)
}

test('a page that cannot load says why and offers the way back', async () => {
  const shell = await startTestShell()
  const page = shell.page()
  // An aborted load isn't a failure, so the window keeps its address.
  page.failure = { code: -3, description: 'ERR_ABORTED' }
  page.reload()
  expect(page.getURL()).toBe(START)
  page.failure = { code: -105, description: 'ERR_<NAME>' }
  page.follow('halvo-studio://app/Dashboard')
  // Lets the zero delay run out that ends the permission for data addresses; the refusal checked
  // below depends on it.
  await shell.clock.pass(0)
  expect(errorPage(shell)).toContain('<h1>Halvo Studio could not load</h1>')
  expect(errorPage(shell)).toContain('ERR_&lt;NAME&gt; (-105)')
  // The way back is the address the window was created with, not the Dashboard address that
  // failed.
  expect(errorPage(shell)).toContain(`location.href = "${START}"`)
  page.failure = null
  expect(page.follow('data:text/html,anything')).toBe(false)
  expect(page.follow(START)).toBe(true)
})

test('no address can end the script of the error page', async () => {
  const address = 'halvo-studio://app/?</script><script>alert(1)</script>'
  const shell = await startTestShell()
  const page = shell.openFrom(shell.page(), address)
  page?.crash('oom')
  const html = decodeURIComponent(page?.getURL() ?? '')
  expect(html).toContain('The app renderer exited with reason: oom.')
  // The one match is the page's own script; the tag in the address has its opening bracket written
  // as an escape.
  expect(html.match(/<script>/g)).toHaveLength(1)
})

test('a window shows itself after a while even when its page does not come', async () => {
  const shell = await startTestShell()
  const page = shell.openFrom(shell.page(), 'halvo-studio://app/slow')
  expect(page).not.toBeNull()
  // Calls the window-open handler directly, to get hold of its createWindow function.
  const { createWindow } = shell.page().open('halvo-studio://app/slower') as {
    createWindow: (o: object) => unknown
  }
  // Hands over a page that has already been loaded, so no finished load follows and just the timer
  // can show the third window.
  createWindow({ webContents: page })
  expect(shell.window(2).isVisible()).toBe(false)
  await shell.clock.pass(8000)
  expect(shell.window(2).isVisible()).toBe(true)
})
