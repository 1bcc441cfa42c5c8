/*
 * Checks how leaderboard rows are loaded from their sources and how they are kept up to date. The
 * table covers single loads with a stubbed fetch, and the last case covers repeated ones with fake
 * timers and answers released by hand.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { logger } from '@/lib/logging/logger'
import { followLeaderboard, loadLeaderboardEntries } from './followLeaderboard'

const API = { data_source: 'api', api_url: 'https://scores.example.com/top' }
const FAILED = 'Unable to load leaderboard data.'
const rows = (...names: string[]) => names.map((name, score) => ({ name, score }))

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

// Null rows are dropped and a name that isn't text becomes empty. JSON that is no list gives no
// rows and no error, but an answer that isn't JSON is a failure.
it.each([
  [{ manual_entries: rows('a', 'b', 'c'), positions_count: 2 }, '', ['a', 'b'], undefined],
  [API, '[{"name":"a"},null,{"name":{}}]', ['a', ''], undefined],
  [API, '{"error":"busy"}', [], undefined],
  [API, '<html>', [], FAILED],
  [{ ...API, api_url: 'data:application/json,[]' }, '[]', [], FAILED],
  [{ data_source: 'halvo_tokens', token_api_url: API.api_url }, '[{"name":"a"}]', ['a'], undefined],
  [{ data_source: 'halvo_tokens' }, '', [], 'Halvo digital rewards leaderboard data is not configured.'],
])('%j with the answer %s has the rows %j', async (data, answer, names, why) => {
  vi.spyOn(logger, 'error').mockImplementation(() => {})
  vi.stubGlobal('fetch', async () => new Response(answer))
  const { entries, error } = await loadLeaderboardEntries(data, new AbortController().signal)
  expect([entries.map(({ name }) => name), error]).toEqual([names, why])
})

it('reads at most every five seconds, drops an answer that a newer one overtook, and stops', async () => {
  vi.useFakeTimers()
  // Collects one resolver per request, so the test decides the order of the answers and can count
  // the requests.
  const answers: ((names: string) => void)[] = []
  vi.stubGlobal(
    'fetch',
    () => new Promise((resolve) => answers.push((name) => resolve({ json: async () => rows(name) }))),
  )
  const shown: unknown[] = []
  const stop = followLeaderboard({ ...API, update_frequency: 1 }, ({ entries }) =>
    shown.push(entries[0]?.name),
  )
  // The frequency of 1 is raised to five seconds, so by now there are two requests, at 0 and 5,000
  // ms.
  await vi.advanceTimersByTimeAsync(5000)
  answers[1]!('new')
  await vi.advanceTimersByTimeAsync(0)
  // The first request answers after the second. Showing it would put older rows over newer ones,
  // so only new may be in the list.
  answers[0]!('old')
  await vi.advanceTimersByTimeAsync(0)
  stop()
  await vi.advanceTimersByTimeAsync(60_000)
  expect([shown, answers.length]).toEqual([['new'], 2])
})
