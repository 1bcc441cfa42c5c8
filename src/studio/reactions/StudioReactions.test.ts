/*
 * Patches the room's raised hands step by step, calls `takeHands` after each step, and checks the
 * scores and the bubbles that result.
 */
import { expect, it } from 'vitest'
import { createTestStudio } from '../testing/createTestStudio'
import { reactionsOf } from './StudioReactions'

it('counts each hand that goes up, for the host too, and lets only the own one wave', () => {
  const hand = (participantId: string) => ({
    participantId,
    agoraUid: null,
    name: participantId,
    raisedAt: 1,
  })
  const { studio, room } = createTestStudio({ room: { raisedHands: [hand('early')] } })
  const { stream, takeHands } = reactionsOf(studio)
  // The first round only sets the baseline, so 'early' scores nothing. 'ana' goes up in rounds two
  // and five, 'me' in round three.
  for (const raised of [['early'], ['early', 'ana'], ['ana', 'me'], ['me'], ['me', 'ana']]) {
    room.patch({ raisedHands: raised.map(hand) })
    takeHands()
  }
  expect(stream.getTopParticipants().map(({ userName, score }) => [userName, score])).toEqual([
    ['ana', 2],
    ['Gus', 1],
  ])
  expect(stream.get().activeReactions.map(({ emoji }) => emoji)).toEqual(['✋'])
})
