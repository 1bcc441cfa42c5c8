import { useState } from 'react'
import { statusOf } from '@/lib/api/ApiError'
import { text } from '@/lib/language/text'

const WAS_DELETED = text('This was deleted meanwhile. Save again to keep yours as a new one.')

/**
 * For an editor whose record a colleague may delete meanwhile. `find` takes a request that needs the
 * record. If it is gone, the save fails with words that say so, and from then on `deletedId` has the
 * editor create a new record.
 */
export function useDeletedRecord() {
  const [deletedId, setDeletedId] = useState('')
  async function find<Answer>(id: string, request: Promise<Answer>): Promise<Answer> {
    try {
      return await request
    } catch (failure) {
      if (statusOf(failure) !== 404) throw failure
      setDeletedId(id)
      throw new Error(WAS_DELETED, { cause: failure })
    }
  }
  return { deletedId, find }
}
