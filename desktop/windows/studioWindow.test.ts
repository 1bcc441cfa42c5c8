/*
 * Runs whole windows in a test shell and checks the strip's color and buttons, both kinds of full
 * screen, and the questions asked before a window closes or the app quits. A test sets up how a
 * page behaves and which button the person will press, then acts on the window or the strip, and
 * looks at the windows and questions that result. The strip and the page send their messages on
 * the same channels as in the app, so the tests also cover who may send what.
 */
import { expect, test } from 'vitest'
import { CHROME_ACTION_CHANNEL, CHROME_STATE_CHANNEL, TINT_REFRESH_CHANNEL } from '@protocol/desktopChannels'
import { startTestShell, type TestShell } from '../testing/startTestShell'

/** Pixels as the runtime gives them: blue, green, red, alpha. */
const row = (...runs: [pixels: number, color: string][]) =>
  Buffer.from(
    runs.flatMap(([pixels, color]) => {
      const [red = 0, green = 0, blue = 0] = Buffer.from(color, 'hex')
      return Array.from({ length: pixels }, () => [blue, green, red, 255]).flat()
    }),
  )

const stripState = (shell: TestShell) => shell.strip().webContents.lastReceived(CHROME_STATE_CHANNEL)

// The color with the most pixels wins, so a logo of 30 against 70 is ignored, and at 50 to 50 the
// left one counts. Close shades are averaged instead: f0 and f2 give f1.
test.each([
  ['a white page', row([100, 'ffffff']), '#ffffff', 'light'],
  ['a gray page', row([100, '808080']), '#808080', 'dark'],
  ['a page with a logo at its top edge', row([30, '6a1fbf'], [70, '020817']), '#020817', 'dark'],
  ['two equal halves: the left one', row([50, 'ff0000'], [50, '0000ff']), '#ff0000', 'dark'],
  ['a soft gradient', row([50, 'f0f0f0'], [50, 'f2f2f2']), '#f1f1f1', 'light'],
])('the strip takes the color of %s', async (_, topRow, tint, tone) => {
  const shell = await startTestShell()
  shell.page().topRow = topRow
  shell.tell(shell.page(), TINT_REFRESH_CHANNEL)
  // The first of the delayed samples is due after 80 ms.
  await shell.clock.pass(80)
  expect(stripState(shell)).toMatchObject({ tint, tone })
  expect(shell.strip().color).toBe(tint)
})

test('the strip gives way in both kinds of full screen, which end together', async () => {
  const shell = await startTestShell()
  const page = shell.page()
  const win = shell.window()
  // A hidden strip counts as zero height, whatever bounds the page has.
  const pageTop = () => (shell.strip().isVisible ? shell.appView().bounds.y : 0)
  expect(pageTop()).toBe(30)
  expect(shell.appView().bounds.height).toBe(win.getBounds().height - 30)

  page.emit('enter-html-full-screen')
  expect(pageTop()).toBe(0)
  page.emit('leave-html-full-screen')
  expect(pageTop()).toBe(30)

  win.setFullScreen(true)
  page.emit('enter-html-full-screen')
  // Forgets the scripts run so far, so that the one found below must come from leaving the
  // window's full screen.
  page.scripts.length = 0
  win.setFullScreen(false)
  await shell.clock.pass(0)
  expect(page.scripts.join()).toContain('exitFullscreen')
})

test('the buttons of the strip work on its window, and the page keeps the keyboard', async () => {
  const shell = await startTestShell()
  const press = (action: string) => shell.tell(shell.strip().webContents, CHROME_ACTION_CHANNEL, action)
  press('toggle-maximize')
  expect(stripState(shell)).toMatchObject({ maximized: true })
  press('toggle-maximize')
  expect(shell.window().isMaximized()).toBe(false)
  // Focus that lands on the strip has to go back to the page, which happens after the event and
  // thus needs the clock to move.
  shell.page().hasFocus = false
  shell.strip().webContents.emit('focus')
  await shell.clock.pass(0)
  expect(shell.page().hasFocus).toBe(true)
  press('minimize')
  expect(shell.window().isMinimized()).toBe(true)
  // Pages can't use the strip's buttons.
  shell.tell(shell.page(), CHROME_ACTION_CHANNEL, 'close')
  expect(shell.windows).toHaveLength(1)
  press('close')
  expect(shell.windows).toHaveLength(0)
})

/**
 * Positions in the question's list of buttons, where Leave comes first.
 */
const LEAVE = 0
const STAY = 1

test('a page with unsaved work is asked before its window closes', async () => {
  const shell = await startTestShell()
  shell.page().hasUnsavedWork = true
  shell.answer = STAY
  shell.window().close()
  expect(shell.questions).toMatchObject([{ message: 'Leave this page?', buttons: ['Leave', 'Stay'] }])
  expect(shell.windows).toHaveLength(1)
  shell.answer = LEAVE
  shell.window().close()
  expect(shell.windows).toHaveLength(0)
})

test('nobody loses a meeting to the close button or to quitting, unless they say so', async () => {
  const shell = await startTestShell()
  shell.setLive(true)
  shell.answer = STAY
  shell.tell(shell.strip().webContents, CHROME_ACTION_CHANNEL, 'close')
  await shell.run('quit')
  const detail = 'You are in a live session.'
  // The close button and the quit command each asked once, with the same detail.
  expect(shell.questions).toMatchObject([{ detail }, { detail }])
  expect(shell.windows).toHaveLength(1)
  shell.answer = LEAVE
  shell.window().close()
  expect(shell.windows).toHaveLength(0)
  // Closing the last window also ends the app here.
  expect(shell.app.hasQuit).toBe(true)
})

test('quitting goes from window to window until a page stays', async () => {
  const shell = await startTestShell()
  const second = shell.openFrom(shell.page(), 'halvo-studio://app/Studio')
  // Only the second page objects, so the first window closes without a question and the quit stops
  // at the second.
  if (second) second.hasUnsavedWork = true
  shell.answer = STAY
  await shell.run('quit')
  expect(shell.windows).toHaveLength(1)
  expect(shell.app.hasQuit).toBe(false)
  shell.answer = LEAVE
  shell.app.quit()
  expect(shell.app.hasQuit).toBe(true)
  // One question for each attempt to quit, both from the second page.
  expect(shell.questions).toHaveLength(2)
})

test('quitting asks once about a meeting, although another window closes meanwhile', async () => {
  const shell = await startTestShell()
  const studio = shell.openFrom(shell.page(), 'halvo-studio://app/Studio')
  shell.setLive(true, studio!)
  // Both pages finish closing with a delay, so the two closings overlap while the question is
  // answered.
  for (const page of [shell.page(), studio!]) page.closesLate = true
  shell.answer = LEAVE
  // The system closes all windows at once when somebody quits.
  shell.app.emit('before-quit')
  for (const win of shell.windows) win.close()
  // Polls, because the late closings end in their own time and not at a step of the test's clock.
  await expect.poll(() => shell.app.hasQuit).toBe(true)
  expect(shell.questions).toHaveLength(1)
})

test('a page that hangs can be closed at the second try; the one after it is asked again', async () => {
  const shell = await startTestShell()
  const next = shell.openFrom(shell.page(), 'halvo-studio://app/Studio')
  // A page that hangs doesn't answer the request to close, so the first try leaves both windows
  // open.
  shell.page().hangs = true
  shell.window().close()
  expect(shell.windows).toHaveLength(2)
  // Once the page is known to be unresponsive, the next try closes its window without waiting for
  // it.
  shell.page().emit('unresponsive')
  shell.window().close()
  expect(shell.windows).toHaveLength(1)

  // The mark of being unresponsive must not outlast the page: after a new load, the unsaved work
  // is asked about again, and the answer keeps the window open.
  next?.emit('unresponsive')
  await next?.loadURL('halvo-studio://app/Studio')
  if (next) next.hasUnsavedWork = true
  shell.answer = STAY
  shell.window().close()
  expect(shell.windows).toHaveLength(1)
})
