/** Which folder of the element library an element may go to, and who may change it there. */

interface Identified {
  id?: string
  _id?: string
}

interface Sharing {
  readOnly?: boolean
  shared?: boolean
  sharedLibraryId?: string | null
}

export interface FolderMarks extends Identified, Sharing {
  name?: string
  is_default?: boolean
  data?: Identified | null
}

interface InFolder {
  folder_id?: string | null
  folderId?: string | null
}

export interface FiledElement extends Identified, Sharing, InFolder {
  data?: (Identified & InFolder) | null
}

type Maybe<Value> = Value | null | undefined
type Folders = Maybe<readonly FolderMarks[]>

/** The folder that is made for a first element. */
export const DEFAULT_ELEMENT_FOLDER_NAME = 'My Elements'

export const toIdOrNull = (value: unknown): string | null =>
  typeof value === 'number' || (typeof value === 'string' && value !== '') ? String(value) : null

/** The record's id, wherever it stands; empty for none. */
export function elementRecordId(record: Maybe<Identified & { data?: Maybe<Identified> }>): string {
  return toIdOrNull(record?.id || record?._id || record?.data?.id || record?.data?._id) ?? ''
}

export function isWritableLibraryItem(item: Maybe<Sharing>): boolean {
  return !!item && item.readOnly !== true && (item.shared !== true || item.readOnly === false)
}

export function isSharedLibraryItem(item: Maybe<Sharing>): boolean {
  return item?.shared === true || !!item?.sharedLibraryId
}

export function lookupElementFolder(element: Maybe<FiledElement>, folders: Folders): FolderMarks | null {
  const { folder_id: stored, folderId, data } = element ?? {}
  const id = toIdOrNull(stored || folderId || data?.folder_id || data?.folderId)
  return (id === null ? null : folders?.find((folder) => elementRecordId(folder) === id)) ?? null
}

export function canEditElementInFolder(element: Maybe<FiledElement>, folders: Folders): boolean {
  const folder = lookupElementFolder(element, folders)
  return isWritableLibraryItem(element) && (!folder || isWritableLibraryItem(folder))
}

export function isSharedElement(element: Maybe<FiledElement>, folders: Folders): boolean {
  return isSharedLibraryItem(element) || isSharedLibraryItem(lookupElementFolder(element, folders))
}

const writable = (folders: Folders) => (Array.isArray(folders) ? folders.filter(isWritableLibraryItem) : [])

/** The folder for a new element: the preferred one, else the default, else the first that takes it. */
export function pickElementFolder(folders: Folders, preferredId?: unknown): FolderMarks | null {
  const choices = writable(folders)
  const preferred = toIdOrNull(preferredId)
  return (
    choices.find((folder) => preferred !== null && elementRecordId(folder) === preferred) ??
    choices.find((folder) => folder.is_default) ??
    choices[0] ??
    null
  )
}

/** The folder to select when a form opens; null when the selection stands or no folder takes elements. */
export function resolveDefaultElementFolderId({
  folders,
  defaultFolderId,
  selectedFolderId,
  applyDefaultFolderId = true,
}: {
  folders: Folders
  defaultFolderId?: unknown
  selectedFolderId?: unknown
  applyDefaultFolderId?: boolean
}): string | null {
  const isChoice = (id: string | null) =>
    id !== null && writable(folders).some((folder) => elementRecordId(folder) === id)
  const defaultId = toIdOrNull(defaultFolderId)
  if (applyDefaultFolderId && isChoice(defaultId)) return defaultId
  if (isChoice(toIdOrNull(selectedFolderId))) return null
  return elementRecordId(pickElementFolder(folders)) || null
}
