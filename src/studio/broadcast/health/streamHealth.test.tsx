/*
 * Checks how readings are graded, when lasting trouble raises alerts, and how the profile follows
 * the bandwidth. Readings go through normalizeStreamStats as in the studio, but on an invented
 * clock.
 */
import { expect, it } from 'vitest'
import { averageOf, StreamHealth } from './StreamHealth'
import { classifyStreamQuality, normalizeStreamStats } from './streamQuality'

/** One reading a second. */
function feed(health: StreamHealth, raw: object, seconds: number) {
  for (let second = 0; second < seconds; second += 1) {
    const sample = normalizeStreamStats(raw)
    // Replaces the real time, which would hardly move within this loop, with steps of 1000 ms that
    // continue from the last stored reading.
    const lastUpdate = (health.get().statsHistory.at(-1)?.lastUpdate ?? 0) + 1000
    // Raw data without figures normalizes to null, which is passed on as it is.
    health.take(sample && { ...sample, lastUpdate })
  }
  return health.get()
}

// Without a bandwidth, loss and latency decide: 700 ms is still good at 1% loss, but 900 ms
// exceeds the 800 ms ceiling and drops to fair.
it.each([
  [{}, 'unknown'],
  [{ latency: 300 }, 'unknown'],
  [{ latency: 600 }, 'fair'],
  [{ latency: 50, packetLoss: 0 }, 'excellent'],
  [{ latency: 700, packetLoss: 1 }, 'good'],
  [{ latency: 900, packetLoss: 0 }, 'fair'],
  [{ latency: 50, packetLoss: 4 }, 'poor'],
  [{ latency: 50, packetLoss: 8.1 }, 'critical'],
  [{ availableBandwidth: 500 }, 'critical'],
])('grades %o as %s', (figures, quality) => expect(classifyStreamQuality(figures)).toBe(quality))

it.each([
  [{ packetLoss: 5 }, 20, []],
  [{ packetLoss: 8 }, 4, []],
  [{ packetLoss: 8 }, 15, ['medium']],
  [{ packetLoss: 11 }, 16, ['high', 'high']],
  [{ packetLoss: 11, source: 'guess' }, 20, []],
])('alerts on what lasts, and not twice in ten seconds: %o for %i s', (raw, seconds, severities) => {
  expect(feed(new StreamHealth(), raw, seconds).alerts.map(({ severity }) => severity)).toEqual(severities)
})

it('adapts the profile to a known bandwidth only, and not against the host', () => {
  const health = new StreamHealth()
  expect(feed(health, { latency: 50, packetLoss: 4 }, 1).currentProfile).toBe('high')
  // The budget is 0.8 * 2600 = 2080. The grade is good, as 2600 is below the 4000 that excellent
  // needs, and a good grade with at most 3500 gives "low".
  expect(feed(health, { bandwidth: 2600, rtt: 150 }, 2)).toMatchObject({
    currentProfile: 'low',
    alerts: [{ type: 'info' }],
  })
  health.setManualProfile('medium')
  expect(feed(health, { bandwidth: 9000 }, 1).currentProfile).toBe('medium')
  // (50 + 150 + 150) / 3 = 116.67: the last reading had no latency and doesn't count.
  expect(averageOf(health.get(), 'latency')).toBe(116.67)
  // A reading without figures empties the history and the alerts but keeps the host's manual
  // choice.
  expect(feed(health, {}, 1)).toMatchObject({ statsHistory: [], alerts: [], currentProfile: 'medium' })
})
