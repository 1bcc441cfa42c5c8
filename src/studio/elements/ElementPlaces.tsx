/*
 * Provides the button for the elements sidebar and the place where the sidebar and the library's
 * dialogs appear. The button works through useSidebar, while the place follows the stores of
 * librarySurfaceOf, so neither passes props to the other.
 */
import { Shapes } from 'lucide-react'
import { PartBoundary } from '@/components/parts/PartBoundary'
import { useTranslation } from '@/lib/language/translate'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { useLive } from '@/lib/live/useLive'
import { StudioControl } from '../controls/StudioControl'
import { useStudio } from '../state/useStudio'
import { librarySurfaceOf } from './librarySurface'
import { useSidebar } from './useSidebar'

/**
 * The import sits inside the function, so loading this module does not fetch the sidebar's code
 * yet.
 */
const Sidebar = lazyExtra(() => import('./sidebar/LeftSidebar'))
const Dialogs = lazyExtra(() => import('./sidebar/StudioLibraryDialogs'))

/** Opens and closes the sidebar with the room's elements. */
export function ElementsControl() {
  const t = useTranslation()
  const { isOpen, toggle } = useSidebar()
  return (
    <StudioControl
      icon={Shapes}
      caption={t('Elements')}
      tone={isOpen ? 'on' : 'plain'}
      aria-expanded={isOpen}
      onClick={toggle}
    />
  )
}

/** The sidebar and the library's dialogs, each loaded when it is first wanted. */
export function ElementsSidebar() {
  const { isSidebarOpen, dialog } = librarySurfaceOf(useStudio())
  const isOpen = useLive(isSidebarOpen)
  // A dialog can be wanted while the sidebar is closed, as when ElementsService opens the poll
  // editor for a question, so this alone must be enough to mount the dialogs.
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
