import type { RoomParticipant } from '@protocol/room/records'
import { isSameIdText } from '../../records/fields'
import { keepRealParticipantName, mergeParticipantMaps } from '../../records/participants/mergeParticipants'
import type { RosterChange } from '../RoomCore'
import { without } from '../state/without'

export type PeopleById = Readonly<Record<string, RoomParticipant>>

/** Leaves out people who have another media uid in the newer list, to list nobody twice. */
export function withoutFormerIds(people: PeopleById, newer: PeopleById): PeopleById {
  const uidOf = new Map(Object.entries(newer).map(([uid, person]) => [person.participantId, uid]))
  const kept = Object.entries(people).filter(([uid, { participantId }]) => {
    const newUid = participantId ? uidOf.get(participantId) : undefined
    return newUid === undefined || newUid === uid || Object.hasOwn(newer, uid)
  })
  return kept.length === Object.keys(people).length ? people : Object.fromEntries(kept)
}

/** Two lists of the same room, the second one newer. */
export const mergePeople = (people: PeopleById, newer: PeopleById): PeopleById =>
  mergeParticipantMaps(withoutFormerIds(people, newer), newer)

function withJoined(people: PeopleById, person: RoomParticipant): PeopleById {
  const uid = person.agoraUid
  const known = people[uid]
  const isOther =
    !!known?.participantId &&
    !!person.participantId &&
    !isSameIdText(known.participantId, person.participantId)
  const others = withoutFormerIds(people, { [uid]: person })
  if (!known || isOther) return { ...others, [uid]: person }
  const { role, isHost, connectionState, disconnectedAt, joinedAt, micMuted, callInterrupted } = person
  const [merged = person] = Object.values(mergeParticipantMaps({ [uid]: known }, { [uid]: person }))
  // For somebody who comes back, the room's present values replace the old ones.
  const present = { connectionState, disconnectedAt, joinedAt, micMuted, callInterrupted }
  // In the chat they go by the name that they have joined under now.
  const isNamedSince = (known.nameUpdatedAt ?? 0) > (person.nameUpdatedAt ?? 0)
  const { name, displayName } = isNamedSince ? merged : keepRealParticipantName(known, person)
  return {
    ...others,
    [uid]: { ...merged, ...present, name, displayName, ...(role ? { role, isHost } : {}) },
  }
}

/** The list after one person's change. Changes that come while a full list is on its way are played over it again. */
export function changePeople(people: PeopleById, change: RosterChange): PeopleById {
  if (change.kind === 'joined') return withJoined(people, change.person)
  const person = people[change.agoraUid]
  if (!person) return people
  if (change.kind === 'left') return without(people, change.agoraUid)
  if (change.kind === 'changed') return { ...people, [change.agoraUid]: { ...person, ...change.changes } }

  const { participantId, disconnectedAt } = change
  const isOther =
    !!participantId && !!person.participantId && !isSameIdText(participantId, person.participantId)
  if (isOther) return people
  return { ...people, [change.agoraUid]: { ...person, connectionState: 'disconnected', disconnectedAt } }
}
