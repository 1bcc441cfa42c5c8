/*
 * Checks the small rules of the staff area that need no screen: how request paths are built, what
 * a change of tab keeps in the address, when an announcement is live, what a form saves, how a
 * reply link is made, and which refusals end an account view. Most are plain functions given a
 * value and compared with the expected result. The first test goes through the API client and
 * reads the paths it sent.
 */
import { afterEach, expect, it, vi } from 'vitest'
import type { SupportTicket } from '@protocol/support'
import { fakeApiAnswer } from '@/lib/testing/fakeApi'
import { endsAccountViewOnShare } from './account-view/useAccountView'
import { formOf, getAnnouncementState, payloadOf } from './announcements/announcementForm'
import { platformAdminApi } from './client'
import { queryAfterSwitch } from './frame/staffAddress'
import { replyLinkOf } from './support/ticketWords'

afterEach(() => vi.unstubAllGlobals())

// Unencoded, "../x" would climb out of the users path and "?" would begin a query. An offset of 0
// is a value and is sent, while the empty search is left out.
it('encodes every id of a path, and sends no empty parameter', async () => {
  const sent = fakeApiAnswer({ success: true })
  await platformAdminApi.deleteNote('../x', 'a?b')
  await platformAdminApi.users({ search: '', filter: 'all', offset: 0 })
  expect(sent.map(({ path }) => path)).toEqual([
    '/admin/platform/users/..%2Fx/notes/a%3Fb',
    '/admin/platform/users?filter=all&offset=0',
  ])
})

it.each([
  [
    'partners',
    'users',
    'u1',
    'platformPartnerSearch=acme&tab=system&platformTab=users&platformUser=u1&platformFrom=partners',
  ],
  ['partners', 'costs', undefined, 'tab=system&platformTab=costs'],
  ['support-tickets', 'users', 'u1', 'tab=system&platformTab=users&platformUser=u1'],
])(
  'keeps the search of the partners only on the way to one of them: %s to %s',
  (from, to, userId, expected) => {
    // Each case starts from the same address with an old user in it, which must be replaced or
    // removed, not carried over.
    const before = new URLSearchParams('platformPartnerSearch=acme&platformUser=old&platformFrom=partners')
    expect(String(queryAfterSwitch(before, from, to, userId))).toBe(expected)
  },
)

const NOON = '2027-03-06T12:00:00.000Z'
const LATER = '2027-03-06T13:00:00.000Z'

// Noon is also the current time, so the cases fix both limits: an announcement that starts now is
// live, and one that expires now has expired.
it.each([
  ['Off', false, LATER, null],
  ['Scheduled', true, LATER, null],
  ['Expired', true, null, NOON],
  ['Live', true, NOON, LATER],
])('calls an announcement "%s"', (label, is_active, starts_at, expires_at) => {
  expect(getAnnouncementState({ is_active, starts_at, expires_at }, Date.parse(NOON)).label).toBe(label)
})

// The time has to pass through the form and back unchanged, whatever the time zone of the device.
// The message is trimmed, and a missing end becomes null.
it('saves the times of an announcement as they were loaded', () => {
  expect(payloadOf(formOf({ message: ' Hi ', starts_at: NOON }))).toMatchObject({
    message: 'Hi',
    starts_at: NOON,
    expires_at: null,
  })
})

// Both the address and the subject try to add a parameter of their own. The link must come out
// with the subject as its one parameter, "&cc=spy" being part of its text.
it('lets no customer add recipients to a reply', () => {
  const ticket = { requesterEmail: 'a@b.c?bcc=spy', reference: 'HS-1', subject: 'A&cc=spy' } as SupportTicket
  expect([...new URL(replyLinkOf(ticket) ?? '').searchParams]).toEqual([['subject', 'Re: HS-1 A&cc=spy']])
})

// A 403 ends the view unless its code says that just sharing is blocked. A 404 concerns the link
// alone, and the code about MFA ends the view even with status 400.
it.each([
  [403, 'VIEW_AS_SHARE_BLOCKED', false],
  [404, undefined, false],
  [403, undefined, true],
  [400, 'VIEW_AS_MFA_REQUIRED', true],
])('after a refused link (%i, %s) the account view ends: %s', (status, code, ends) => {
  expect(endsAccountViewOnShare({ status, code })).toBe(ends)
})
