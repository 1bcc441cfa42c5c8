/*
 * Checks the launch rules as plain functions, without rendering anything. Each case lays a few
 * changed facts over OWNER, an owner with two idle rooms, and compares the resulting step. Access
 * comes from the real describeAccess, so the cases also cover how a membership turns into launch
 * rights. The last table checks the guest mark on links.
 */
import { expect, test } from 'vitest'
import { describeAccess } from '../access/consoleAccess'
import { applyGuestIntent } from './applyGuestIntent'
import { decideLaunch, decidePhoneMeeting, type LaunchFacts, type LaunchMode } from './decideLaunch'

/**
 * Builds the access of a co-host with no rooms, which the given fields override. Null leaves the
 * user without a membership. The second argument is the user's preferred room, which is tried
 * before room_ids.
 */
const as = (member: object | null, defaultRoomId = '') => ({
  access: describeAccess({
    user: { id: 'u', devicePreferences: { defaultRoomId } },
    account: { id: 'a' },
    membership: member && { role: 'cohost', all_rooms: false, room_ids: [], ...member },
  }),
})
const live = (room_id: string, session_type = 'meeting') => ({ room_id, session_type })
const OWNER: LaunchFacts = {
  ...as({ role: 'owner' }),
  isLoading: false,
  rooms: [{ id: 'a' }, { id: 'b' }],
  liveSessions: [],
  webinarAlerts: [],
  upcomingWebinars: [],
}

// The spread is shallow, so a case that gives rooms or access replaces OWNER's value completely.
// toMatchObject compares only the listed fields: a case with just a path says nothing about the
// rest of the step. In the case of one live room, the repeated session of room a counts once and
// the webinar in b not at all, so a opens directly. The co-host's room "mine" is absent from
// OWNER's rooms and still opens, since an unknown room counts as one for meetings.
test.each<[string, LaunchMode, Partial<LaunchFacts>, object]>([
  ['nothing is live', 'meeting', {}, { path: '/Studio?type=meeting' }],
  [
    'the door has no room to pick',
    'meeting',
    {
      rooms: [
        { id: 'a', isActive: false },
        { id: 'quick', roomSources: ['eventFolder'] },
      ],
    },
    { do: 'quickRoom' },
  ],
  [
    'one room is live',
    'meeting',
    { liveSessions: [live('a'), live('a'), live('b', 'webinar')] },
    { path: '/Studio?roomId=a&type=meeting' },
  ],
  [
    'two rooms are live',
    'meeting',
    { liveSessions: [live('a'), live('b')] },
    { do: 'turnAway', tab: 'rooms' },
  ],
  ['rooms still load', 'meeting', { isLoading: true }, { do: 'stay', kind: 'error' }],
  ['rooms still load', 'livestream', { isLoading: true }, { do: 'quickRoom' }],
  [
    'a co-host has a room',
    'meeting',
    as({ room_ids: ['mine'] }),
    { path: '/Studio?roomId=mine&type=meeting' },
  ],
  [
    'a co-host has chosen one of their rooms',
    'meeting',
    as({ room_ids: ['mine', 'chosen'] }, 'chosen'),
    { path: '/Studio?roomId=chosen&type=meeting' },
  ],
  [
    'a co-host has lost the chosen room',
    'meeting',
    as({ room_ids: ['mine'] }, 'lost'),
    { path: '/Studio?roomId=mine&type=meeting' },
  ],
  ['a co-host has none', 'meeting', as({}), { do: 'quickRoom' }],
  [
    'the only room of a co-host is for events',
    'meeting',
    { ...as({ room_ids: ['show'] }), rooms: [{ id: 'show', sessionType: 'event' }] },
    { do: 'quickRoom' },
  ],
  [
    'a co-host has a room for webinars, too',
    'meeting',
    {
      ...as({ room_ids: ['show', 'mine'] }),
      rooms: [{ id: 'show', sessionType: 'webinar' }, { id: 'mine' }],
    },
    { path: '/Studio?roomId=mine&type=meeting' },
  ],
  ['a clinician asks', 'meeting', as({ telehealthRole: 'clinician' }), { tab: 'other-rooms' }],
  [
    'a specialist asks',
    'meeting',
    as({ telehealthRole: 'sales' }),
    { notice: expect.stringContaining('Claim this call') },
  ],
  ['none is planned', 'webinar', {}, { tab: 'schedule' }],
  ['a co-host, who has no schedule, finds none', 'webinar', as({}), { do: 'stay', kind: 'info' }],
  [
    'the nearest has no link',
    'webinar',
    {
      webinarAlerts: [{ startUrl: '' }],
      upcomingWebinars: [{ startUrl: 'https://app.example/Studio?roomId=w' }],
    },
    { path: '/Studio?roomId=w' },
  ],
])('when %s, a %s', (_case, mode, facts, step) =>
  expect(decideLaunch(mode, { ...OWNER, ...facts })).toMatchObject(step),
)

test('nobody launches without a role, and a phone never enters a room that is switched off', () => {
  // A livestream needs no further facts once launching is allowed, so null can come only from the
  // missing right to launch.
  expect(decideLaunch('livestream', { ...OWNER, ...as(null) })).toBeNull()
  // The room is assigned and suits meetings, so ownMeetingRoomOf returns it. Only the
  // isEnterableRoom check then turns the user away.
  const facts = { ...OWNER, ...as({ room_ids: ['mine'] }), rooms: [{ id: 'mine', isActive: false }] }
  expect(decidePhoneMeeting(facts)).toMatchObject({ do: 'turnAway', tab: 'rooms' })
})

// The last case has no mark to remove, so the link must come back untouched. Rebuilding its query
// would turn %20 into a plus sign.
test.each([
  ['/demo?a=1#top', true, '/demo?a=1&guest=true&guestIntent=self#top'],
  ['/demo?guest=true#top', false, '/demo#top'],
  ['/demo?name=A%20B', false, '/demo?name=A%20B'],
])('%s as a guest: %s', (link, asGuest, path) => expect(applyGuestIntent(link, asGuest)).toBe(path))
