import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { createLive } from '@/lib/live/Live'
import { DEFAULT_SESSION } from '@/realtime/engine/session/defaultSession'
import { RealtimeSessionContext } from '@/realtime/engine/useRealtimeSession'
import type { RemoteAudioTrack } from '@/realtime/media/tracks'
import { DISCONNECTED } from '@/realtime/room/client/MeetingStateValue'
import { EMPTY_SNAPSHOT, type RoomSnapshot } from '@/realtime/room/client/state/RoomState'
import { MeetingStateContext } from '@/realtime/room/MeetingStateContext'
import { LiveStage } from './LiveStage'

afterEach(cleanup)

it("offers a share's buttons also where the share is only heard", () => {
  const audioTrack = {
    play() {},
    stop() {},
    setVolume() {},
    getMediaStreamTrack() {},
  } as unknown as RemoteAudioTrack
  const sound = { uid: '9', audioTrack, hasVideo: false, ownerUid: '3' }
  const session = createLive({ ...DEFAULT_SESSION, remoteAuxAudio: [sound] })
  render(
    <RealtimeSessionContext value={session}>
      <LiveStage layout="gallery" shareActions={<button>Stop this share</button>} />
    </RealtimeSessionContext>,
  )
  screen.getByText('Someone is sharing computer audio')
  screen.getByRole('button', { name: 'Stop this share' })
})

const SAM = { agoraUid: '7', participantId: 'sam', name: 'Sam' }

it.each([
  ['is on stage', { participants: { 7: SAM }, greenRoomParticipants: [] }, true],
  ['is backstage', { participants: { 7: SAM }, greenRoomParticipants: ['sam'] }, false],
  ['is backstage, of whom attendees are not told', { participants: {}, greenRoomParticipants: [] }, false],
])('awaits a shared screen whose owner %s: %#', (_, { participants, greenRoomParticipants }, isAwaited) => {
  const held = DISCONNECTED.get()
  const share = { isSharing: true, presenterId: 'sam', presenterAgoraUid: '7', presenterName: 'Sam' }
  const room = createLive({
    ...held,
    greenRoomParticipants,
    snapshot: { ...EMPTY_SNAPSHOT, participants } as RoomSnapshot,
    screenShareState: { ...held.screenShareState, ...share },
  })
  render(
    <MeetingStateContext value={room}>
      <LiveStage layout="gallery" />
    </MeetingStateContext>,
  )
  expect(screen.queryByText("Loading Sam's screen") !== null).toBe(isAwaited)
})
