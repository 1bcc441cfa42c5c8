/*
 * Fills a test platform with 20,000 registrations of one signed-in account and reports the median
 * time of typical reads. The records go straight into the store. Reads are then timed both there
 * and through HTTP with the account's token, and each becomes one row of the result.
 */
import { startTestPlatform } from '../../startTestPlatform'
import { entityKind } from '../../workspace/entities/entityRules'

const RECORDS = 20_000
const RUNS = 31

/** Says how long lists and look-ups take among the registrations of a busy account. */
export async function measureStore() {
  const platform = await startTestPlatform()
  try {
    const token = await platform.signIn()
    const { id: ownerId } = (await platform.call('GET', '/api/auth/profile', { token })).body.user
    const registrations = platform.records.of(entityKind('webinar-registration'))
    // One transaction for all records, so that filling the store doesn't need a commit for each of
    // them.
    platform.records.transaction(() => {
      for (let at = 0; at < RECORDS; at += 1) {
        const person = {
          name: `Person ${at}`,
          email: `person${at}@example.com`,
          answers: 'Some words. '.repeat(30),
        }
        registrations.create({ ownerId, webinarId: `event-${at % 4}`, status: 'registered', ...person })
      }
    })
    const overHttp = (query: string) => () =>
      platform.call('GET', `/api/entities/webinar-registration?${query}`, { token })
    // Each measurement is awaited before the next begins, so they don't slow each other down. The
    // registrations are spread over four webinars by `at % 4`, which leaves 20,000 / 4 = 5,000 for
    // the count.
    const times = {
      'a page of 50': await medianMs(() => registrations.list({ ownerId }, { limit: 50, skip: 1000 })),
      'a sorted page of 50': await medianMs(() =>
        registrations.list({ ownerId }, { orderBy: 'updatedAt', descending: true, limit: 50 }),
      ),
      'one look-up': await medianMs(() => registrations.find({ email: 'person19000@example.com' })),
      'a count of 5,000': await medianMs(() => registrations.count({ webinarId: 'event-1' })),
      'a filtered page over HTTP': await medianMs(overHttp('webinar_id=event-1&sort=-created_date&limit=50')),
      'a page sorted by an undeclared field, over HTTP': await medianMs(overHttp('sort=name&limit=50')),
    }
    return Object.entries(times).map(([what, measured]) => ({
      what: `${RECORDS} records: ${what}`,
      measured,
      unit: 'ms',
    }))
  } finally {
    await platform.stop()
  }
}

async function medianMs(work: () => unknown): Promise<number> {
  const times: number[] = []
  for (let run = 0; run < RUNS; run += 1) {
    const startedAt = performance.now()
    await work()
    times.push(performance.now() - startedAt)
  }
  // Of 31 sorted times this takes index 15, with 15 before it and 15 after, so a few slow runs
  // hardly change the result.
  return times.toSorted((a, b) => a - b)[Math.floor(RUNS / 2)] ?? 0
}
