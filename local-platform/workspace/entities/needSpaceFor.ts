import type { AnyRecord } from '@protocol/fields'
import type { FastifyRequest } from 'fastify'
import { KB, MB } from '../../ground/http/bodyLimits'
import { tooLarge } from '../../ground/refusal'
import type { RecordsOf } from '../../ground/storage/records'
import type { Platform } from '../../platform'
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

const weights = new WeakMap<Platform['records'], Map<string, number>>()

/** Refuses to add to what could not be searched any more without holding everybody up. */
export function needSpaceFor(
  { records }: Pick<Platform, 'records'>,
  { headers }: FastifyRequest,
  { name, ownerId, kind, rule }: Addition,
) {
  const most = rule.isLibrary ? MOST_OF_A_LIBRARY : MOST_BYTES
  const known = weights.get(records) ?? new Map<string, number>()
  weights.set(records, known)
  const key = `${name} ${ownerId}`
  const added = Math.max(KB, Number(headers['content-length'] ?? MB))
  // Weighed anew only when it may be too much: changes replace what was there.
  const sum = (known.get(key) ?? kind.weigh(ownerId)) + added
  const weight = sum > most ? kind.weigh(ownerId) + added : sum
  known.set(key, weight)
  if (weight > most) throw tooLarge()
}
