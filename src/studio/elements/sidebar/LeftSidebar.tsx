/*
 * Draws the sidebar in one of two shapes: a column beside the stage in the desk layout, or a sheet
 * that slides over it in other layouts. The sections come from a shared list filtered by role, and
 * both shapes show the same ones. Whether the sidebar shows is decided by useSidebar, while
 * closing writes to the shared isSidebarOpen value. Each section keeps its own folded state.
 */
import { ChevronDown, PanelLeftClose } from 'lucide-react'
import { useEffect, useState, type ReactNode } from 'react'
import { PartBoundary } from '@/components/parts/PartBoundary'
import { Button } from '@/components/ui/Button'
import { Dialog, DialogTitle } from '@/components/ui/Dialog'
import { HelpTip } from '@/components/ui/HelpTip'
import { SideSheetContent } from '@/components/ui/SideSheet'
import { TooltipProvider } from '@/components/ui/Tooltip'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { useStudioLayoutKind } from '../../page/studioLayout'
import { useRootMark } from '../../page/useRootMark'
import { useStudio, useStudioRole } from '../../state/useStudio'
import { librarySurfaceOf } from '../librarySurface'
import { useSidebar } from '../useSidebar'
import { SIDEBAR_SECTIONS, type SidebarSection } from './sidebarSections'

/** Scrolls to an opened section, which may lie below the window's edge. */
const showFromItsTop = (content: HTMLElement | null) =>
  content?.parentElement?.scrollIntoView({ block: 'start' })

/** The opened sidebar takes the focus, and gives it back when it closes. */
function borrowFocus(sidebar: HTMLElement | null) {
  // Read before the focus moves, or the opener would be the sidebar itself. The function is a ref
  // callback with a fixed identity, so it runs when the element appears and not again on later
  // renders.
  const opener = document.activeElement
  sidebar?.focus({ preventScroll: true })
  // React runs this as the ref's cleanup when the sidebar leaves the page.
  return () => {
    // querySelector looks at descendants only, so the focus goes back just when a control inside
    // the sidebar visibly holds it. Somebody who has moved on to the chat, for instance, isn't
    // pulled away.
    if (opener instanceof HTMLElement && sidebar?.querySelector(':focus-visible'))
      opener.focus({ preventScroll: true })
  }
}

function Section({
  section: { id, label, help, Icon, Part },
  isFirst,
  children,
}: {
  section: SidebarSection
  isFirst: boolean
  children?: ReactNode
}) {
  const t = useTranslation()
  // isFirst counts only at mount; if the order changes later, a section stays as the person left
  // it.
  const [isOpen, setOpen] = useState(isFirst)
  // The content is mounted only while the section is open, so folding it drops the local state of
  // its part. The first section doesn't scroll to itself, because it is already open when the
  // sidebar appears.
  return (
    <section className={cn('flex flex-col not-first-of-type:border-t', isOpen && 'flex-1')}>
      <header className="flex h-13 shrink-0 items-center gap-1 px-2">
        <button
          type="button"
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
          className="focus-ring flex h-11 flex-1 items-center gap-2 rounded-lg px-2 text-sm font-semibold"
        >
          <Icon aria-hidden className="size-4 text-highlight" />
          {t(label)}
          <ChevronDown
            aria-hidden
            className={cn(
              'size-4 text-muted-foreground transition-transform duration-200',
              isOpen && 'rotate-180',
            )}
          />
        </button>
        <HelpTip text={t(help)} side="bottom" />
        {children}
      </header>
      {isOpen && (
        <div
          ref={isFirst ? undefined : showFromItsTop}
          className={cn('flex flex-1 flex-col motion-safe:animate-fade-in', !isFirst && 'min-h-96')}
        >
          <PartBoundary id={id}>
            <Part />
          </PartBoundary>
        </div>
      )}
    </section>
  )
}

/** The host's tools beside the stage; on a phone they slide in over it. */
export default function LeftSidebar() {
  const t = useTranslation()
  const role = useStudioRole()
  const { isSidebarOpen, dialog } = librarySurfaceOf(useStudio())
  const isDesk = useStudioLayoutKind() === 'desk'
  // This can be false while isSidebarOpen is still true: in a small desk window an open side panel
  // hides the sidebar without changing the stored value.
  const { isOpen } = useSidebar()
  const close = () => isSidebarOpen.set(false)
  const hasDialog = useLive(dialog) !== null
  // Keeps the layout of the first render for as long as the component is mounted.
  const [openedOnDesk] = useState(isDesk)
  useEffect(() => {
    // The sidebar closes when the window becomes narrow, because it would then cover the stage.
    if (openedOnDesk && !isDesk) isSidebarOpen.set(false)
  }, [openedOnDesk, isDesk, isSidebarOpen])
  // Filtering comes before mapping, so index 0 is the first section this role sees, and that one
  // starts open and carries the close button. A section without isShown is shown to everybody.
  const sections = SIDEBAR_SECTIONS.filter(({ isShown }) => isShown?.(role) ?? true).map((section, index) => (
    <Section key={section.id} section={section} isFirst={index === 0}>
      {index === 0 && (
        <Button
          variant="ghost"
          size="icon"
          aria-label={t('Close sidebar')}
          className="text-muted-foreground"
          onClick={close}
        >
          <PanelLeftClose aria-hidden />
        </Button>
      )}
    </Section>
  ))
  // The hook has to stay above the early returns, since React needs the same hooks on every
  // render. The mark is set only for the column, as the sheet takes no width from the stage.
  useRootMark('data-studio-sidebar', isOpen && isDesk ? 'open' : null)
  if (!isOpen) return null
  if (isDesk) {
    return (
      <aside
        ref={borrowFocus}
        tabIndex={-1}
        aria-label={t('Elements')}
        className="flex w-(--studio-sidebar-width) flex-col overflow-y-auto overscroll-contain border-r bg-sidebar outline-none"
      >
        <TooltipProvider>{sections}</TooltipProvider>
      </aside>
    )
  }
  // When a desk window narrows, one render happens before the effect closes the sidebar; returning
  // null keeps the sheet from flashing over the stage. An open library dialog also removes the
  // sheet, but leaves isSidebarOpen as it is.
  if (openedOnDesk || hasDialog) return null
  // The sheet is open by being rendered, so a request to change that can only mean closing.
  return (
    <Dialog open onOpenChange={close}>
      <SideSheetContent
        side="left"
        closeButton={false}
        aria-describedby={undefined}
        className="gap-0 p-0 pt-(--studio-top-inset)"
      >
        <DialogTitle className="sr-only">{t('Elements')}</DialogTitle>
        {sections}
      </SideSheetContent>
    </Dialog>
  )
}
