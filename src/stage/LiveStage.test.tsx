/*
 * Renders LiveStage with hand-made session and room values and checks what appears on screen. The
 * cases cover a share that is only heard, a shared screen whose picture has not arrived, the
 * recorder's view of that wait, and the people a scene leaves out. Values go in through the two
 * contexts, built from the disconnected room and the default session with only the relevant fields
 * replaced.
 */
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

// Without this, the text of one case would stay in the document and the next case's query would
// find it.
afterEach(cleanup)

it("offers a share's buttons also where the share is only heard", () => {
  // Playback does nothing here; the methods exist so that the sound players can call them.
  const audioTrack = {
    play() {},
    stop() {},
    setVolume() {},
    getMediaStreamTrack() {},
  } as unknown as RemoteAudioTrack
  // No person with uid 3 is given, so the notice has to fall back to "Someone".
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

/** Draws a room in which Sam shares a screen whose picture has not arrived. */
function awaitScreen(
  { participants, ...more }: { participants: object; greenRoomParticipants: string[]; stageScope?: string },
  isRecorderMode = false,
) {
  // The disconnected state supplies the fields a case does not set; the share is laid over its
  // screenShareState in the same way.
  const held = DISCONNECTED.get()
  const share = { isSharing: true, presenterId: 'sam', presenterAgoraUid: '7', presenterName: 'Sam' }
  const room = createLive({
    ...held,
    ...more,
    snapshot: { ...EMPTY_SNAPSHOT, participants } as RoomSnapshot,
    screenShareState: { ...held.screenShareState, ...share },
  })
  render(
    <MeetingStateContext value={room}>
      <LiveStage layout="gallery" isRecorderMode={isRecorderMode} />
    </MeetingStateContext>,
  )
}

// A sharer counts as away when listed backstage or missing from the participants. The last row is
// the second way: the attendee's page has an empty list and still must not wait for the screen.
it.each([
  ['is on stage', { participants: { 7: SAM }, greenRoomParticipants: [] }, true],
  ['is backstage', { participants: { 7: SAM }, greenRoomParticipants: ['sam'] }, false],
  [
    'is backstage, but in this breakout room',
    { participants: { 7: SAM }, greenRoomParticipants: ['sam'], stageScope: 'r' },
    true,
  ],
  ['is backstage, of whom attendees are not told', { participants: {}, greenRoomParticipants: [] }, false],
])('awaits a shared screen whose owner %s: %#', (_, people, isAwaited) => {
  awaitScreen(people)
  // queryByText gives null where getByText would throw, so the rows that expect no waiting tile
  // can be checked too.
  expect(screen.queryByText("Loading Sam's screen") !== null).toBe(isAwaited)
})

it('records the people until the picture of a shared screen is there', () => {
  // The sharer is on stage, so the waiting tile would be added; recorder mode has to drop it again
  // because it has no video track.
  awaitScreen({ participants: { 7: SAM }, greenRoomParticipants: [] }, true)
  expect(screen.queryByText('No shared content')).toBeNull()
})

it.each([
  ['the main room', '', ['Gus']],
  ['a breakout room', 'r', ['Gus', 'Ida']],
])('shows in %s whom its scene has a place for, or everybody', (_, stageScope, shown) => {
  const tileOf = (name: string, uid: string) => ({ id: uid, uid, name, isLocal: false })
  const participants = [tileOf('Gus', '1'), tileOf('Ida', '2')]
  // The scene has a single camera place for two people. In the main room only Gus, the first, is
  // shown, while in the breakout room the scene does not apply and both appear.
  const scene = {
    activeSceneId: 's',
    activeSceneCanvasItems: [{ id: 'host', type: 'camera', width: 50, height: 50 }],
  }
  render(
    <MeetingStateContext value={createLive({ ...DISCONNECTED.get(), ...scene, stageScope }) as never}>
      <RealtimeSessionContext value={createLive({ ...DEFAULT_SESSION, participants }) as never}>
        <LiveStage layout="gallery" />
      </RealtimeSessionContext>
    </MeetingStateContext>,
  )
  // A name may be drawn more than once, so the test asks whether it occurs at all.
  expect(['Gus', 'Ida'].filter((name) => screen.queryAllByText(name).length > 0)).toEqual(shown)
})
