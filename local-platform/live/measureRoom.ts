/*
 * Times a room of fifty simulated pages against a platform started for this run. Entering is timed
 * first, then the chat is filled, and only then are layout changes timed, one after another so
 * that no two overlap. The result is three rows in milliseconds: the entry of the crowd, the
 * median change and the slowest one.
 */
import { PASSWORD, startTestPlatform } from '../startTestPlatform'
import { TestPage } from './TestPage'

const PEOPLE = 50
const CHANGES = 50

/** Says how long a change takes to reach everybody in a full room; server and pages share this machine. */
export async function measureRoom() {
  const platform = await startTestPlatform({ demoHost: { password: PASSWORD } })
  const pages: TestPage[] = []
  try {
    const host = new TestPage(platform, 'Host', { token: await platform.signIn() })
    pages.push(host)
    const startedAt = performance.now()
    await host.enter()
    const guests = Array.from({ length: PEOPLE - 1 }, (_, index) => new TestPage(platform, `Guest ${index}`))
    pages.push(...guests)
    await Promise.all(guests.map((guest) => guest.enter()))
    const everybodyInMs = Math.round(performance.now() - startedAt)

    // Fills the chat, because it is stored with each change before that goes out.
    for (let round = 0; round < 10; round += 1) {
      const said = pages.map((page) =>
        page.ask('meeting-state:chat-message', {
          message: { id: `${page.name}-${round}`, message: 'Some words. '.repeat(10) },
        }),
      )
      await Promise.all(said)
    }
    const times: number[] = []
    for (let change = 0; change < CHANGES; change += 1) times.push(await timeChange(host, pages, change))
    times.sort((a, b) => a - b)
    // Needs the sorted list. With 50 times, 0.5 gives floor(24.5) = 24, the 25th fastest, and 1
    // gives index 49, the slowest.
    const at = (share: number) => times[Math.floor(share * (times.length - 1))] ?? NaN
    return [
      { what: `${PEOPLE} people enter a room`, measured: everybodyInMs, unit: 'ms' },
      { what: 'a change reaches all of them', measured: at(0.5), unit: 'ms' },
      { what: 'the slowest change', measured: at(1), unit: 'ms' },
    ]
  } finally {
    for (const page of pages) page.close()
    await platform.stop()
  }
}

async function timeChange(host: TestPage, pages: TestPage[], change: number): Promise<number> {
  // Listens before the host tells: an event that came before its listener would be missed, and the
  // wait would never end.
  const heard = pages.map(
    ({ socket }) =>
      new Promise<void>((resolve) => socket.once('meeting-state:stage-layout-changed', () => resolve())),
  )
  const startedAt = performance.now()
  host.tell('meeting-state:stage-layout-set', { layoutId: change % 2 ? 'gallery' : 'focus' })
  await Promise.all(heard)
  return performance.now() - startedAt
}
