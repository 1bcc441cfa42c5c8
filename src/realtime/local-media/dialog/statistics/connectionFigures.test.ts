/*
 * Checks single tiles of describeQuality around its thresholds and rounding. Each row holds a
 * partial measurement, then the label, value and mark expected.
 */
import { expect, test } from 'vitest'
import { describeQuality, type MeasuredConnection } from './connectionFigures'

test.each<[Partial<MeasuredConnection>, string, string, string]>([
  [{ link: { RTT: 149 } }, 'Latency', '149ms', 'good'],
  [{ link: { RTT: 150 } }, 'Latency', '150ms', 'warn'],
  [{}, 'Latency', '--', 'unknown'],
  [{ video: { currentPacketLossRate: 0.0496 } }, 'Packet Loss', '5.0%', 'warn'],
  [
    { video: { currentPacketLossRate: 0 }, audio: { currentPacketLossRate: 0.05 } },
    'Packet Loss',
    '5.0%',
    'bad',
  ],
  [{ link: { SendBitrate: 999_999 } }, 'Bandwidth (Send)', '1000 Kbps', 'warn'],
  [{ link: { RecvBitrate: 1_000_000 } }, 'Bandwidth (Receive)', '1.0 Mbps', 'unknown'],
])('%j: %s is %s, %s', (measured, label, value, mark) => {
  // Both grades are fixed for every row: uplink 3 marks sending as warn, and downlink 0 counts as
  // no grade, hence unknown.
  const tiles = describeQuality(
    { link: {}, video: {}, audio: {}, ...measured },
    { uplinkNetworkQuality: 3, downlinkNetworkQuality: 0 },
  )
  expect(tiles).toContainEqual({ label, value, mark })
})
