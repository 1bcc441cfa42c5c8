import { ElementLibraryStore, type LibrarySource } from './ElementLibraryStore'
import { createElementOperations } from './elementOperations'
import { createFolderOperations } from './folderOperations'

/** A library of elements: its lists in `store`, and what can be done to `elements` and `folders`. */
export function createElementLibrary(source: LibrarySource) {
  const store = new ElementLibraryStore(source)
  return { store, elements: createElementOperations(store), folders: createFolderOperations(store) }
}

export type ElementLibrary = ReturnType<typeof createElementLibrary>
