import { useLive } from '@/lib/live/useLive'
import { shareLayoutOf } from '../media/share/shareLayout'
import { useStudio } from '../state/useStudio'
import { ownViewOf, type LayoutFacts } from './shownLayout'

/** All that decides which layout this page shows. */
export function useLayoutFacts(): LayoutFacts {
  const studio = useStudio()
  const { choice, shareChoice } = useLive(ownViewOf(studio))
  const room = useLive(studio.room, ({ activeSceneId, activeLayout, stageLayout }) => ({
    hasScene: activeSceneId !== null,
    activeLayout,
    shared: stageLayout,
  }))
  const isShareActive = useLive(shareLayoutOf(studio))
  return { ...room, choice, shareChoice, isShareActive, recorderLayout: studio.entry.get().recorder?.layout }
}
