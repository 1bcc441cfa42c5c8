/*
 * Checks the room helpers with small records, and the quick room against a fake API that answers
 * the listing and creation of event folders. The quick room tests depend on the order of requests:
 * the folders are listed first, a name is tried, and after a refusal they are listed again before
 * the next name.
 */
import { expect, test } from 'vitest'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { createQuickRoomLaunchUrl, findOrCreateQuickRoom } from './quickRoom'
import { buildRoomLaunchPath, canManageRoom } from './room'
import { collectEmails, collectUserIds, isRoomOwnedBy } from './roomPeople'
import { mergeRoomSources } from './unifiedRooms'

// A plain meeting needs no query, and any other type is added. A reserved segment, matched in any
// case, or a room that is only a folder leads to the Studio link instead. `roomKey` is 1 there
// because these rooms have no `roomId` and fall back to `id`.
test.each([
  [{ room: { id: '1', slug: 'team' } }, '/team'],
  [{ room: { id: '1', slug: 'team' }, roomType: 'webinar' }, '/team?type=webinar'],
  [{ room: { id: '1', slug: 'DASHBOARD' } }, '/Studio?roomId=1&host=true&roomKey=1&type=meeting'],
  [
    { room: { id: '1', slug: 'team' }, isFolderBacked: true },
    '/Studio?roomId=1&host=true&roomKey=1&type=meeting',
  ],
])('%j is launched at %s', (launch, path) => expect(buildRoomLaunchPath(launch)).toBe(path))

test('what the server says about a shared room beats the assigned rooms', () => {
  const member = { room_ids: ['key'] }
  // The member is assigned "key", which matches the room's `roomId` and not its `id`.
  expect(canManageRoom({ id: '1', roomId: 'key' }, member)).toBe(true)
  // The assignment would still match, but "presenter" is not among the team roles, and with
  // `roomAccess` present nothing else is asked.
  expect(canManageRoom({ roomId: 'key', roomAccess: { role: 'presenter' } }, member)).toBe(false)
})

test('people are told apart in mixed lists, and a creator counts only without an owner', () => {
  // The "@" decides: a text with one is an address, a text without one is an id. The number 7 is
  // read as the text "7".
  const people = [' Ada@Example.com ', '42', { id: 7, email: 'bo@example.com' }]
  expect(collectUserIds(people)).toEqual(['42', '7'])
  expect(collectEmails(people)).toEqual(['ada@example.com', 'bo@example.com'])
  expect(isRoomOwnedBy({ createdBy: 'me' }, { id: 'me' })).toBe(true)
  // An owner id that is someone else's ends the question before the creator is looked at.
  expect(isRoomOwnedBy({ createdBy: 'me', ownerId: 'other' }, { id: 'me' })).toBe(false)
  // A colleague's own record may carry the address of the workspace's owner.
  const colleague = { id: 'me', owner_email: 'ada@example.com' }
  // Matches through the colleague's `owner_email`, which counts as one of their addresses.
  expect(isRoomOwnedBy({ ownerEmail: 'ada@example.com' }, colleague)).toBe(true)
  // The same addresses, but an owner id is known, so they are not compared.
  expect(isRoomOwnedBy({ ownerEmail: 'ada@example.com', ownerId: 'other' }, colleague)).toBe(false)
})

// The two are joined because the meeting's `roomId` is the folder's `id`. The meeting's name wins,
// and the empty record yields no room.
test('a room that both lists hold is one room with both ids', () => {
  expect(
    mergeRoomSources([{ id: 'a', roomId: 'f', name: 'First' }, {}], [{ id: 'f', name: 'Second' }]),
  ).toMatchObject([
    {
      name: 'First',
      roomSources: ['meeting', 'eventFolder'],
      roomSourceIds: { meeting: 'a', eventFolder: 'f' },
    },
  ])
})

test('a colleague’s quick room is left alone: the host gets a numbered one', async () => {
  // The listed name equals "Quick Meeting" once spaces and case are evened out, so only its
  // `userId` keeps it from being taken. The plain name is then refused, and the second attempt
  // asks for "Quick Meeting (2)".
  fakeApi({
    'GET /entities/event-folder': () => [{ id: 'theirs', name: ' quick  MEETING', userId: 'other' }],
    'POST /entities/event-folder': ({ body }) =>
      (body as { name: string }).name === 'Quick Meeting (2)'
        ? { id: 'mine' }
        : refusal(409, { code: 'ROOM_NAME_TAKEN' }),
  })
  // An extra parameter replaces the link's own `type`, and an empty one is left out. `eventName`
  // stays plain although the room has a number.
  expect(
    await createQuickRoomLaunchUrl({ ownerUserId: 'me', extraParams: { type: 'livestream', empty: '' } }),
  ).toBe('/Studio?roomId=mine&type=livestream&eventName=Quick+Meeting')
})

test('everybody in a team of a hundred gets a room', async () => {
  // The plain name and the numbers 2 to 5 are all refused. From the sixth attempt on the number is
  // drawn from about 100,000, of which at most 95 are taken, so 15 draws practically can't all
  // fail.
  const taken = new Set(Array.from({ length: 100 }, (_, index) => `Quick Meeting (${index + 1})`))
  fakeApi({
    'GET /entities/event-folder': () => [],
    'POST /entities/event-folder': ({ body }) => {
      const { name } = body as { name: string }
      return name === 'Quick Meeting' || taken.has(name)
        ? refusal(409, { code: 'ROOM_NAME_TAKEN' })
        : { id: 'mine', name }
    },
  })
  expect(await findOrCreateQuickRoom({ ownerUserId: 'me' })).toMatchObject({ id: 'mine' })
})

test('a numbered room is found again', async () => {
  fakeApi({
    'GET /entities/event-folder': () => [
      { id: 'theirs', name: 'Quick Meeting', userId: 'other' },
      { id: 'mine', name: 'Quick Meeting (2)', userId: 'me' },
    ],
  })
  // With `createIfMissing` off nothing is posted, so the fake API needs no answer for it.
  const find = (ownerUserId: string) => findOrCreateQuickRoom({ ownerUserId, createIfMissing: false })
  // "me" owns no plain room, so the second search drops " (2)" and finds theirs; "new" owns
  // neither and gets null.
  expect([await find('me'), await find('new')]).toEqual([expect.objectContaining({ id: 'mine' }), null])
})

test('whoever loses the race to create it takes the room of the winner', async () => {
  // One list for each request: empty before the attempt, then with the winner's room after the
  // refusal.
  const lists = [[], [{ id: 'won', name: 'Quick Meeting', userId: 'me' }]]
  fakeApi({
    'GET /entities/event-folder': () => lists.shift() ?? [],
    'POST /entities/event-folder': () => refusal(409, { code: 'ROOM_NAME_TAKEN' }),
  })
  expect(await findOrCreateQuickRoom({ ownerUserId: 'me' })).toMatchObject({ id: 'won' })
})
