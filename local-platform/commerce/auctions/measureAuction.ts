import { setTimeout as wait } from 'node:timers/promises'
import { type Any, TestPage } from '../../live/TestPage'
import { startTestPlatform } from '../../startTestPlatform'

const BIDDERS = 50
const BIDS = 200
const BURST_MS = 1_000

/** The leading bid that a page knows, and when it learned it. */
function follow(page: TestPage) {
  const known = { leader: '', atMs: 0 }
  page.socket.on('meeting-state:element-runtime-changed', ({ data }: Any) => {
    Object.assign(known, { leader: JSON.stringify(data._auctionBids[0]), atMs: performance.now() })
  })
  return known
}

/**
 * Measures how soon all pages agree on the leading bid after a burst of rising bids. All pages run
 * in this process.
 */
export async function measureAuction() {
  const platform = await startTestPlatform()
  const host = new TestPage(platform, 'Hana', { token: await platform.signIn() })
  const bidders = Array.from({ length: BIDDERS }, (_, index) => new TestPage(platform, `Bidder ${index + 1}`))
  const pages = [host, ...bidders]
  try {
    for (const page of pages) await page.enter()
    await host.ask('meeting-state:element-add', {
      element: { id: 'lot', type: 'auction', data: { item: {} } },
    })
    const { data } = await host.next('meeting-state:element-added')
    await host.ask('auction:start', { sessionId: data._auctionSession.id })

    const followers = pages.map(follow)
    const firstMs = performance.now()
    const answers = await Promise.all(
      Array.from({ length: BIDS }, async (_, index) => {
        await wait((index * BURST_MS) / (BIDS - 1))
        return bidders[index % BIDDERS]?.ask('meeting-state:auction-bid', { amount: 100 + index * 10 })
      }),
    )
    await Promise.all(pages.map((page) => page.all('meeting-state:element-runtime-changed')))
    const leaders = new Set(followers.map(({ leader }) => leader)).size
    // Measured from the planned time of the last bid. Otherwise a busy process could hide its
    // delay.
    const lateMs = Math.max(...followers.map(({ atMs }) => atMs)) - firstMs - BURST_MS
    const accepted = answers.filter((answer) => answer.accepted).length
    const burst = `${BIDS} bids in a second`
    return [
      { what: `${burst}: accepted`, measured: accepted, unit: 'bids' },
      {
        what: `${burst}: leaders on ${pages.length} pages`,
        measured: leaders,
        aim: 1,
        isExact: true,
        unit: 'leaders',
      },
      { what: `${burst}: on the last page after the last`, measured: lateMs, aim: 200, unit: 'ms' },
    ]
  } finally {
    for (const page of pages) page.close()
    await platform.stop()
  }
}
