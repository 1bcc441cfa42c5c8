import { EngagementSummaryPanel, FIRST_IMPACT_VIEW } from '@/audience/impact/EngagementSummaryPanel'
import { createLiveRecord } from '@/lib/live/Live'
import { useLive } from '@/lib/live/useLive'
import { reactionsOf } from '../../reactions/StudioReactions'
import { studioPart } from '../../state/studioPart'
import { useStudio } from '../../state/useStudio'

const impactViewOf = studioPart(() => createLiveRecord(FIRST_IMPACT_VIEW))

/** The side panel's Impact tab. */
export default function StudioImpactPanel() {
  const studio = useStudio()
  const view = impactViewOf(studio)
  return (
    <EngagementSummaryPanel
      stream={reactionsOf(studio).stream}
      roomId={useLive(studio.entry, ({ room }) => room.documentId || room.key)}
      isHost={useLive(studio.role, ({ isHost }) => isHost)}
      view={useLive(view)}
      onViewChange={view.patch}
    />
  )
}
