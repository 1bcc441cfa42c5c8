/*
 * Checks that a bad grade or a loss counts only in a direction in which media flows.
 */
import { expect, it } from 'vitest'
import { isSevereNetwork, sampleCallQuality } from './callQuality'

/**
 * Builds just the fields that callQuality reads. Sending means an audio track alone, never video.
 */
function call({ sends = false, receives = false, up = 1, down = 1 }) {
  const rtcClient = {
    connectionState: 'CONNECTED',
    getRTCStats: () => ({ RTT: 40 }),
    getLocalAudioStats: () => ({ currentPacketLossRate: 0.08 }),
    // With no video track this 50 percent must stay out of the sample. If it were read, packetLoss
    // would be 50 instead of 8.
    getLocalVideoStats: () => ({ currentPacketLossRate: 0.5 }),
  }
  return {
    rtcClient,
    localUser: { uid: 7, audioTrack: sends ? {} : null, videoTrack: null },
    remoteUsers: [{ hasAudio: receives, hasVideo: false }],
    networkQualities: new Map([['7', { uplinkNetworkQuality: up, downlinkNetworkQuality: down }]]),
  } as unknown as Parameters<typeof isSevereNetwork>[0]
}

// In the first two rows the worst grade, 6, lies where nothing flows. The last row pins the
// threshold, as 5 is already severe.
it.each([
  [{ up: 6, down: 6 }, false],
  [{ receives: true, up: 6 }, false],
  [{ receives: true, down: 6 }, true],
  [{ sends: true, up: 5 }, true],
])('%j is severe: %s', (facts, isSevere) => {
  expect(isSevereNetwork(call(facts))).toBe(isSevere)
})

it('samples the loss of what is sent, in percent', () => {
  expect(sampleCallQuality(call({ sends: true }))).toMatchObject({ latency: 40, packetLoss: 8 })
  expect(sampleCallQuality(call({}))).toBeNull()
})
