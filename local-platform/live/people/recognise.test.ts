/*
 * Checks when `recognise` takes a newcomer for somebody who was in the room before. `isRecognised`
 * builds a room in which one person, kept under the key "her", has been and gone, lets a newcomer
 * come, and tells whether they get that key. Each case runs twice, as an ordinary meeting and as a
 * room for patients, where the same evidence often counts for less.
 */
import { expect, it } from 'vitest'
import { MINUTE_MS } from '@protocol/durations'
import type { LivePlatform } from '../live'
import { setEntry } from '../rooms/entries'
import type { LiveRoom } from '../rooms/liveRoom'
import { newRoomState } from '../rooms/roomState'
import type { WaitingEntry } from '../waiting-room/waitingRoom'
import { waitingRoomOf } from '../waiting-room/waitingRoomOf'
import { noteKeys } from './idsOfPeople'
import type { PersonKey } from './personKey'
import { isIdOfAnother, type Newcomer, recognise } from './recognise'
import type { RoomAttendance } from './stays'

/**
 * An hour after zero, so that the times of leaving, counted back from here, stay positive.
 */
const NOW = 60 * MINUTE_MS
/** Maria was here at the office's computer. */
const MARIA: Newcomer = {
  participantId: 'maria',
  personKeys: ['device:office'],
  name: 'Maria',
  isHost: false,
}

/**
 * Both people start as `MARIA`, and a case names only what differs. `was` changes the one who
 * left, `comes` the one who arrives.
 */
interface Case {
  was?: Partial<Newcomer> & Partial<RoomAttendance>
  comes: Partial<Newcomer>
  goneForMs?: number
  saidGoodbye?: boolean
  /** A host has let them in from the waiting room. */
  isCalledIn?: boolean
}

function isRecognised(
  isForPatients: boolean,
  { was, comes, goneForMs = MINUTE_MS, saidGoodbye, isCalledIn }: Case,
): boolean {
  const state = newRoomState({
    sessionId: '',
    sittingId: '',
    startedAt: 0,
    sessionName: '',
    sessionType: 'meeting',
  })
  // `isHost` is dropped because the attendance does not take it. What remains in `known`, such as
  // keys or an appointment, is stored with it.
  const { participantId, isHost: _, name, ...known } = { ...MARIA, ...was }
  noteKeys(state, participantId, known.personKeys)
  setEntry(state.owners, participantId, 'her')
  // One minute away by default gives a departure at minute 59; `goneForMs` of 50 minutes gives
  // minute 10.
  const to = { id: '1', at: NOW - goneForMs }
  const stays = [{ from: { id: '0', at: 0 }, to }]
  setEntry(state.attendance, 'her', { names: [name], pages: [participantId], stays, ...known })
  // A time of 0 has long passed, so the person is no longer expected back.
  if (saidGoodbye) setEntry(state.awayUntil, participantId, 0)
  const room = {
    state,
    idBrowsers: new Map(),
    // Just the parts that the calls below use. `participantOf` returns null, so nobody from before
    // still holds a place.
    isForPatients: () => isForPatients,
    participantOf: () => null,
    changed: () => {},
  } as unknown as LiveRoom
  const newcomer = { ...MARIA, participantId: 'new', ...comes }
  // Keeps the id with which the newcomer came to the waiting room, even if the next step gives
  // them another.
  const entry = { enteredAs: newcomer.participantId, guest: { joinedAt: NOW } } as WaitingEntry
  if (isCalledIn) waitingRoomOf(room).entries.set('', entry)
  // Then their page makes another id.
  if (isIdOfAnother(room, newcomer, isCalledIn ? NOW : null)) newcomer.participantId = 'new'
  // A newcomer who is not recognised can be given "another", which differs from "her".
  const platform = { clock: { now: () => NOW }, records: { nextId: () => 'another' } }
  return recognise({ platform } as unknown as LivePlatform, room, state, newcomer) === 'her'
}

/**
 * Account and device together, so that cases can share one of them and change the other.
 */
const account: PersonKey[] = ['account:maria', 'device:phone']
/**
 * The same appointment and invitee on both sides; the name then decides, as the case with Bob
 * shows.
 */
const byMail = { appointmentId: 'first', invitee: 'maria@' }

// The first flag is the result in a meeting, the second as a patient. Cases come in near pairs
// that differ in one point, such as a goodbye with and without being called in, so a failure
// points to the rule concerned.
it.each<[what: string, inMeeting: boolean, asPatient: boolean, one: Case]>([
  ['the same page', true, true, { comes: { participantId: 'maria' } }],
  ['her page, under another name', false, false, { comes: { participantId: 'maria', name: 'Bob' } }],
  ['a new tab after a crash', true, true, { comes: {} }],
  ['another name at the same computer', false, false, { comes: { name: 'Bob' } }],
  ['a longer name at the same computer', true, false, { comes: { name: 'Maria Lopez' } }],
  ['the same name elsewhere', false, false, { comes: { personKeys: ['device:phone'] } }],
  ['a new tab, hours later', true, false, { comes: {}, goneForMs: 50 * MINUTE_MS }],
  ['a new tab after a goodbye', true, false, { comes: {}, saidGoodbye: true }],
  ['called in after a goodbye', true, false, { comes: {}, saidGoodbye: true, isCalledIn: true }],
  [
    'the same page, called in after a goodbye',
    true,
    false,
    { comes: { participantId: 'maria' }, saidGoodbye: true, isCalledIn: true },
  ],
  [
    'her account on the phone',
    true,
    true,
    { was: { personKeys: account }, comes: { personKeys: ['account:maria', 'device:x'] } },
  ],
  [
    'her account under another name',
    true,
    false,
    { was: { personKeys: account }, comes: { personKeys: account, name: 'Bob' } },
  ],
  [
    'another account at her phone',
    false,
    false,
    { was: { personKeys: account }, comes: { personKeys: ['account:bob', 'device:phone'] } },
  ],
  [
    'a guest at the computer of a host',
    false,
    false,
    { was: { personKeys: account, isHostOf: 'room' }, comes: { personKeys: ['device:phone'] } },
  ],
  ['her mail on the phone', true, true, { was: byMail, comes: { ...byMail, personKeys: ['device:phone'] } }],
  [
    'her mail on the phone, with her first name alone',
    true,
    true,
    { was: { ...byMail, name: 'Maria Lopez' }, comes: { ...byMail, personKeys: ['device:phone'] } },
  ],
  [
    'her mail, opened by her husband',
    false,
    false,
    { was: byMail, comes: { ...byMail, personKeys: ['device:phone'], name: 'Bob' } },
  ],
  [
    'the mail of another appointment',
    false,
    false,
    { was: byMail, comes: { appointmentId: 'second', invitee: 'maria@' } },
  ],
])('recognises somebody by %s: %s in a meeting, %s as a patient', (_, inMeeting, asPatient, one) => {
  // Compares both results at once, so a failure shows the two kinds of room side by side.
  expect([isRecognised(false, one), isRecognised(true, one)]).toEqual([inMeeting, asPatient])
})
