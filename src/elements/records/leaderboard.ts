import { choiceOf, isRecord, listOf, numberOf, recordOf, textOf, trimmedTextOf } from '@protocol/fields'

const SOURCES = ['manual', 'api', 'halvo_tokens'] as const
const FORMATS = ['avatars', 'numbers', 'badges', 'compact'] as const

/** The shortest time between two reads of a leaderboard's address. */
export const LEADERBOARD_MIN_REFRESH_SECONDS = 5
export const LEADERBOARD_MAX_REFRESH_SECONDS = 86_400

/** A row. Its rank is its place in the list: rows are never sorted. */
export interface LeaderboardEntry {
  name: string
  score: number
  avatar: string
  /** Places gained since the last standing; negative for places lost. */
  change: number
}

/** The data of a leaderboard, as the editor holds and saves it. */
export interface LeaderboardPayload {
  name: string
  title: string
  data_source: (typeof SOURCES)[number]
  api_url: string
  positions_count: number
  display_format: (typeof FORMATS)[number]
  /** In seconds. */
  update_frequency: number
  highlight_top3: boolean
  show_scores: boolean
  show_change: boolean
  manual_entries: LeaderboardEntry[]
}

/** Reads rows, stored or answered by somebody else's server. Anything but a list has none. */
export const readLeaderboardEntries = (list: unknown): LeaderboardEntry[] =>
  listOf(list)
    .filter(isRecord)
    .map(({ name, score, avatar, change }) => ({
      name: typeof name === 'number' ? String(name) : textOf(name),
      score: numberOf(score),
      avatar: textOf(avatar),
      change: numberOf(change),
    }))

/** Reads the data of a leaderboard; without any, a new one. */
export function readLeaderboard(stored?: unknown): LeaderboardPayload {
  const data = recordOf(stored)
  const positions = Math.floor(numberOf(data.positions_count))
  const seconds = numberOf(data.update_frequency) || 30
  return {
    name: textOf(data.name),
    title: textOf(data.title) || 'Leaderboard',
    data_source: choiceOf(data.data_source, SOURCES, 'manual'),
    api_url: trimmedTextOf(data.api_url),
    positions_count: positions > 0 ? positions : 10,
    display_format: choiceOf(data.display_format, FORMATS, 'avatars'),
    update_frequency: Math.min(
      LEADERBOARD_MAX_REFRESH_SECONDS,
      Math.max(LEADERBOARD_MIN_REFRESH_SECONDS, seconds),
    ),
    highlight_top3: data.highlight_top3 !== false,
    show_scores: data.show_scores !== false,
    show_change: data.show_change === true,
    manual_entries: readLeaderboardEntries(data.manual_entries),
  }
}

/** A leaderboard needs a name and a source that can give rows. */
export function canSaveLeaderboard({
  name,
  data_source,
  api_url,
  manual_entries,
}: LeaderboardPayload): boolean {
  if (!name.trim() || data_source === 'halvo_tokens') return false
  return data_source === 'api' ? api_url.trim() !== '' : manual_entries.length > 0
}
