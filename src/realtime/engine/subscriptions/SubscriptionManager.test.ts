/*
 * Checks, on a fake network and a fake clock, that a steady stream of volume reports cannot keep
 * new voices from being subscribed.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createFakeNetwork, FakeClient } from '../testing/FakeClient'
import { SubscriptionManager } from './SubscriptionManager'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('subscribes newcomers while voices are reported without a pause, as a phone does', async () => {
  const network = createFakeNetwork()
  const client = new FakeClient(network)
  const manager = new SubscriptionManager({
    wishes: () => ({ videoEnabled: true, audioHeld: false, hiddenUids: new Set() }),
    onTrack() {},
    onBudget() {},
  })
  manager.setClient(client.asMediaClient())
  await client.join('app', 'room', null, 1)
  manager.notifyConnection(true)
  for (const uid of [2, 3]) {
    client.meet(uid, { audio: true, video: false })
    manager.notifyPublished(uid, 'audio')
    // Ten reports 100 ms apart cover one second per newcomer. Level 40 counts as speech, so each
    // report would restart the pause if the manager let it.
    for (let report = 0; report < 10; report += 1) {
      manager.reportVolumes(new Map([['2', 40]]))
      await vi.advanceTimersByTimeAsync(100)
    }
  }
  expect(network.calls.filter((call) => call.startsWith('subscribe'))).toEqual([
    'subscribe 2 audio',
    'subscribe 3 audio',
  ])
  // Stops the timer that the last reports may have started.
  manager.setClient(null)
})
