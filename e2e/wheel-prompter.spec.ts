/*
 * Takes a host and a second person through three elements, a prize wheel, a leaderboard and a
 * teleprompter, and compares what their pages show. The host creates the element in a dialog,
 * which `finishes` saves and closes, and puts it to use. Only then does the second person enter,
 * so their page must catch up with a state that it did not see arise. Later steps change the
 * element from the host's page and expect the other page to follow without a reload.
 */
import { expect, type Person, test } from './support/test'

test.use({ settings: { ENABLED_FEATURES: 'TOKEN_REWARDS' } })
test.slow()

/** Goes on to an editor's last step and saves there. */
async function finishes(host: Person, save = 'Create') {
  const editor = host.page.getByRole('dialog')
  const next = editor.getByRole('button', { name: 'Next', exact: true })
  // The number of steps differs between elements, so this presses Next until the button is gone.
  // `isVisible` answers at once, so a dialog that is already on its last step goes straight to
  // saving.
  while (await next.isVisible()) await next.click()
  await editor.getByRole('button', { name: save, exact: true }).click()
  await expect(editor).toHaveCount(0)
}

/** The label of the slice that lies under the wheel's pointer. */
const underPointer = ({ page }: Person) =>
  page.locator('.spin-wheel-disc').evaluate((disc) => {
    // Measures the parent, because a rotation of the disc would change the disc's own bounding
    // box.
    const { x, y, width, height } = disc.parentElement!.getBoundingClientRect()
    // Half way across and a fifth of the way down: in a box of 300 by 300 at (100, 50) that is
    // (250, 110). The list holds all elements at that point, so something drawn above the slice
    // does not hide it.
    const hits = document.elementsFromPoint(x + width / 2, y + height / 5)
    return hits.find((hit) => hit.matches('.spin-wheel-slice path'))?.parentElement?.textContent
  })

test('a wheel stops on the same prize for its host and for a guest who comes late', async ({ person }) => {
  const [hana, gus] = await Promise.all([person('Hana', { signedIn: true }), person('Gus')])
  const winner = ({ page }: Person) => page.locator('.spin-wheel-winner')
  await hana.enters()
  await hana.startsElement('Spin Wheel')
  await hana.presses('Use the classic editor')
  await expect(hana.button('Next')).toBeDisabled()
  await hana.fills('Spin Wheel Name', 'Prizes')
  await hana.presses(/^Discount/)
  await finishes(hana)
  await hana.editsElement('Prizes')
  await hana.presses('Next')
  await hana.fills('Reward label 1', 'Half price')
  await finishes(hana, 'Save Changes')
  await hana.putsOnStage('Prizes')
  await hana.presses('Spin the wheel')

  await gus.enters()
  const prize = (await winner(hana).textContent())!
  await expect(winner(gus)).toHaveText(prize)
  // The prize that is named and the slice that is drawn under the pointer must agree, and on both
  // pages.
  expect(await Promise.all([hana, gus].map(underPointer))).toEqual([prize, prize])
  await expect(gus.page.getByRole('img', { name: /^Half price, Free shipping/ })).toBeVisible()
  await expect(gus.button(/^Spin/)).toHaveCount(0)

  const code = gus.page.locator('.spin-wheel code')
  await expect(code).toHaveCount(0)
  await hana.presses('Announce result')
  await expect(code).toBeVisible()
  await hana.presses('Spin again')
  // Both pages must be seen spinning first, or the next line could compare the winners of the
  // previous round.
  await Promise.all([hana.reads('Spinning…'), gus.reads('Spinning…')])
  await expect(winner(gus)).toHaveText((await winner(hana).textContent())!)
  await gus.reads('Waiting for the host to confirm')
})

test('a leaderboard is filled by hand, and then read from an address', async ({ person }) => {
  const [hana, gus] = await Promise.all([person('Hana', { signedIn: true }), person('Gus')])
  const rows = gus.page.getByRole('region', { name: 'Leaderboard' }).getByRole('listitem')
  const json = [{ name: 'Ines', score: 1 }]
  // Either page may ask for the scores, so both get the answer from here. The header lets a page
  // from another origin read it.
  for (const { page } of [hana, gus])
    await page.route('https://scores.example.com/**', (route) =>
      route.fulfill({ json, headers: { 'Access-Control-Allow-Origin': '*' } }),
    )
  await hana.enters()
  await hana.startsElement('Leaderboard')
  await hana.fills('Element Name', 'Quiz')
  await expect(hana.button('Next')).toBeDisabled()
  await hana.presses('Add Entry')
  await hana.fills('Name', 'Maya')
  await hana.fills('Score', '4200')
  await finishes(hana)
  await hana.putsOnStage('Quiz')
  await gus.enters()
  await expect(rows).toHaveText([/Maya4,200 points#1/])

  await hana.editsElement('Quiz')
  await hana.presses(/^API Endpoint/)
  await hana.fills('API URL', 'https://scores.example.com/top')
  await finishes(hana, 'Save Changes')
  // A list with one pattern demands exactly one row, so Maya's entry must be gone as well.
  await expect(rows).toHaveText([/Ines1 point#1/])
  await hana.presses('Close the leaderboard')
  await expect(rows).toHaveCount(0)
})

/** Runs in the page: a recognizer that hears what the test says. */
function installRecognizer() {
  class Recognizer {
    onstart?: () => void
    onresult?: (event: object) => void
    start() {
      // Starting binds `say` to this recognizer, so it exists only once the page has begun to
      // listen.
      Object.assign(window, { say: (transcript: string) => this.onresult?.({ results: [[{ transcript }]] }) })
      this.onstart?.()
    }
    stop() {}
  }
  Object.assign(window, { SpeechRecognition: Recognizer })
}
declare const say: (words: string) => void

test('a prompter starts with its reader’s voice, and is shared with co-hosts only', async ({ person }) => {
  const [hana, cleo] = await Promise.all([person('Hana', { signedIn: true }), person('Cleo')])
  const script = ({ page }: Person) => page.getByRole('document', { name: 'Script' })
  // Init scripts run when a page loads, so this must come before Hana enters.
  await hana.page.addInitScript(installRecognizer)
  await hana.enters()
  await hana.startsElement('Prompter')
  await hana.page.getByRole('tab', { name: 'Import a file' }).click()
  const buffer = Buffer.from('Welcome to the show.\r\n'.repeat(40))
  await hana.page
    .getByRole('dialog')
    .locator('input[type=file]')
    .setInputFiles({ name: 'opening.final.txt', mimeType: 'text/plain', buffer })
  // Only the last extension is dropped: `opening.final.txt` becomes `opening.final`.
  await expect(hana.field('Element Name')).toHaveValue('opening.final')
  await finishes(hana)
  await hana.picksForElement('opening.final', 'Open Teleprompter')
  await hana.presses('Voice pacing')
  await hana.reads('Start speaking to begin')
  await hana.page.evaluate(() => say('Welcome to the show'))
  await hana.reads(/\d+ words a minute/)
  await expect.poll(() => script(hana).evaluate(({ scrollTop }) => scrollTop)).toBeGreaterThan(10)

  await cleo.enters()
  await expect(script(cleo)).toHaveCount(0)
  await hana.actsOn('Cleo', 'Make co-host')
  await expect(script(cleo)).toContainText('Welcome to the show.')
  await hana.editsElement('opening.final')
  await hana.page.getByRole('textbox', { name: 'Script' }).fill('Good evening.')
  await finishes(hana, 'Save Changes')
  await expect(script(cleo)).toHaveText('Good evening.')
  // Hana may be reading from it.
  await cleo.presses('Close the teleprompter')
  await expect(script(cleo)).toHaveCount(0)
  await expect(script(hana)).toHaveText('Good evening.')
  await hana.presses('Close the teleprompter')
  await expect(script(hana)).toHaveCount(0)
})
