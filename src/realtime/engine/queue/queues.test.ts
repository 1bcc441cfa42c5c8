/*
 * Checks how the publish and subscription queues order, refuse and time out requests, using a fake
 * client that knows one remote user. Fake timers let waits of several seconds pass at once, so
 * requests are started first and awaited only after the timers have run.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { LocalTrack } from '@/realtime/media/tracks'
import { createFakeNetwork, FakeClient } from '../testing/FakeClient'
import { publishQueued, UNPUBLISH_RESULT, unpublishQueued } from './publishQueue'
import { massUnsubscribeQueued, subscribeQueued, unsubscribeQueued } from './subscriptionQueue'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function connect() {
  const network = createFakeNetwork()
  const fake = new FakeClient(network)
  fake.moveTo('CONNECTED')
  fake.meet(7, { audio: true, video: true })
  const client = fake.asMediaClient()
  const [user] = client.remoteUsers
  if (!user) throw new Error('Nobody is there.')
  return { network, fake, client, user }
}

async function reasonsOf(...requests: Promise<{ reason: string }>[]) {
  // The timers must run before the results are awaited, since deadlines do not pass by themselves
  // here.
  await vi.runAllTimersAsync()
  return (await Promise.all(requests)).map(({ reason }) => reason)
}

it('lets the latest request for a medium win', async () => {
  const { client, user, network } = connect()
  // The second request takes over the key for video of user 7 before the first has its turn, so
  // the subscribe never reaches the client.
  const requests = [subscribeQueued(client, user, 'video'), unsubscribeQueued(client, user, 'video')]
  expect(await reasonsOf(...requests)).toEqual(['invalidated', 'ok'])
  expect(network.calls).toEqual(['unsubscribe 7 video'])
})

it('refuses everything while a call is overdue, and goes on when it settles', async () => {
  const { client, user, fake } = connect()
  let settle = () => {}
  // Only the first subscribe hangs; later ones reach the fake again.
  vi.spyOn(fake, 'subscribe').mockReturnValueOnce(new Promise((resolve) => (settle = resolve)))
  const massUnsubscribe = vi.fn<() => Promise<void>>()
  Object.assign(fake, { massUnsubscribe })
  const slow = subscribeQueued(client, user, 'video')
  // It waits 3 seconds for its turn, while the subscribe ahead holds the queue until its deadline
  // of 5, so both time out.
  const mass = massUnsubscribeQueued(client, [{ user, mediaType: 'audio' }])
  expect(await reasonsOf(slow, mass)).toEqual(['timeout', 'timeout'])
  expect(await reasonsOf(subscribeQueued(client, user, 'audio'))).toEqual(['client_stalled'])
  // The late answer lifts the stall, and the queue accepts requests again.
  settle()
  await vi.runAllTimersAsync()
  expect(await reasonsOf(subscribeQueued(client, user, 'audio'))).toEqual(['ok'])
  // A request that gave up waiting must not be sent when its turn comes later.
  expect(massUnsubscribe).not.toHaveBeenCalled()
})

it('tells refusals that mean success from failures, and does not drop somebody who has come back', async () => {
  const { client, user, network, fake } = connect()
  // The wording matters: the queue recognises these messages by pattern, ignoring case, and counts
  // both as success.
  network.faults = { subscribe: new Error('Already SUBSCRIBED'), unsubscribe: new Error('not subscribed') }
  const both = [subscribeQueued(client, user, 'video'), unsubscribeQueued(client, user, 'audio')]
  expect(await reasonsOf(...both)).toEqual(['repeat', 'ok'])
  fake.lose(7)
  expect(await reasonsOf(subscribeQueued(client, user, 'video'))).toEqual(['user_gone'])
  // The returning user is a new record with the same uid, so an unsubscribe for the old record is
  // dropped.
  fake.meet(7, { audio: true, video: true })
  expect(await reasonsOf(unsubscribeQueued(client, user))).toEqual(['invalidated'])
  fake.moveTo('RECONNECTING')
  expect(await reasonsOf(subscribeQueued(client, user, 'video'))).toEqual(['not_connected'])
})

it('skips a publish that waited too long, and stops waiting for an unpublish', async () => {
  const { client, network } = connect()
  const track = { trackMediaType: 'video' } as LocalTrack
  network.faults.publish = 'hangs'
  void publishQueued(client, track)
  // Both wait behind the hanging publish: the unpublish reports a timeout but stays queued, the
  // publish gives up its turn.
  const outcomes = Promise.all([unpublishQueued(client, track), publishQueued(client, track)])
  await vi.runAllTimersAsync()
  expect(await outcomes).toEqual([UNPUBLISH_RESULT.TIMED_OUT, { skipped: true }])
  network.faults.publish = undefined
  // The skipped publish was last in line, so its end emptied the queue record and this one need
  // not wait for the earlier requests.
  expect(await publishQueued(client, track)).toEqual({ skipped: false })
})
