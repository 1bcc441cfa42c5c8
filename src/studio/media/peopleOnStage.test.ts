/*
 * Checks which roles are expected to send media in a meeting and in a webinar. An attendee counts
 * in the first and not in the second; a viewer counts in neither.
 */
import { expect, it } from 'vitest'
import type { RoomParticipant } from '@protocol/room/records'
import { EMPTY_SNAPSHOT, type RoomSnapshot } from '@/realtime/room/client/state/RoomState'
import { peopleOnStageReader } from './peopleOnStage'

const personOf = (role: string): RoomParticipant => ({
  participantId: role,
  agoraUid: '',
  name: role,
  displayName: role,
  isHost: role === 'host',
  role,
  accountUserId: null,
  avatar: null,
  micMuted: false,
  callInterrupted: false,
  connectionState: 'connected',
  disconnectedAt: null,
})

it.each<[RoomSnapshot['sessionType'], string[]]>([
  ['meeting', ['host', 'presenter', 'attendee']],
  ['webinar', ['host', 'presenter']],
])('in a %s it expects media of %j', (sessionType, expected) => {
  const roles = ['host', 'presenter', 'attendee', 'viewer']
  // Each role serves as its person's uid, so the resulting keys read as roles, in this order.
  const participants = Object.fromEntries(roles.map((role) => [role, personOf(role)]))
  const snapshot = { ...EMPTY_SNAPSHOT, sessionType, participants }
  // Without breakout rooms everyone is in the channel 'demo', so only the role decides.
  const people = peopleOnStageReader()({ snapshot, breakoutSession: null, meetingId: 'demo' }, 'demo')
  expect(Object.keys(people)).toEqual(expected)
})
