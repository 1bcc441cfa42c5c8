/*
 * Checks how a `tab` value travels through the console: `locationOfTab` turns it into a section
 * and sub-tab, and `activeNavItem` picks the sidebar entry to mark. Further cases build an access
 * object with `describeAccess` and pass it to `visibleNavItems` and `visibleSubtabs`, to see what
 * each kind of person is offered. The last ones cover access to single rooms and the targets of
 * setup links.
 */
import { expect, test } from 'vitest'
import type { TeamAccess } from '@/lib/session/teamMembership'
import type { User } from '@/lib/session/user'
import { describeAccess } from '../access/consoleAccess'
import { setupTarget } from '../redirects/setupTarget'
import { locationOfTab, queryForTab, readWayBack } from './consoleAddress'
import { activeNavItem, visibleNavItems, visibleSubtabs } from './navModel'

// The columns are the tab, its section, its sub-tab and the marked item. "constructor" must fall
// back like any unknown value, which a lookup on a plain object would not do. "media" marks
// Recordings because an item's `urlAliases` win over its section. "sales-queue" belongs to the
// section alone, so the first sub-tab, "profile", is selected.
test.each([
  ['', 'dashboard', null, 'dashboard'],
  ['constructor', 'dashboard', null, 'dashboard'],
  ['media', 'sessions', 'recordings', 'recordings'],
  ['schedule', 'sessions', 'sessions', 'sessions'],
  ['rooms', 'rooms', 'my-rooms', 'rooms'],
  ['presets', 'studio-assets', 'templates', 'studio-assets'],
  ['monetize', 'monetize', 'products', 'monetize'],
  ['brand-kit', 'branding', null, 'branding'],
  ['roles', 'settings', 'team-users', 'settings'],
  ['sales-queue', 'settings', 'profile', 'settings'],
  ['audit-log', 'system', null, 'system'],
])('the tab "%s" shows %s / %s and marks %s', (tab, section, subtab, item) => {
  expect(locationOfTab(tab)).toMatchObject({ section, subtab })
  expect(activeNavItem(locationOfTab(tab))?.id).toBe(item)
})

test('only the way back to a live room on this site outlives a change of section', () => {
  const query = queryForTab(
    new URLSearchParams('tab=team&action=invite&returnTo=/demo&returnLabel=live_stream'),
    'rooms',
  )
  expect([...query.keys()]).toEqual(['tab', 'returnTo', 'returnLabel'])
  expect(readWayBack(query)).toEqual({ path: '/demo', label: 'Live Stream' })
  // A path that starts with two slashes is an address on another host, so it must not count as a
  // way back.
  expect(readWayBack(new URLSearchParams('returnTo=//elsewhere.example'))).toBeNull()
})

/**
 * `user` is spread last, so a case can replace the default email, which is not the owner's. The
 * owner's case differs from the account in letter case only and must still match.
 */
const accessOf = (membership: TeamAccess | null | undefined, user: User = {}) =>
  describeAccess({
    user: { id: 'u', email: 'me@example.com', ...user },
    account: { id: 'a', owner_email: 'Owner@example.com' },
    membership,
  })

/**
 * Item ids in sidebar order. The results are joined with spaces and compared as one string, so a
 * changed order fails as well as a missing item.
 */
const WHOLE =
  'dashboard sessions recordings rooms studio-assets monetize branding analytics affiliate settings support'
const withOneRoom = (role: string): TeamAccess => ({
  role,
  all_rooms: false,
  room_ids: ['r1'],
  room_scoped: true,
})

test.each([
  ['the owner', accessOf(undefined, { email: 'owner@EXAMPLE.com' }), WHOLE],
  [
    'an admin of all rooms, whom the server refuses the analytics',
    accessOf({ role: 'admin', all_rooms: true, room_ids: [] }),
    WHOLE.replace(' analytics', ''),
  ],
  [
    'an admin of some rooms',
    accessOf(withOneRoom('admin')),
    'dashboard sessions recordings rooms affiliate settings',
  ],
  ['a co-host', accessOf(withOneRoom('cohost')), 'dashboard rooms affiliate settings support'],
  ['somebody without a role', accessOf(null), 'affiliate settings'],
  [
    'staff without a role',
    accessOf(null, { isAdmin: true, adminRole: 'Super Admin' }),
    'affiliate settings system rewards',
  ],
])('the sidebar of %s', (_who, access, items) => {
  // A null membership has to count as a settled answer, not as one still awaited.
  expect(access.tabAccessUnresolved).toBe(false)
  expect(
    visibleNavItems(access)
      .map(({ id }) => id)
      .join(' '),
  ).toBe(items)
})

test.each([true, false])(
  'an agency’s colleague finds its portal if they may open it: %s',
  (opensAgencyPortal) => {
    // The role is the same in both runs. The agency item has a route, so `canAccessTab` is not
    // asked and `isAgencyUser` alone decides.
    const membership = { role: 'admin', all_rooms: opensAgencyPortal, room_ids: [] }
    const access = describeAccess({ user: { id: 'u' }, account: { id: 'a', opensAgencyPortal }, membership })
    expect(visibleNavItems(access).some(({ id }) => id === 'agency')).toBe(opensAgencyPortal)
  },
)

test.each([
  ['clinician', true],
  ['sales', false],
])(
  'a clinic’s colleague with the role "%s" finds the log of its hand-offs: %s',
  (telehealthRole, isOffered) => {
    // Both runs share the clinic and the room, so only `telehealthRole` can tip the result.
    const access = describeAccess({
      user: { id: 'u' },
      account: { id: 'a', partnerProfile: { kind: 'clinic-telehealth' } },
      membership: { ...withOneRoom('cohost'), telehealthRole },
    })
    expect(visibleSubtabs('settings', access).some(({ id }) => id === 'handoff-logs')).toBe(isOffered)
  },
)

test('the team is the owner’s, and a colleague reaches assigned and shared rooms only', () => {
  expect(accessOf({ role: 'admin', all_rooms: true, room_ids: [] }).canAccessTab('team')).toBe(false)
  // `canAccessRoom` is handed to `map` on its own, so it must work detached from its object. It
  // takes a bare id or a room record; the first "r2" passes through its `roomAccess` alone.
  const { canAccessRoom } = accessOf(withOneRoom('cohost'))
  expect(
    ['r1', { roomId: 'r1' }, { id: 'r2', roomAccess: { role: 'presenter' } }, { id: 'r2' }].map(
      canAccessRoom,
    ),
  ).toEqual([true, true, true, false])
})

// Only the exact value "true" leads to the viewer: "TRUE" goes to the studio, which keeps just
// `roomId`. For the viewer, `meeting` can stand in for `room`, and `type` and `roomId` are
// dropped.
test.each([
  ['join=true&meeting=m&name=Ada&type=x', '/Viewer?room=m&name=Ada'],
  ['join=true&roomId=1&room=r', '/Viewer?room=r'],
  ['join=TRUE&roomId=1&room=r&guest=1', '/Studio?roomId=1'],
  ['', '/Studio'],
])('the setup link "%s" leads to %s', (query, target) =>
  expect(setupTarget(new URLSearchParams(query))).toBe(target),
)
