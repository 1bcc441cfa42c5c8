import type { AnyRecord } from '@protocol/fields'
import { FILE_ADDRESS } from '../../ground/storage/records'
import type { FileStore } from './fileStore'

/**
 * Another account's content with copies of its files. The originals are deleted with that account.
 */
export async function withOwnFiles(
  files: FileStore,
  ownerId: string,
  content: AnyRecord,
): Promise<AnyRecord> {
  let body = JSON.stringify(content)
  for (const key of new Set([...body.matchAll(FILE_ADDRESS)].map((match) => match[1] ?? ''))) {
    const file = files.find(key)
    if (!file || file.isGuarded || file.ownerId === ownerId) continue
    files.needSpace(file.size)
    const copy = await files.copy(file, ownerId)
    body = body.replaceAll(key, copy.key)
  }
  return JSON.parse(body) as AnyRecord
}
