import { DEFAULT_HOST_CONTROLS } from '@protocol/room/records'
import { afterEach, expect, it, vi } from 'vitest'
import { createTestStudio } from '../../testing/createTestStudio'
import { followDevices } from '../followDevices'
import { followPushToTalk } from '../pushToTalk'
import { toggleStudioCamera } from '../toggleCamera'
import { handleToggleMicPreference } from '../toggleMicrophone'

let page = new AbortController()
afterEach(() => {
  page.abort()
  page = new AbortController()
  document.body.replaceChildren()
})

function person(given: Parameters<typeof createTestStudio>[0] = {}) {
  const done: string[] = []
  const note = (deed: string) => vi.fn(async () => void done.push(deed))
  const media = {
    toggleMute: note('unmute'),
    forceMute: note('mute'),
    toggleCamera: note('camera'),
    ...given.media,
  }
  return { ...createTestStudio({ ...given, media }), done }
}

const controls = (changes: object) => ({ hostControls: { ...DEFAULT_HOST_CONTROLS, ...changes } })

it.each([
  ['unmutes', { isMuted: true }, {}, ['unmute']],
  ['cancels a microphone that still opens', { isMuted: true, microphonePendingOn: true }, {}, ['mute']],
  [
    'stays off while the host keeps attendees muted',
    { isMuted: true },
    controls({ muteAttendees: true }),
    [],
  ],
  ['stays off where guests may not unmute', { isMuted: true }, controls({ guestCanMute: false }), []],
  ['stays off while the room is away', { isMuted: true }, { isRoomJoinConfirmed: false }, []],
  ['stays off under a lock', { isMuted: true }, { lockedParticipants: ['me'] }, []],
  ['mutes also under a lock', { isMuted: false }, { lockedParticipants: ['me'] }, ['mute']],
])('the microphone button %s', async (_, media, room, deeds) => {
  const { studio, done } = person({ media, room })
  await handleToggleMicPreference(studio)
  expect(done).toEqual(deeds)
})

it.each([
  ['refused by the phone', {}, 'false'],
  ['on its way', { microphonePendingOn: true }, 'true'],
  ['done', { isMuted: false }, 'true'],
])('after an unmute that is %s, a reload begins with the microphone on: %s', async (_, outcome, isOn) => {
  const { studio, media } = person({
    media: { isMuted: true, toggleMute: async () => media.patch(outcome) },
  })
  await handleToggleMicPreference(studio)
  expect(sessionStorage.getItem('halvo-prejoin-mic-on')).toBe(isOn)
})

it.each([
  ['guest', []],
  ['host', ['camera']],
] as const)('while cameras are off, the camera button of a %s does %o', async (as, deeds) => {
  const { studio, done } = person({ as, media: { isCameraOn: false }, room: controls({ camerasOff: true }) })
  await toggleStudioCamera(studio)
  expect(done).toEqual(deeds)
})

it('switches a camera off that was cancelled while the join ran', async () => {
  const forceDisableCamera = vi.fn(() => Promise.resolve())
  const { studio, media } = person({ media: { joined: false, forceDisableCamera } })
  followDevices(studio, page.signal)
  studio.session.patch({ hasBeenInside: true })
  await toggleStudioCamera(studio)
  media.patch({ joined: true, isCameraOn: true })
  expect(forceDisableCamera).toHaveBeenCalledOnce()
})

it.each([
  [
    'talks until the key is let go',
    true,
    'div',
    new KeyboardEvent('keyup', { code: 'Space' }),
    ['unmute', 'mute'],
  ],
  ['mutes when the window loses the focus', true, 'div', new Event('blur'), ['unmute', 'mute']],
  ['leaves an open microphone open', false, 'div', new KeyboardEvent('keyup', { code: 'Space' }), []],
  ['types a blank in a field', true, 'textarea', new KeyboardEvent('keyup', { code: 'Space' }), []],
  ['opens a folded section', true, 'summary', new KeyboardEvent('keyup', { code: 'Space' }), []],
])('holding Space %s', (_, isMuted, focused, end, deeds) => {
  const { studio, done } = person({ media: { isMuted } })
  followPushToTalk(studio, page.signal)
  const target = document.body.appendChild(document.createElement(focused))
  target.dispatchEvent(new KeyboardEvent('keydown', { code: 'Space', bubbles: true, cancelable: true }))
  window.dispatchEvent(end)
  expect(done).toEqual(deeds)
})
