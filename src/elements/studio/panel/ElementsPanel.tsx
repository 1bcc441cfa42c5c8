/*
 * Draws the room's library as a header with tools, a list of what is in the room, and the folders
 * or a message in their place. The panel reads the store when it mounts and again when the host
 * returns to the window. Header and body take the same workspace from context, so they need no
 * props for it. Pressing a tool sets the workspace's `dialog` value, and drawing that dialog is
 * left to whoever follows the value.
 */
import {
  FolderPlus,
  Images,
  Package,
  Plus,
  Shapes,
  SquareArrowOutUpRight,
  WifiOff,
  type LucideIcon,
} from 'lucide-react'
import { useEffect, useRef, type ReactNode } from 'react'
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { Skeleton } from '@/components/ui/Skeleton'
import { Tooltip, TooltipContent, TooltipTrigger } from '@/components/ui/Tooltip'
import { useTranslation } from '@/lib/language/translate'
import { STUDIO_ELEMENTS_LIBRARY_PATH } from '@/lib/links/studioUrl'
import { useLive } from '@/lib/live/useLive'
import { isNativeApp } from '@/lib/platform/device'
import { openLinkInNewWindow } from '@/lib/platform/openLinks'
import { useReadOnReturn } from '../../library/useReadOnReturn'
import { sameElementRecord } from '../../records/common/elementRecord'
import { useElementWorkspace } from '../ElementWorkspace'
import { BackgroundParticles, ClickRippleLayer } from './decorations'
import './elementsPanel.css'
import { FolderList } from './FolderList'
import { InYourRoomList, type RoomButtonProps } from './InYourRoomList'
import { whyReadOnly } from './readOnlyWords'

/** A small button under "New element". */
export function PanelTool({
  icon: Icon,
  label,
  onClick,
}: {
  icon: LucideIcon
  label: string
  onClick: () => void
}) {
  // The label is used twice: as the accessible name of a button that shows only an icon, and as
  // the tooltip.
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <Button
          variant="outline"
          size="icon"
          className="h-8 flex-1 pointer-coarse:h-11"
          aria-label={label}
          onClick={onClick}
        >
          <Icon aria-hidden />
        </Button>
      </TooltipTrigger>
      <TooltipContent>{label}</TooltipContent>
    </Tooltip>
  )
}

/**
 * `children` are the extra tools of the caller; they are shown whatever the access is.
 */
function PanelHeader({ opensConsole, children }: { opensConsole: boolean; children?: ReactNode }) {
  const t = useTranslation()
  const { library, dialog, view } = useElementWorkspace()
  // Returns a click handler for the named dialog. The right to change and the selected folder are
  // read at the press and not while rendering, so the dialog gets the folder selected at that
  // moment, or null if there is none.
  const open = (name: 'create' | 'assets' | 'marketplace') => () =>
    library.store.mayChange() && dialog.set({ name, folderId: view.get().selectedId })
  // Without editor access only the caller's tools remain. With no tools either, `empty:hidden`
  // removes the row along with its padding.
  if (library.store.source.access !== 'editor')
    return <div className="flex gap-1.5 pb-3 empty:hidden">{children}</div>
  return (
    <div className="flex flex-wrap gap-1.5 pb-3">
      <Button className="w-full" onClick={open('create')}>
        <Plus aria-hidden />
        {t('New element')}
      </Button>
      <PanelTool
        icon={FolderPlus}
        label={t('Create Folder')}
        onClick={() => library.store.mayChange() && dialog.set({ name: 'folder', folder: null })}
      />
      <PanelTool icon={Images} label={t('Asset Library')} onClick={open('assets')} />
      <PanelTool icon={Package} label={t('Marketplace')} onClick={open('marketplace')} />
      {/* The phone app has a single window, and the meeting is in it. */}
      {opensConsole && !isNativeApp() && (
        <PanelTool
          icon={SquareArrowOutUpRight}
          label={t('Open the library in the console')}
          onClick={() => openLinkInNewWindow(STUDIO_ELEMENTS_LIBRARY_PATH)}
        />
      )}
      {children}
    </div>
  )
}

/**
 * The order of the cases matters: loading and failure are handled before emptiness, or a library
 * that has not been read would be announced as having no elements.
 */
function PanelBody() {
  const t = useTranslation()
  const { store } = useElementWorkspace().library
  const { access } = store.source
  // Follows only these two facts. Folders count as well: one folder without elements gives 1, so
  // the folder list is shown and not the empty message.
  const { status, isEmpty } = useLive(store, (state) => ({
    status: state.status,
    isEmpty: state.folders.length + state.elements.length === 0,
  }))
  if (status === 'loading')
    return [1, 2, 3].map((row) => <Skeleton key={row} className="mb-1.5 h-9 rounded-lg" />)
  // Comes before the check for content, so a failed status shows the retry button whatever the
  // store holds.
  if (status === 'failed') {
    return (
      <EmptyState
        icon={WifiOff}
        className="px-2"
        title={t("We couldn't load your library")}
        message={t('Check your connection or sign in again, then retry.')}
      >
        <Button variant="outline" onClick={() => void store.reload()}>
          {t('Retry')}
        </Button>
      </EmptyState>
    )
  }
  // Comes before the check of access, so people who may only read see the folders too; the reason
  // for their access appears only in an empty library.
  if (!isEmpty) return <FolderList />
  if (access !== 'editor') return <EmptyState icon={Shapes} className="px-2" title={t(whyReadOnly(access))} />
  // Only editors get this far, which is why the message invites them to build something.
  return (
    <EmptyState
      icon={Shapes}
      className="px-2"
      title={t('No elements in this room yet')}
      message={t('Build a poll, an offer, a timer or a deck, then put it on stage with one press.')}
    />
  )
}

/**
 * The inherited room button props are not used here; they are passed on to the list of what is in
 * the room.
 */
interface ElementsPanelProps extends RoomButtonProps {
  /** Whether the console shows this person the library, too. */
  opensConsole?: boolean
  /** Further buttons for the panel's header. */
  tools?: ReactNode
  /** Follows the library's folders. */
  children?: ReactNode
}

/** The room's library beside its stage. */
export function ElementsPanel({ opensConsole = true, tools, children, ...roomButton }: ElementsPanelProps) {
  const {
    library: { store },
    stage,
  } = useElementWorkspace()
  // Marks the panel's root element for the ripple layer, which is rendered as its last child.
  const container = useRef<HTMLDivElement>(null)
  // Runs on mount and again if the workspace brings another store. `void` keeps the promise from
  // being returned, since React takes an effect's return value for its cleanup function.
  useEffect(() => void store.reload(), [store])
  useReadOnReturn(store)
  const { status, elements } = useLive(store)
  // Finds elements that are shown without being staged and that the library does not hold. If the
  // library has A, and the stage shows A and B unstaged and C staged, the result is B alone.
  const strays = useLive(stage, (shown) =>
    shown
      .filter(
        ({ element, isStaged }) => !isStaged && !elements.some((own) => sameElementRecord(own, element)),
      )
      .map(({ element }) => element),
  )
  // While the library loads, its list may lack elements that do belong to it, and these would look
  // like strays; the room list therefore gets none until loading ends.
  return (
    <div ref={container} className="relative flex-1 px-3 pb-3">
      <BackgroundParticles />
      <PanelHeader opensConsole={opensConsole}>{tools}</PanelHeader>
      <InYourRoomList
        {...roomButton}
        strays={status === 'loading' ? [] : strays}
        onTakeOff={(element) => void stage.deactivateElement(element)}
      />
      <PanelBody />
      {children}
      <ClickRippleLayer containerRef={container} />
    </div>
  )
}
