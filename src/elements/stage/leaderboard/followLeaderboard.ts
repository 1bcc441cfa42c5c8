import { recordOf, textOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { logger } from '@/lib/logging/logger'
import { safeLink } from '@/lib/safety/safeLink'
import { withRealDeadline } from '@/lib/time/realTime'
import { readLeaderboard, readLeaderboardEntries, type LeaderboardEntry } from '../../records/leaderboard'

const READ_TIMEOUT_MS = 15_000

/** The rows of a leaderboard, or why there are none. */
export interface LeaderboardState {
  entries: LeaderboardEntry[]
  error?: string
}

/** The address is somebody else's: it gets neither cookies nor the page's own address. */
async function fetchEntries(address: string, signal: AbortSignal): Promise<LeaderboardEntry[]> {
  const link = safeLink(address)
  if (!link) throw new Error('Not a web address')
  return withRealDeadline(READ_TIMEOUT_MS, signal, async (limited) => {
    const answer = await fetch(link, { credentials: 'omit', referrerPolicy: 'no-referrer', signal: limited })
    return readLeaderboardEntries(await answer.json())
  })
}

/** Reads the rows of a leaderboard from its source. Never rejects. */
export async function loadLeaderboardEntries(data: unknown, signal: AbortSignal): Promise<LeaderboardState> {
  const { data_source, api_url, manual_entries, positions_count } = readLeaderboard(data)
  const top = (entries: LeaderboardEntry[]) => ({ entries: entries.slice(0, positions_count) })
  const supplied = readLeaderboardEntries(recordOf(data).token_entries)
  const rewardsAddress = textOf(recordOf(data).token_api_url)
  try {
    if (data_source === 'manual') return top(manual_entries)
    if (data_source === 'api') return top(await fetchEntries(api_url, signal))
    if (supplied.length > 0) return top(supplied)
    if (rewardsAddress) return top(await fetchEntries(rewardsAddress, signal))
    return { entries: [], error: text('Halvo digital rewards leaderboard data is not configured.') }
  } catch (error) {
    if (!signal.aborted) logger.error('Failed to load leaderboard data:', error)
    return { entries: [], error: text('Unable to load leaderboard data.') }
  }
}

/** Reports the rows now, and those of an address again and again. A late answer never replaces a newer one. */
export function followLeaderboard(
  data: unknown,
  onChange: (leaderboard: LeaderboardState) => void,
): () => void {
  const { data_source, update_frequency } = readLeaderboard(data)
  const life = new AbortController()
  let asked = 0
  let shown = 0
  const read = async () => {
    const number = ++asked
    const leaderboard = await loadLeaderboardEntries(data, life.signal)
    if (life.signal.aborted || number < shown) return
    shown = number
    onChange(leaderboard)
  }
  void read()
  const timer = data_source === 'api' ? setInterval(() => void read(), update_frequency * 1000) : undefined
  return () => {
    life.abort()
    clearInterval(timer)
  }
}
