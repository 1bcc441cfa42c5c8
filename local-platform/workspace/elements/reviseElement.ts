import { type AnyRecord, textOf } from '@protocol/fields'
import { canonicalElementKind } from '@/lib/elements/elementKinds'
import { needOfferToStore } from '../../commerce/account/offers'
import { needPayeesToStore } from '../../commerce/account/payees'
import { reviseContract } from '../../contracts/element/storedContracts'
import type { EntityWrite } from '../entities/entityWrites'
import { underOneName } from '../entities/platformFields'

/** An element keeps its type: under another one, what that has collected could be changed. */
export function reviseElement(write: EntityWrite): AnyRecord {
  const { stored, platform, caller } = write
  const { type, ...rest } = underOneName(['type', 'name', 'data', 'settings'], write.content)
  const content = stored || type === undefined ? rest : { ...rest, type }
  needPayeesToStore(platform, caller, content)
  needOfferToStore(platform, caller, content, stored)
  const kind = canonicalElementKind(textOf(stored ? stored.type : type)).toLowerCase()
  return kind === 'contract' ? reviseContract({ ...write, content }) : content
}
