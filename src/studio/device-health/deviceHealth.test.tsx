/*
 * Drives the device-health followers and the connection and capture-device notices with faked
 * session state, and checks what a person gets to read. The tests of toasts mostly go through
 * `follow`, which attaches the followers to a test studio and collects the toasts; state is then
 * patched and the clock moved by hand. The later tests render a notice inside `StudioContext` and
 * read the page instead. Timers are fake throughout, so a delay passes only when a test advances
 * it.
 */
import { act, render } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { collectToasts } from '@/lib/testing/collectToasts'
import type { RealtimeSession } from '@/realtime/engine/session/RealtimeSession'
import {
  CHOPPY_AUDIO_FIX,
  DEFAULT_STUDIO_DEVICE_SETTINGS,
  type StudioSettings,
} from '@/realtime/settings/studioSettings'
import { updateStudioSettings } from '@/realtime/settings/studioSettingsStore'
import { CaptureDeviceNotice } from '../notices/CaptureDeviceNotice'
import { ConnectionNotice } from '../notices/ConnectionNotice'
import { StudioContext } from '../state/useStudio'
import { createTestStudio } from '../testing/createTestStudio'
import { fixChoppyAudio } from './audioProcessing'
import { followDeviceHealth } from './DeviceHealth'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * Starts from a running camera and a proven microphone, so the first patch of a test is what
 * causes a change. `page` is spread into the result to let tests patch `media` and `room` after
 * the followers are attached.
 */
function follow(as: 'host' | 'guest' = 'guest') {
  const toasts = collectToasts()
  const page = createTestStudio({ as, media: { isCameraOn: true, micRecoveryProven: true } })
  const mounted = new AbortController()
  followDeviceHealth(page.studio, mounted.signal)
  // Aborting ends the watchers and the subscription to the settings store. That store is shared by
  // the tests, so a follower left behind would react to the settings of the next one.
  onTestFinished(() => mounted.abort())
  return { ...page, toasts }
}

const CAMERA_DIES = { cameraTrackDied: true, isCameraOn: false }
const CAMERA_RETURNS = { cameraTrackDied: false, isCameraOn: true }
/**
 * While `micRestoring` is true the death counts as "restoring", which is told only after 5
 * seconds. With it false, the same death is told at once.
 */
const MIC_DIES = { micTrackDied: true, micRestoring: true, micRecoveryProven: false }
const MIC_RETURNS = { micTrackDied: false, micRestoring: false, micRecoveryProven: true }

// Each step is a patch and the seconds that pass after it; the last column lists the toast titles
// in order. A camera gone for 2 s stays under the 3 s of grace, so nothing is said, while 20 s
// brings the offline notice and 2 s of picture exceed the 1.5 s needed for "restored". Clearing
// `cameraTrackDied` with the camera still off means it is kept off, which forgets the outage: its
// later return is no news. In the last row, patching `isMuted` leaves the error unchanged, so it
// is not told twice, and the camera error is left to the device's own notice.
it.each<[string, [Partial<RealtimeSession>, number][], string[]]>([
  [
    'an unmute that failed',
    [[{ joined: true, error: 'Could not change your microphone mute state. Please try again.' }, 1]],
    ['Microphone problem'],
  ],
  [
    'a camera that is back at once',
    [
      [CAMERA_DIES, 2],
      [CAMERA_RETURNS, 20],
    ],
    [],
  ],
  [
    'a camera that stays away',
    [
      [CAMERA_DIES, 20],
      [CAMERA_RETURNS, 2],
    ],
    ['Camera offline', 'Camera restored'],
  ],
  [
    'a dead camera that is kept off',
    [
      [CAMERA_DIES, 4],
      [{ cameraTrackDied: false }, 9],
      [CAMERA_RETURNS, 9],
    ],
    ['Camera offline'],
  ],
  ['a refused camera', [[{ ...CAMERA_DIES, cameraPermissionDenied: true }, 20]], []],
  [
    'a microphone that is back at once',
    [
      [MIC_DIES, 4],
      [MIC_RETURNS, 20],
    ],
    [],
  ],
  [
    'a microphone that stays away',
    [
      [MIC_DIES, 6],
      [{ micRestoring: false }, 6],
      [MIC_RETURNS, 0],
    ],
    ['Microphone offline', 'Microphone restored'],
  ],
  [
    'a microphone that is back but silent',
    [
      [MIC_DIES, 6],
      [{ ...MIC_RETURNS, micRecoveryProven: false }, 6],
    ],
    ['Microphone offline'],
  ],
  [
    'errors of the session',
    [
      [{ error: 'Lost' }, 0],
      [{ isMuted: false }, 0],
      [{ error: 'Could not switch camera.' }, 0],
    ],
    ['Connection problem'],
  ],
])('tells of %s what a person needs to know', async (_, steps, expected) => {
  const { media, toasts } = follow()
  for (const [change, seconds] of steps) {
    media.patch(change)
    // The async variant also runs promise callbacks between timers. Even a step of 0 seconds
    // therefore lets awaited work continue.
    await vi.advanceTimersByTimeAsync(seconds * 1000)
  }
  expect(toasts.titles()).toEqual(expected)
})

it('warns a recording host once more, and takes both warnings back when the camera returns', async () => {
  const { media, room, toasts } = follow('host')
  // Copies the other recording fields, so that only `isRecording` changes. The second warning
  // needs both this and the host role.
  room.patch({ recording: { ...room.get().recording, isRecording: true } })
  media.patch(CAMERA_DIES)
  // The first notice comes after 3 s and the second 10 s later, so both are due by second 13.
  await vi.advanceTimersByTimeAsync(40_000)
  expect(toasts.titles()).toEqual(['Camera offline', 'Camera still offline'])
  media.patch(CAMERA_RETURNS)
  // Checked without moving the clock: the camera's return aborts the offline phase, and that abort
  // dismisses both toasts. "Camera restored" is still 1.5 s away.
  expect(toasts.open()).toEqual([])
})

// The settings are in force before the fix runs, so a changed setting can't be what refreshes the
// microphone. Only the explicit `anew` request does it. The single title also shows that the
// follower of settings adds no message of its own.
it('a fix that is in force already opens the microphone anew', async () => {
  updateStudioSettings(CHOPPY_AUDIO_FIX)
  const { studio, media, toasts } = follow()
  const refreshAudioProcessing = vi.fn(async () => true)
  media.patch({ refreshAudioProcessing })
  await fixChoppyAudio(studio)
  expect([refreshAudioProcessing.mock.calls, toasts.titles()]).toEqual([
    [[{ anew: true }]],
    ['Choppy-audio fix applied'],
  ])
})

it('does not call a fix applied when the microphone did not open with it', async () => {
  const { studio, media, toasts } = follow()
  media.patch({
    // A bare `false` would mean "later", and the fix would be announced as applied. It counts as
    // failed because the error left in the session matches `REFRESH_FAILURE`. The same match keeps
    // the general error notice quiet, hence one title only.
    async refreshAudioProcessing() {
      media.patch({
        error: 'Could not refresh microphone audio. Please try switching microphones or rejoining.',
      })
      return false
    },
  })
  await fixChoppyAudio(studio)
  expect(toasts.titles()).toEqual(['Could not refresh microphone'])
})

it.each<[string, Partial<StudioSettings>, Partial<StudioSettings>, string[]]>([
  ['echo cancellation', {}, { echoCancellation: false }, ['Echo cancellation updated']],
  // Neither of these refreshes the running microphone.
  ['the strength of noise suppression', {}, { noiseSuppressionLevel: 'aggressive' }, []],
  ['the profile of original sound', { originalSound: true }, { audioProfile: 'balanced' }, []],
])('a change of %s says only what happened', async (_, before, change, said) => {
  // Must come before `follow`, which takes the present settings as the state to compare with.
  // Starting from the defaults removes what earlier tests have written to the shared store.
  updateStudioSettings({ ...DEFAULT_STUDIO_DEVICE_SETTINGS, ...before })
  const { studio, media, toasts } = follow()
  media.patch({ joined: true, refreshAudioProcessing: async () => true })
  // Changes are commented on only while this dialog is open and the session is joined.
  studio.panels.openDialog('settings')
  updateStudioSettings(change)
  // Lets the awaited refresh settle, since its outcome decides what is told.
  await vi.advanceTimersByTimeAsync(0)
  expect(toasts.titles()).toEqual(said)
})

it('a page that cannot join says why instead of connecting for ever', () => {
  const error =
    'Your browser does not support live video. Please use the latest Chrome, Edge, Firefox, or Safari.'
  const { studio } = createTestStudio({ media: { joined: false, error } })
  const { getByRole } = render(
    <StudioContext value={studio}>
      <ConnectionNotice />
    </StudioContext>,
  )
  // `textContent` joins the title and the error without a space between them.
  expect(getByRole('alert').textContent).toBe(`Connection problem${error}`)
})

it('a page that connects for too long offers to reload', async () => {
  const { studio } = createTestStudio({ media: { joined: false } })
  const { container, queryByRole } = render(
    <StudioContext value={studio}>
      <ConnectionNotice />
    </StudioContext>,
  )
  // Wrapped in `act` so that React has rendered what the timers changed before the page is read.
  // The two calls add up: no button at 20 s, one at 25 s.
  const after = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
  await after(20_000)
  expect([container.textContent, queryByRole('button')]).toEqual(['Connecting…', null])
  await after(5_000)
  expect(queryByRole('button')?.textContent).toBe('Reload')
})

// `holder` is the room's answer about the seat, and the last column counts rejoins and reloads.
// Only a definite `false` leads to a reload; `null`, where nobody knows, is treated like a seat
// still held.
it.each([
  ['joins again where the seat is still its own', true, 'Others cannot see or hear you right now.', [1, 0]],
  [
    'joins again while nobody can say who has the seat',
    null,
    'Others cannot see or hear you right now.',
    [1, 0],
  ],
  ['goes through the door for a seat that is taken', false, 'Your seat is in use on another device.', [0, 1]],
])('a press on Reconnect %s', async (_case, holder, reason, [rejoins, reloads]) => {
  const rejoinFromTerminal = vi.fn(async () => true)
  const reload = vi.spyOn(window.location, 'reload').mockImplementation(() => {})
  const { studio } = createTestStudio({
    media: { joined: false, mediaConnectionLost: true, rejoinFromTerminal },
    room: { confirmMediaSeat: async () => ({ holder }) },
  })
  const { getByText, unmount } = render(
    <StudioContext value={studio}>
      <ConnectionNotice />
    </StudioContext>,
  )
  // The answer of `confirmMediaSeat` has to arrive first, as the reason shown depends on it.
  await act(() => vi.advanceTimersByTimeAsync(0))
  // `getByText` throws when nothing matches, so this bare call is a check in itself.
  getByText(reason)
  getByText('Reconnect').click()
  await vi.advanceTimersByTimeAsync(0)
  expect([rejoinFromTerminal.mock.calls.length, reload.mock.calls.length]).toEqual([rejoins, reloads])
  reload.mockRestore()
  unmount()
})

it.each<['microphone' | 'camera', string]>([
  ['microphone', "Couldn't reconnect your microphone. Reconnect it or choose another in Device Settings."],
  [
    'camera',
    'Your selected camera is still not connected. Reconnect it or choose another in Device Settings.',
  ],
])('a retry names the %s that is still missing', async (kind, message) => {
  const { studio } = createTestStudio({
    media: {
      captureDeviceIssue: { kind, state: 'fallback', deviceId: 'usb' },
      // Both rows get the same result, so the difference in wording comes from `kind` alone.
      retryCaptureDevice: async () => 'still-missing',
    },
  })
  const { getByText, unmount } = render(
    <StudioContext value={studio}>
      <CaptureDeviceNotice />
    </StudioContext>,
  )
  // The async `act` waits for the retry's promise, so that the message is on the page when it is
  // looked up.
  await act(async () => getByText('Retry').click())
  expect(getByText(message)).toBeDefined()
  unmount()
})
