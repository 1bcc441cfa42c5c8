import { type AnyRecord, isRecord } from '@protocol/fields'
import { contractSignatureList, isDrawnSignature, unsignedContract } from '@/elements/records/contract'
import { holding } from '../../ground/storage/conditions'
import { MADE_BY_HAND, recordKind, type Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { entityKind } from '../entities/entityRules'
import { ROOMS } from '../rooms/roomRecord'

export interface ElementRecord extends AnyRecord {
  type?: string
  name?: string
  roomId?: string | null
  folderId?: string | null
  data?: AnyRecord
}

export interface FolderRecord extends AnyRecord {
  name?: string
  roomId?: string | null
}

/** One folder that its owner lets other accounts use. They always see its present elements. */
export interface SharedLibrary {
  folderId: string
  ownerName: string
  /** The ids of the accounts. */
  sharedWith: string[]
}

export const ELEMENTS = entityKind<ElementRecord>('element')
export const ELEMENT_FOLDERS = entityKind<FolderRecord>('element-folder')
export const SHARED_LIBRARIES = recordKind<SharedLibrary>('shared-library', ['sharedWith'], MADE_BY_HAND)

type Ground = Pick<Platform, 'records'>

/** A folder for the list of all rooms, in which the first folders of many have the same name. */
export const withRoomName = ({ records }: Ground, folder: FolderRecord) => ({
  ...folder,
  roomName: records.of(ROOMS).get(folder.roomId ?? '')?.name,
})

/** An element's data for people from outside the account. Signers of a contract are left out. */
export function dataForOthers({ type, data }: ElementRecord): AnyRecord | undefined {
  if (type !== 'contract' || !data) return data
  const { participant_email: _, ...terms } = unsignedContract(data)
  return terms
}

/**
 * An element for lists, without drawn signatures. Hundreds of contracts with these would take
 * longer to load than a film.
 */
export function withoutDrawings<Element extends AnyRecord>(element: Element): Element {
  const { type, data } = element
  const signatures = type === 'contract' && isRecord(data) ? contractSignatureList(data) : []
  if (!isRecord(data) || signatures.length === 0) return element
  const listed = signatures.map((signature) =>
    isDrawnSignature(signature.signature_data) ? { ...signature, signature_data: '' } : signature,
  )
  return { ...element, data: { ...data, signatures: listed } }
}

/** A shared folder with its elements as others get them; nothing when the folder is gone. */
export function openSharedLibrary(
  { records }: Ground,
  { id, ownerId, folderId, ownerName }: Stored<SharedLibrary>,
) {
  const folder = records.of(ELEMENT_FOLDERS).find({ id: folderId, ownerId })
  if (!folder) return []
  const marks = { shared: true, readOnly: true, sharedLibraryId: id }
  const elements = records
    .of(ELEMENTS)
    .list({ ownerId, folderId })
    .map(({ id: elementId, type, name, data, order, createdAt }) => ({
      id: elementId,
      folderId,
      type,
      name,
      data: dataForOthers({ type, data }),
      order,
      createdAt,
      ...marks,
    }))
  return [
    {
      id: folderId,
      name: folder.name,
      color: folder.color,
      order: folder.order,
      ownerName,
      ...marks,
      elements,
    },
  ]
}

/** What other accounts have shared with this one. */
export const sharedWith = (ground: Ground, accountId: string) =>
  ground.records
    .of(SHARED_LIBRARIES)
    .list({ sharedWith: holding([accountId]) })
    .flatMap((library) => openSharedLibrary(ground, library))

/** An element of an account's library, or as another account has shared it. */
export function findInLibraries(ground: Ground, accountId: string, id: string) {
  const element = ground.records.of(ELEMENTS).get(id)
  if (!element || element.ownerId === accountId) return element
  const { ownerId, folderId } = element
  const shares = ground.records.of(SHARED_LIBRARIES).list({ ownerId, sharedWith: holding([accountId]) })
  const isShared = shares.some((library) => library.folderId === folderId)
  return isShared ? { ...element, data: dataForOthers(element) } : null
}
