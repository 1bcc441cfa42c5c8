/*
 * Checks how role text is normalized, and how a permission is decided for a bare role or a member
 * record, with and without a room.
 */
import { expect, test } from 'vitest'
import { hasTeamPermission, normalizeTeamRole } from './teamRoles'

test('an unknown role gets the fewest rights', () => {
  // Only ' ADMIN ' matches a role, once trimmed and in lower case; the other four inputs fall
  // back.
  expect([' ADMIN ', 'Editor', 'cohost', '', null].map(normalizeTeamRole)).toEqual([
    'admin',
    ...Array<string>(4).fill('moderator'),
  ])
})

/**
 * Each spelling of the list holds a different room. The case with the number 7 relies on '7', so
 * ids must be compared as text.
 */
const coHost = { role: 'cohost', room_ids: ['a'], roomIds: ['7'] }

test.each([
  ['the owner', 'owner', 'brand_kits.delete', undefined, true],
  ['an admin, for what only the owner may', 'admin', 'brand_kits.delete', undefined, false],
  ['an unknown key, even for the owner', 'owner', 'rooms.paint', undefined, false],
  ['somebody without a role', {}, 'studio.chat', undefined, false],
  ['a co-host in an assigned room', coHost, 'studio.moderate', 7, true],
  ['a co-host in another room', coHost, 'studio.moderate', 'c', false],
  ['a co-host with all rooms', { ...coHost, all_rooms: true }, 'studio.moderate', 'c', true],
  ['a co-host outside the studio', coHost, 'brand_kits.create', undefined, false],
  ['rooms beside a membership', { room_ids: ['c'], membership: coHost }, 'studio.moderate', 'c', false],
])('permission of %s', (_name, subject, key, roomId, isAllowed) => {
  expect(hasTeamPermission(subject, key, { roomId })).toBe(isAllowed)
})
