/*
 * Drives the studio's gate from an address to a verdict on who enters, and under which name and
 * id. Some cases render `useEntryWay` against a faked room lookup and wait until its step has left
 * 'pending'; others hand literal replies and facts straight to the functions that judge them. Much
 * of what is checked outlives a render, because it sits in the tab's `sessionStorage` or in the
 * hash of the address. The order of calls within such a case therefore matters: a second mount
 * stands for the next visit in the same tab.
 */
import { act, renderHook, waitFor } from '@testing-library/react'
import { beforeEach, expect, it } from 'vitest'
import { rememberMeetingJoin } from '@/entry/links/exit/rejoinMemory'
import type { PrejoinChoice } from '@/entry/prejoin/prejoinChoice'
import type { User } from '@/lib/session/user'
import { fakeApi } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import { rememberRoomDisplayName } from '@/realtime/room/client/people/roomDisplayName'
import { rememberAdmissionGrant } from '@/realtime/room/credentials/admissionGrants'
import { takeVisitInviteToken } from '@/realtime/room/credentials/clinic/visitInvite'
import { createTestStudio } from '../testing/createTestStudio'
import { describeEntry } from './describeEntry'
import { knownName } from './knownName'
import { entryGateState } from './lookups/entryGateState'
import { lookUpRoom, readRoomLookup } from './lookups/lookUpRoom'
import { getMeetingParticipantId } from './participantId'
import { recallPrejoin, rememberPrejoin } from './prejoinMemory'
import { buildStudioAddress, readStudioAddress, type StudioAddress } from './studioAddress'
import { type EntryWay, useEntryWay } from './useEntryWay'

// Participant ids live in `sessionStorage`, and lookups read both the query and the hash of the
// page's address. Without this reset, one case's person or invite would reach the next.
beforeEach(() => {
  sessionStorage.clear()
  window.history.replaceState(null, '', '/')
})

it('gives each identity its own lasting id, and adopts one of the older form', () => {
  // The storage key ends in the user's id, or in 'guest' without one, so both identities can hold
  // an id for the same room at once.
  const [guest, account] = [getMeetingParticipantId('demo'), getMeetingParticipantId('demo', 'u1')]
  expect([guest, account]).toEqual([expect.stringMatching(/^guest-/), expect.stringMatching(/^user-u1-/)])
  expect(getMeetingParticipantId('demo')).toBe(guest)
  // The older key names the room but no identity. The id found there is copied to the new key
  // before a fresh one would be made, which is why 'kept' comes back without the `user-` prefix.
  sessionStorage.setItem('studio-meeting-participant:old', 'kept')
  expect(getMeetingParticipantId('old', 'u1')).toBe('kept')
})

// An account alone doesn't lift the mute: the second row is signed in and still starts silent.
// What counts is the role that the server's record gives, as in the third row.
it.each([
  ['a guest', null, undefined, false],
  ['a guest with an account', { id: 'u1' }, undefined, false],
  ['the host', { id: 'u1' }, 'host', true],
])('says before the entry whether the room mutes %s', async (_who, user, role, isMicOn) => {
  const meeting = { id: 'm1', roomId: 'demo', role, muteParticipantsOnEntry: true }
  fakeApi({ 'GET /element/meeting-by-name': () => ({ meeting }) })
  const address = readStudioAddress('', 'demo')
  const { result: way } = renderHook(() => useEntryWay(address, user), { wrapper: WithQueries })
  await waitFor(() => expect(way.current.step.at).not.toBe('pending'))
  expect(way.current.isMicOnByRule).toBe(isMicOn)
})

it('takes a guest for somebody else who joins under another name than the one before them in this tab', async () => {
  fakeApi({ 'GET /element/meeting-by-name': () => ({ meeting: { id: 'm1', roomId: 'demo' } }) })
  // Makes one visit to the page, in which the given names join one after another. Unmounting
  // leaves the tab's storage as it is, so the next call meets whatever this one remembered.
  const enter = async (names: string[], address: StudioAddress, user: User | null = null) => {
    const { result: way, unmount } = renderHook(() => useEntryWay(address, user), { wrapper: WithQueries })
    await waitFor(() => expect(way.current.step.at).not.toBe('pending'))
    const ids = names.map((name) => {
      // The id is read right after each join, so `act` has to flush the state first; otherwise
      // `way.current` would still describe the person before.
      act(() => way.current.steps.join({ name, isCameraOn: true, isMicOn: true } as PrejoinChoice))
      return describeEntry(way.current, user).participantId
    })
    unmount()
    return ids
  }
  const [bea, beaMiller, cem] = await enter(['Bea', 'Bea Miller', 'Cem'], readStudioAddress('', 'demo'))
  // A name that merely extends the one before, as 'Bea Miller' does 'Bea', counts as the same
  // person and keeps the id.
  expect(beaMiller).toBe(bea)
  expect(cem).not.toBe(bea)
  // The link in a mail names the same room by its id.
  const [dana] = await enter(['Dana'], readStudioAddress('?roomId=m1&guest=true'))
  expect(dana).not.toBe(cem)
  // At a clinic's tablet, two patients may have one name.
  const openInvite = (appointment: string) => {
    const payload = btoa(JSON.stringify({ roomId: 'demo', appointment }))
    // The invite must be in the hash before the hook mounts, because `lookUpRoom` takes note of it
    // when it sends its request.
    window.history.replaceState(null, '', `/demo#visitInvite=v1.${payload}.signature`)
    return enter(['Maria'], readStudioAddress('', 'demo'))
  }
  // The three visits run strictly in turn. The name is 'Maria' throughout, so the appointment in
  // the token is all that can tell the second patient from the first.
  const [[first], [again], [second]] = [await openInvite('a'), await openInvite('a'), await openInvite('b')]
  expect(again).toBe(first)
  expect(second).not.toBe(first)
  // The front desk may be signed in there.
  const room = { id: 'm1', roomId: 'demo', isOfClinic: true }
  fakeApi({ 'GET /element/meeting-by-name': () => ({ meeting: room }) })
  // Both join under the account `silvia`. In a clinic's room the account doesn't say who is
  // sitting there, so a change of name must still bring a new id.
  const [pia, peter] = await enter(['Pia', 'Peter'], readStudioAddress('', 'demo'), { id: 'silvia' })
  expect(peter).not.toBe(pia)
})

it('asks about the next patient’s visit without the admission of the one before at the same tablet', async () => {
  const sent = fakeApi({ 'GET /element/meeting-by-name': () => ({ meeting: { roomId: 'demo' } }) })
  const open = async (appointment: string) => {
    const invite = `v1.${btoa(JSON.stringify({ roomId: 'demo', appointment }))}.signature`
    window.history.replaceState(null, '', `/demo#visitInvite=${invite}`)
    await lookUpRoom(readStudioAddress('', 'demo'), null, new AbortController().signal)
    // `lookUpRoom` leaves the header out when there are no live grants, and `get` then returns
    // null. The last entry of `sent` is the request just made.
    return sent.at(-1)?.headers.get('X-Halvo-Admission')
  }
  await open('a')
  // The grant is stored after the first visit has been opened, so it belongs to appointment 'a'.
  // Opening 'a' again sends it, and opening 'b' must not.
  rememberAdmissionGrant('demo', 7, 'grant')
  expect([await open('a'), await open('b')]).toEqual(['grant', null])
})

it.each([
  ['Imogen Farrell', 'Imogen'],
  ['Immy', 'Immy'],
])(
  'offers whoever entered as %s, and has shortened the name of their account since, "%s"',
  async (name, offered) => {
    fakeApi({ 'GET /element/meeting-by-name': () => ({ meeting: { id: 'm1', roomId: 'demo' } }) })
    const address = readStudioAddress('', 'demo')
    // The join happens under this older name, while `entry` below carries the shortened one. A
    // name equal to the account's follows the account when that changes; 'Immy' was the person's
    // own choice and stays.
    const user = { id: 'u1', name: 'Imogen Farrell' }
    const { result: way } = renderHook(() => useEntryWay(address, user), { wrapper: WithQueries })
    await waitFor(() => expect(way.current.step.at).not.toBe('pending'))
    act(() => way.current.steps.join({ name, isCameraOn: true, isMicOn: true } as PrejoinChoice))
    const { room } = createTestStudio().studio.entry.get()
    const entry = { room, requestedRoom: 'demo', user: { ...user, name: 'Imogen' }, isVisitRoom: false }
    expect(knownName({ address, registration: null }, entry)).toBe(offered)
  },
)

it('lets in a patient by an earlier mail, though the room for visits has another link since', () => {
  // The invite names the room's former link, but also its document id. That id ties it to the room
  // found under 'new-link', whereas 'm2' is another room and gets nothing.
  const names = btoa(JSON.stringify({ roomId: 'old-link', documentId: 'm1' }))
  window.history.replaceState(null, '', `/Studio?roomId=m1#visitInvite=v1.${names}.signature`)
  const openRoom = (id: string, roomId: string) => {
    readRoomLookup({ meeting: { id, roomId } }, readStudioAddress(window.location.search))
    return takeVisitInviteToken(roomId)
  }
  expect(openRoom('m1', 'new-link')).toBe(`v1.${names}.signature`)
  expect(openRoom('m2', 'another')).toBeNull()
})

it('skips the prejoin screen only for the room and the link that it was passed for', () => {
  const scope = { roomScope: 'demo', registrationToken: '', webinarId: '' }
  const choices = { name: 'Gus', isCameraOn: false, isMicOn: true }
  // `isGuest` and `waitingForSession` are passed along with the scope, but they aren't among the
  // choices that come back.
  rememberPrejoin(choices, { ...scope, isGuest: true, waitingForSession: false })
  expect(recallPrejoin(scope)).toEqual(choices)
  expect(recallPrejoin({ ...scope, roomScope: 'other' })).toBeNull()
  expect(recallPrejoin({ ...scope, registrationToken: 'r1' })).toBeNull()
})

it.each([
  ['a room', false, false, null, 'Pia'],
  ["a clinic's visit", true, true, null, ''],
  ["a doctor's personal room", false, true, null, ''],
  ['a room', false, false, 'Silvia', 'Pia'],
  ["a clinic's visit", true, true, 'Silvia', 'Silvia'],
])(
  'offers in %s the name that was last used here, but not that of another patient (%s, %s, signed in: %s): "%s"',
  (_where, isVisitRoom, isOfClinic, account, offered) => {
    const user = account === null ? null : { id: 'u1', name: account }
    // The name is stored under the account if there is one, which is where `knownName` will look
    // for it. In the fourth row 'Pia' thus wins over the account's 'Silvia'.
    rememberRoomDisplayName('demo', 'Pia', user?.id)
    // She has just left, and the next one presses "Rejoin session".
    rememberMeetingJoin({ pathname: '/', search: '', roomKey: 'demo', isGuest: true, name: 'Pia' })
    const { room } = createTestStudio().studio.entry.get()
    const way = { address: readStudioAddress('', 'demo'), registration: null }
    const known = {
      room: { ...room, record: { isOfClinic } },
      requestedRoom: 'demo',
      user,
      isVisitRoom,
    }
    expect(knownName(way, known)).toBe(offered)
  },
)

it('asks somebody who had entered with their account to sign in again, unless they go on as a guest', async () => {
  fakeApi({ 'GET /element/meeting-by-name': () => ({ meeting: { id: 'm1', roomId: 'demo' } }) })
  const enterAs = (isGuest: boolean) => {
    const scope = { roomScope: 'demo', registrationToken: '', webinarId: '' }
    const choices = { name: 'Hana', isCameraOn: true, isMicOn: true }
    // Both calls use the same scope, so the later one replaces what the earlier one remembered.
    rememberPrejoin(choices, { ...scope, isGuest, waitingForSession: false })
  }
  const comeBackSignedOut = async () => {
    const address = readStudioAddress(window.location.search, 'demo')
    const way = renderHook(() => useEntryWay(address, null), { wrapper: WithQueries }).result
    await waitFor(() => expect(way.current.step.at).not.toBe('pending'))
    return way
  }
  enterAs(true)
  // The remembered choices complete the prejoin step, so a returning guest goes straight to
  // 'live'.
  expect((await comeBackSignedOut()).current.step.at).toBe('live')
  enterAs(false)
  const way = await comeBackSignedOut()
  expect(way.current.step.at).toBe('signed-out')
  act(() => way.current.steps.goOnAsGuest())
  expect(way.current.step.at).toBe('live')
  // This is a fresh mount, so the choice to go on as a guest must have been stored and not just
  // held in the hook's state.
  expect((await comeBackSignedOut()).current.step.at, 'they have chosen').toBe('live')
})

// A door is followed if it starts with `/Register?` or `/Studio?`; the one on another host falls
// through to the room. A choice needs more than one entry, so the last row opens its room at once.
it.each([
  [{ forward: { roomId: 'w', webinarId: 'w1' } }, { address: '/Viewer?room=w&webinarId=w1' }],
  [
    { refused: { reason: 'registration_link_invalid', webinarId: 'w1', presented: true } },
    { address: '/Register?webinar_id=w1&notice=link' },
  ],
  [
    { refused: { reason: 'registration_pending' } },
    { address: expect.stringContaining('reason=registration-pending') },
  ],
  [{ door: '/Register?webinar_id=w1' }, { address: '/Register?webinar_id=w1' }],
  [{ door: '/Studio?roomId=w&webinarId=w2' }, { address: '/Studio?roomId=w&webinarId=w2' }],
  [{ door: 'https://elsewhere.example' }, { to: 'room' }],
  [{ choose: [{ id: 'a' }, { id: 'b' }] }, { to: 'choice' }],
  [
    { choose: [{ id: 'a' }], meeting: { roomId: 'key', role: 'cohost' } },
    { room: { key: 'key', standing: 'admin' } },
  ],
])('follows the lookup %j', (reply, lookup) => {
  expect(readRoomLookup(reply, readStudioAddress('', 'demo'))).toMatchObject(lookup)
})

// The order of the checks shows in the second row: a registration both pending and cancelled is
// reported as pending. A manager isn't judged by the registration at all.
it.each([
  [{ pending: true }, true, null],
  [{ pending: true, cancelled: true }, false, 'registration-pending'],
  [{ code: 'WEBINAR_CANCELLED' }, false, 'event-cancelled'],
  [{ status: 'removed' }, false, 'not-approved'],
  [{ success: true, meeting: { meetingEnded: true } }, false, 'ended'],
  [{ success: true }, false, null],
])('judges the registration %j (manager: %s)', (registration, isManager, state) => {
  expect(
    entryGateState({
      roomDeleted: false,
      isStillIn: false,
      roomEnded: false,
      isCancelled: false,
      visitClosedBecause: null,
      isElsewhere: false,
      isManager,
      registration,
    }),
  ).toBe(state)
})

// `roomEnded` closes the gate by itself only without a registration. With one, its own
// `meetingEnded` decides, so the second row passes and the third doesn't.
it.each([
  [null, 'ended'],
  [{ success: true }, null],
  [{ success: true, meeting: { meetingEnded: true } }, 'ended'],
  [{ cancelled: true }, 'registration-cancelled'],
])('says to a tab whose last session is over, with the registration %j: %s', (registration, state) => {
  const facts = { roomDeleted: false, isStillIn: false, roomEnded: true, isCancelled: false }
  const room = { visitClosedBecause: null, isElsewhere: false, isManager: false }
  expect(entryGateState({ ...facts, ...room, registration })).toBe(state)
})

it.each(['live_stream', 'livestream'])('takes a link with type=%s for one of a live stream', (type) => {
  const { room } = createTestStudio().studio.entry.get()
  // The cast hides missing fields from the type checker. If `describeEntry` comes to read another
  // field of the way, it has to be added here by hand.
  const way = { address: readStudioAddress(`?type=${type}`, 'demo'), room, choices: null, registration: null }
  expect(describeEntry(way as EntryWay, null).sessionType).toBe('livestream')
})

// A link with a webinar gets no room added, and its `r` is dropped. The bare studio path gains the
// room and `host=true`, while a guest's link loses its claim to be host.
it.each([
  ['/studio/', '?webinarId=w1&r=secret', '/Studio?webinarId=w1'],
  ['/Studio', '?type=meeting', '/Studio?type=meeting&roomId=demo&host=true'],
  ['/demo', '?guest=true&host=true', '/demo?guest=true'],
])('cleans the address %s%s', (pathname, search, address) => {
  expect(buildStudioAddress('demo', { pathname, search })).toBe(address)
})
