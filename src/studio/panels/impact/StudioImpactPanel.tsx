/*
 * Shows the room's engagement and, to hosts of the team, its sales, which are fetched again after
 * each checkout notice. The chosen view is kept with the studio instead of in the component, so
 * closing the tab does not reset it.
 */
import { useQueryClient } from '@tanstack/react-query'
import { useEffect } from 'react'
import {
  EngagementSummaryPanel,
  FIRST_IMPACT_VIEW,
  ROOM_SALES_KEY,
} from '@/audience/impact/EngagementSummaryPanel'
import { createLiveRecord } from '@/lib/live/Live'
import { useLive } from '@/lib/live/useLive'
import { reactionsOf } from '../../reactions/StudioReactions'
import { readAgainOn } from '../../state/readAgainOn'
import { studioPart } from '../../state/studioPart'
import { useStudio, useStudioRole } from '../../state/useStudio'

const impactViewOf = studioPart(() => createLiveRecord(FIRST_IMPACT_VIEW))

/** The side panel's Impact tab. */
export default function StudioImpactPanel() {
  const studio = useStudio()
  const view = impactViewOf(studio)
  const { room } = useLive(studio.entry)
  const { isHost, isOfTeam } = useStudioRole()
  const queries = useQueryClient()
  useEffect(() => {
    const open = new AbortController()
    // Invalidating marks the cached sales as stale, and React Query then refetches those on
    // display.
    const readSales = () => queries.invalidateQueries({ queryKey: ROOM_SALES_KEY })
    readAgainOn(studio, 'checkout:host-notice', readSales, open.signal)
    // The abort ends the listening when the panel closes or the studio changes, so that old
    // listeners do not pile up.
    return () => open.abort()
  }, [studio, queries])
  return (
    <EngagementSummaryPanel
      stream={reactionsOf(studio).stream}
      roomId={room.documentId || room.key}
      // Neither guests who have been made host nor co-hosts from another workspace can read the sales.
      showsSales={isHost && isOfTeam}
      view={useLive(view)}
      onViewChange={view.patch}
    />
  )
}
