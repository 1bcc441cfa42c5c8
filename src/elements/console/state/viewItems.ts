import { textOf } from '@protocol/fields'
import type { LibraryLists } from '../../library/fetchRoomElementLibrary'
import {
  elementFolderIdOrNull,
  elementKey,
  folderKey,
  type ElementFolder,
  type LibraryElement,
} from '../../records/common/elementRecord'
import { getElementKindMeta, type ElementTone } from '../../records/common/kindCatalog'
import {
  formatRelativeShort,
  getElementPreviewSummary,
  type ElementPreviewSummary,
} from '../../records/common/previewSummary'
import { elementDisplayName } from '../../studio/elementTables'

/** What cards and rows show of an element. */
export interface ElementViewItem {
  id: string
  type: string
  name: string
  raw: LibraryElement
  fav: boolean
  tone: ElementTone
  age: string
  /** The request that Wendro drafted it from; empty for one made by hand. */
  prompt: string
  preview: ElementPreviewSummary
  /** A copy of somebody else's element: it can be previewed, and never edited. */
  isSharedCopy: boolean
}

export const libraryRecordName = (record: unknown): string => elementDisplayName(record).trim()

export const toViewItem = (raw: LibraryElement): ElementViewItem => ({
  id: elementKey(raw),
  type: raw.type,
  name: libraryRecordName(raw),
  raw,
  fav: !!raw.is_favorite,
  tone: getElementKindMeta(raw.type).tone,
  age: formatRelativeShort(textOf(raw.updatedAt)),
  prompt: textOf(raw.data?.wendro_prompt),
  preview: getElementPreviewSummary(raw.type, raw),
  isSharedCopy: !!raw.sharedSourceElementId,
})

export const findFolderById = (folders: readonly ElementFolder[], id: string | null): ElementFolder | null =>
  folders.find((folder) => folderKey(folder) === id) ?? null

/** The folder that an element lies in. An id that names no known folder counts as none. */
export const folderOfElement = (folders: readonly ElementFolder[], element: LibraryElement) =>
  findFolderById(folders, elementFolderIdOrNull(element))

export const isDemoFolder = (folder: ElementFolder): boolean =>
  libraryRecordName(folder).toLowerCase() === 'demo'

/** The folder for a drafted element: the chosen one, else "Demo", else the only one. */
export function pickShipFolderId(folders: readonly ElementFolder[], chosenId: string | null): string | null {
  const folder =
    findFolderById(folders, chosenId) ??
    folders.find(isDemoFolder) ??
    (folders.length === 1 ? folders[0] : null)
  return folderKey(folder) || null
}

/** The elements of a scope: "all", "faves", "favorite_folders" or a folder's id. */
export function elementsInScope(
  { folders, elements }: LibraryLists,
  scope: string,
): readonly LibraryElement[] {
  if (scope === 'all') return elements
  if (scope === 'faves') return elements.filter((element) => element.is_favorite)
  if (scope === 'favorite_folders')
    return elements.filter((element) => folderOfElement(folders, element)?.is_favorite)
  return elements.filter((element) => elementFolderIdOrNull(element) === scope)
}
