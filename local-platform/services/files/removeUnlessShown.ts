import { dueKind } from '../../ground/dueWork'
import { handleInRounds } from '../../ground/inRounds'
import type { Stored } from '../../ground/storage/records'
import { removeFile } from '../../partners/ledger/systemAlerts'
import type { Platform } from '../../platform'
import { FILES, type StoredFile } from './fileStore'

interface Removal {
  ownerId: string
  /** The files carry it as their `removalId`. */
  removalId: string
  /** How far the account's records have been looked through. */
  place: number
}

const REMOVAL = dueKind<Removal>('unshown-files')
const REMOVED_AT_ONCE = 25

/**
 * Deletes files of an account, except those that one of its records shows. A large workspace takes
 * long to look through, so this happens a little later, with other work in between.
 */
export function removeUnlessShown(
  { records, due }: Platform,
  ownerId: string,
  some: readonly Stored<StoredFile>[],
): void {
  if (some.length === 0) return
  const removalId = records.nextId()
  for (const { id } of some) records.of(FILES).update(id, { removalId })
  due.add(REMOVAL, { ownerId, removalId, place: 0 })
}

/** Carries out what `removeUnlessShown` has begun, also after a restart. */
export function finishRemovals(platform: Platform): void {
  const { records, due } = platform
  const files = records.of(FILES)
  handleInRounds(due, REMOVAL, (removal) => {
    const { ownerId, removalId, place } = removal
    const { keys, lastPlace } = records.readFileKeys(ownerId, FILES, place)
    // A single record may name a hundred thousand keys, and these files are few.
    for (const { id, key } of keys.size > 0 ? files.list({ removalId }) : [])
      if (keys.has(key)) files.update(id, { removalId: undefined })
    if (lastPlace !== null) return { ...removal, place: lastPlace }
    const unshown = files.list({ removalId, isGoing: null }, { limit: REMOVED_AT_ONCE })
    for (const file of unshown) removeFile(platform, file)
    return unshown.length === REMOVED_AT_ONCE ? removal : null
  })
}
