/*
 * Takes three browsers through one room while the link to the server breaks in different ways, and
 * checks after each break that nobody has fallen behind. `said` collects the messages in the order
 * of sending, and expectInStep holds each page against that list. A counter of page loads runs
 * alongside, so a page that recovers by reloading itself fails the test at the end.
 */
import { expect, type Person, test } from './support/test'

const AWAY_MS = 20_000

/** Checks that everybody sees the others, and that each message appears exactly once for all. */
async function expectInStep(people: readonly Person[], said: readonly string[]) {
  for (const one of people) {
    for (const words of said) await one.readsInChat(words)
    // Finding each text would still pass if a message were shown twice. The exact total catches
    // that: with three messages said, a fourth entry fails.
    await expect(one.page.locator('[data-chat-message]')).toHaveCount(said.length)
    // A message written while the link was down may wait for the reconnection, hence the longer
    // limit.
    await expect(one.text('Sending…')).toHaveCount(0, { timeout: 30_000 })
    for (const other of people) await one.sees(other.name)
  }
}

test('three people stay in one room over lost and closed connections and a restart of the server', async ({
  person,
  platform,
}) => {
  test.setTimeout(180_000)
  const people = await Promise.all([person('Hana', { signedIn: true }), person('Ben'), person('Cleo')])
  const [hana, ben, cleo] = people
  let loads = 0
  for (const one of people) {
    await one.enters()
    await one.opensTab('Chat')
    // Attached after entering, so the first load is not counted and the expected total stays 0.
    one.page.on('load', () => (loads += 1))
  }
  const said: string[] = []
  const say = async (one: Person, words: string) => {
    said.push(words)
    await one.says(words)
  }
  await say(hana, 'Good morning')
  await expectInStep(people, said)

  await test.step('one of them is cut off for 20 seconds', async () => {
    // Cleo goes offline before the connections are closed. In the other order she could simply
    // reconnect, as Hana and Ben can.
    await cleo.context.setOffline(true)
    await platform.fault({ switch: 'room.close', abrupt: true })
    await say(cleo, 'Written without a link')
    await say(ben, 'Cleo is away')
    await cleo.page.waitForTimeout(AWAY_MS)
    await cleo.context.setOffline(false)
    await expectInStep(people, said)
  })

  await test.step('the server closes all connections', async () => {
    await platform.fault({ switch: 'room.close' })
    await say(hana, 'Still there?')
    await expectInStep(people, said)
  })

  await test.step('the server starts anew', async () => {
    // The message starts together with the restart, so it may be sent while no server is there to
    // take it.
    await Promise.all([platform.restart(), say(ben, 'What was that?')])
    await expectInStep(people, said)
  })

  await test.step('the host still runs the room', async () => {
    await hana.actsOnMessage('What was that?', 'Feature message')
    for (const guest of [ben, cleo])
      await expect(guest.page.getByTestId('featured-comment')).toContainText('What was that?')
  })
  expect(loads).toBe(0)

  await test.step('whoever leaves is gone at once', async () => {
    await cleo.leaves()
    for (const one of [hana, ben]) await one.doesNotSee('Cleo')
  })
})
