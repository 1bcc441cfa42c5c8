/*
 * Checks the microphone and camera buttons, what a reload remembers of the devices, and talking
 * while Space is held. Each test builds a studio with person(), whose media actions write a word
 * into a list instead of touching devices, and compares that list with the expected deeds.
 * Whatever follows the studio is bound to the page's signal, which ends after each test.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { DEFAULT_HOST_CONTROLS } from '@protocol/room/records'
import { recallPrejoin, rememberPrejoin } from '../../gate/prejoinMemory'
import { createTestStudio } from '../../testing/createTestStudio'
import { followDevices } from '../followDevices'
import { followPushToTalk } from '../pushToTalk'
import { toggleStudioCamera } from '../toggleCamera'
import { handleToggleMicPreference } from '../toggleMicrophone'

let page = new AbortController()
afterEach(() => {
  // Aborting removes the key listeners from the window, which all tests share. An aborted
  // controller can't be used again, so the next test gets a new one.
  page.abort()
  page = new AbortController()
  document.body.replaceChildren()
})

function person(given: Parameters<typeof createTestStudio>[0] = {}) {
  const done: string[] = []
  // The word is added during the call itself, before the promise settles, so the key tests can
  // read the list without waiting. The media state isn't changed: after 'unmute' the session still
  // says muted.
  const note = (deed: string) => vi.fn(async () => void done.push(deed))
  // The test's own media come last, so a test can replace a recording action with one that does
  // something else.
  const media = {
    toggleMute: note('unmute'),
    forceMute: note('mute'),
    toggleCamera: note('camera'),
    ...given.media,
  }
  return { ...createTestStudio({ ...given, media }), done }
}

/**
 * Starts from the default controls, so a row names only what the host has changed.
 */
const controls = (changes: object) => ({ hostControls: { ...DEFAULT_HOST_CONTROLS, ...changes } })

// A row holds the title, the media state, the room state and the deeds. An empty list means that
// neither action was called. The last two rows share the same lock and differ only in isMuted: the
// lock stops unmuting, not muting.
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
  // This unmute patches the session with the row's outcome. An empty patch leaves it muted, as
  // after a refusal. The function may name media before it is assigned, since it runs only when
  // the button is pressed.
  const { studio, media } = person({
    media: { isMuted: true, toggleMute: async () => media.patch(outcome) },
  })
  await handleToggleMicPreference(studio)
  expect(sessionStorage.getItem('halvo-prejoin-mic-on')).toBe(isOn)
})

it('a reload begins with the devices as they were, also when they went off and came back by themselves', () => {
  const { studio, media } = person({ media: { isCameraOn: true } })
  const scope = { roomScope: 'demo', registrationToken: '', webinarId: '' }
  const chosen = { name: 'Gus', isCameraOn: true, isMicOn: true }
  // The choice is stored before the following starts, because later changes update the device
  // fields of what is stored. The last check also shows that the name has survived them.
  rememberPrejoin(chosen, { ...scope, isGuest: true, waitingForSession: false })
  followDevices(studio, page.signal)
  // No button is pressed here: the session alone reports the change.
  media.patch({ microphoneMutedByUser: true, isCameraOn: false })
  expect(recallPrejoin(scope)).toMatchObject({ isCameraOn: false, isMicOn: false })
  media.patch({ microphoneMutedByUser: false, isCameraOn: true })
  expect(recallPrejoin(scope)).toEqual(chosen)
})

it.each([
  ['guest', []],
  ['host', ['camera']],
] as const)('while cameras are off, the camera button of a %s does %o', async (as, deeds) => {
  // Both rows use the same room, so only the role makes the difference.
  const { studio, done } = person({ as, media: { isCameraOn: false }, room: controls({ camerasOff: true }) })
  await toggleStudioCamera(studio)
  expect(done).toEqual(deeds)
})

it('switches a camera off that was cancelled while the join ran', async () => {
  const forceDisableCamera = vi.fn(() => Promise.resolve())
  const { studio, media } = person({ media: { joined: false, forceDisableCamera } })
  followDevices(studio, page.signal)
  // From here on the wishes count as taken by the engine. The press that follows is therefore a
  // late one, which must be applied at the join. If the press came first, the taken wish would
  // already be off and nothing would be left to correct.
  studio.session.patch({ hasBeenInside: true })
  await toggleStudioCamera(studio)
  // The join arrives with the camera on, as it was wished at the start, although the wish is off
  // by now.
  media.patch({ joined: true, isCameraOn: true })
  expect(forceDisableCamera).toHaveBeenCalledOnce()
})

/** Sends a space key to an element. Returns true if the browser may handle it, too. */
const sendKey =
  (type: string) =>
  (target: Element, key: KeyboardEventInit = {}) =>
    target.dispatchEvent(
      new KeyboardEvent(type, { code: 'Space', key: ' ', bubbles: true, cancelable: true, ...key }),
    )
const press = sendKey('keydown')
const letGo = sendKey('keyup')
/**
 * Returns the marked element, or the body if there is none. It moves no real focus: the tests send
 * the keys straight to this element, and the code under test looks at the event's target.
 */
const put = (html: string) => {
  document.body.innerHTML = html
  return document.querySelector('[data-focus]') ?? document.body
}
const TAB = { code: 'Tab', key: 'Tab' }
const MICROPHONE = '<button data-focus data-microphone-button>Unmute</button>'

it.each<[string, string, { byKeys?: boolean; isMuted?: boolean }, string[]]>([
  ['talks', '', {}, ['unmute', 'mute']],
  ['talks where a click has left the focus', '<button data-focus>Chat</button>', {}, ['unmute', 'mute']],
  ['presses the button that keys have led to', '<button data-focus>Chat</button>', { byKeys: true }, []],
  ["talks on the microphone's own button", MICROPHONE, { byKeys: true }, ['unmute', 'mute']],
  ['presses that button while it is on', MICROPHONE, { isMuted: false }, []],
  ['types a blank in a field', '<textarea data-focus></textarea>', {}, []],
  ['is left to a dialog', '<div role="dialog"><button data-focus>Save</button></div>', {}, []],
])('holding Space %s', (_, html, { byKeys = false, isMuted = true }, deeds) => {
  const { studio, done } = person({ media: { isMuted } })
  followPushToTalk(studio, page.signal)
  const focused = put(html)
  // Tab tells that the person moves by keys, so the next Space belongs to the button it reaches. A
  // pointer press would undo that.
  if (byKeys) press(document.body, TAB)
  // If the browser may handle the key, it presses the focused button.
  const isLeftToBrowser = [press(focused), letGo(focused)]
  expect([done, isLeftToBrowser]).toEqual([deeds, deeds.length > 0 ? [false, false] : [true, true]])
})

it('an open microphone stays open when Space is held', () => {
  const { studio, done } = person({ media: { isMuted: false } })
  followPushToTalk(studio, page.signal)
  // The key is still claimed, so the page doesn't scroll, but nothing starts. Letting go then
  // finds no talk to end and mutes nothing.
  press(document.body)
  letGo(document.body)
  expect(done).toEqual([])
})

it('a key that talks presses no button of a dialog that opens meanwhile, and its end is always heard', () => {
  const { studio, done } = person({ media: { isMuted: true } })
  followPushToTalk(studio, page.signal)
  press(document.body)
  const answer = put('<div role="alertdialog"><button data-focus>Unmute</button></div>')
  // The dialog keeps its keys to itself. Listeners that run on the window in the capture phase
  // have heard them by then.
  for (const type of ['keydown', 'keyup']) answer.addEventListener(type, (event) => event.stopPropagation())
  // The repeat belongs to the press that began on the body, so it stays claimed until the key is
  // let go.
  expect([press(answer, { repeat: true }), letGo(answer)]).toEqual([false, false])
  expect(done).toEqual(['unmute', 'mute'])
  // A fresh press ends the old claim, and the dialog's button gets the whole key.
  expect([press(answer), letGo(answer)]).toEqual([true, true])
})

it.each([
  ['the window loses the focus', () => window.dispatchEvent(new Event('blur'))],
  ['the page goes', () => window.dispatchEvent(new Event('pagehide'))],
  [
    'a menu of the system opens',
    () => document.body.dispatchEvent(new Event('contextmenu', { bubbles: true })),
  ],
  ['a Mac stops telling of keys', () => press(document.body, { code: 'MetaLeft', key: 'Meta' })],
])('holding Space ends when %s', (_, end) => {
  const { studio, done } = person({ media: { isMuted: true } })
  followPushToTalk(studio, page.signal)
  // No keyup is ever sent, so the mute can only come from the event of the row.
  press(document.body)
  end()
  // Nothing follows the devices in this test, so the stored 'false' comes from the muting itself.
  expect([done, sessionStorage.getItem('halvo-prejoin-mic-on')]).toEqual([['unmute', 'mute'], 'false'])
})
