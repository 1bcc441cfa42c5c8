/*
 * Drives security checks through a test shell: the app's page asks on one channel, and the check's
 * own page reports back on another. A check ends with a token or with an empty string, while a
 * malformed or duplicate request is rejected instead. The tests move the shell's clock by hand, so
 * limits of 45 seconds and three minutes pass without real waiting.
 */
import { expect, test } from 'vitest'
import { CANCEL_CHANNEL, REPORT_CHANNEL, SOLVE_CHANNEL, STATE_CHANNEL } from '@protocol/desktopChannels'
import { settle } from '../testing/MovableClock'
import { startTestShell, type TestShell } from '../testing/startTestShell'

const REQUEST = { id: 1, siteKey: 'site_Key-1', action: 'login', theme: 'dark' }

/** Starts a check; its window is the last one, its page hidden behind it. */
function solve(shell: TestShell, request: object = REQUEST) {
  // The answer is kept as a promise, because the test still has to act before it can settle. The
  // window is read right after, without an await, so it must already be open when `ask` returns.
  const token = shell.ask(shell.page(), SOLVE_CHANNEL, request)
  const win = shell.window(shell.windows.length - 1)
  const page = shell.appView(shell.windows.length - 1).webContents
  const report = (type: string, value = '') => shell.tell(page, REPORT_CHANNEL, type, value)
  return { token, win, page, report }
}

test('a check that needs nobody gives its token without ever showing', async () => {
  const shell = await startTestShell()
  const { token, win, page, report } = solve(shell)
  expect(page.baseUrl).toBe('https://app.halvo.example/desktop-security-check')
  report('token', 'proof')
  expect(await token).toBe('proof')
  expect(win.isDestroyed()).toBe(true)
  // No state ever reached the asking page, so a check that stays hidden also stays unannounced.
  expect(shell.page().lastReceived(STATE_CHANNEL)).toBeUndefined()
})

test('a check that wants a click shows over the window that asked, and waits three minutes', async () => {
  const shell = await startTestShell()
  shell.window().setBounds({ x: 100, y: 200, width: 1000, height: 80 })
  const { token, win, report } = solve(shell)
  // One second short of the 45 that end a check from which nothing is heard.
  await shell.clock.pass(44_000)
  expect(win.isVisible()).toBe(false)
  report('interactive')
  expect(win.isVisible()).toBe(true)
  // The parent window is lower than the check, so the check is placed at its top edge.
  expect(win.getBounds()).toMatchObject({ x: 430, y: 200 })
  // The three minutes count from the first report: 170 seconds, a second report, then 10 more make
  // 180. If the second report restarted the wait, the token would still be pending at the end.
  await shell.clock.pass(170_000)
  report('interactive')
  expect(win.isDestroyed()).toBe(false)
  await shell.clock.pass(10_000)
  expect(await token).toBe('')
})

test.each<[string, (shell: TestShell, check: ReturnType<typeof solve>) => unknown]>([
  ['nothing happens for 45 seconds', (shell) => shell.clock.pass(45_000)],
  ['the person closes it', (_, { win }) => win.close()],
  ['the form gives up', (shell) => shell.tell(shell.page(), CANCEL_CHANNEL, 1)],
  ['the asking page leaves', (shell) => shell.page().loadURL('halvo-studio://app/x')],
  ['the asking window closes', (shell) => shell.window().close()],
  ['the check page crashes', (_, { page }) => page.crash()],
  ['the service fails', (_, { report }) => report('error')],
  ['the token is empty', (_, { report }) => report('token')],
  ['the token is too long', (_, { report }) => report('token', 'x'.repeat(2049))],
])('there is no token when %s', async (_, end) => {
  const shell = await startTestShell()
  const check = solve(shell)
  // Some endings return a promise, such as passing time or loading a page, and others act at once;
  // awaiting covers both.
  await end(shell, check)
  expect(await check.token).toBe('')
  expect(check.win.isDestroyed()).toBe(true)
})

test.each([{ id: 1.5 }, { id: undefined }, { siteKey: 'a b' }, { action: 'Login' }, { action: '' }])(
  'a request with %j is refused',
  async (change) => {
    const shell = await startTestShell()
    // The change is spread last, so `id: undefined` overwrites the valid 1 instead of leaving it
    // in place.
    const answer = shell.ask(shell.page(), SOLVE_CHANNEL, { ...REQUEST, ...change })
    await expect(answer).rejects.toThrow('This security check cannot run.')
    expect(shell.windows).toHaveLength(1)
  },
)

test('one page runs one check under one number at a time', async () => {
  const shell = await startTestShell()
  const { report } = solve(shell)
  await expect(shell.ask(shell.page(), SOLVE_CHANNEL, REQUEST)).rejects.toThrow('already running')
  report('token', 'proof')
  // Lets the promise steps of the finished check run before number 1 is used again.
  await settle()
  const again = solve(shell)
  again.report('token', 'second')
  expect(await again.token).toBe('second')
})

test('the check page may do nothing, and its links open in the browser', async () => {
  const shell = await startTestShell()
  const { page } = solve(shell)
  const session = shell.session('halvo-security-check')
  expect(session.isAllowed('media', 'halvo-studio://app')).toBe(false)
  expect(session.grants(page, 'notifications')).toBe(false)
  expect(page.follow('https://example.com/')).toBe(false)
  expect(page.open('https://example.com/privacy').action).toBe('deny')
  expect(page.open('http://example.com/').action).toBe('deny')
  // The followed link and the plain http address are both absent, so neither was passed on to the
  // browser.
  expect(shell.opened).toEqual(['https://example.com/privacy'])
})
