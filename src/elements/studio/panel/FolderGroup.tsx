/*
 * Draws one folder of the panel: its row, and beneath it the cards of its elements while it is
 * unfolded. Which folders are unfolded and which one is selected is kept in the workspace's view,
 * so the row reads that state and writes it back instead of holding its own. One key per folder
 * ties things together: it finds the folder in the view and names the drop list, which the drop
 * handler in FolderList later uses to look up the same elements. It has to be rendered inside the
 * drag context that FolderList sets up.
 */
import { Draggable, Droppable, type DraggableProvidedDragHandleProps } from '@hello-pangea/dnd'
import { ChevronDown, Folder, FolderPlus, Layers, Shapes, TextCursorInput, Trash2 } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '@/components/ui/Button'
import { DropdownMenuSeparator } from '@/components/ui/DropdownMenu'
import {
  canEditElementInFolder,
  isSharedLibraryItem,
  isWritableLibraryItem,
} from '@/lib/elements/elementFolders'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import {
  elementKey,
  folderKey,
  sameElementRecord,
  UNGROUPED_FOLDER_KEY,
  type ElementFolder,
  type LibraryElement,
} from '../../records/common/elementRecord'
import { DEFAULT_FOLDER_COLOR } from '../../records/common/folderRules'
import { useElementWorkspace } from '../ElementWorkspace'
import { MenuEntry } from './ElementMenu'
import { readOnlyMark } from './readOnlyWords'
import { RowMenu } from './RowMenu'
import { Grip, StudioElementCard } from './StudioElementCard'

interface FolderGroupProps {
  /** Null for the elements that lie in no folder. */
  folder: ElementFolder | null
  /**
   * Their order here is the order drawn, and each position becomes a drag index. The drop handler
   * applies those indexes to the group it builds from the store, so a list that was filtered or
   * sorted on the way here would make it move the wrong element.
   */
  elements: readonly LibraryElement[]
  /**
   * Missing for the ungrouped elements, and null where dragging the folder is disabled. In both
   * cases Grip leaves a blank.
   */
  dragHandleProps?: DraggableProvidedDragHandleProps | null
}

/**
 * Creating and renaming share one dialog, which is told apart by its folder: null starts a new
 * one, a folder edits that one. Creating depends on the access alone, so an editor finds that
 * entry even on a folder whose Rename and Delete are disabled.
 */
function FolderMenu({ folder, isMovable }: { folder: ElementFolder; isMovable: boolean }) {
  const t = useTranslation()
  const { library, dialog } = useElementWorkspace()
  const { name } = folder
  // A folder with an empty name gets the general label. The refusal is what a signed-in person
  // reads; for a guest RowMenu puts its sign-in hint in that place.
  return (
    <RowMenu
      label={name ? t('{name} folder actions', { name }) : t('Folder actions')}
      refusal={isMovable ? undefined : t('Only the owner can change this folder.')}
    >
      {() => (
        <>
          {library.store.source.access === 'editor' && (
            <>
              <MenuEntry
                icon={FolderPlus}
                label={t('Create another folder')}
                onSelect={() => dialog.set({ name: 'folder', folder: null })}
              />
              <DropdownMenuSeparator />
            </>
          )}
          <MenuEntry
            icon={TextCursorInput}
            label={t('Rename')}
            disabled={!isMovable}
            onSelect={() => dialog.set({ name: 'folder', folder })}
          />
          <DropdownMenuSeparator />
          <MenuEntry
            icon={Trash2}
            label={t('Delete')}
            variant="destructive"
            disabled={!isMovable}
            onSelect={() => void library.folders.remove(folder)}
          />
        </>
      )}
    </RowMenu>
  )
}

/**
 * The drop type "element" keeps a dragged folder, whose type is "folder", from landing in here.
 * The children are the words for an empty folder. They lie inside the droppable, after the
 * placeholder that holds the space of a lifted card.
 */
function ElementList({
  listKey,
  elements,
  children,
}: {
  /**
   * Becomes the droppable's id. It must equal the key under which groupElements files these
   * elements, because the drop handler looks the group up by it.
   */
  listKey: string
  elements: readonly LibraryElement[]
  children: ReactNode
}) {
  const { store } = useElementWorkspace().library
  // All or nothing: a new order is saved for the whole list, so with three elements of which one
  // can't be edited, none can be dragged. An empty list passes the check on elements and depends
  // on the access alone. The plain get does not follow the store; a fresh value comes with the
  // render of FolderList, which does.
  const isFixed =
    store.source.access !== 'editor' ||
    !elements.every((element) => canEditElementInFolder(element, store.get().folders))
  return (
    <Droppable droppableId={listKey} type="element" isDropDisabled={isFixed}>
      {(list) => (
        <div ref={list.innerRef} {...list.droppableProps} className="element-list pt-1 pb-1.5 pl-4">
          {elements.map((element, index) => (
            <Draggable
              key={elementKey(element)}
              draggableId={elementKey(element)}
              index={index}
              isDragDisabled={isFixed}
            >
              {(item, { isDragging }) => (
                <div ref={item.innerRef} {...item.draggableProps} className="pb-1">
                  <StudioElementCard
                    element={element}
                    dragHandleProps={item.dragHandleProps}
                    isDragging={isDragging}
                  />
                </div>
              )}
            </Draggable>
          ))}
          {list.placeholder}
          {elements.length === 0 && children}
        </div>
      )}
    </Droppable>
  )
}

/**
 * Reads and changes one folder's part of the shared view. There is a single selected id, so
 * selecting this folder deselects any other.
 */
function useFolderView(key: string) {
  const { view } = useElementWorkspace()
  const state = useLive(view, ({ expanded, selectedId }) => ({
    isExpanded: expanded.includes(key),
    isSelected: selectedId === key,
  }))
  // Takes the key out before adding it again, so that it never stands in the list twice: with a
  // and b unfolded, show(true) for a gives b, a, and show(false) gives b. Without `selects` the
  // selection stays as it was, which lets the arrow fold a selected folder without deselecting it.
  const show = (isExpanded: boolean, selects = false) =>
    view.update(({ expanded, selectedId }) => ({
      expanded: [...expanded.filter((other) => other !== key), ...(isExpanded ? [key] : [])],
      selectedId: selects ? key : selectedId,
    }))
  return { ...state, show }
}

/** A folder's row, and under it its elements while it is unfolded. */
export function FolderGroup({ folder, elements, dragHandleProps }: FolderGroupProps) {
  const t = useTranslation()
  const { library, stage, dialog } = useElementWorkspace()
  const { access } = library.store.source
  const key = folderKey(folder, UNGROUPED_FOLDER_KEY)
  const { isExpanded, isSelected, show } = useFolderView(key)
  // Tints the row while one of its elements is on stage, so that a folded folder still shows where
  // the active element lies.
  const hasActive = useLive(stage, (shown) =>
    shown.some((one) => elements.some((element) => sameElementRecord(element, one.element))),
  )
  // Governs more than dragging: Rename, Delete, selecting the folder and the button that creates
  // an element in an empty one hang on it too. FolderList decides with the same two checks whether
  // the row can be dragged, so the two must change together.
  const isMovable = access === 'editor' && isWritableLibraryItem(folder)
  const name = folder ? folder.name : t('Ungrouped')
  const Icon = folder ? Folder : Layers
  // The name button acts by state. On a movable folder that is open but not selected, the first
  // press selects it and keeps it open, the second folds it and the third unfolds it, still
  // selected. On any other folder a press just folds or unfolds, which is why the button then
  // reports aria-expanded in place of aria-pressed.
  return (
    <>
      <div
        aria-current={isSelected || undefined}
        className={cn(
          'element-row flex items-center rounded-lg transition-colors hover:bg-accent/60',
          (isSelected || hasActive) && 'bg-primary/12',
        )}
      >
        <Grip
          handle={dragHandleProps}
          label={name ? t('Drag to reorder {name}', { name }) : t('Drag to reorder folder')}
          title={t('Drag to reorder folder')}
        />
        <button
          type="button"
          aria-expanded={isExpanded}
          aria-label={isExpanded ? t('Collapse {name}', { name }) : t('Expand {name}', { name })}
          onClick={() => show(!isExpanded)}
          className="focus-ring grid w-6 shrink-0 place-items-center self-stretch rounded-md text-muted-foreground"
        >
          <ChevronDown
            aria-hidden
            className={cn('size-4 transition-transform duration-200', !isExpanded && '-rotate-90')}
          />
        </button>
        <button
          type="button"
          title={name}
          {...(isMovable ? { 'aria-pressed': isSelected } : { 'aria-expanded': isExpanded })}
          onClick={() => show(!isExpanded || (isMovable && !isSelected), isMovable)}
          className="focus-ring flex min-h-10 min-w-0 flex-1 items-center gap-2 rounded-md py-1.5 pr-1 pl-0.5 text-left"
        >
          <Icon
            aria-hidden
            className="size-4 shrink-0 fill-current/30 dark:brightness-150"
            style={{ color: folder?.color ?? DEFAULT_FOLDER_COLOR }}
          />
          <span className="min-w-0 flex-1">
            <span className="line-clamp-2 text-sm leading-tight font-medium wrap-anywhere">{name}</span>
            {folder && !isMovable && (
              <span className="block text-xs text-muted-foreground">
                {t(readOnlyMark(access, isSharedLibraryItem(folder)))}
              </span>
            )}
          </span>
          {isSelected && <span className="text-[10px] font-semibold text-highlight">{t('Selected')}</span>}
          <span className="min-w-5 rounded-full bg-muted px-1.5 py-0.5 text-center text-xs text-muted-foreground tabular-nums">
            {elements.length}
          </span>
        </button>
        {folder ? (
          <FolderMenu folder={folder} isMovable={isMovable} />
        ) : (
          <span className="w-8 pointer-coarse:w-11" />
        )}
      </div>
      {isExpanded && (
        <ElementList listKey={key} elements={elements}>
          <div className="flex flex-col items-center gap-1 rounded-xl border border-dashed py-4 text-xs text-muted-foreground">
            <Shapes aria-hidden className="element-bob mb-1 size-5" />
            {t('No elements yet')}
            {isMovable && (
              <Button
                variant="ghost"
                size="sm"
                className="text-highlight"
                onClick={() => dialog.set({ name: 'create', folderId: key })}
              >
                {t('+ Create one')}
              </Button>
            )}
          </div>
        </ElementList>
      )}
    </>
  )
}
