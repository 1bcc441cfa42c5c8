/*
 * Fills a room with 300 people and 500 messages, then measures in a real browser page what typing
 * and one new message cost. `fillRoom` must finish first, because the page then scrolls back until
 * each of those messages has a card. `countTouchedCards` wraps the work to count changed cards,
 * while `spent` adds up the time of the tasks traced during it. The `people` array belongs to the
 * caller, which closes everyone in it.
 */
import { chromium, type Browser, type Page } from 'playwright-core'
import { launchOptionsFor } from '../../e2e/support/people/equipment'
import { HOST } from '../../e2e/support/platform'
import { TestPage } from '../../local-platform/live/TestPage'
import { callPlatform, type TestPlatform } from '../../local-platform/startTestPlatform'
import type { Figure } from './figures'
import { enter, traceTasks } from './measureStage'
import { withPlatform } from './withPlatform'

const PEOPLE = 300
const MESSAGES = 500
const TYPED = 'Thanks @Person 12 for the answer'
const CARD = '[data-chat-message]'

const say = (page: TestPage | undefined, id: number) =>
  page?.ask('meeting-state:chat-message', {
    message: { id: `m${id}`, message: `Message number ${id}, of a usual length` },
  })

async function fillRoom(origin: string, people: TestPage[]) {
  const call: TestPlatform['call'] = (...request) => callPlatform(origin, ...request)
  const { token } = (await call('POST', '/api/auth/login', { body: HOST })).body
  // Stops at 299, because the browser page that enters later is the 300th person. Person 0 signs
  // in with the host's token and the rest join without one.
  while (people.length < PEOPLE - 1)
    people.push(
      await new TestPage(
        { origin, call },
        `Person ${people.length}`,
        people.length === 0 ? { token } : {},
      ).enter(),
    )
  // Each message is awaited before the next, and the senders take turns: message 299 comes from
  // person 0 again.
  for (let id = 0; id < MESSAGES; id += 1) await say(people[id % people.length], id)
}

/** How many cards are added or changed in the page while `during` runs. */
async function countTouchedCards(page: Page, during: () => Promise<unknown>): Promise<number> {
  // The handle keeps the set inside the page, where the observer goes on filling it during the
  // work. The set counts a card once, however often it changes.
  const touched = await page.getByRole('log', { name: 'Chat messages' }).evaluateHandle((log, card) => {
    const cards = new Set<Element>()
    new MutationObserver((changes) => {
      for (const node of changes.flatMap(({ target, addedNodes }) => [target, ...addedNodes])) {
        // Text nodes have no `closest`, so the search starts from their parent.
        const changed = (node instanceof Element ? node : node.parentElement)?.closest(card)
        if (changed) cards.add(changed)
      }
    }).observe(log, { subtree: true, childList: true, attributes: true, characterData: true })
    return cards
  }, CARD)
  await during()
  return touched.evaluate((cards) => cards.size)
}

async function measureFullChat(browser: Browser, origin: string, people: TestPage[]): Promise<Figure[]> {
  await fillRoom(origin, people)
  const page = await enter(browser, origin)
  await page.getByRole('button', { name: /^Chat/ }).click()
  // Showing the first card brings in older messages, until all 500 are in the page.
  while ((await page.locator(CARD).count()) < MESSAGES)
    await page.locator(CARD).first().scrollIntoViewIfNeeded()
  await page.getByRole('button', { name: 'Latest messages' }).click()
  await page.getByRole('textbox', { name: 'Message', exact: true }).focus()
  const spent = async (during: () => Promise<void>) =>
    (await traceTasks(browser, page, during)).reduce((total, ms) => total + ms, 0)
  let [typingMs, tookMs] = [0, 0]
  const byKeys = await countTouchedCards(page, async () => {
    typingMs = await spent(async () => {
      const startedAt = performance.now()
      await page.keyboard.type(TYPED, { delay: 40 })
      tookMs = performance.now() - startedAt
    })
  })
  // Subtracts the time that the stage and the camera need without typing.
  const idleMs = await spent(() => page.waitForTimeout(tookMs))
  const byMessage = await countTouchedCards(page, async () => {
    await say(people[0], MESSAGES)
    await page.getByText(`Message number ${MESSAGES},`).waitFor()
  })
  // The text has 32 characters, so 400 ms of tasks while typing and 80 ms at idle would give 10 ms
  // a key.
  const keyMs = (typingMs - idleMs) / TYPED.length
  const room = `${MESSAGES} messages, ${PEOPLE} people`
  return [
    { what: `${room}: a key press in the chat`, measured: keyMs, aim: 16, unit: 'ms' },
    { what: `${room}: redrawn by typing`, measured: byKeys, aim: 0, unit: 'messages' },
    { what: `${room}: redrawn by a new message`, measured: byMessage, aim: 1, unit: 'messages' },
  ]
}

/** Says what typing costs in the chat of a full room. */
export const measureChat = (): Promise<Figure[]> =>
  withPlatform({ demoHost: { password: HOST.password } }, async (origin) => {
    const browser = await chromium.launch(launchOptionsFor('light'))
    // Filled in place, so that people who entered before a failure are closed too.
    const people: TestPage[] = []
    try {
      return await measureFullChat(browser, origin, people)
    } finally {
      for (const person of people) person.close()
      await browser.close()
    }
  })
