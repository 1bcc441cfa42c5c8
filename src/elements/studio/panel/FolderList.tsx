/*
 * Lists the folders in their stored order with the ungrouped elements below, and saves a new order
 * after a drag. One drag context serves both folders and elements, and the type of the drop tells
 * them apart. The store's lists are grouped by folder for drawing and grouped again at the drop,
 * so the indexes of a drag fit the group they are applied to.
 */
import { Draggable, Droppable, type DropResult } from '@hello-pangea/dnd'
import { SortContext } from '@/components/sorting/SortContext'
import { isWritableLibraryItem } from '@/lib/elements/elementFolders'
import { translate } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { toast } from '@/lib/toasts/toast'
import type { ElementLibrary } from '../../library/ElementLibrary'
import { folderKey, UNGROUPED_FOLDER_KEY } from '../../records/common/elementRecord'
import { withMoved } from '../../records/common/folderRules'
import { useElementWorkspace } from '../ElementWorkspace'
import { FolderGroup } from './FolderGroup'
import { groupElements } from './groupElements'

function endDrag(
  { store, folders, elements }: ElementLibrary,
  { type, source, destination }: DropResult,
): void {
  // Dropped outside every list.
  if (!destination) return
  // Must come before the indexes are compared, since they count within one list: moving from place
  // 2 of one folder to place 2 of another is not a drop on the same spot. Folders share a single
  // list, so this concerns elements only.
  if (destination.droppableId !== source.droppableId) {
    toast(translate('Elements stay in their folder when dragged'), {
      description: translate('To change folders, open the row menu and pick Move to.'),
    })
    return
  }
  if (destination.index === source.index) return
  // Read at the moment of the drop. An element's indexes count within its folder, not within the
  // whole library, so withMoved gets that folder's group alone.
  const lists = store.get()
  if (type === 'folder') void folders.reorder(withMoved(lists.folders, source.index, destination.index))
  else
    void elements.reorder(
      withMoved(groupElements(lists).get(source.droppableId) ?? [], source.index, destination.index),
    )
}

/** The folders with their elements; both can be dragged into another order. */
export function FolderList() {
  const { library } = useElementWorkspace()
  const lists = useLive(library.store)
  const groups = groupElements(lists)
  // groupElements sets this key even when nothing is ungrouped, so the fallback only satisfies the
  // type.
  const ungrouped = groups.get(UNGROUPED_FOLDER_KEY) ?? []
  const isEditor = library.store.source.access === 'editor'
  // The "folder-" prefix keeps the drag ids of folders apart from those of elements, which live in
  // the same context. The ungrouped elements stand outside the folder droppable and so have no
  // place in the folder order.
  return (
    <SortContext onDragEnd={(drop) => endDrag(library, drop)}>
      <Droppable droppableId="folders" type="folder">
        {(list) => (
          <div ref={list.innerRef} {...list.droppableProps}>
            {lists.folders.map((folder, index) => (
              <Draggable
                key={folderKey(folder)}
                draggableId={`folder-${folderKey(folder)}`}
                index={index}
                isDragDisabled={!isEditor || !isWritableLibraryItem(folder)}
              >
                {(item, { isDragging }) => (
                  <div
                    ref={item.innerRef}
                    {...item.draggableProps}
                    className={isDragging ? 'rounded-lg bg-popover pb-0.5 shadow-float' : 'pb-0.5'}
                  >
                    <FolderGroup
                      folder={folder}
                      elements={groups.get(folderKey(folder)) ?? []}
                      dragHandleProps={item.dragHandleProps}
                    />
                  </div>
                )}
              </Draggable>
            ))}
            {list.placeholder}
          </div>
        )}
      </Droppable>
      {ungrouped.length > 0 && <FolderGroup folder={null} elements={ungrouped} />}
    </SortContext>
  )
}
