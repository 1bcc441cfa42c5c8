/*
 * Checks the head count and the hiding of the attendees tab for guests and hosts, with two people
 * in the room's snapshot.
 */
import { expect, it } from 'vitest'
import { DEFAULT_HOST_CONTROLS, type RoomParticipant } from '@protocol/room/records'
import { EMPTY_SNAPSHOT } from '@/realtime/room/client/state/RoomState'
import { createTestStudio } from '../testing/createTestStudio'
import { attendeesTabStateOf } from './attendeesTabState'

// Hiding the count or the list affects the guest but not the host. The last row leaves out
// `headCount`, and `toMatchObject` then doesn't compare it.
it.each([
  ['guest', {}, { headCount: 2, isHidden: false }],
  ['guest', { headCountHidden: true }, { headCount: 0, isHidden: false }],
  ['host', { headCountHidden: true, peopleListHidden: true }, { headCount: 2, isHidden: false }],
  ['guest', { peopleListHidden: true }, { isHidden: true }],
] as const)('the tab of a %s with %j', (as, controls, expected) => {
  const people = ['1000001', '1000002'].map((agoraUid) => [agoraUid, { agoraUid } as RoomParticipant])
  const snapshot = { ...EMPTY_SNAPSHOT, participants: Object.fromEntries(people) }
  const hostControls = { ...DEFAULT_HOST_CONTROLS, ...controls }
  const { studio } = createTestStudio({ as, room: { snapshot, hostControls } })
  expect(attendeesTabStateOf(studio).get()).toMatchObject(expected)
})
