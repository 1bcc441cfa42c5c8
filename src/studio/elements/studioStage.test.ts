/*
 * Checks which person's page plays shared media for a stage, with people split between the main
 * stage and one breakout room. Each case asks playsForStage once per person, as if the page were
 * theirs, and expects exactly one name.
 */
import { expect, it } from 'vitest'
import type { BreakoutSession, RoomParticipant } from '@protocol/room/records'
import { DISCONNECTED } from '@/realtime/room/client/MeetingStateValue'
import { EMPTY_SNAPSHOT } from '@/realtime/room/client/state/RoomState'
import { playsForStage } from './studioStage'

const personOf = (name: string) => ({ participantId: name, agoraUid: `${name}-uid` }) as RoomParticipant

/** Carla sits in the breakout room "r", and Hana, the host, visits it or not. */
function whoPlaysOn(stageScope: string, isHanaVisiting: boolean) {
  // Hosts and co-hosts are named by participant id, but the breakout room lists its people by
  // media uid, so each person needs both.
  const people = ['hana', 'bea', 'carla'].map(personOf)
  const room = {
    roomId: 'r',
    participants: [{ odId: 'carla-uid' }],
    visitingHostUids: isHanaVisiting ? ['hana-uid'] : [],
  }
  const facts = {
    ...DISCONNECTED.get(),
    currentHostId: 'hana',
    cohostIds: ['carla', 'bea'],
    snapshot: {
      ...EMPTY_SNAPSHOT,
      participants: Object.fromEntries(people.map((one) => [one.agoraUid, one])),
    },
    breakoutSession: { status: 'active', rooms: [room] } as unknown as BreakoutSession,
    stageScope,
  }
  return people
    .map(({ participantId }) => participantId)
    .filter((participantId) => playsForStage({ ...facts, participantId }))
}

// With scope "r" and no visit, Hana and Bea are on the main stage, which leaves Carla. Once Hana
// visits, she takes over in "r", and Bea is the co-host left for the main stage.
it.each([
  ['', false, 'hana'],
  ['r', false, 'carla'],
  ['r', true, 'hana'],
  ['', true, 'bea'],
])(
  'on the stage "%s", while the host visits "r": %s, videos are played for all by %s',
  (scope, visits, who) => expect(whoPlaysOn(scope, visits)).toEqual([who]),
)
