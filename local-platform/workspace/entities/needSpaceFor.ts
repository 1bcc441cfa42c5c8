import type { AnyRecord } from '@protocol/fields'
import type { FastifyRequest } from 'fastify'
import { KB, MB } from '../../ground/http/bodyLimits'
import { tooLarge } from '../../ground/refusal'
import type { RecordsOf } from '../../ground/storage/records'
import type { Platform } from '../../platform'

/** What an account may have of one kind: a hundred thousand appointments. More could not be searched in a moment. */
const MOST_BYTES = 200 * MB

const weights = new WeakMap<Platform['records'], Map<string, number>>()

/** Refuses to add to what could not be searched any more without holding everybody up. */
export function needSpaceFor(
  { records }: Pick<Platform, 'records'>,
  { headers }: FastifyRequest,
  { name, ownerId, kind }: { name: string; ownerId: string; kind: RecordsOf<AnyRecord> },
) {
  const known = weights.get(records) ?? new Map<string, number>()
  weights.set(records, known)
  const key = `${name} ${ownerId}`
  const added = Math.max(KB, Number(headers['content-length'] ?? MB))
  // Weighed anew only when it may be too much: changes replace what was there.
  const sum = (known.get(key) ?? kind.weigh(ownerId)) + added
  const weight = sum > MOST_BYTES ? kind.weigh(ownerId) + added : sum
  known.set(key, weight)
  if (weight > MOST_BYTES) throw tooLarge()
}
