import { Shapes } from 'lucide-react'
import { PartBoundary } from '@/components/parts/PartBoundary'
import { useTranslation } from '@/lib/language/translate'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { useLive } from '@/lib/live/useLive'
import { StudioControl } from '../controls/StudioControl'
import { useStudio } from '../state/useStudio'
import { librarySurfaceOf } from './librarySurface'

const Sidebar = lazyExtra(() => import('./sidebar/LeftSidebar'))
const Dialogs = lazyExtra(() => import('./sidebar/StudioLibraryDialogs'))

/** Opens and closes the sidebar with the room's elements. */
export function ElementsControl() {
  const t = useTranslation()
  const { isSidebarOpen } = librarySurfaceOf(useStudio())
  const isOpen = useLive(isSidebarOpen)
  return (
    <StudioControl
      icon={Shapes}
      caption={t('Elements')}
      tone={isOpen ? 'on' : 'plain'}
      aria-expanded={isOpen}
      onClick={() => isSidebarOpen.set(!isOpen)}
    />
  )
}

/** The sidebar and the library's dialogs, each loaded when it is first wanted. */
export function ElementsSidebar() {
  const { isSidebarOpen, dialog } = librarySurfaceOf(useStudio())
  const isOpen = useLive(isSidebarOpen)
  const hasDialog = useLive(dialog) !== null
  return (
    <>
      {isOpen && (
        <PartBoundary id="elements-sidebar">
          <Sidebar />
        </PartBoundary>
      )}
      {(isOpen || hasDialog) && (
        <PartBoundary id="elements-dialogs">
          <Dialogs />
        </PartBoundary>
      )}
    </>
  )
}
