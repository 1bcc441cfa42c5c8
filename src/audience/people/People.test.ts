/*
 * Runs `People` against a made-up room of 300 and checks what its actions send, how the rows
 * change and which toasts appear. The tests patch the live room record and read the rows again, so
 * they cover the way from room state to row as well. The table at the end checks which stage
 * entries a menu offers under different host controls.
 */
import { expect, test, vi } from 'vitest'
import type { PermissionRole } from '@protocol/roles'
import { DEFAULT_HOST_CONTROLS, type RoomParticipant } from '@protocol/room/records'
import { createLive, createLiveRecord } from '@/lib/live/Live'
import { collectToasts } from '@/lib/testing/collectToasts'
import { DEFAULT_SESSION } from '@/realtime/engine/session/defaultSession'
import { DISCONNECTED, type MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import { EMPTY_SNAPSHOT } from '@/realtime/room/client/state/RoomState'
import { offeredActions } from './actions/offeredActions'
import { PARTICIPANT_ACTIONS } from './actions/participantActions'
import { People } from './People'

/**
 * Person 0 is `p0` with the `agoraUid` 1000001. The record is keyed by `agoraUid`, while locks,
 * roles and co-hosts below go by `participantId`. A count of 0 gives an empty room.
 */
function snapshotOf(count: number) {
  const people = Array.from(
    { length: count },
    (_, index) =>
      ({
        participantId: `p${index}`,
        agoraUid: `${1_000_001 + index}`,
        name: `Guest ${index}`,
      }) as RoomParticipant,
  )
  return { ...EMPTY_SNAPSHOT, participants: Object.fromEntries(people.map((one) => [one.agoraUid, one])) }
}

function openRoom(given: Partial<MeetingStateValue> = {}, role: PermissionRole = 'owner') {
  const room = createLiveRecord({ ...DISCONNECTED.get(), snapshot: snapshotOf(300), ...given })
  const people = new People({
    room,
    media: createLive({ ...DEFAULT_SESSION, joined: true }),
    role: createLive({ role }),
  })
  // A function, because a change makes a new row object: a row kept from earlier still shows the
  // old state.
  return { room, people, first: () => people.rows.get()[0]! }
}

const done = () => Promise.resolve({ ok: true })

test('a change of one person among 300 makes one new row', () => {
  const { room, people } = openRoom()
  // Compares by identity: rows that did not change must stay the same objects, or far more than
  // one would pass the filter.
  const before = new Set(people.rows.get())
  room.patch({ lockedParticipants: ['p7'] })
  expect(people.rows.get().filter((row) => !before.has(row))).toMatchObject([
    { id: 'p7', controlsLocked: true },
  ])
})

test('a correction ends when the room speaks, so that it masks no later change', async () => {
  const { room, people, first } = openRoom({ emitRoleAssign: done })
  await people.run(first(), PARTICIPANT_ACTIONS.moveToStage(first()))
  // The room has not reported a role yet; `presenter` comes from the correction that the action
  // carries.
  expect(first().role).toBe('presenter')
  room.patch({ roleAssignments: { p0: 'viewer' } })
  expect(first().role).toBe('viewer')
})

test('who is brought on stage has no hand up any more, unless that failed', async () => {
  const emitHandLower = vi.fn<typeof done>(done)
  const { room, people, first } = openRoom({ emitRoleAssign: async () => ({ ok: false }), emitHandLower })
  await people.bringOnStage(first())
  expect(emitHandLower).not.toHaveBeenCalled()
  // The emitters are read from the room at each send, so the second attempt uses this working one.
  room.patch({ emitRoleAssign: done })
  await people.bringOnStage(first())
  expect(emitHandLower).toHaveBeenCalledOnce()
})

test('a co-host whose removal fails gets no new role', async () => {
  const emitRoleAssign = vi.fn<typeof done>(done)
  // `emitCohostSet` is left as the disconnected room has it and does not succeed. It is sent first
  // for a co-host, so the role assignment after it must not go out.
  const { people, first } = openRoom({ cohostIds: ['p0'], emitRoleAssign })
  expect(await people.run(first(), PARTICIPANT_ACTIONS.makeAttendee(first()))).toBe(false)
  expect(emitRoleAssign).not.toHaveBeenCalled()
})

test('an action on somebody who has just left says so', async () => {
  const toasts = collectToasts()
  const { room, people, first } = openRoom({ emitForceMute: done })
  // Taken before the room empties, since `first()` would find nobody afterwards.
  const row = first()
  room.patch({ snapshot: snapshotOf(0) })
  await people.run(row, PARTICIPANT_ACTIONS.mute(row))
  expect(toasts.titles()).toEqual(['Guest 0 has already left the meeting.'])
})

test('a hand that stays up is told once, in its own words', async () => {
  const toasts = collectToasts()
  const { people, first } = openRoom({ emitHandLower: async () => ({ ok: false }) })
  await people.run(first(), PARTICIPANT_ACTIONS.lowerHand(first()))
  // `lowerHand` shows this toast itself, and `reportsItself` keeps `run` from adding a general
  // one.
  expect(toasts.titles()).toEqual(['Could not lower the hand'])
})

/**
 * Other titles are filtered out before comparing. The expected order is that of the menu, not of
 * this list.
 */
const STAGE_ACTIONS = ['Spotlight{#action}', 'Move to stage', 'Remove from stage', 'Invite to speak']

// With `stageAccessOff`, a person without an assigned role gets no stage entries, while one
// assigned `viewer` still does. `cohostStageOff` takes them from an admin but not from the owner.
test.each([
  ['owner', {}, {}, ['Invite to speak', 'Move to stage']],
  ['admin', {}, {}, ['Invite to speak', 'Move to stage']],
  ['admin', { cohostStageOff: true }, {}, []],
  ['admin', { cohostStageOff: true }, { p0: 'presenter' }, []],
  ['owner', { cohostStageOff: true }, { p0: 'presenter' }, ['Spotlight{#action}', 'Remove from stage']],
  ['owner', { stageAccessOff: true }, {}, []],
  ['owner', { stageAccessOff: true }, { p0: 'viewer' }, ['Invite to speak', 'Move to stage']],
] as const)('to a person an %s with %j and the roles %j offers %j', (role, controls, assigned, expected) => {
  const hostControls = { ...DEFAULT_HOST_CONTROLS, ...controls }
  const room = { hostControls, roleAssignments: { ...assigned }, sessionType: 'webinar' }
  const { first } = openRoom(room, role)
  const titles = Object.values(offeredActions(first(), role)).flatMap((all) => all.map(({ title }) => title))
  expect(titles.filter((title) => STAGE_ACTIONS.includes(title))).toEqual(expected)
})
