import { type AnyRecord, idText, textOf } from '@protocol/fields'
import { canonicalElementKind } from '@/lib/elements/elementKinds'
import { needOfferToStore } from '../../commerce/account/offers'
import { needPayeesToStore } from '../../commerce/account/payees'
import { prepareContract, reviseContract } from '../../contracts/element/storedContracts'
import { notFound } from '../../ground/refusal'
import { readField } from '../../ground/storage/spellings'
import type { EntityWrite } from '../entities/entityWrites'
import { underOneName } from '../entities/platformFields'
import { needWebhookToStore } from '../leads/needKnownWebhook'
import { ELEMENT_FOLDERS } from './libraryRecords'

const isContract = (type: unknown) => canonicalElementKind(textOf(type)).toLowerCase() === 'contract'

/** Asynchronous preparations for a write, because the write itself must be synchronous. */
export async function prepareElement(write: EntityWrite): Promise<void> {
  const content = underOneName(['type', 'data'], write.content)
  if (isContract((write.stored ?? content).type)) await prepareContract({ ...write, content })
}

/**
 * Refuses to move an element into a folder that a colleague has deleted meanwhile: its host would
 * look for it in vain.
 */
function needFolder({ platform, stored, content }: EntityWrite): void {
  const id = idText(readField(content, 'folderId'))
  if (!stored || !id || id === idText(stored.folderId)) return
  if (!platform.records.of(ELEMENT_FOLDERS).find({ id, ownerId: stored.ownerId }))
    throw notFound('This folder does not exist.')
}

/**
 * An element keeps its type. Otherwise the data that it has collected could be changed by way of
 * another type.
 */
export function reviseElement(write: EntityWrite): AnyRecord {
  const { stored, platform, caller } = write
  const { type, ...rest } = underOneName(['type', 'name', 'data', 'settings'], write.content)
  const content = stored || type === undefined ? rest : { ...rest, type }
  needFolder(write)
  needPayeesToStore(platform, caller, content, stored)
  needOfferToStore(platform, caller, content, stored)
  needWebhookToStore(write, content)
  return isContract(stored ? stored.type : type) ? reviseContract({ ...write, content }) : content
}
