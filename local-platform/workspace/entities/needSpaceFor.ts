import { type AnyRecord, recordOf } from '@protocol/fields'
import { KB, MB } from '../../ground/http/bodyLimits'
import { noSpaceForMore } from '../../ground/refusal'
import { sameText } from '../../ground/storage/conditions'
import { MADE_BY_HAND, type RecordsOf } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import type { EntityRequest } from './entitiesFamily'
import type { EntityRule } from './entityRules'

/**
 * The most data of one kind per account, enough for a hundred thousand appointments. More couldn't
 * be searched quickly.
 */
const MAX_BYTES = 200 * MB
/** The lower limit for what a team puts on stage, because a room loads all of it. */
const MAX_PER_LIBRARY = 50 * MB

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
/**
 * Signers' drawings don't count, because hosts can't delete them. With twenty a day, there would
 * soon be no space for a new contract.
 */
const DRAWN_ON_STAGE = ['$.data.signatures[0]', '$.data.signatures[1]']
const DRAWN_ON_UPLOADED = ['$.signers[0].signature_data']

function shelfFor({ method, params, body }: Request, { name, ownerId, kind, rule }: Addition): Shelf {
  const most = rule.isLibrary ? MAX_PER_LIBRARY : MAX_BYTES
  if (name === 'contract') return { name, most, weigh: () => kind.weigh(ownerId, {}, DRAWN_ON_UPLOADED) }
  if (name !== 'element') return { name, most, weigh: () => kind.weigh(ownerId) }
  const { type } = recordOf((method === 'PUT' && kind.get(params.id)) || body)
  // All checkouts are read at once to see whether one pays somebody new.
  if ([type, recordOf(body).type].includes('checkout'))
    return {
      name: 'checkout',
      most: MADE_BY_HAND.mostBytes,
      weigh: () => kind.weigh(ownerId, { type: 'checkout' }),
    }
  // Signed contracts stay forever. They are counted separately, so that they don't use up the space
  // of elements that can be deleted.
  return type === 'contract'
    ? {
        name: 'contract on stage',
        most: MAX_BYTES,
        weigh: () => kind.weigh(ownerId, CONTRACTS, DRAWN_ON_STAGE),
      }
    : { name, most, weigh: () => kind.weigh(ownerId) - kind.weigh(ownerId, CONTRACTS) }
}

const weights = new WeakMap<Platform['records'], Map<string, number>>()

/** Refuses new data when the records couldn't be searched quickly any more. */
export function needSpaceFor({ records }: Pick<Platform, 'records'>, request: Request, addition: Addition) {
  const { name, most, weigh } = shelfFor(request, addition)
  const known = weights.get(records) ?? new Map<string, number>()
  weights.set(records, known)
  const key = `${name} ${addition.ownerId}`
  const added = Math.max(KB, Number(request.headers['content-length'] ?? MB))
  // Measured again only when the limit seems to be reached, because changes replace existing data.
  const sum = (known.get(key) ?? weigh()) + added
  const weight = sum > most ? weigh() + added : sum
  known.set(key, weight)
  if (weight > most) throw noSpaceForMore()
}
