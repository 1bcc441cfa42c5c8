/*
 * Draws one ranked row in one of several formats, which decide where the rank, the score and the
 * change in places appear. The row works only from its entry, its rank and the board's settings.
 * The one piece of state is in Avatar, which remembers an image address that failed to load.
 */
import { ArrowDown, ArrowUp, Award, Crown, Medal } from 'lucide-react'
import { useState } from 'react'
import { cutText } from '@protocol/fields'
import { getIntlLocale } from '@/lib/language/activeLocale'
import { useTranslation } from '@/lib/language/translate'
import { safeLink } from '@/lib/safety/safeLink'
import type { LeaderboardEntry, LeaderboardPayload } from '../../records/leaderboard'

/**
 * Ordered by place: index 0 belongs to rank 1.
 */
const MEDALS = [
  { name: 'gold', Icon: Crown },
  { name: 'silver', Icon: Medal },
  { name: 'bronze', Icon: Award },
]
/** Rows below this one are out of sight and appear without more delay. */
const LAST_DELAYED_PLACE = 20

function Avatar({ name, avatar }: LeaderboardEntry) {
  // Keeps the address that failed, not just a flag. Rows are keyed by position, so another player
  // may move into this one, and their different address then gets its own attempt.
  const [failed, setFailed] = useState('')
  const address = safeLink(avatar)
  // Without a usable image, the first character of the trimmed name stands in, so " ada" shows A.
  if (!address || address === failed) return <span aria-hidden>{cutText(name.trim(), 1).toUpperCase()}</span>
  return <img src={address} alt="" referrerPolicy="no-referrer" onError={() => setFailed(address)} />
}

/**
 * Expects a number other than zero, because zero would be drawn as a fall. The row checks this
 * before rendering it.
 */
function Change({ places }: { places: number }) {
  const t = useTranslation()
  const count = Math.abs(places)
  const Arrow = places > 0 ? ArrowUp : ArrowDown
  return (
    <span
      role="img"
      aria-label={places > 0 ? t('Up by {count}', { count }) : t('Down by {count}', { count })}
      className={`flex items-center text-[0.85em] font-semibold ${places > 0 ? 'text-green-400' : 'text-red-400'}`}
    >
      <Arrow aria-hidden className="size-[1em]" />
      {count}
    </span>
  )
}

interface LeaderboardRowProps {
  entry: LeaderboardEntry
  rank: number
  board: LeaderboardPayload
}

/** One row, in the board's format. */
export function LeaderboardRow({ entry, rank, board }: LeaderboardRowProps) {
  const t = useTranslation()
  const format = board.display_format
  // Ranks from 4 on lie beyond the list and give undefined, the same as when highlighting is off.
  const medal = board.highlight_top3 ? MEDALS[rank - 1] : undefined
  const count = entry.score.toLocaleString(getIntlLocale())
  // Singular or plural depends on the raw score, since count is already text formatted for the
  // locale.
  const points = entry.score === 1 ? t('{count} point', { count }) : t('{count} points', { count })
  // These formats put the worded points below the name. The others show the bare number at the end
  // of the row.
  const showsPoints = format === 'avatars' || format === 'badges'
  const showsChange =
    board.show_change && entry.change !== 0 && (format === 'avatars' || format === 'numbers')
  // Rows appear one after another from the top. Rank 1 waits 0 s and rank 5 waits 4 * 0.05 = 0.2
  // s, or 0.12 s when compact. From rank 21 on the wait stays at 20 steps, at most 1 s.
  const delayS = Math.min(rank - 1, LAST_DELAYED_PLACE) * (format === 'compact' ? 0.03 : 0.05)
  return (
    <li className="leaderboard-row" data-medal={medal?.name} style={{ animationDelay: `${delayS}s` }}>
      {format === 'compact' && <span className="leaderboard-rank">#{rank}</span>}
      {format === 'numbers' && <span className="leaderboard-circle">{rank}</span>}
      {format === 'badges' && (
        <span className="leaderboard-circle">
          {medal ? <medal.Icon role="img" aria-label={`#${rank}`} /> : rank}
        </span>
      )}
      {format === 'avatars' && (
        <span className="leaderboard-circle" data-avatar="">
          <Avatar {...entry} />
          {medal && <medal.Icon aria-hidden className="leaderboard-corner" />}
        </span>
      )}
      <span className="min-w-0 flex-1">
        <span className="block truncate font-semibold">
          {entry.name || t('Player {number}', { number: rank })}
        </span>
        {board.show_scores && showsPoints && (
          <span className="block text-[0.85em] text-white/65">{points}</span>
        )}
      </span>
      {showsChange && <Change places={entry.change} />}
      {board.show_scores && !showsPoints && <span className="font-bold">{count}</span>}
      {format === 'avatars' && <span className="leaderboard-rank text-right">#{rank}</span>}
    </li>
  )
}
