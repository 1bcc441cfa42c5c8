/*
 * Checks the behavior that the shared query client gives to every read: how failures are logged,
 * what happens without a network, who hears of the account, and when a page that is seen again
 * reads anew. The tests work on the real client, so they have to put back what they change in it.
 * The last group opens a page with a QueryObserver, moves the clock and sends the browser's own
 * events.
 */
import { onlineManager, QueryObserver } from '@tanstack/react-query'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { MINUTE_MS } from '@protocol/durations'
import { knownAccount } from '@/lib/language/AppLocaleProvider'
import { refreshInterfaceLocale } from '@/lib/language/refreshInterfaceLocale'
import { markLiveSession } from '@/lib/live/liveSession'
import { logger } from '@/lib/logging/logger'
import { queryClient } from './queryClient'

it('logs what could not be read, without the secret in its key, and a refusal only as a warning', async () => {
  const logs = {
    warn: vi.spyOn(logger, 'warn').mockImplementation(() => {}),
    error: vi.spyOn(logger, 'error').mockImplementation(() => {}),
  }
  // The status makes the difference: an error with 404 is an answer from the server and only
  // warns, while one without a status is logged as an error. The expected text holds just the
  // first part of the key.
  for (const [level, failure] of [
    ['warn', Object.assign(new Error('No such recording'), { status: 404 })],
    ['error', new TypeError('x is not a function')],
  ] as const) {
    const read = queryClient.fetchQuery({
      queryKey: ['sharedRecording', 'secret'],
      queryFn: () => Promise.reject(failure),
      retry: false,
    })
    await expect(read).rejects.toBe(failure)
    expect(logs[level].mock.calls).toEqual([['[Query] sharedRecording failed:', failure]])
  }
})

it('fails without a network, so that no screen takes a pause for an empty answer', async () => {
  vi.spyOn(logger, 'error').mockImplementation(() => {})
  // By default, React Query pauses a read while offline, and its promise would stay open. Here the
  // read has to run and reject.
  onlineManager.setOnline(false)
  const failure = new TypeError('Failed to fetch')
  const read = queryClient.fetchQuery({
    queryKey: ['webinar'],
    queryFn: () => Promise.reject(failure),
    retry: false,
  })
  await expect(read).rejects.toBe(failure)
  // The online state is shared by the whole module, so later tests would otherwise start offline.
  onlineManager.setOnline(true)
})

it('tells the language provider of the account, and of no other record', async () => {
  vi.stubGlobal('fetch', async () => Response.json({ success: true, data: { locale: 'pt-BR' } }))
  queryClient.setQueryData(['account', 'other'], { locale: 'fr' })
  expect(knownAccount.get()).toBeUndefined()
  queryClient.setQueryData(['account'], { locale: 'es' })
  expect(knownAccount.get()).toEqual({ locale: 'es' })

  await refreshInterfaceLocale(queryClient)
  expect(knownAccount.get()).toEqual({ locale: 'pt-BR' })
})

describe('a page that is seen again', () => {
  afterEach(() => void vi.useRealTimers())

  /** Opens a page with one read, and comes back to it after a while. */
  function comeBackAfter(awayMs: number, read = vi.fn(async () => 'answer')) {
    // The client is shared between cases, and an answer left under the same key could spare the
    // first read that they count.
    queryClient.clear()
    // A mounted client listens for focus and network changes; without this, the events below would
    // have no effect.
    queryClient.mount()
    const observer = new QueryObserver(queryClient, { queryKey: ['orders'], queryFn: read })
    const leave = observer.subscribe(() => {})
    return {
      read,
      async comes() {
        // Lets the first read finish, so that its answer is dated before the absence.
        await vi.advanceTimersByTimeAsync(1)
        // Moves the clock without running timers, much like a computer that was asleep.
        vi.setSystemTime(Date.now() + awayMs)
        // The event has to bubble, because React Query listens on the window and not on the
        // document.
        document.dispatchEvent(new Event('visibilitychange', { bubbles: true }))
        await vi.advanceTimersByTimeAsync(1)
      },
      // Runs at the end of a test's block through `using`, even when an expectation has failed.
      [Symbol.dispose]() {
        leave()
        queryClient.unmount()
      },
    }
  }

  // The last number includes the first read: 2 means that coming back caused another one. Ten
  // hours away are enough for that, a minute is not, and a live session prevents it however old
  // the answer is.
  it.each([
    ['after a night', 600 * MINUTE_MS, false, 2],
    ['after a minute', MINUTE_MS, false, 1],
    ['to a meeting', 600 * MINUTE_MS, true, 1],
  ])('is read anew %s', async (_, awayMs, isLive, reads) => {
    vi.useFakeTimers()
    const endSession = isLive ? markLiveSession() : () => {}
    using page = comeBackAfter(awayMs)
    await page.comes()
    // Ended before the expectation, so that a failing case doesn't leave the next ones in a live
    // session.
    endSession()
    expect(page.read).toHaveBeenCalledTimes(reads)
  })

  it('is not read anew if that has failed: people may have gone on without it', async () => {
    vi.useFakeTimers()
    vi.spyOn(logger, 'warn').mockImplementation(() => {})
    const refusal = Object.assign(new Error('No such link'), { status: 404 })
    using page = comeBackAfter(600 * MINUTE_MS, vi.fn().mockRejectedValue(refusal))
    await page.comes()
    expect(page.read).toHaveBeenCalledOnce()
  })

  it('waits for the network of a laptop that wakes up', async () => {
    vi.useFakeTimers()
    const network = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
    using page = comeBackAfter(600 * MINUTE_MS)
    await page.comes()
    await vi.advanceTimersByTimeAsync(5_000)
    // The one read is from opening the page, which doesn't wait for the network. Coming back adds
    // none for as long as the browser says it is offline.
    expect(page.read).toHaveBeenCalledTimes(1)
    network.mockReturnValue(true)
    window.dispatchEvent(new Event('online'))
    // The second read may come a while after the network does; it has 20 seconds here.
    await vi.advanceTimersByTimeAsync(20_000)
    expect(page.read).toHaveBeenCalledTimes(2)
  })
})
