import { listOf, recordOf, textOf } from '@protocol/fields'

/** More names would hide the other facts. */
const MAX_SHOWN = 3

export const namesIn = (participants: unknown): string[] =>
  listOf(participants).flatMap((one) => textOf(recordOf(one).name) || [])

/**
 * Adds the names of a few people to their count. A host who sees one client after the other has many
 * recordings of one room, and knows by the names which one is whose.
 */
export function withNames(count: string, participants: unknown): string {
  const names = namesIn(participants)
  return names.length > 0 && names.length <= MAX_SHOWN ? `${count}: ${names.join(', ')}` : count
}
