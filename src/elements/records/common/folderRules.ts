import {
  DEFAULT_ELEMENT_FOLDER_NAME,
  elementRecordId,
  isWritableLibraryItem,
  pickElementFolder,
} from '@/lib/elements/elementFolders'
import { text } from '@/lib/language/text'
import { elementOrderOf, type ElementFolder } from './elementRecord'

const FOLDER_NAME_MIN_LENGTH = 2
export const FOLDER_NAME_MAX_LENGTH = 50
export const DEFAULT_FOLDER_COLOR = '#6a1fbf'

/** The colors that a folder may be given. */
export const FOLDER_COLORS = [
  DEFAULT_FOLDER_COLOR,
  '#00c853',
  '#2563eb',
  '#0891b2',
  '#d97706',
  '#dc2626',
  '#ec4899',
  '#6b7280',
] as const

/** What is wrong with a trimmed folder name; null for a valid one. */
export function folderNameFault(name: string): { text: string; vars?: { count: number } } | null {
  if (!name) return { text: text('Folder name is required') }
  if (name.length < FOLDER_NAME_MIN_LENGTH)
    return {
      text: text('Folder name must be at least {count} characters'),
      vars: { count: FOLDER_NAME_MIN_LENGTH },
    }
  if (name.length > FOLDER_NAME_MAX_LENGTH)
    return {
      text: text('Folder name must be less than {count} characters'),
      vars: { count: FOLDER_NAME_MAX_LENGTH },
    }
  return null
}

/** The new place of one element or folder. */
export interface OrderEntry {
  id: string
  order: number
}

function orderInRun(place: number, length: number, before: number | null, after: number | null): number {
  if (before === null) return after === null ? place : after - length + place
  return after === null ? before + place + 1 : before + ((after - before) * (place + 1)) / (length + 1)
}

/** New orders for the writable folders, between the fixed ones; null when no numbers fit there. */
export function planFolderReorder(folders: readonly ElementFolder[]): OrderEntry[] | null {
  const plan: OrderEntry[] = []
  let run: ElementFolder[] = []
  let before: number | null = null
  for (const folder of [...folders, null]) {
    if (folder && isWritableLibraryItem(folder)) {
      run.push(folder)
      continue
    }
    const after = folder && elementOrderOf(folder)
    let previous = before ?? -Infinity
    for (const [index, moved] of run.entries()) {
      const order = orderInRun(index, run.length, before, after)
      if (!(order > previous && order < (after ?? Infinity))) return null
      plan.push({ id: elementRecordId(moved), order })
      previous = order
    }
    run = []
    before = after
  }
  return plan
}

interface SaveFolderChoice {
  folderId?: string | null
  folders: readonly ElementFolder[]
  onCreateFolder?: (fields: { name: string }) => Promise<ElementFolder | null | undefined>
}

/** The folder for an element whose editor named none; the first one is made on the way. Null when none can be had. */
export async function resolveElementSaveFolder({ folderId, folders, onCreateFolder }: SaveFolderChoice) {
  const named = folders.find((folder) => elementRecordId(folder) === folderId)
  if (folderId && (!named || isWritableLibraryItem(named))) return folderId
  const preferred = elementRecordId(pickElementFolder(folders))
  if (preferred || !onCreateFolder) return preferred || null
  const created = elementRecordId(await onCreateFolder({ name: DEFAULT_ELEMENT_FOLDER_NAME }))
  if (created) return created
  throw Object.assign(new Error(text('Could not create a folder for this element.')), {
    folderCreateReported: true,
  })
}

/** The list with one entry taken out and put in at another place. */
export const withMoved = <Item>(list: readonly Item[], from: number, to: number): Item[] =>
  list.toSpliced(from, 1).toSpliced(to, 0, ...list.slice(from, from + 1))
