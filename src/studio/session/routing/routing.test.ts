/*
 * Checks two pure decisions with tables of cases: where a forced disconnect leads, and which exit
 * address a room's fields yield. Neither needs a studio or a page, since both functions work from
 * plain objects.
 */
import { expect, it } from 'vitest'
import { roomExitUrl } from './exitAddresses'
import { routeForcedLeave } from './routeForcedLeave'

/**
 * The baseline for the routing cases. A row names just the facts in which it differs, so the
 * difference explains its route.
 */
const ATTENDEE = {
  canManage: false,
  holdsEntry: false,
  roomKey: 'demo',
  webinarId: '',
  hasRegistrationToken: false,
}

// The removal row pairs a known exit reason with `holdsEntry` to show that the held entry wins.
// Without a webinar id, an invalid registration link can't lead to a register page and falls
// through to the refusal.
it.each([
  ['interactive-capacity-overflow', {}, { to: 'viewer', room: 'demo' }],
  ['interactive-capacity-overflow', { canManage: true }, { to: 'home' }],
  ['removed_by_host', { holdsEntry: true }, { to: 'stop', keepSocket: false }],
  ['visit_state_recovering', {}, { to: 'stop', keepSocket: true }],
  ['rate_limited', { canManage: true }, { to: 'stay' }],
  ['rate_limited', {}, { to: 'exit', reason: 'rate_limited' }],
  ['session_state_unavailable', { canManage: true }, { to: 'stay' }],
  ['session_state_unavailable', {}, { to: 'exit', reason: 'session_state_unavailable' }],
  ['webinar_not_started', {}, { to: 'waiting-room' }],
  [
    'registration_link_invalid',
    { webinarId: 'w1' },
    { to: 'address', address: '/Register?webinar_id=w1&notice=required' },
  ],
  ['registration_link_invalid', {}, { to: 'refusal', screen: 'link-invalid' }],
  ['registration_seat_in_use', {}, { to: 'refusal', screen: 'seat-in-use' }],
  ['banned_by_host', {}, { to: 'exit', reason: 'banned' }],
  ['signed_out', {}, { to: 'sign-in' }],
])('routes %s with %o', (reason, facts, route) => {
  // Without a `viewerRoomId`, the overflow route falls back to the room key, 'demo'.
  const details = { reason, targetParticipantId: null, viewOnlyOverflowAllowed: true }
  expect(routeForcedLeave(details, { ...ATTENDEE, ...facts })).toEqual(route)
})

// Parsing lowercases the host and adds the final slash. '/thanks' gives an empty result because it
// is no complete web address.
it.each([
  [{ exitUrlEnabled: true, exitUrl: ' https://Example.com ' }, 'https://example.com/'],
  [
    { settings: { exit_url_enabled: true, exit_url: 'http://example.com/thanks' } },
    'http://example.com/thanks',
  ],
  [{ exitUrlEnabled: false, exitUrl: 'https://example.com' }, ''],
  [{ exitUrlEnabled: true, exitUrl: 'javascript:alert(1)' }, ''],
  [{ exitUrlEnabled: true, exitUrl: '/thanks' }, ''],
])('reads the exit address of %o', (room, address) => {
  expect(roomExitUrl(room)).toBe(address)
})
