import { idText } from '@protocol/fields'
import { isSameIdText } from '../fields'
import { isPlaceholderParticipantName } from './displayNames'
import type { MeetingParticipant, ParticipantMap } from './MeetingParticipant'

const nameOf = (person: MeetingParticipant) => person.name || person.displayName || ''
const namedAt = (person: MeetingParticipant) => Number(person.nameUpdatedAt) || 0

const withName = <Person extends MeetingParticipant>(person: Person, named: MeetingParticipant): Person => ({
  ...person,
  name: nameOf(named),
  displayName: nameOf(named),
  nameUpdatedAt: namedAt(named),
})

interface NamedRoom<Person extends MeetingParticipant> {
  participants?: ParticipantMap<Person>
  hostAgoraUid?: string | null
  hostName?: string | null
}

/** Renames one person, and the host's name with them. A newer name than this one stays. */
export function applyParticipantRename<
  Person extends MeetingParticipant,
  Room extends NamedRoom<Person> | null | undefined,
>(room: Room, uidKey: string, name: string, at: number | null = null, now = Date.now()): Room {
  const person = room?.participants?.[uidKey]
  if (!room || !person || !name) return room
  const nameUpdatedAt = Number(at) || now
  if (namedAt(person) > nameUpdatedAt) return room
  return {
    ...room,
    participants: { ...room.participants, [uidKey]: { ...person, name, displayName: name, nameUpdatedAt } },
    ...(idText(room.hostAgoraUid) === uidKey ? { hostName: name } : {}),
  }
}

function mergeKnown<Person extends MeetingParticipant>(current: Person, incoming: Person): Person {
  const isFirstRealName =
    isPlaceholderParticipantName(nameOf(current)) && !isPlaceholderParticipantName(nameOf(incoming))
  // What is known stays, unless the newer record is the first with a proper name.
  const merged = isFirstRealName ? { ...current, ...incoming } : { ...incoming, ...current }
  if (!merged.avatar && incoming.avatar) merged.avatar = incoming.avatar
  if (namedAt(current) === namedAt(incoming)) return merged
  return withName(merged, namedAt(incoming) > namedAt(current) ? incoming : current)
}

/** Lays a second source over the people who are known: it adds what is missing, and a proper or a newer name. */
export function mergeParticipantMaps<Person extends MeetingParticipant>(
  current: ParticipantMap<Person> | null | undefined,
  incoming: ParticipantMap<Person> | null | undefined,
): Record<string, Person> {
  const merged: Record<string, Person> = { ...current }
  for (const [uidKey, person] of Object.entries(incoming ?? {})) {
    const known = merged[uidKey]
    merged[uidKey] = known && Object.keys(known).length > 0 ? mergeKnown(known, person) : person
  }
  return merged
}

/** The incoming record, which may not turn a proper name back into a placeholder. */
export function keepRealParticipantName<Person extends MeetingParticipant>(
  current: Person | null | undefined,
  incoming: Person,
): Person {
  if (!current || !isPlaceholderParticipantName(nameOf(incoming))) return incoming
  if (isPlaceholderParticipantName(nameOf(current)) || namedAt(incoming) > namedAt(current)) return incoming
  const named = { ...incoming, name: nameOf(current), displayName: nameOf(current) }
  return namedAt(current) > 0 ? { ...named, nameUpdatedAt: namedAt(current) } : named
}

export interface LocalParticipant {
  agoraUid: string | number | null | undefined
  participantId: string | null | undefined
  /** Until this time, this page's person stays listed even if the room's list lacks them. */
  keepUntil: number
}

/**
 * Takes over the room's full list of people. A list that lacks this page's own person was made before the room knew
 * them, so it may not remove anyone.
 */
export function mergeParticipantsSync<Person extends MeetingParticipant>(
  current: ParticipantMap<Person>,
  incoming: ParticipantMap<Person>,
  local: LocalParticipant,
  now = Date.now(),
): Record<string, Person> {
  const isLocal = ([uidKey, person]: [string, Person]) =>
    isSameIdText(uidKey, local.agoraUid) ||
    isSameIdText(person.agoraUid, local.agoraUid) ||
    isSameIdText(person.participantId, local.participantId)

  const named = Object.entries(incoming).map(
    ([uidKey, person]) => [uidKey, keepRealParticipantName(current[uidKey], person)] as const,
  )
  const merged: Record<string, Person> = Object.fromEntries(named)
  if (Object.entries(merged).some(isLocal)) return merged

  const own = now <= local.keepUntil ? Object.entries(current).find(isLocal) : undefined
  return { ...current, ...merged, ...(own ? { [own[0]]: own[1] } : {}) }
}
