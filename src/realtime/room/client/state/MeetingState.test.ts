/*
 * Checks that the reader shows only the spotlights of the stage in front: gus on the main one, ida
 * in room red.
 */
import { expect, it } from 'vitest'
import { createMeetingStateReader } from './MeetingState'
import { INITIAL_ROOM_STATE, type RoomState } from './RoomState'

it('takes nobody’s spotlight into a breakout room, where their group would see them alone', () => {
  const spotlightedParticipants = [{ participantId: 'gus' }, { participantId: 'ida', stageScope: 'red' }]
  const read = createMeetingStateReader()
  const spotlightsIn = (roomId: string | null) => {
    const breakoutSession = { status: 'active', rooms: [{ roomId: 'red', participants: [] }] }
    const visit = { breakoutSession, visitedRoomId: roomId } as unknown as Partial<RoomState>
    return read({ ...INITIAL_ROOM_STATE, spotlightedParticipants, ...visit }).spotlightedParticipants
  }
  expect(spotlightsIn(null)).toEqual([{ participantId: 'gus' }])
  expect(spotlightsIn('red')).toMatchObject([{ participantId: 'ida' }])
  // Both calls pass a new session but the same list and scope, which is what the reader compares,
  // so it must return the same filtered array.
  expect(spotlightsIn('red')).toBe(spotlightsIn('red'))
})
