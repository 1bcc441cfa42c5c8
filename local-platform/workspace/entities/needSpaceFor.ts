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

const CONTRACT = 'contract'
/** What signers have drawn, which no host can delete: twenty a day would soon leave no space for a new contract. */
const DRAWN = new Map([
  ['element', ['$.data.signatures[0]', '$.data.signatures[1]']],
  ['contract', ['$.signers[0].signature_data']],
])

const weights = new WeakMap<Platform['records'], Map<string, number>>()

/** Refuses to add to what could not be searched any more without holding everybody up. */
export function needSpaceFor(
  { records }: Pick<Platform, 'records'>,
  { method, headers, params, body }: Pick<EntityRequest, 'method' | 'headers' | 'params' | 'body'>,
  { name, ownerId, kind, rule }: Addition,
) {
  // Those that guests have signed stay for good. They take no space from what can be deleted.
  const stored = name === 'element' && method === 'PUT' ? kind.get(params.id) : null
  const isContract = name === 'element' && recordOf(stored ?? body).type === CONTRACT
  const most = rule.isLibrary && !isContract ? MOST_OF_A_LIBRARY : MOST_BYTES
  const weigh = () => {
    const drawn = DRAWN.get(name)
    if (name !== 'element') return kind.weigh(ownerId, {}, drawn)
    const contracts = { type: sameText(CONTRACT) }
    return isContract
      ? kind.weigh(ownerId, contracts, drawn)
      : kind.weigh(ownerId) - kind.weigh(ownerId, contracts)
  }
  const known = weights.get(records) ?? new Map<string, number>()
  weights.set(records, known)
  const key = `${isContract ? CONTRACT : ''} ${name} ${ownerId}`
  const added = Math.max(KB, Number(headers['content-length'] ?? MB))
  // Weighed anew only when it may be too much: changes replace what was there.
  const sum = (known.get(key) ?? weigh()) + added
  const weight = sum > most ? weigh() + added : sum
  known.set(key, weight)
  if (weight > most) throw noSpaceForMore()
}
