/*
 * Checks the round trip of leaving a room: the canonical path, the exit page's address, and the
 * way back with the kept name and credentials. The parts share session storage, where the
 * canonical path is the key. A change to the path's form therefore also decides whether a kept
 * record is found.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { canonicalRoomPath } from './canonicalRoomPath'
import { buildExitPageUrl } from './exitPageUrl'
import { getRejoinName, rememberMeetingJoin } from './rejoinMemory'
import { resolveRejoinUrl } from './resolveRejoinUrl'

// Records would otherwise carry over between tests, and the fake clock lets them expire without
// waiting.
beforeEach(() => {
  sessionStorage.clear()
  vi.useFakeTimers()
})
afterEach(() => vi.useRealTimers())

// Unlisted parameters such as layout and r are dropped, and the order is that of the list, so room
// stands before type. The room key is added only where the address names no room and the page
// expects one in its query. A guest loses host and gains guest=true.
it.each([
  ['/Studio/', '?roomId=r1&layout=grid&r=secret', {}, '/Studio?roomId=r1'],
  ['/studio', '', { roomKey: 'r1' }, '/studio?roomId=r1'],
  ['/Viewer', '?type=webinar', { roomKey: 'r1' }, '/Viewer?room=r1&type=webinar'],
  ['/Viewer', '?meeting=m1', { roomKey: 'r1' }, '/Viewer?meeting=m1'],
  ['/my-room', '', { roomKey: 'r1' }, '/my-room'],
  ['/my-room', '?host=true&guestIntent=1', { isGuest: true }, '/my-room?guest=true&guestIntent=1'],
  ['//', '', {}, '/'],
])('%s%s with %j is %s', (pathname, search, more, path) => {
  expect(canonicalRoomPath({ pathname, search, ...more })).toBe(path)
})

describe('the exit page', () => {
  const studio = { pathname: '/Studio', search: '?roomId=r1', roomKey: 'r1' }

  // Someone banned gets no inviteUrl, someone removed does. A run start of 0.5 is no whole number,
  // so only run is left out. "r10-a" doesn't begin with "r1-", so the session and its run both go.
  it.each([
    [{}, 'reason=left&room=r1&inviteUrl=%2FStudio%3FroomId%3Dr1'],
    [{ reason: 'banned_by_host' }, 'reason=banned&room=r1'],
    [{ reason: 'banned_by_host', isMeeting: true }, 'reason=banned&room=r1&session=meeting'],
    [{ reason: 'removed_by_host' }, 'reason=removed&room=r1&inviteUrl=%2FStudio%3FroomId%3Dr1'],
    [{ reason: 'ended', sessionId: 'r1-a', runStartMs: 5 }, 'reason=ended&room=r1&sessionId=r1-a&run=5'],
    [{ reason: 'ended', sessionId: 'r1-a', runStartMs: 0.5 }, 'reason=ended&room=r1&sessionId=r1-a'],
    [
      { reason: 'ended', sessionId: 'r10-a', runStartMs: 5, meetingId: 'm' },
      'reason=ended&room=r1&meeting=m',
    ],
  ])('is told %j', (facts, query) => {
    expect(buildExitPageUrl({ ...studio, ...facts })).toBe(`/ExitPage?${query}`)
  })

  const viewer = { pathname: '/Viewer', search: '?type=webinar&guestIntent=1', roomKey: 'r1', isGuest: true }
  // The exit address is only a path, so parsing it needs some origin.
  const inviteUrl = new URL(buildExitPageUrl(viewer), 'http://x').searchParams.get('inviteUrl')

  it('leads back with the seat and name of before, for a quarter of an hour', () => {
    // The token comes from credentialSearch, as the page's own search no longer has it. x is not a
    // credential and is not kept.
    rememberMeetingJoin({ ...viewer, credentialSearch: '?r=token&email=a%40b.c&x=1', name: ' Ada ' })
    const bare = '/Viewer?room=r1&type=webinar&guest=true&guestIntent=1'
    const rejoin = () => resolveRejoinUrl({ reason: 'left', inviteUrl, roomId: 'r1' })
    expect(rejoin()).toBe(`${bare}&r=token&email=a%40b.c`)
    expect(getRejoinName(viewer)).toBe('Ada')
    // One minute past the 15 that a record lasts. The next read finds it expired and removes it,
    // which is why storage is empty at the end.
    vi.advanceTimersByTime(16 * 60_000)
    expect(rejoin()).toBe(bare)
    expect(getRejoinName(viewer)).toBe('')
    expect(sessionStorage).toHaveLength(0)
  })

  // A webinarId is enough to name a room, but a bare "/Studio" without a room is not. "/Dashboard"
  // is turned away by validateRoomLink, since no other check in resolveRejoinUrl would stop it.
  it.each([
    ['left', '/Studio', null, null],
    ['left', '/Studio', 'r1', '/Studio?roomId=r1'],
    ['left', '/Studio?webinarId=w1', null, '/Studio?webinarId=w1'],
    ['ended', '/Studio?roomId=r1', 'r1', null],
    ['left', 'https://evil.example/Studio?roomId=r1', 'r1', null],
    ['left', '//evil.example/r1', 'r1', null],
    ['left', 'javascript:alert(1)', 'r1', null],
    ['left', '/Dashboard', 'r1', null],
    ['left', null, 'r1', null],
  ])('after "%s" offers for %j in room %j the way back %j', (reason, invite, roomId, expected) => {
    expect(resolveRejoinUrl({ reason, inviteUrl: invite, roomId })).toBe(expected)
  })

  it('leads back without credentials when what was kept is damaged', () => {
    // The key has to match the one that rejoinMemory builds, or the damaged text would never be
    // read.
    sessionStorage.setItem('halvo-rejoin:/Studio?roomId=r1', '{"r":')
    expect(resolveRejoinUrl({ reason: 'left', inviteUrl: '/Studio?roomId=r1' })).toBe('/Studio?roomId=r1')
  })
})
