import type { AnyRecord } from '@protocol/fields'
import { unwrapList } from '@/lib/api/answers'
import { apiRequest } from '@/lib/api/apiRequest'

/** Stage elements that their owner lets others see and use. What the owner changes later changes for them, too. */
export interface SharedBundle<Element = AnyRecord> {
  sharedLibraryId: string
  name: string
  ownerName?: string
  isOwner?: boolean
  elements?: Element[]
}

/** All bundles shared with the signed-in user, the user's own ones included. */
export const fetchSharedBundles = async <Element = AnyRecord>(): Promise<SharedBundle<Element>[]> =>
  unwrapList(await apiRequest('GET', '/element/shared-bundles'), ['data', 'bundles'])

/** Makes the user's own, editable copy of a shared element in a folder of theirs. */
export const copySharedElementToFolder = (elementId: string, folderId: string): Promise<AnyRecord> =>
  apiRequest<AnyRecord>('POST', `/element/${encodeURIComponent(elementId)}/copy`, { folder_id: folderId })
