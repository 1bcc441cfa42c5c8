import { idText, isRecord } from '@protocol/fields'
import { isPlaceholderParticipantName } from './displayNames'
import { isHostParticipant, type MeetingParticipant, type ParticipantMap } from './MeetingParticipant'

/** Finds a person by any id they go by: media uids, participant ids, account ids. */
export type ParticipantIdentityIndex = ReadonlyMap<string, MeetingParticipant>

/** Every id of a person, the key of their record first. */
function participantIdentityKeys(person: MeetingParticipant, mapKey?: string | number): string[] {
  const ids = [
    mapKey,
    person.id,
    person.uid,
    person.rawUid,
    person.agoraUid,
    person.ownerUid,
    person.participantId,
    person.ownerParticipantId,
    person.meetingParticipantId,
    person.accountUserId,
    person.userId,
  ]
  return [...new Set(ids.map(idText).filter(Boolean))]
}

const authorityOf = (person: MeetingParticipant) => Number(person.identityAuthority) || 0
const namedAt = (person: MeetingParticipant) => Number(person.nameUpdatedAt) || 0

function isBetterRecord(incoming: MeetingParticipant, current: MeetingParticipant): boolean {
  const lead = authorityOf(incoming) - authorityOf(current)
  if (lead !== 0) return lead > 0
  const isCurrentNamed = !isPlaceholderParticipantName(current.displayName)
  const isIncomingNamed = !isPlaceholderParticipantName(incoming.displayName)
  return (isIncomingNamed && !isCurrentNamed) || (isHostParticipant(incoming) && !isHostParticipant(current))
}

function nameFields({ name, displayName, participantName, nameUpdatedAt }: MeetingParticipant) {
  return {
    name: name || displayName || participantName || '',
    displayName: displayName || name || participantName || '',
    participantName: participantName || displayName || name || '',
    nameUpdatedAt,
  }
}

/** Two records of one person as one: the better known identity leads, the newest name is shown. */
function mergeParticipantRecords<Person extends MeetingParticipant>(
  current: Person | null | undefined,
  incoming: Person | null | undefined,
): Person | null {
  if (!current || !incoming) return current ?? incoming ?? null
  const merged = isBetterRecord(incoming, current) ? { ...current, ...incoming } : { ...incoming, ...current }
  if (namedAt(current) === namedAt(incoming)) return merged
  return { ...merged, ...nameFields(namedAt(incoming) > namedAt(current) ? incoming : current) }
}

export function buildParticipantIdentityIndex(
  participants: ParticipantMap | null | undefined,
): ParticipantIdentityIndex {
  const index = new Map<string, MeetingParticipant>()
  const keysOf = new Map<MeetingParticipant, string[]>()
  for (const [mapKey, entry] of Object.entries(participants ?? {})) {
    if (!isRecord(entry)) continue
    const person: MeetingParticipant = { ...entry, displayName: nameFields(entry).displayName }
    const ownKeys = participantIdentityKeys(person, mapKey)
    // One record can show that two others are the same person.
    const known = new Set(ownKeys.flatMap((key) => index.get(key) ?? []))
    const first = [...known].reduce<MeetingParticipant | null>(mergeParticipantRecords, null)
    const merged = mergeParticipantRecords(first, person) ?? person
    const keys = [...new Set([...[...known].flatMap((record) => keysOf.get(record) ?? []), ...ownKeys])]
    keysOf.set(merged, keys)
    for (const key of keys) index.set(key, merged)
  }
  return index
}

/** Maps of people are replaced, never changed, so an index serves as long as its map. */
const indexes = new WeakMap<ParticipantMap, ParticipantIdentityIndex>()

function indexOf(participants: ParticipantMap): ParticipantIdentityIndex {
  const known = indexes.get(participants)
  if (known) return known
  const index = buildParticipantIdentityIndex(participants)
  indexes.set(participants, index)
  return index
}

/** The person found under the first of the ids that names one. */
export function findParticipantByIds(
  participants: ParticipantIdentityIndex | ParticipantMap | null | undefined,
  ...ids: readonly unknown[]
): MeetingParticipant | null {
  if (!participants) return null
  const index = participants instanceof Map ? participants : indexOf(participants as ParticipantMap)
  const found = ids.map(idText).find((id) => id !== '' && index.has(id))
  return (found === undefined ? null : (index.get(found) as MeetingParticipant | undefined)) ?? null
}
