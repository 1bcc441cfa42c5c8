/*
 * Pins down how the list of people, keyed by media uid, takes joins, lost links and newer lists.
 * The participant id tells whether a uid still belongs to the same person, and that decides
 * between merging and replacing. The functions return the next list, so one result can be fed into
 * the next change.
 */
import { expect, it } from 'vitest'
import type { RoomParticipant } from '@protocol/room/records'
import type { RosterChange } from '../RoomCore'
import { changePeople, mergePeople, type PeopleById } from './mergePeople'

const person = (
  participantId: string,
  agoraUid: string,
  more: Partial<RoomParticipant> = {},
): RoomParticipant => ({
  participantId,
  agoraUid,
  name: participantId,
  displayName: participantId,
  isHost: false,
  role: null,
  accountUserId: null,
  avatar: null,
  micMuted: false,
  callInterrupted: false,
  connectionState: 'connected',
  disconnectedAt: null,
  ...more,
})

const room = (...people: RoomParticipant[]): PeopleById =>
  Object.fromEntries(people.map((one) => [one.agoraUid, one]))

const ben = person('Ben', '7')

it('shows somebody who comes back muted as muted', () => {
  const away = changePeople(room(ben), {
    kind: 'link-lost',
    agoraUid: '7',
    participantId: 'Ben',
    disconnectedAt: 5,
  })
  expect(away['7']).toMatchObject({ connectionState: 'disconnected', disconnectedAt: 5 })
  const back = changePeople(away, { kind: 'joined', person: person('Ben', '7', { micMuted: true }) })
  expect(back['7']).toMatchObject({ micMuted: true, connectionState: 'connected', disconnectedAt: null })
})

it('calls somebody who joins again as they call themselves now, unless they were renamed since', () => {
  const joined = (more: Partial<RoomParticipant>): RosterChange => ({
    kind: 'joined',
    person: person('Ben', '7', more),
  })
  // Neither side has a rename time, so both count as 0, and the name of the join is taken.
  const again = changePeople(room(ben), joined({ name: 'Hana', displayName: 'Hana' }))
  expect(again['7']).toMatchObject({ name: 'Hana', displayName: 'Hana' })
  // Here 9 is later than 0, so the held name stays.
  const renamed = room(person('Ben', '7', { name: 'Benno', displayName: 'Benno', nameUpdatedAt: 9 }))
  expect(changePeople(renamed, joined({ nameUpdatedAt: 0 }))['7']).toMatchObject({ displayName: 'Benno' })
})

// The lists are computed while the table is built. In both, Ben's id points to '8', so his entry
// under '7' is left out.
it.each<[string, PeopleById]>([
  ['joins under another media uid', changePeople(room(ben), { kind: 'joined', person: person('Ben', '8') })],
  ['stands in a newer list under another media uid', mergePeople(room(ben), room(person('Ben', '8')))],
])('nobody is doubled who %s', (_way, people) => {
  expect(Object.keys(people)).toEqual(['8'])
})

it('gives a seat to its new owner without the name of the former one', () => {
  // The ids 'Ben' and 'Cleo' differ, so the entry is replaced whole, and neither picture nor
  // rename time is carried over.
  const named = room(person('Ben', '7', { nameUpdatedAt: 9, avatar: 'ben.png' }))
  const people = changePeople(named, { kind: 'joined', person: person('Cleo', '7') })
  expect(people['7']).toMatchObject({ participantId: 'Cleo', name: 'Cleo', avatar: null })
})

it('does not mark somebody as away whose seat has another owner now', () => {
  // A late notice about Ana meets a seat that Ben holds now, and the list comes back unchanged.
  const change = { kind: 'link-lost', agoraUid: '7', participantId: 'Ana', disconnectedAt: 5 } as const
  expect(changePeople(room(ben), change)['7']?.connectionState).toBe('connected')
})
