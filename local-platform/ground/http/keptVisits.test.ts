/*
 * Checks on a test platform that visits from one network are stored up to a limit and then
 * dropped, while the visitors still get a normal answer. Each entry of `WAYS` prepares its link
 * when it is opened, and the test compares the stored count before and after. The entries share
 * one platform, so each passes only if its limit is counted apart from the others.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { linkClicksIn, shareLinksIn } from '../../events/campaigns/campaignRecords'
import { startTestPlatform, type TestPlatform } from '../../startTestPlatform'
import { entityKind } from '../../workspace/entities/entityRules'
import { RECORDING_VIEWS } from '../../workspace/recordings/recordingRecords'

/**
 * Must equal `allowed` in `keptVisits.ts`.
 */
const FULL_HALL = 600

let platform: TestPlatform
beforeAll(async () => {
  platform = await startTestPlatform({ seed: 'checks' })
})
afterAll(() => platform.stop())

/**
 * A route that counts its visitors. `visit` sends a request as visitor number n, `count` returns
 * how many were stored.
 */
const WAYS = {
  'a shared recording': () => ({
    visit: (visitor: number) =>
      platform.call('GET', `/api/recording/share/open-house?viewerId=made-up-${visitor}`),
    count: () => platform.records.of(RECORDING_VIEWS).count({}),
  }),
  'a partner’s link': () => {
    const [link] = shareLinksIn(platform).list({})
    return {
      visit: (visitor: number) =>
        platform.call('POST', '/api/functions/event-share-link-click', {
          body: {
            event_id: link?.eventId,
            token: link?.token,
            analytics_session_id: `made-up-${visitor}`,
          },
        }),
      count: () => linkClicksIn(platform).count({}),
    }
  },
  'a co-host’s link': () => {
    const link = platform.records
      .of(entityKind('attribution-link'))
      .create({ ownerId: null, shortCode: 'demo' })
    return {
      visit: (visitor: number) =>
        platform.call('POST', '/api/entities/link-click', {
          body: { link_id: link.id, session_id: `made-up-${visitor}` },
        }),
      count: () => platform.records.of(entityKind('link-click')).count({}),
    }
  },
}

it.each(Object.entries(WAYS))(
  'stores the visits of hundreds of people in one network by %s, but no endless invented ones',
  async (_, open) => {
    const { visit, count } = open()
    const before = count()
    // Sends 13 batches of 50, for visitors 0 to 649. The first 600 use up the limit, so the last
    // 50 find it full.
    for (let visitor = 0; visitor < FULL_HALL + 50; visitor += 50) {
      const answers = await Promise.all(Array.from({ length: 50 }, (_visit, index) => visit(visitor + index)))
      // Visits over the limit must get 200 as well, though nothing is stored for them.
      expect(answers.filter(({ status }) => status !== 200)).toEqual([])
    }
    expect(count() - before).toBe(FULL_HALL)
  },
)
