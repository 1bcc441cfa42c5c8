/*
 * Measures a whiteboard that already holds many strokes: how soon a new one shows on another page,
 * and how long the drawing page's longest task is. `openFullBoard` fills the board over a socket
 * before any browser starts, and its host stays connected until the end. The delay is taken first,
 * without tracing; the tools are traced afterwards. Both parts move the real mouse through `drag`,
 * which takes positions as shares of the sheet.
 */
import { chromium, type Page } from 'playwright-core'
import { io } from 'socket.io-client'
import { WHITEBOARD_NAMESPACE } from '@protocol/whiteboard'
import { launchOptionsFor } from '../../e2e/support/people/equipment'
import { HOST } from '../../e2e/support/platform'
import { TestPage } from '../../local-platform/live/TestPage'
import { callPlatform } from '../../local-platform/startTestPlatform'
import { type Figure, medianOf } from './figures'
import { enter, traceTasks } from './measureStage'
import { withPlatform } from './withPlatform'

const STROKES = 2_000
const TRIES = 9

/** A wavy line of forty points, somewhere below the sheet's upper edge. */
function strokeNumber(number: number) {
  // Stroke 10 starts at x = 1370 % 780 = 590 and y = 140 + 610 % 420 = 330. With a wave of 20 up
  // or down, no point lies above 120, which leaves the strip at the top free for `measureDelay`.
  const [x, y] = [(number * 137) % 780, 140 + ((number * 61) % 420)]
  const points = Array.from({ length: 40 }, (_, step) => [
    x + step * 4,
    y + Math.round(20 * Math.sin(step / 3)),
  ])
  return { id: `stroke-${number}`, kind: 'ink', color: [56, 189, 248], size: 6, points }
}

/** A host without a browser opens an interactive board and fills it. */
async function openFullBoard(origin: string) {
  const call = callPlatform.bind(null, origin)
  const { token } = (await call('POST', '/api/auth/login', { body: HOST })).body
  const host = await new TestPage({ origin, call }, 'Hana', { token }).enter()
  const headers = { 'X-Halvo-Admission': host.grant ?? '' }
  const { uuid, roomToken } = (
    await call('POST', '/api/agora/whiteboard/create-room', { token, headers, body: {} })
  ).body
  const board = io(origin + WHITEBOARD_NAMESPACE, { transports: ['websocket'], forceNew: true })
  await board.emitWithAck('board:join', { uuid, roomToken })
  // Each stroke waits until the one before it is acknowledged, so the board is full before the
  // room hears of it.
  for (let number = 0; number < STROKES; number++)
    await board.emitWithAck('board:change', { put: strokeNumber(number) })
  host.tell('meeting-state:whiteboard-session', {
    session: { roomUUID: uuid, isOpen: true, interactive: true },
  })
  // The caller closes the host, because the board has to stay open while the pages are measured.
  return () => [board.disconnect(), host.close()]
}

async function drag(page: Page, from: [number, number], to: [number, number], steps: number) {
  const {
    x = 0,
    y = 0,
    width = 0,
    height = 0,
  } = (await page.locator('[data-whiteboard-sheet]').boundingBox()) ?? {}
  await page.mouse.move(x + from[0] * width, y + from[1] * height)
  await page.mouse.down()
  await page.mouse.move(x + to[0] * width, y + to[1] * height, { steps })
  await page.mouse.up()
}

/** Runs in a page: the time of the first frame with ink at a share of the sheet's width, near its upper edge. */
async function timeOfInk(canvas: HTMLCanvasElement, share: number) {
  // The sheet is drawn shifted, so that the wanted spot falls on the probe's first pixel: a share
  // of 0.3 on a canvas 1,000 wide moves it 300 to the left. Any opacity there counts as ink, so
  // the spot must be empty at the start.
  const probe = document.createElement('canvas').getContext('2d') as CanvasRenderingContext2D
  while (probe.getImageData(0, 0, 1, 1).data[3] === 0) {
    await new Promise(requestAnimationFrame)
    probe.drawImage(canvas, -Math.round(share * canvas.width), -Math.round(0.12 * canvas.height))
  }
  return Date.now()
}

async function measureDelay(drawer: Page, watcher: Page): Promise<number> {
  const delays: number[] = []
  for (let number = 1; number <= TRIES; number++) {
    // The shares run from 0.1 to 0.9 and each line reaches 0.02 to either side, so no try meets
    // the ink of another.
    const share = number / (TRIES + 1)
    // Not awaited yet: the watcher has to be looking before the line is drawn.
    const seen = watcher.locator('[data-whiteboard-sheet] canvas').evaluate(timeOfInk, share)
    // Clears the time of the last try and notes the first move with a pressed button. `??=` keeps
    // that first time, even though listeners of earlier tries also run.
    await drawer.evaluate(() => {
      delete document.body.dataset.drawnAt
      addEventListener('pointermove', ({ buttons }) => {
        if (buttons) document.body.dataset.drawnAt ??= String(Date.now())
      })
    })
    // One single step, so the move whose time is noted is the one that draws across the watched
    // spot. The height is the same 0.12 that `timeOfInk` looks at.
    await drag(drawer, [share - 0.02, 0.12], [share + 0.02, 0.12], 1)
    delays.push((await seen) - Number(await drawer.locator('body').getAttribute('data-drawn-at')))
  }
  return medianOf(delays)
}

export const measureWhiteboard = (): Promise<Figure[]> =>
  withPlatform({ seed: 'checks', demoHost: { password: HOST.password } }, async (origin) => {
    const closeHost = await openFullBoard(origin)
    const browser = await chromium.launch(launchOptionsFor('light'))
    try {
      const [drawer, watcher] = [await enter(browser, origin), await enter(browser, origin)]
      for (const page of [drawer, watcher]) await page.getByText('Editing enabled').waitFor()
      await drawer.waitForTimeout(2_000)
      const delay = await measureDelay(drawer, watcher)
      const tasks = await traceTasks(browser, drawer, async () => {
        // The tools follow the same path, so the eraser passes over what the pencil has just
        // drawn.
        for (const tool of ['Use pencil', 'Use eraser', 'Remove whole strokes and text boxes']) {
          await drawer.getByRole('button', { name: tool }).click()
          await drag(drawer, [0.1, 0.5], [0.4, 0.6], 40)
        }
        // Still inside the trace, so that work which follows the last stroke counts too.
        await drawer.waitForTimeout(2_000)
      })
      const board = `a board of ${STROKES} strokes`
      return [
        { what: `${board}: a new one is on another page`, measured: delay, aim: 100, unit: 'ms' },
        { what: `${board}: longest task while drawing`, measured: Math.max(...tasks), aim: 50, unit: 'ms' },
      ]
    } finally {
      await browser.close()
      closeHost()
    }
  })
