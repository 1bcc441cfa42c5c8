/*
 * Lives through the numbered days for each kind of place on one shared platform, and compares the
 * faults of each with an empty list. The soft expectation lets the next day run after a bad one.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { HOUR_MS } from '@protocol/durations'
import { fakeBrowsers } from '../services/recorder/testing/fakeBrowsers'
import { startTestPlatform, type TestPlatform } from '../startTestPlatform'
import { Day, type PLACES } from './randomStays'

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
 * Carried from day to day and from kind to kind, since they share the platform's clock. Three
 * hours lie between two days.
 */
let aheadMs = 0

it.each(['room', 'clinic', 'practice'] as (keyof typeof PLACES)[])(
  'agrees with the story of random days in a %s',
  { timeout: 120_000 + (to - from) * 60_000 },
  async (kind) => {
    const browsers = fakeBrowsers()
    for (let seed = from; seed <= to; seed += 1) {
      const day = new Day(platform, { seed, kind, aheadMs, browsers })
      await day.live()
      aheadMs = day.aheadMs + 3 * HOUR_MS
      const story = `\nDay ${seed}:\n${day.story.join('\n')}\n`
      expect.soft([...day.faults], story).toEqual([])
    }
  },
)
