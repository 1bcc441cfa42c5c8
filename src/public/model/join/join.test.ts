/*
 * Pins down who may enter a webinar without registering and which path a visitor gets: viewer,
 * waiting room, studio or none.
 */
import { expect, it } from 'vitest'
import { isOpenAccessWebinar } from './isOpenAccessWebinar'
import { liveJoinPath, liveViewerPath } from './joinPaths'

const UNSET = { allowUnsetRegistration: true }

// A text switches registration off only if it reads 'false' in upper or lower case, so 'False'
// opens the webinar and '0' doesn't. One block that requires registration outweighs another that
// waives it.
it.each([
  [{}, undefined, false],
  [{}, UNSET, true],
  [{ require_registration: 'False' }, undefined, true],
  [{ require_registration: '0' }, undefined, false],
  [{ require_registration: false, webinar_settings: { requireRegistration: 'yes' } }, UNSET, false],
  [{ require_registration: false, access_type: 'Token-Gated' }, UNSET, false],
  [{ require_registration: false, requirePasscode: true }, UNSET, false],
  [{ require_registration: false, passwordRequired: 'on' }, undefined, false],
  [{ require_registration: false, passwordRequired: 'on' }, { allowRoomPassword: true }, true],
  [null, UNSET, false],
])('%j with %j is open to everybody: %s', (webinar, options, expected) => {
  expect(isOpenAccessWebinar(webinar, options)).toBe(expected)
})

const live = { id: 'w 1', room_id: 'r1', status: 'live' }
const VIEWER = '/Viewer?room=r1&type=webinar&webinarId=w+1'
const LOBBY = '/WaitingRoom?webinar_id=w+1&room=r1&type=webinar'

// A room password doesn't block the path, but a passcode empties it. `waiting_room_enabled: false`
// beats `waitingRoom: true`, since the first field decides alone once it is set.
it.each([
  [{}, VIEWER],
  [{ require_password: true }, VIEWER],
  [{ waiting_room_enabled: 'on' }, LOBBY],
  [{ waiting_room_enabled: false, waitingRoom: true }, VIEWER],
  [{ webinar_settings: { waitingRoom: true } }, LOBBY],
  [{ require_passcode: true }, ''],
  [
    { session_noun: 'meeting', title: 'Talk', waiting_room_enabled: true },
    '/Studio?roomId=r1&guest=true&type=meeting&eventName=Talk',
  ],
  [{ status: 'scheduled' }, ''],
  [{ page_unavailable: true }, ''],
])('a live webinar with %j is joined at %j', (more, path) => {
  expect(liveJoinPath({ ...live, ...more })).toBe(path)
})

// Only a link with the viewer's own path is kept, without its origin and hash; the others give way
// to a path built from the record.
it.each([
  ['https://elsewhere.example.com/Viewer?room=x&type=webinar#top', '/Viewer?room=x&type=webinar'],
  ['/Viewer?room=x', '/Viewer?room=x'],
  ['https://elsewhere.example.com/Studio?room=x', VIEWER],
  ['http://', VIEWER],
])('the link %s leads to %s', (meeting_link, path) => {
  expect(liveViewerPath({ ...live, meeting_link })).toBe(path)
})
