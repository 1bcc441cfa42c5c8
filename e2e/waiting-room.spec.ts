/*
 * Follows guests who ask to enter a room and write to its host while they wait. The first test
 * keeps one guest page open through a server restart and a reload by the host; the second refuses
 * a guest, who asks again. Both end with the guest inside, and both check that typed words survive
 * what goes wrong.
 */
import { expect, type Person, test } from './support/test'

test.use({ seed: 'checks' })
test.setTimeout(120_000)

const ROOM = 'lobby'

const linesOf = ({ page }: Person) =>
  page.getByRole('region', { name: 'Chat with the host' }).getByRole('listitem')
const composerOf = (guest: Person) => guest.field('Message to the host')

async function openChatWith(host: Person, name: string) {
  await host.opensPeople()
  await host.rowOf(name).getByRole('button', { name: 'Send message' }).click()
}

async function answer(host: Person, name: string, words: string) {
  await host.fills(`Message to ${name}`, words)
  await host.page.keyboard.press('Enter')
}

test('a guest comes early, talks with the host through two restarts, and is let in', async ({
  person,
  platform,
}) => {
  const [hana, gus] = await Promise.all([person('Hana', { signedIn: true }), person('Gus')])
  let loads = 0
  await gus.knocks(ROOM)
  // Listens only after `knocks()`, so the first load does not count. The zero at the end then
  // shows that neither the restart nor being let in reloaded the guest's page.
  gus.page.on('load', () => (loads += 1))
  await gus.reads("The host hasn't opened this session yet.")

  await hana.enters(ROOM)
  await expect(gus.text('The host will let you in soon')).toBeVisible({ timeout: 20_000 })
  await composerOf(gus).fill('I may be early')
  await composerOf(gus).press('Enter')
  await openChatWith(hana, 'Gus')
  await expect(hana.rowOf('Gus')).toContainText('I may be early')
  await answer(hana, 'Gus', 'Right in time')
  // A string has to equal the whole line, a pattern only a part of it, so the host's line may
  // carry more than the words.
  await expect(linesOf(gus)).toHaveText(['I may be early', /Right in time/])

  await test.step('the server starts anew while the guest writes', async () => {
    // Typed but not sent: the draft has to outlast the restart, and is sent further down.
    await composerOf(gus).fill('Shall I share')
    await platform.restart()
    await answer(hana, 'Gus', 'We had a hiccup')
    await expect(linesOf(gus)).toHaveText([/early/, /time/, /hiccup/], { timeout: 20_000 })
    await expect(composerOf(gus)).toHaveValue('Shall I share')
    await composerOf(gus).press('Enter')
    // Three lines from before and this one: a line lost or sent twice would change the count.
    await expect(linesOf(gus)).toHaveCount(4)
    await expect(composerOf(gus)).toHaveValue('')
  })

  await test.step('the host opens the page anew', async () => {
    await hana.page.reload()
    // There is no `joins()` here: after a reload the host has to get back inside without the
    // prejoin screen.
    await hana.isInside()
    await openChatWith(hana, 'Gus')
    await expect(hana.rowOf('Gus')).toContainText('Shall I share')
  })

  await hana.admits('Gus')
  await gus.sees('Hana')
  await hana.sees('Gus')
  expect(loads).toBe(0)
})

test('a refused guest reads why, and may ask again', async ({ person, platform }) => {
  const [hana, pia] = await Promise.all([person('Hana', { signedIn: true }), person('Pia')])
  await hana.enters(ROOM)
  await pia.knocks(ROOM)
  await pia.reads('The host will let you in soon')

  // Only the first message fails, and its text has to stay in the field. It is never sent again,
  // so the same words can show later that the draft also outlasts the refusal.
  await platform.fault({ on: 'waiting-room-chat-to-host', code: 'full', times: 1 })
  await composerOf(pia).fill('Please!')
  await composerOf(pia).press('Enter')
  await pia.reads("That message didn't send. Press send again.")
  await expect(composerOf(pia)).toHaveValue('Please!')

  await hana.opensPeople()
  await hana.rowOf('Pia').getByRole('button', { name: 'Deny', exact: true }).click()
  await pia.reads("You can't join right now")
  // The refused row has to be gone first, or `admits()` below could meet it instead of the new
  // request.
  await expect(hana.rowOf('Pia')).toHaveCount(0)

  await pia.presses('Ask to join again')
  await expect(composerOf(pia)).toHaveValue('Please!')
  await hana.admits('Pia')
  await pia.isInside()
})
