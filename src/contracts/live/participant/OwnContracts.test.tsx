/*
 * Drives OwnContracts on fake timers against a stubbed client whose list is empty and reports a
 * further page. One part counts how often it asks to join before it settles on a status, the other
 * when it reads the list again by itself.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ContractsApiError } from '../../core/client/errors'
import type { LiveContractsClient } from '../client/createLiveContractsClient'
import { OwnContracts } from './OwnContracts'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

function setUp(join: () => Promise<{ joined: boolean }>) {
  const api = {
    joinShared: vi.fn(join),
    listOwnCopies: vi.fn(async () => ({ copies: [], nextCursor: 'more' })),
  }
  return {
    api,
    own: new OwnContracts(api as unknown as LiveContractsClient, 's1'),
    life: new AbortController(),
  }
}

it.each([
  ['there is no copy yet', async () => ({ joined: false }), 5, 'paused'],
  ['the server is away', () => Promise.reject(new Error('away')), 5, 'paused'],
  [
    'it is not for this person',
    () => Promise.reject(new ContractsApiError('live_recipient_not_authorized')),
    1,
    'unavailable',
  ],
  ['the list lags behind', async () => ({ joined: true }), 1, 'joined'],
])('stops asking to join when %s', async (_, join, times, status) => {
  const { api, own, life } = setUp(join)
  void own.obtain('group', life.signal)
  // Five failed joins are about 4, 8, 16, 30 and 30 seconds apart, so 300 seconds also cover the
  // sixth pass, which sets 'paused'. After a join that succeeds, only the list is read again.
  await vi.advanceTimersByTimeAsync(300_000)
  life.abort()
  expect(api.joinShared).toHaveBeenCalledTimes(times)
  expect(own.state.get().join).toBe(status)
})

it('leaves a list with further pages alone until it is refreshed by hand', async () => {
  const { api, own, life } = setUp(async () => ({ joined: true }))
  own.follow(life.signal)
  await own.load('more')
  window.dispatchEvent(new CustomEvent('halvo:contracts-changed', { detail: { sessionId: 's1' } }))
  await vi.advanceTimersByTimeAsync(100_000)
  // The first load and the further page make two. Neither the news nor the timer may add a third.
  expect(api.listOwnCopies).toHaveBeenCalledTimes(2)
  await own.load()
  await vi.advanceTimersByTimeAsync(90_000)
  expect(api.listOwnCopies.mock.calls.length).toBeGreaterThan(3)
  life.abort()
})
