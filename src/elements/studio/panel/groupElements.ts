import type { LibraryLists } from '../../library/fetchRoomElementLibrary'
import {
  elementFolderIdOrNull,
  folderKey,
  UNGROUPED_FOLDER_KEY,
  type LibraryElement,
} from '../../records/common/elementRecord'

/** The elements by the key of their folder. One whose folder is not in the list is ungrouped. */
export function groupElements({
  folders,
  elements,
}: LibraryLists): ReadonlyMap<string, readonly LibraryElement[]> {
  const ungrouped: LibraryElement[] = []
  const groups = new Map(folders.map((folder): [string, LibraryElement[]] => [folderKey(folder), []]))
  for (const element of elements)
    (groups.get(elementFolderIdOrNull(element) ?? '') ?? ungrouped).push(element)
  return groups.set(UNGROUPED_FOLDER_KEY, ungrouped)
}
