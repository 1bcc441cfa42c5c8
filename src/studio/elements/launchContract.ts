import { launchSharedContract } from '@/contracts/stage-element/sharedContractCopy'
import type { LibraryElement } from '@/elements/records/common/elementRecord'
import type { Studio } from '../state/Studio'
import { libraryOf } from './studioLibrary'

/** Gets this stage's copy of a shared contract, which then also stands in the library. */
export async function launchContract(studio: Studio, source: LibraryElement, wanted: AbortSignal) {
  const { key, documentId } = studio.entry.get().room
  const place = { roomId: key, roomDocId: documentId, stage: studio.room.get().stageScope }
  const launch = await launchSharedContract(source, place, wanted)
  if (launch && !source.sharedSourceElementId) void libraryOf(studio).store.reload()
  return launch
}
