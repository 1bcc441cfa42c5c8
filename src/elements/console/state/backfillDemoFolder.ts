import { apiClient } from '@/lib/api/apiClient'
import { isWritableLibraryItem } from '@/lib/elements/elementFolders'
import { getAuthToken } from '@/lib/session/tokenStore'
import type { LibraryLists } from '../../library/fetchRoomElementLibrary'
import { elementKey, folderKey } from '../../records/common/elementRecord'
import { folderOfElement, isDemoFolder } from './viewItems'

const DEMO_FOLDER = { name: 'Demo', order: -1000 }

/**
 * Makes a function that moves elements without a folder into one named "Demo", and returns whether
 * it moved any. It tries each set of elements once, one run at a time, and never again after a
 * failure.
 */
export function createDemoFolderBackfill() {
  const attemptedKeys = new Set<string>()
  let phase: 'idle' | 'running' | 'failed' = 'idle'

  return async ({ folders, elements }: LibraryLists): Promise<boolean> => {
    const token = getAuthToken()
    const ids = elements
      .filter((element) => !folderOfElement(folders, element))
      .map((element) => elementKey(element))
    const key = ids.toSorted().join('|')
    if (!token || !key || attemptedKeys.has(key) || phase !== 'idle') return false
    attemptedKeys.add(key)
    phase = 'running'
    let backfillStep = 'folder'
    try {
      const { Element, ElementFolder } = apiClient.entities
      const folder =
        folders.filter(isWritableLibraryItem).find(isDemoFolder) ?? (await ElementFolder.create(DEMO_FOLDER))
      if (!folderKey(folder)) throw new Error('Demo folder was created without an id.')
      backfillStep = 'move'
      for (const id of ids) {
        if (getAuthToken() !== token)
          throw Object.assign(new Error('Demo backfill stopped because the session changed.'), {
            code: 'BACKFILL_SESSION_CHANGED',
          })
        await Element.update(id, { folder_id: folderKey(folder) })
      }
      phase = 'idle'
      return true
    } catch (error) {
      phase = 'failed'
      throw Object.assign(error instanceof Error ? error : new Error(String(error)), { backfillStep })
    }
  }
}
