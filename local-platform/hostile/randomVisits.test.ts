/*
 * Lives through seeded days of appointments on one shared test platform and expects each day to
 * end with no faults. The same days run for two kinds of room, one after the other, and every day
 * hands its clock offset on to the next.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { HOUR_MS } from '@protocol/durations'
import { TEAM_MEMBERS } from '../accounts/users/users'
import { saveTestTemplate } from '../contracts/testing/sendTestContract'
import { fakeBrowsers } from '../services/recorder/testing/fakeBrowsers'
import { startTestPlatform, type TestPlatform } from '../startTestPlatform'
import { VisitsDay } from './randomVisits'

/** `HALVO_DAYS=1-1000` walks through that many. A number is always the same day. */
const [from = 1, to = from] = (process.env.HALVO_DAYS ?? '1-2').split('-').map(Number)

let platform: TestPlatform
beforeAll(async () => {
  platform = await startTestPlatform({ seed: 'checks' })
})
afterAll(async () => {
  vi.unstubAllEnvs()
  await platform.stop()
})

/**
 * Kept outside the test because both places share the platform, so the second place carries on
 * from the first one's time.
 */
let aheadMs = 0

async function makePersonalRoom(token: string): Promise<string> {
  const members = platform.records.of(TEAM_MEMBERS)
  members.update(members.find({ email: 'dorian@example.com' })!.id, { role: 'admin', allRooms: true })
  const body = { name: 'Quick Meeting', session_type: 'meeting', waitingRoomEnabled: true }
  return (await platform.call('POST', '/api/entities/event-folder', { token, body })).body.id
}

// Days 1-2 allow 120 s + 1 × 60 s = 180 s per place.
it.each(['a room for visits', 'a doctor’s personal room'])(
  'keeps patients apart on random days of appointments in %s',
  { timeout: 120_000 + (to - from) * 60_000 },
  async (place) => {
    const browsers = fakeBrowsers()
    const token = await platform.signIn('klara@example.com')
    const { template } = await saveTestTemplate({ origin: platform.origin, token })
    const room = place === 'a room for visits' ? 'riverside' : await makePersonalRoom(token)
    for (let seed = from; seed <= to; seed += 1) {
      const day = new VisitsDay(platform, { seed, room, aheadMs, browsers, template })
      await day.live()
      // Starts the next day three hours past where this one ended.
      aheadMs = day.aheadMs + 3 * HOUR_MS
      // A soft failure lets the remaining seeds run, and the message names the seed to replay.
      expect.soft([...day.faults], `\nDay ${seed}:\n${day.story.join('\n')}\n`).toEqual([])
    }
  },
)
