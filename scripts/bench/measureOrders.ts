/*
 * Fills a test platform with orders up to a fixed number, then times several API requests against
 * it and reports the median for each. No browser takes part. All questions run one after another
 * on the same platform with the same token, so they meet the same data and don't compete.
 */
import { ORDERS } from '../../local-platform/commerce/orders/orders'
import { startTestPlatform } from '../../local-platform/startTestPlatform'
import { type Figure, medianOf } from './figures'

const COUNT = 5000
const ROUNDS = 9

/**
 * The encoded @ ends the search term, so buyer17@ matches while buyer170@ does not.
 */
const QUESTIONS = {
  'the first page': '/orders',
  'a search that finds one': '/orders?search=buyer17%40',
  'a status that few have': '/orders?status=cancelled',
  'the sales figures': '/analytics',
}

/** How long the platform takes to answer the orders screen of a workspace that has sold a lot. */
export async function measureOrders(): Promise<Figure[]> {
  const platform = await startTestPlatform({ seed: 'checks' })
  try {
    const token = await platform.signIn()
    const orders = platform.records.of(ORDERS)
    const paid = orders.list().findLast(({ status }) => status === 'paid')
    if (!paid) throw new Error('The seed has no paid order.')
    platform.records.transaction(() => {
      // Starts at the number of orders already there. With 40 seeded orders it would make 4960
      // more, numbered 1041 to 6000.
      for (let made = orders.count(); made < COUNT; made += 1)
        orders.create({
          ...paid,
          orderNumber: String(1001 + made),
          customerEmail: `buyer${made}@example.com`,
        })
    })
    const figures: Figure[] = []
    for (const [name, path] of Object.entries(QUESTIONS)) {
      const times: number[] = []
      for (let round = 0; round < ROUNDS; round += 1) {
        const startedMs = performance.now()
        const { status } = await platform.call('GET', `/api/commerce${path}`, { token })
        // A quick error answer would look like a good time, so anything but 200 ends the
        // measurement.
        if (status !== 200) throw new Error(`${path} answered ${status}.`)
        times.push(performance.now() - startedMs)
      }
      figures.push({ what: `${COUNT} orders: ${name}`, measured: medianOf(times), aim: 300, unit: 'ms' })
    }
    return figures
  } finally {
    await platform.stop()
  }
}
