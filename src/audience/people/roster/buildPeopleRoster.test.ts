/*
 * Checks how media tiles and the room's records merge into one list of people. Each case overlays
 * its facts on a shared default, runs `buildPeopleRoster` and compares the people it returns, in
 * order, as lines of id, name and role. The tile says "Gus" and the record "Gustav", so the name
 * in a line shows which source won.
 */
import { expect, test } from 'vitest'
import { screenShareUidFor } from '@protocol/mediaUids'
import type { RoomParticipant } from '@protocol/room/records'
import type { ParticipantTile } from '@/realtime/engine/session/ParticipantTile'
import { EMPTY_SNAPSHOT } from '@/realtime/room/client/state/RoomState'
import { buildPeopleRoster, type RosterFacts } from './buildPeopleRoster'

const [UID, OTHER_UID] = ['1000001', '1000002']

const tile = (more: Partial<ParticipantTile> = {}) => ({ id: UID, name: 'Gus', ...more }) as ParticipantTile

/** The room lists Gustav as "g". */
function listed(more: Partial<RoomParticipant> = {}) {
  const person = { participantId: 'g', agoraUid: UID, name: 'Gustav', ...more } as RoomParticipant
  return { ...EMPTY_SNAPSHOT, participants: { [person.agoraUid]: person } }
}

/**
 * `currentHostId` matches nobody in these cases, so an `isHost` or `owner` claim cannot make
 * anybody the owner.
 */
const NOBODY: RosterFacts = {
  tiles: [],
  snapshot: listed(),
  currentHostId: 'h',
  cohostIds: [],
  roleAssignments: {},
  participantId: 'me',
  localRole: 'attendee',
}

// In the claimed-id case the record of `g` belongs to uid 1000001. The tile under 1000002
// therefore falls back to its uid as id, and the record follows as an entry of its own, with the
// admin role from `cohostIds`.
test.each<[string, Partial<RosterFacts>, string[]]>([
  ['a tile and its record are one person', { tiles: [tile()] }, ['g Gus attendee']],
  ['somebody without media is listed', {}, ['g Gustav attendee']],
  [
    'a rename wins over the tile',
    { tiles: [tile()], snapshot: listed({ nameUpdatedAt: 1 }) },
    ['g Gustav attendee'],
  ],
  [
    'a shared screen is nobody',
    { tiles: [tile(), tile({ id: String(screenShareUidFor(UID)), isScreenShare: true })] },
    ['g Gus attendee'],
  ],
  [
    'a tile that claims another’s id gets neither that id nor its role',
    { tiles: [tile({ id: OTHER_UID, participantId: 'g' })], cohostIds: ['g'] },
    [`${OTHER_UID} Gus attendee`, 'g Gustav admin'],
  ],
  [
    'the own tile keeps its id under a new uid',
    { tiles: [tile({ id: OTHER_UID, participantId: 'g', isLocal: true })] },
    ['g Gus attendee'],
  ],
  ['the room says who is host, not the tile', { tiles: [tile({ isHost: true })] }, ['g Gus attendee']],
  ['a former host is a co-host', { snapshot: listed({ role: 'owner' }) }, ['g Gustav admin']],
  [
    'an assigned role wins over the record',
    { snapshot: listed({ role: 'presenter' }), roleAssignments: { g: 'viewer' } },
    ['g Gustav viewer'],
  ],
])('%s', (_, facts, expected) => {
  // The spread is shallow: a case that sets `snapshot` replaces the whole default one.
  const entries = [...buildPeopleRoster({ ...NOBODY, ...facts }).values()]
  expect(entries.map((one) => `${one.meetingParticipantId} ${one.displayName} ${one.role}`)).toEqual(expected)
})
