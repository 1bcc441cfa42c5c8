/*
 * Follows a leaderboard's data and shows the latest entries in a card. The effect subscribes with
 * followLeaderboard, which reports through setLeaderboard, and the card is drawn again from that
 * state. Title and format are read straight from the current data, so they don't wait for an
 * answer.
 */
import { useEffect, useState } from 'react'
import { createPortal } from 'react-dom'
import { useStageDockTarget } from '@/components/stage-docks/stageDocks'
import { useTranslation } from '@/lib/language/translate'
import type { ElementRendererProps } from '../../layer/ElementStage'
import { StageInsets } from '../../layer/StageInsets'
import { readLeaderboard } from '../../records/leaderboard'
import { followLeaderboard, type LeaderboardState } from './followLeaderboard'
import { LeaderboardCard } from './LeaderboardCard'

/** A ranked list in the middle of the stage. */
export default function LeaderboardStage({ element: { data }, stage, onClose }: ElementRendererProps) {
  const t = useTranslation()
  const dock = useStageDockTarget('leaderboard')
  // Undefined until the first report, which tells loading apart from a list that is really empty.
  const [leaderboard, setLeaderboard] = useState<LeaderboardState>()
  // The Viewer gets new objects with every push. Read the rows again only if the content changed.
  const record = JSON.stringify(data)
  // The returned function is the effect's cleanup, so a change of content stops the old
  // subscription before the new one starts.
  useEffect(() => followLeaderboard(JSON.parse(record), setLeaderboard), [record])
  const whyEmpty = leaderboard?.error ? t(leaderboard.error) : t('No entries yet')
  const card = (
    <StageInsets>
      <LeaderboardCard
        board={readLeaderboard(data)}
        entries={leaderboard?.entries ?? []}
        note={leaderboard ? whyEmpty : t('Loading leaderboard...')}
        onClose={onClose}
      />
    </StageInsets>
  )
  // Goes into the dock if there is one. A preview is drawn in place, even when a dock exists.
  return dock && stage.view !== 'preview' ? createPortal(card, dock) : card
}
