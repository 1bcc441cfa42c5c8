/*
 * Finds the longest task of a page while five animated cards enter, run and leave beside a full
 * stage of tiles. A crowd in a second browser supplies the other people, which keeps their work
 * apart from the traced page. Everyone is seated before the trace begins; within it, the host
 * shows the cards, spins the wheel and removes them, while guests vote in the poll.
 */
import { type Browser, chromium, type Page } from 'playwright-core'
import { Crowd } from '../../e2e/support/crowd/Crowd'
import { launchOptionsFor } from '../../e2e/support/people/equipment'
import { HOST } from '../../e2e/support/platform'
import type { TestPage } from '../../local-platform/live/TestPage'
import { callPlatform } from '../../local-platform/startTestPlatform'
import { DESIGNER_TEMPLATES } from '../../src/elements/editors/designer/rules/designerTemplates'
import type { Figure } from './figures'
import { enter, traceTasks } from './measureStage'
import { withPlatform } from './withPlatform'

const TILES = 9
const ZONES = {
  'poll-audience': 'right',
  'cta-offer': 'lower',
  'wheel-prizes': 'center',
  'timer-break': 'corner',
  'lead-guide': 'lower',
}
/**
 * The order of `ZONES` is the order in which the cards are shown. An id without a template adds no
 * card.
 */
const CARDS = Object.entries(ZONES).flatMap(([id, zone]) =>
  DESIGNER_TEMPLATES.filter((template) => template.id === id).map((template) => ({ ...template, zone })),
)

const pause = (ms: number) => new Promise((done) => setTimeout(done, ms))

/** Puts the five cards on stage, each while the one before still enters. */
async function showCards(host: TestPage, page: Page): Promise<void> {
  for (const [index, { id, type, content, design, zone }] of CARDS.entries()) {
    // The template's design is spread first, so that the motion, zone and start time set here win.
    const data = {
      ...content,
      design: { ...design, v: 2, motion: 'showstopper', zone, startedAt: Date.now() },
    }
    await host.ask('meeting-state:element-add', { stageScope: '', element: { id, type, data } })
    // Earlier cards stay on stage, so the card at `index` is the one just added.
    await page.locator('.hve-wrap').nth(index).waitFor({ state: 'attached' })
    await pause(500)
  }
}

async function measureCards(origin: string, browser: Browser, crowdBrowser: Browser): Promise<Figure[]> {
  const crowd = await Crowd.gather(await crowdBrowser.newPage({ permissions: ['camera'] }), origin)
  const login = await callPlatform(origin, 'POST', '/api/auth/login', { body: HOST })
  const host = await crowd.seatHost(login.body.token)
  const page = await enter(browser, origin)
  // Seven guests, the host and the measured page make nine.
  await crowd.growTo(TILES - 2)
  // Lets the work of people joining die down before the trace.
  await pause(4_000)

  const tasks = await traceTasks(browser, page, async () => {
    await showCards(host, page)
    // 2070 degrees are five full turns and 270 more, spread over 5 s.
    const _spinState = {
      spinId: 'bench',
      winnerIndex: 1,
      startRotation: 0,
      targetRotation: 2070,
      durationSeconds: 5,
    }
    host.tell('meeting-state:element-runtime', { elementId: 'wheel-prizes', data: { _spinState } })
    // Seven votes, 700 ms apart, take about 4.9 s, so the poll changes while the wheel is still
    // turning.
    for (let guest = 0; guest < TILES - 2; guest += 1) {
      await crowd
        .guest(guest)
        .ask('meeting-state:poll-vote', { elementId: 'poll-audience', optionIndices: [guest % 4] })
      await pause(700)
    }
    // Removed inside the trace, so that the work of leaving counts as well.
    for (const { id } of CARDS)
      await host.ask('meeting-state:element-remove', { stageScope: '', elementId: id })
    await page.locator('.hve-root').waitFor({ state: 'detached' })
  })
  const longest = Math.round(Math.max(...tasks))
  return [
    { what: `five live cards beside ${TILES} tiles: longest task`, measured: longest, aim: 50, unit: 'ms' },
  ]
}

/** Measures the work of a page that shows five animated cards. */
export const measureLiveCards = (): Promise<Figure[]> =>
  withPlatform({ demoHost: { password: HOST.password } }, async (origin) => {
    const [browser, crowdBrowser] = await Promise.all([
      chromium.launch(launchOptionsFor('full')),
      chromium.launch(launchOptionsFor('light')),
    ])
    try {
      return await measureCards(origin, browser, crowdBrowser)
    } finally {
      await Promise.all([browser.close(), crowdBrowser.close()])
    }
  })
