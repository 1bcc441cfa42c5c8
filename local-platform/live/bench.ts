import { PASSWORD, startTestPlatform } from '../startTestPlatform'
import { TestPage } from './TestPage'

const CHANGES = 50

export interface RoomMeasurement {
  people: number
  /** From the first request at the door until everybody is in. */
  everybodyInMs: number
  /** From the press of one person until the last of all pages has heard of it. */
  changeReachesAllMs: { median: number; slowest: number }
}

/** How long a change takes to reach everybody in a full room; server and pages share this machine. */
export async function measureRoom({ people }: { people: number }): Promise<RoomMeasurement> {
  const platform = await startTestPlatform({ demoHost: { password: PASSWORD } })
  const pages: TestPage[] = []
  try {
    const host = new TestPage(platform, 'Host', { token: await platform.signIn() })
    pages.push(host)
    const startedAt = performance.now()
    await host.enter()
    const guests = Array.from({ length: people - 1 }, (_, index) => new TestPage(platform, `Guest ${index}`))
    pages.push(...guests)
    await Promise.all(guests.map((guest) => guest.enter()))
    const everybodyInMs = performance.now() - startedAt

    const times: number[] = []
    for (let change = 0; change < CHANGES; change += 1) times.push(await timeChange(host, pages, change))
    times.sort((a, b) => a - b)
    const at = (share: number) => round(times[Math.floor(share * (times.length - 1))] ?? 0)
    return {
      people,
      everybodyInMs: Math.round(everybodyInMs),
      changeReachesAllMs: { median: at(0.5), slowest: at(1) },
    }
  } finally {
    for (const page of pages) page.close()
    await platform.stop()
  }
}

const round = (ms: number) => Math.round(ms * 10) / 10

async function timeChange(host: TestPage, pages: TestPage[], change: number): Promise<number> {
  const heard = pages.map(
    ({ socket }) =>
      new Promise<void>((resolve) => socket.once('meeting-state:stage-layout-changed', () => resolve())),
  )
  const startedAt = performance.now()
  host.tell('meeting-state:stage-layout-set', { layoutId: change % 2 ? 'gallery' : 'focus' })
  await Promise.all(heard)
  return performance.now() - startedAt
}
