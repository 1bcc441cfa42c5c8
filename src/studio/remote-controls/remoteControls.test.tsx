/*
 * Plays the room's part: `enter` catches the registered callbacks in `host`, and the tests call
 * them and check the media session, the room and the toasts. Patches of `media` and `room` stand
 * for what the person or the room does, and they run the watchers behind the callbacks within the
 * same call. That is why many checks follow a patch directly, while toasts that come after an
 * awaited mute need `vi.waitFor`.
 */
import { expect, test, vi } from 'vitest'
import { DEFAULT_HOST_CONTROLS } from '@protocol/room/records'
import { collectToasts } from '@/lib/testing/collectToasts'
import type { RoomNoticeHandlers } from '@/realtime/room/client/actions/RoomActions'
import { announcementsOf } from '../announcements/Announcements'
import { toggleStudioCamera } from '../media/toggleCamera'
import { handleToggleMicPreference } from '../media/toggleMicrophone'
import { createTestStudio } from '../testing/createTestStudio'
import { registerStudioRemoteControlHandlers } from './registerStudioRemoteControlHandlers'

const MUTE = { targetParticipantId: 'me', senderName: 'Hana', forceMuteVersion: 1 }

/**
 * Enters as 'me' with the microphone on and the given role. The signal is never aborted, so the
 * watchers stay active for the whole test.
 */
function enter(role = 'attendee') {
  const toasts = collectToasts()
  const host = {} as RoomNoticeHandlers
  // Changes the state as a real mute would, since the watchers learn of it only from there.
  // `media` is declared further down, which works because the body runs only when a mute arrives.
  const forceMute = vi.fn<() => Promise<void>>(async () => media.patch({ isMuted: true }))
  const clearSelfForceMute = vi.fn<() => void>()
  const { studio, room, media } = createTestStudio({
    room: {
      roleAssignments: { me: role },
      // Fills the existing object, so `host` can be handed out by `enter` and holds the callbacks
      // as soon as they are registered.
      registerMuteCallbacks: (handlers) => void Object.assign(host, handlers),
      clearSelfForceMute,
    },
    media: { isMuted: false, forceMute },
  })
  registerStudioRemoteControlHandlers(studio, new AbortController().signal)
  return { studio, room, media, host, forceMute, clearSelfForceMute, toasts }
}

test('a mute is told once it holds, and the room hears of the unmute', async () => {
  const { media, host, forceMute, clearSelfForceMute, toasts } = enter()
  host.onForceMuted({ ...MUTE, targetParticipantId: 'another' })
  // The handler calls `forceMute` before its first await, so a wrong call would already show here.
  expect(forceMute).not.toHaveBeenCalled()
  host.onForceMuted(MUTE)
  await vi.waitFor(() => expect(toasts.titles()).toEqual(['Hana muted your microphone']))
  // The mute changes `isMuted` as well, but only a change to unmuted may be reported.
  expect(clearSelfForceMute).not.toHaveBeenCalled()
  media.patch({ isMuted: false })
  expect(clearSelfForceMute).toHaveBeenCalledOnce()
})

test('a mute that fails is not told as done', async () => {
  const { host, forceMute, toasts } = enter()
  // The rejection leaves `isMuted` false. The list below is compared as a whole, so a toast that
  // claims success would fail the test.
  forceMute.mockRejectedValue(new Error('stuck'))
  host.onForceMuted(MUTE)
  await vi.waitFor(() => expect(toasts.titles()).toEqual(['Could not mute your microphone']))
})

// The columns are the role, `presentersToo` and the expected number of mutes. A presenter is
// spared in the second row and muted in the third; an admin can manage and is spared even there.
test.each([
  ['attendee', false, 1],
  ['presenter', false, 0],
  ['presenter', true, 1],
  ['admin', true, 0],
])('a mute of the attendees and a %s (presenters too: %s)', (role, presentersToo, mutes) => {
  const { host, forceMute } = enter(role)
  host.onForceMuteAll({ attendeesOnly: true, presentersToo })
  expect(forceMute).toHaveBeenCalledTimes(mutes)
})

// Each press that is refused adds 'Muted'. The first and third are refused and the second works; a
// replayed grant lets it work too, but without the request in between.
test.each([
  ['is asked to unmute', false, ['Muted', 'Hana asked you to unmute', 'Muted']],
  ['was asked before a reload', true, ['Muted', 'Muted']],
])('who %s may, though the host keeps attendees muted, until the next mute', async (_, replay, told) => {
  const { studio, room, media, host, toasts } = enter()
  room.patch({ hostControls: { ...DEFAULT_HOST_CONTROLS, muteAttendees: true } })
  // This fake can only unmute, so the result of a press shows whether the host's rule let it
  // through.
  media.patch({ isMuted: true, toggleMute: async () => media.patch({ isMuted: false }) })
  const isMutedAfterPress = async () => {
    await handleToggleMicPreference(studio)
    return media.get().isMuted
  }
  expect(await isMutedAfterPress()).toBe(true)
  host.onUnmuteGranted({ targetParticipantId: 'me', targetAgoraUid: '', senderName: 'Hana', replay })
  expect(await isMutedAfterPress()).toBe(false)
  // Withdraws the grant along with the mute, which is why the next press is refused again.
  host.onForceMuteAll({ attendeesOnly: true })
  expect(await isMutedAfterPress()).toBe(true)
  expect(toasts.titles()).toEqual(told)
})

test('a request for microphone or camera is gone once the device is on', () => {
  const { media, host, toasts } = enter()
  // Both devices have to be off, or switching them on would be no change that could dismiss the
  // requests.
  media.patch({ isMuted: true, isCameraOn: false })
  const me = { targetParticipantId: 'me', targetAgoraUid: '', senderName: 'Hana' }
  host.onUnmuteGranted(me)
  host.onCameraControl({ ...me, action: 'request-on' })
  expect(toasts.titles()).toEqual(['Hana asked you to unmute', 'Hana wants you to turn on your camera'])
  media.patch({ isMuted: false })
  // Each request follows its own device, so the unmute leaves the one for the camera open.
  expect(toasts.open()).toEqual(['Hana wants you to turn on your camera'])
  media.patch({ isCameraOn: true })
  expect(toasts.open()).toEqual([])
})

test('while cameras are off for all, one comes on only when the host asks for it', async () => {
  const { studio, room, media, host, toasts } = enter()
  media.patch({
    isCameraOn: true,
    forceDisableCamera: async () => media.patch({ isCameraOn: false }),
    toggleCamera: async () => media.patch({ isCameraOn: !media.get().isCameraOn }),
  })
  // No callback is called here: the changed rule alone reaches the camera, through the watcher on
  // the role.
  room.patch({ hostControls: { ...DEFAULT_HOST_CONTROLS, camerasOff: true } })
  expect(media.get().isCameraOn).toBe(false)
  await toggleStudioCamera(studio)
  expect([media.get().isCameraOn, toasts.titles()]).toEqual([false, ['Cameras are turned off']])
  // After a reload the room only repeats what the host has allowed.
  host.onCameraControl({ targetParticipantId: 'me', targetAgoraUid: '', action: 'request-on', replay: true })
  await toggleStudioCamera(studio)
  // The replayed grant lets the camera come on, yet the titles are the same as before: nobody was
  // asked again.
  expect([media.get().isCameraOn, toasts.titles()]).toEqual([true, ['Cameras are turned off']])
})

test("a co-host's camera comes back with all others, but not once they have switched it off themselves", async () => {
  const { studio, media, host } = enter('admin')
  media.patch({
    isCameraOn: true,
    forceDisableCamera: async () => media.patch({ isCameraOn: false }),
    toggleCamera: async () => media.patch({ isCameraOn: !media.get().isCameraOn }),
  })
  host.onForceDisableAllCameras()
  host.onForceEnableAllCameras()
  await vi.waitFor(() => expect(media.get().isCameraOn).toBe(true))
  host.onForceDisableAllCameras()
  // Switching on clears the note that a host's order had switched the camera off, and switching
  // off does not bring it back.
  for (const isOn of [true, false]) {
    await toggleStudioCamera(studio)
    expect(media.get().isCameraOn).toBe(isOn)
  }
  host.onForceEnableAllCameras()
  // Gives a camera that wrongly comes back time to do so. `vi.waitFor` would pass at once, as the
  // camera is off already.
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(media.get().isCameraOn).toBe(false)
})

test('an announcement that is sent again shows once, and only the latest three show', () => {
  const { studio, host } = enter()
  const notice = { message: 'Break', target: 'everyone', messageId: 'a', sentAt: 1, senderName: 'Hana' }
  // The second 'a' has a known `messageId` and is dropped. With 'c' and 'd' there are four, so the
  // oldest, 'a', goes.
  for (const messageId of ['a', 'a', 'b']) host.onBroadcastMessage({ ...notice, messageId })
  expect(announcementsOf(studio).get()).toMatchObject([{ messageId: 'a' }, { messageId: 'b' }])
  for (const messageId of ['c', 'd']) host.onBroadcastMessage({ ...notice, messageId })
  expect(announcementsOf(studio).get()).toMatchObject([
    { messageId: 'b' },
    { messageId: 'c' },
    { messageId: 'd' },
  ])
})

test('a host reads who has reported whom, and why', () => {
  const { room, host, toasts } = enter('admin')
  // The key 7 differs from the id 'eve', so the name is found only by searching the participants
  // themselves.
  room.patch({ snapshot: { participants: { 7: { participantId: 'eve', name: 'Eve' } } } as never })
  host.onParticipantReported({ participantId: 'eve', reason: 'Insults people', reporterName: 'Gus' })
  expect(toasts.shown).toMatchObject([{ title: 'Gus has reported Eve', description: 'Insults people' }])
})
