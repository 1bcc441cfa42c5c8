import { useLive } from '@/lib/live/useLive'
import { useMediaQuery } from '@/lib/look/mediaQueries'
import { useStudioLayoutKind } from '../page/studioLayout'
import { useStudio } from '../state/useStudio'
import { librarySurfaceOf } from './librarySurface'

/** In a narrower window, a stage between both panels would be no wider than on a phone. */
const HAS_ROOM_FOR_BOTH = '(min-width: 68rem)'

/** Whether the sidebar is shown. In a small window an open side panel replaces it. */
export function useSidebar() {
  const studio = useStudio()
  const { panels } = studio
  const { isSidebarOpen } = librarySurfaceOf(studio)
  const isDesk = useStudioLayoutKind() === 'desk'
  const hasRoom = useMediaQuery(HAS_ROOM_FOR_BOTH)
  const givesWay = useLive(panels, ({ isPanelOpen }) => isPanelOpen) && isDesk && !hasRoom
  const isOpen = useLive(isSidebarOpen) && !givesWay
  const toggle = () => {
    if (givesWay) panels.closePanel()
    isSidebarOpen.set(!isOpen)
  }
  return { isOpen, toggle }
}
