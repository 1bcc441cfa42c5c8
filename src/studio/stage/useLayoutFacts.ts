/*
 * Collects the facts from which shownLayout picks a layout, out of the room, the person's own
 * view, their role and the share state.
 */
import { useLive } from '@/lib/live/useLive'
import { sceneOfStage } from '@/realtime/room/records/session/activeScene'
import { shareLayoutOf } from '../media/share/shareLayout'
import { useStudio, useStudioRole } from '../state/useStudio'
import { choicesThatCount, ownViewOf, type LayoutFacts } from './shownLayout'

/** All that decides which layout this page shows. */
export function useLayoutFacts(): LayoutFacts {
  const studio = useStudio()
  const room = useLive(studio.room, (now) => ({
    hasScene: sceneOfStage(now).activeSceneId !== null,
    activeLayout: sceneOfStage(now).activeLayout,
    shared: now.stageLayout,
  }))
  // Own choices are filtered before they are merged, so that a webinar host's unshared choice
  // can't reach shownLayout.
  const own = choicesThatCount(useLive(ownViewOf(studio)), room.shared, useStudioRole())
  const isShareActive = useLive(shareLayoutOf(studio))
  return { ...room, ...own, isShareActive, recorderLayout: studio.entry.get().recorder?.layout }
}
