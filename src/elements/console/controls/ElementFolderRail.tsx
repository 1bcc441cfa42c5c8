/*
 * Draws the navigation beside the elements: three fixed scopes, then the user's folders, which can
 * be folded away and dragged into another order. Both kinds of row share one component and differ
 * only in their scope string and their tools. A click sends that string to the shared LibraryTab,
 * and the active row and the counts are read back from the tab's live state, so the rail keeps no
 * selection of its own. Changes to folders go through the tab as well.
 */
import {
  ChevronDown,
  Folder,
  FolderHeart,
  LayoutGrid,
  Pencil,
  Plus,
  Star,
  Trash2,
  type LucideIcon,
} from 'lucide-react'
import { useState, type ComponentProps, type ReactNode } from 'react'
import { Button } from '@/components/ui/Button'
import { getFolderLabel } from '@/lib/elements/recordFields'
import { text, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { folderKey, type ElementFolder } from '../../records/common/elementRecord'
import { DEFAULT_FOLDER_COLOR } from '../../records/common/folderRules'
import { DragHandle, SortableRows, type DragHandleProps } from '../items/SortableRows'
import type { LibraryTab } from '../state/LibraryTab'
import { elementsInScope } from '../state/viewItems'

/**
 * The labels are only marked for translation here and translated when rendered, as the module is
 * loaded before any component can ask for the language.
 */
const FIXED_SCOPES = [
  { scope: 'all', label: text('All'), icon: LayoutGrid },
  { scope: 'faves', label: text('Favorites'), icon: Star },
  { scope: 'favorite_folders', label: text('Starred'), icon: FolderHeart },
]

const CAPTION = 'text-xs font-medium tracking-wide text-muted-foreground uppercase'

/**
 * An icon has no text, so the label is required as the button's accessible name. The remaining
 * props are spread last and therefore win over the defaults, including the class name.
 */
function RailTool({
  icon: Icon,
  label,
  ...props
}: { icon: LucideIcon; label: string } & ComponentProps<'button'>) {
  return (
    <Button
      variant="ghost"
      size="icon"
      aria-label={label}
      className="size-6.5 text-muted-foreground"
      {...props}
    >
      <Icon aria-hidden className="size-3.5" />
    </Button>
  )
}

/** `tools` take the place of the count while the row is pointed at or has the focus. */
function RailRow({
  tab,
  scope,
  tools,
  children,
}: {
  tab: LibraryTab
  /**
   * Either one of the fixed names or the key of a folder. The same string is compared with the
   * view, used for counting and passed on when the row is clicked.
   */
  scope: string
  /**
   * Left out for the fixed scopes, whose count therefore stays in view on hover.
   */
  tools?: ReactNode
  children: ReactNode
}) {
  // Selects just the answer for this row rather than the whole view.
  const isActive = useLive(tab.view, (view) => view.scope === scope)
  // The count is unknown while the library loads, and after loading has failed.
  const count = useLive(tab.library.store, (lists) =>
    lists.status === 'ready' ? elementsInScope(lists, scope).length : null,
  )
  // The tools stand beside the main button, not in it, since buttons can't be nested. With a fine
  // pointer they shrink to zero width instead of being hidden, which keeps them reachable by
  // keyboard; once one has visible focus, the group widens. On touch screens they are always
  // shown, as there is no hover. A count of null leaves its place empty, while 0 is drawn as a
  // number.
  return (
    <div
      className={cn(
        'group flex items-center rounded-lg text-sm',
        isActive ? 'bg-primary/18 font-medium' : 'hover:bg-accent/60',
      )}
    >
      <button
        type="button"
        aria-current={isActive}
        className="focus-ring flex h-9 min-w-0 flex-1 items-center gap-2.5 rounded-lg px-2.5 text-left pointer-coarse:h-11"
        onClick={() => tab.show(scope)}
      >
        {children}
        <span
          className={cn(
            'ml-auto text-xs text-muted-foreground tabular-nums',
            tools && 'pointer-fine:group-hover:hidden',
          )}
        >
          {count}
        </span>
      </button>
      {tools && (
        <div className="flex items-center overflow-hidden pointer-fine:w-0 pointer-fine:group-hover:w-auto pointer-fine:group-has-focus-visible:w-auto">
          {tools}
        </div>
      )}
    </div>
  )
}

function FolderRow({
  tab,
  folder,
  handle,
}: {
  tab: LibraryTab
  folder: ElementFolder
  /**
   * May be empty, in which case the row gets no drag handle.
   */
  handle: DragHandleProps
}) {
  const t = useTranslation()
  // Blocks a second deletion of this folder while the first is running; the other rows stay
  // usable.
  const isBeingDeleted = useLive(tab.view, (view) => view.deletingFolderId === folderKey(folder))
  const name = getFolderLabel(folder)
  // Turns a missing flag into false. The result picks the wording of the star tool, the fill of
  // the folder icon and the small star after the name.
  const isStarred = !!folder.is_favorite
  const tools = (
    <>
      <RailTool
        icon={Star}
        label={isStarred ? t('Unfavorite folder {name}', { name }) : t('Favorite folder {name}', { name })}
        title={isStarred ? t('Unfavorite folder') : t('Favorite folder')}
        onClick={() => void tab.starFolder(folder)}
      />
      <RailTool
        icon={Pencil}
        label={t('Edit folder {name}', { name })}
        onClick={() => tab.dialog.set({ name: 'folder', folder })}
      />
      <RailTool
        icon={Trash2}
        label={t('Delete folder {name}', { name })}
        disabled={isBeingDeleted}
        onClick={() => void tab.removeFolder(folder)}
      />
      {handle && <DragHandle handle={handle} label={t('Drag to reorder folder {name}', { name })} />}
    </>
  )
  // The folder's color is set as the text color, which the icon's `fill-current` classes pick up:
  // solid for a starred folder, a quarter opaque otherwise.
  return (
    <RailRow tab={tab} scope={folderKey(folder)} tools={tools}>
      <Folder
        aria-hidden
        className={cn('size-4 shrink-0 dark:brightness-150', isStarred ? 'fill-current' : 'fill-current/25')}
        style={{ color: folder.color ?? DEFAULT_FOLDER_COLOR }}
      />
      <span title={name} className="truncate">
        {name}
      </span>
      {isStarred && <Star aria-hidden className="size-3 shrink-0 fill-current text-warning" />}
    </RailRow>
  )
}

/** The scopes and folders of the library, beside its elements. */
export function ElementFolderRail({ tab }: { tab: LibraryTab }) {
  const t = useTranslation()
  // Takes only the folders from the store; the counts are read by the rows themselves.
  const folders = useLive(tab.library.store, (state) => state.folders)
  // Kept in the component, so the list is unfolded again after a remount.
  const [isUnfolded, setUnfolded] = useState(true)
  // The heading that folds the list appears only if there are folders. Folding removes the rows
  // from the page rather than hiding them, and the fixed scopes stay. After a drag, the complete
  // folder list in its new order goes to the library.
  return (
    <nav aria-label={t('Library')} className="shrink-0 rounded-xl border bg-card p-2 lg:w-60">
      <div className="flex items-center justify-between py-1 pr-1 pl-2.5">
        <span className={CAPTION}>{t('Library')}</span>
        <RailTool icon={Plus} label={t('New folder')} onClick={tab.newFolder} />
      </div>
      {FIXED_SCOPES.map(({ scope, label, icon: Icon }) => (
        <RailRow key={scope} tab={tab} scope={scope}>
          <Icon aria-hidden className="size-4 text-muted-foreground" />
          {t(label)}
        </RailRow>
      ))}
      {folders.length > 0 && (
        <button
          type="button"
          aria-expanded={isUnfolded}
          className={cn(
            CAPTION,
            'focus-ring mt-2 flex h-9 w-full items-center justify-between rounded-lg px-2.5',
          )}
          onClick={() => setUnfolded(!isUnfolded)}
        >
          {t('Folders')}
          <ChevronDown
            aria-hidden
            className={cn('size-3.5 transition-transform', !isUnfolded && '-rotate-90')}
          />
        </button>
      )}
      {isUnfolded && (
        <SortableRows
          id="dashboard-folder-rail"
          items={folders}
          keyOf={folderKey}
          onReorder={(sorted) => void tab.library.folders.reorder(sorted)}
        >
          {(folder, handle) => <FolderRow {...{ tab, folder, handle }} />}
        </SortableRows>
      )}
    </nav>
  )
}
