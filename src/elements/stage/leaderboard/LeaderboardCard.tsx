/*
 * Lays out a leaderboard: a heading, then either the ranked rows or a note. It neither loads nor
 * sorts anything, so the order of the entries it gets decides the ranks. The display format is set
 * as a data attribute for the stylesheet and is also read by the rows through the board.
 */
import { Trophy, X } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import type { LeaderboardEntry, LeaderboardPayload } from '../../records/leaderboard'
import { BarButton } from '../playback/barControls'
import { LeaderboardRow } from './LeaderboardRow'
import './leaderboard.css'

interface LeaderboardCardProps {
  board: LeaderboardPayload
  entries: readonly LeaderboardEntry[]
  /** What stands in place of the rows while there are none. */
  note: string
  /**
   * Without it, the heading has no close button.
   */
  onClose?: () => void
}

/** A leaderboard's title over its rows, for the stage and the editor. */
export function LeaderboardCard({ board, entries, note, onClose }: LeaderboardCardProps) {
  const t = useTranslation()
  // The stock title counts as not customised and is translated, as is a missing one. A title of
  // the host's own is shown exactly as written.
  const title = board.title === 'Leaderboard' || !board.title ? t('Leaderboard') : board.title
  return (
    <section aria-label={title} className="leaderboard" data-format={board.display_format}>
      <header>
        <Trophy aria-hidden className="size-[1.4em] shrink-0 text-yellow-400" />
        <h2 className="min-w-0 flex-1 truncate text-[1.25em] font-bold tracking-tight">{title}</h2>
        {onClose && <BarButton icon={X} title={t('Close the leaderboard')} onClick={onClose} />}
      </header>
      {entries.length > 0 ? (
        <ol>
          {entries.map((entry, index) => (
            <LeaderboardRow key={index} entry={entry} rank={index + 1} board={board} />
          ))}
        </ol>
      ) : (
        <p
          role="status"
          className="flex flex-col items-center gap-[0.75em] p-[2em] text-center text-white/70"
        >
          <Trophy aria-hidden className="size-[2.5em] text-white/25" />
          {note}
        </p>
      )}
    </section>
  )
}
