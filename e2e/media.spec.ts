/*
 * Puts people in a room and judges by media counters that go on growing, so a tile that merely
 * stands there proves nothing. The meeting fixture probes each page before it enters, waits until
 * Hana and Gus receive each other, and hands both to the test. Tests then cut the network, let a
 * token run out or bring a second device, and call meet again to see that the flow came back.
 * Where a reload would hide a failure, a mark on the window shows that the page is still the same
 * one.
 */
import { countOpenMedia, countReceived, probeMedia } from './support/mediaProbe'
import { expect, test as base } from './support/test'
import type { Person } from './support/verbs/withVerbs'

const PATIENTLY = { timeout: 30_000 }

/** Hana and Gus in the demo room, each seeing and hearing the other. */
const test = base.extend<{ meeting: { hana: Person; gus: Person } }>({
  meeting: async ({ person }, provide) => {
    const hana = await person('Hana', { signedIn: true })
    const gus = await person('Gus')
    // The probe goes in before the page enters, and the tests below keep that order for the people
    // they add themselves.
    for (const one of [hana, gus]) {
      await probeMedia(one.page)
      await one.enters()
    }
    await meet(hana, gus)
    await provide({ hana, gus })
  },
})
test.setTimeout(120_000)

/** Picture and sound go on in both directions. */
async function meet(one: Person, other: Person) {
  for (const [viewer, seen] of [
    [one, other],
    [other, one],
  ] as const) {
    await viewer.sees(seen.name)
    // The baseline moves on with each poll, so pictures and sound must both grow between two
    // neighbouring polls. From 100 and 50, a reading of 100 and 60 is not enough, but 130 and 90
    // after that is. Should the counts start again from zero after a rejoin, the next poll
    // compares with the new low value instead of the old high one.
    let before = await countReceived(viewer.page)
    const isFlowing = async () => {
      const now = await countReceived(viewer.page)
      const hasGrown = now.pictures > before.pictures && now.sound > before.sound
      before = now
      return hasGrown
    }
    await expect.poll(isFlowing, { ...PATIENTLY, message: `${viewer.name} receives ${seen.name}` }).toBe(true)
  }
}

/** A mark that a reload would wipe. */
const markPage = (one: Person) => one.page.evaluate(() => Object.assign(window, { isSamePage: true }) && null)
const isSamePage = (one: Person) => one.page.evaluate(() => 'isSamePage' in window)
/**
 * Tests wait for this before they call meet again. Otherwise media still flowing from before the
 * cut would pass for a recovery.
 */
const isCutOff = (one: Person) =>
  expect.poll(async () => (await countOpenMedia(one.page)).connections, PATIENTLY).toBe(0)

test('a lost network comes back without a reload, after a short break and after a long one', async ({
  meeting: { hana, gus },
  platform,
}) => {
  await markPage(gus)
  await platform.fault({ switch: 'media.cut', seconds: 2 })
  await isCutOff(gus)
  await meet(hana, gus)

  // Longer than the network waits for anybody: the engine has to join again.
  await platform.fault({ switch: 'media.cut', seconds: 17 })
  await isCutOff(gus)
  // Read from Hana's page, the side that kept its network.
  await expect(hana.tileOf('Gus')).toContainText('Reconnecting', PATIENTLY)
  await meet(hana, gus)
  expect(await isSamePage(gus)).toBe(true)
})

test('newcomers see and hear the others while the network of somebody is gone, and that person afterwards', async ({
  meeting: { gus },
  person,
}) => {
  const [ben, dora] = await Promise.all([person('Ben'), person('Dora')])
  await ben.enters()
  // Ben is known to be in before Gus goes offline, and Dora enters after it, so she meets a room
  // in which one person is already unreachable.
  await ben.sees('Gus')
  await gus.context.setOffline(true)
  await probeMedia(dora.page)
  await dora.enters()
  for (const name of ['Hana', 'Ben']) await dora.sees(name)
  // Dora's page is fresh, so anything above zero is new sound, and Gus is still offline while it
  // arrives.
  await expect.poll(async () => (await countReceived(dora.page)).sound).toBeGreaterThan(0)
  await gus.context.setOffline(false)
  await dora.sees('Gus')
})

test('whoever works behind a network that lets no WebSocket through sees and hears the others', async ({
  person,
}) => {
  const [hana, gus] = await Promise.all([person('Hana', { signedIn: true }), person('Gus')])
  // Has to be registered before Gus enters, because an init script takes effect with the next page
  // load.
  await gus.context.addInitScript(() => {
    window.WebSocket = class {
      onerror = (_event: Event) => {}
      close = () => {}
      /**
       * The error comes a turn later, so that a handler assigned right after construction is in
       * place when it fires. The socket never opens.
       */
      constructor() {
        setTimeout(() => this.onerror(new Event('error')))
      }
    } as unknown as typeof WebSocket
  })
  for (const one of [hana, gus]) {
    await probeMedia(one.page)
    await one.enters()
  }
  await meet(hana, gus)
})

test('a token is renewed unnoticed, and one that runs out all the same costs a rejoin', async ({
  meeting: { hana, gus },
  platform,
}) => {
  await markPage(gus)
  const tokenRequest = () => gus.page.waitForResponse(/rtc-token/, PATIENTLY)
  // Starts to listen before the fault shortens the token, or a quick answer could slip by
  // unnoticed. The console wait further down does the same.
  const renewed = tokenRequest()
  await platform.fault({ switch: 'media.tokenLife', seconds: 3, times: 1 })
  await renewed
  await meet(hana, gus)

  // With renewal refused, the short token that follows has to run out, which the console line
  // confirms before meet looks for the rejoin.
  await platform.fault({ switch: 'media.renewToken', code: 'NETWORK_ERROR' })
  const ranOut = gus.page.waitForEvent('console', {
    ...PATIENTLY,
    predicate: (line) => line.text().includes('TOKEN_EXPIRE'),
  })
  await platform.fault({ switch: 'media.tokenLife', seconds: 2, times: 1 })
  await ranOut
  await meet(hana, gus)
  expect(await isSamePage(gus)).toBe(true)
})

test('a second device of the same account takes over, and the first lets go of everything', async ({
  meeting: { hana, gus },
  person,
}) => {
  const phone = await person('Hana', { signedIn: true })
  await probeMedia(phone.page)
  await phone.enters()
  await hana.isOnExitPage('opened-elsewhere')
  await meet(phone, gus)
  await expect(gus.tileOf('Hana')).toHaveCount(1)
  // Polled, because the first device may still be letting go when the exit page already shows. One
  // leftover track or audio context fails the test.
  await expect.poll(() => countOpenMedia(hana.page)).toEqual({ connections: 0, tracks: 0, audioContexts: 0 })
})
