/*
 * Checks that a press on a toggle does nothing when somebody else has just changed its state,
 * since the person meant the old state. Each row renders a control, changes the state from outside
 * and presses twice: at once, then after a second. The last test covers the exception, a change
 * that the person made themselves.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import type { ComponentType } from 'react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { DEFAULT_HOST_CONTROLS } from '@protocol/room/records'
import { fakeApiAnswer } from '@/lib/testing/fakeApi'
import { EMPTY_SNAPSHOT } from '@/realtime/room/client/state/RoomState'
import RecordingControls from '../broadcast/recording/screens/RecordingControls'
import GoLiveControl from '../broadcast/streams/screens/GoLiveControl'
import { CameraButton, MicrophoneButton } from '../media/devices/DeviceButtons'
import { StudioContext } from '../state/useStudio'
import { createTestStudio } from '../testing/createTestStudio'
import { LobbyControl, LockControl } from '../top-bar/controls/AdmissionControls'
import WebinarControl from '../top-bar/controls/WebinarControl'

// The controls' waiting time has to pass under the test's command, not in real time.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  // Unmounts while the fake timers are still installed, so that effects clean up with the same
  // clock they started with.
  cleanup()
  vi.useRealTimers()
})

const RECORDING = { isRecording: true, recordingMode: 'cloud', sid: 's1', startedAt: 1 } as const
const controls = (changes: object) => ({ room: { hostControls: { ...DEFAULT_HOST_CONTROLS, ...changes } } })

type Given = Pick<NonNullable<Parameters<typeof createTestStudio>[0]>, 'room' | 'media' | 'entry'>

// Each row holds a title, the control, the state before, the state after somebody else's change,
// the button's name after that change, and the deed that a later press must cause. For "locks the
// room", the button already offers to unlock, so its deed is `{"meetingLocked":false}`.
it.each<[string, ComponentType, Given, Given, string, string]>([
  [
    'starts a webinar',
    WebinarControl,
    { entry: { sessionType: 'webinar' } },
    { room: { snapshot: { ...EMPTY_SNAPSHOT, webinarLaunchedAt: 1 } } },
    'Webinar is live',
    'endSession',
  ],
  [
    'goes live',
    GoLiveControl,
    { entry: { sessionType: 'livestream' } },
    { room: { isLiveStreaming: true } },
    'End Stream',
    '/agora/streaming/stop',
  ],
  [
    'ends a stream',
    GoLiveControl,
    { entry: { sessionType: 'livestream' }, room: { isLiveStreaming: true } },
    { room: { isLiveStreaming: false } },
    'Go Live',
    '/webinar-broadcast/demo/start',
  ],
  [
    'records',
    RecordingControls,
    {},
    { room: { recording: RECORDING } },
    'Stop recording',
    '/recording/force-stop',
  ],
  [
    'stops recording',
    RecordingControls,
    { room: { recording: RECORDING } },
    { room: { recording: { ...RECORDING, isRecording: false } } },
    'Start recording',
    '/recording/start',
  ],
  [
    'pauses the recording',
    RecordingControls,
    { room: { recording: RECORDING } },
    { room: { recording: { ...RECORDING, recordingStatus: 'paused' } } },
    'Resume recording',
    '/recording/resume',
  ],
  [
    'locks the room',
    LockControl,
    controls({ meetingLocked: false }),
    controls({ meetingLocked: true }),
    'Meeting is locked. New guests cannot join. Click to unlock.',
    '{"meetingLocked":false}',
  ],
  [
    'switches the lobby on',
    LobbyControl,
    controls({ waitingRoomEnabled: false }),
    controls({ waitingRoomEnabled: true }),
    'Waiting room is on. Click to disable the lobby.',
    '{"waitingRoomEnabled":false}',
  ],
  [
    'mutes themselves as the host does',
    MicrophoneButton,
    { media: { isMuted: false } },
    { media: { isMuted: true } },
    'Unmute',
    'microphone',
  ],
  [
    'switches the camera off as the host does',
    CameraButton,
    { media: { isCameraOn: true } },
    { media: { isCameraOn: false } },
    'Turn camera on',
    'camera',
  ],
])('who %s just after somebody else does not undo it', async (_, Control, given, then, button, deed) => {
  // Collects deeds that never reach the fake API: device toggles, host control updates and opened
  // dialogs. `sent` holds the requests.
  const done: string[] = []
  const note = (what: string) => async () => void done.push(what)
  const sent = fakeApiAnswer({})
  const { studio, room, media } = createTestStudio({
    as: 'host',
    ...given,
    room: {
      ...given.room,
      // This `room` replaces the one from `...given`, which is why the row's own room is spread in
      // again above.
      emitHostControlsUpdate: async (changes) => {
        done.push(JSON.stringify(changes))
        return { ok: true }
      },
    },
    media: { toggleMute: note('microphone'), toggleCamera: note('camera'), ...given.media },
  })
  // Records the dialog's name in place of opening it, which is how the webinar row can expect
  // `endSession`.
  vi.spyOn(studio.panels, 'openDialog').mockImplementation((name) => void done.push(name))
  render(
    <StudioContext value={studio}>
      <Control />
    </StudioContext>,
  )
  // Plays the other person's change. `act` lets the control render its new name before the press
  // looks for it.
  act(() => {
    room.patch(then.room ?? {})
    media.patch(then.media ?? {})
  })
  const press = async () => {
    // Finds the button by its new name, so this throws if the control did not follow the change.
    fireEvent.click(screen.getByRole('button', { name: button }))
    // Advances by nothing, just to let promises and timers that are already due run.
    await vi.advanceTimersByTimeAsync(0)
    // Returns everything since the start of the test, as neither list is emptied between presses.
    return [...done, ...sent.map(({ path }) => path)]
  }
  // The press right after the change must leave no trace at all.
  expect(await press()).toEqual([])
  await act(() => vi.advanceTimersByTimeAsync(1_000))
  // Uses `toContain` because other deeds or requests may accompany the expected one.
  expect(await press()).toContain(deed)
})

it('lets whoever has paused the recording themselves resume it at once', async () => {
  const sent = fakeApiAnswer({ success: true })
  const { studio, room } = createTestStudio({ as: 'host', room: { recording: RECORDING } })
  render(
    <StudioContext value={studio}>
      <RecordingControls />
    </StudioContext>,
  )
  const press = (name: string) =>
    act(async () => {
      fireEvent.click(screen.getByRole('button', { name }))
      await vi.advanceTimersByTimeAsync(10)
    })
  await press('Pause recording')
  // The room confirms the person's own pause. No second passes before the next press, unlike in
  // the rows above.
  act(() => room.patch({ recording: { ...RECORDING, recordingStatus: 'paused' } }))
  await press('Resume recording')
  // Both requests must arrive, in this order and with nothing else. If the control treated the own
  // pause like somebody else's, the resume would be absent.
  expect(sent.map(({ path }) => path)).toEqual(['/recording/pause', '/recording/resume'])
})
