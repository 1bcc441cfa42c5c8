import { type AnyRecord, recordOf } from '@protocol/fields'
import { KB, MB } from '../../ground/http/bodyLimits'
import { noSpaceForMore } from '../../ground/refusal'
import { sameText } from '../../ground/storage/conditions'
import type { RecordsOf } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import type { EntityRequest } from './entitiesFamily'
import type { EntityRule } from './entityRules'

/** What an account may have of one kind: a hundred thousand appointments. More could not be searched in a moment. */
const MOST_BYTES = 200 * MB
/** The same for what a team puts on stage: a room opens with all of it. */
const MOST_OF_A_LIBRARY = 50 * MB

interface Addition {
  name: string
  ownerId: string
  kind: RecordsOf<AnyRecord>
  rule: Pick<EntityRule, 'isLibrary'>
}

type Request = Pick<EntityRequest, 'method' | 'headers' | 'params' | 'body'>

/** Records of an account that share one space. */
interface Shelf {
  name: string
  most: number
  weigh: () => number
}

const CONTRACTS = { type: sameText('contract') }
/** What signers have drawn, which no host can delete: twenty a day would soon leave no space for a new contract. */
const DRAWN_ON_STAGE = ['$.data.signatures[0]', '$.data.signatures[1]']
const DRAWN_ON_UPLOADED = ['$.signers[0].signature_data']

function shelfFor({ method, params, body }: Request, { name, ownerId, kind, rule }: Addition): Shelf {
  const most = rule.isLibrary ? MOST_OF_A_LIBRARY : MOST_BYTES
  if (name === 'contract') return { name, most, weigh: () => kind.weigh(ownerId, {}, DRAWN_ON_UPLOADED) }
  if (name !== 'element') return { name, most, weigh: () => kind.weigh(ownerId) }
  const { type } = recordOf((method === 'PUT' && kind.get(params.id)) || body)
  // Those that guests have signed stay for good. They take no space from what can be deleted.
  return type === 'contract'
    ? {
        name: 'contract on stage',
        most: MOST_BYTES,
        weigh: () => kind.weigh(ownerId, CONTRACTS, DRAWN_ON_STAGE),
      }
    : { name, most, weigh: () => kind.weigh(ownerId) - kind.weigh(ownerId, CONTRACTS) }
}

const weights = new WeakMap<Platform['records'], Map<string, number>>()

/** Refuses to add to what could not be searched any more without holding everybody up. */
export function needSpaceFor({ records }: Pick<Platform, 'records'>, request: Request, addition: Addition) {
  const { name, most, weigh } = shelfFor(request, addition)
  const known = weights.get(records) ?? new Map<string, number>()
  weights.set(records, known)
  const key = `${name} ${addition.ownerId}`
  const added = Math.max(KB, Number(request.headers['content-length'] ?? MB))
  // Weighed anew only when it may be too much: changes replace what was there.
  const sum = (known.get(key) ?? weigh()) + added
  const weight = sum > most ? weigh() + added : sum
  known.set(key, weight)
  if (weight > most) throw noSpaceForMore()
}
