/*
 * Pins how names are cleaned and how several records of one person become one. The early groups
 * work on names alone and on pairs of records, where the time of the last rename settles which
 * name stays. The later ones merge whole lists, rename the host, and build the identity index, in
 * which records are linked by shared ids and the better known one leads. The cases share no
 * changing state, so they can run in any order.
 */
import { describe, expect, it } from 'vitest'
import { cleanDisplayName, displayNameOrFallback, isPlaceholderParticipantName } from './displayNames'
import type { MeetingParticipant } from './MeetingParticipant'
import {
  applyParticipantRename,
  keepRealParticipantName,
  mergeParticipantMaps,
  mergeParticipantsSync,
} from './mergeParticipants'
import { buildParticipantIdentityIndex, findParticipantByIds } from './participantIdentity'

/**
 * The default time of 0 means the rename time is unknown, so two records made this way tie and the
 * names themselves decide.
 */
const called = (name: string, nameUpdatedAt = 0): MeetingParticipant => ({
  name,
  displayName: name,
  nameUpdatedAt,
})

describe('names', () => {
  // The number must end the name: "Participant 7b" and a bare "Participant" are names people may
  // have chosen, while blank and absent ones count as placeholders.
  it.each([
    ['participant 7', true],
    ['PARTICIPANT  12', true],
    ['Participante 12', true],
    [' ', true],
    [undefined, true],
    ['Participant', false],
    ['Participant 7b', false],
    ['Ann', false],
  ])('%j is a placeholder: %s', (name, expected) => {
    expect(isPlaceholderParticipantName(name)).toBe(expected)
    expect(displayNameOrFallback(name, 'Guest')).toBe(expected ? 'Guest' : name)
  })

  // The limit of 60 counts whole characters, so a fox of two UTF-16 units counts once. After 59
  // letters the cut falls behind the space, which is then trimmed. Slicing the last unit off "Ann
  // 🦊" leaves half a character, and that must go too.
  it.each([
    ['  Ann \t\n Lee ', 'Ann Lee'],
    ['A\u200Bnn\u0007\u202E', 'Ann'],
    ['Ａｎｎ', 'Ann'],
    ['An\u115Fn\u3164\u2800', 'Ann'],
    [`${'x'.repeat(59)} yz`, 'x'.repeat(59)],
    ['🦊'.repeat(61), '🦊'.repeat(60)],
    ['Ann 🦊'.slice(0, -1), 'Ann'],
    [null, ''],
  ])('%j is shown as %j', (name, expected) => {
    expect(cleanDisplayName(name)).toBe(expected)
  })
})

describe('two sources for one person', () => {
  // The first three rows carry equal times, so only placeholder against name matters. In the last
  // two the times differ and the later one wins: 6 beats 5 but loses to 7.
  it.each([
    ['a proper name beats a placeholder', called('Participant 3'), called('Ann'), 'Ann'],
    ['a placeholder never beats a name', called('Ann'), called('Participant 3'), 'Ann'],
    ['the known name stays', called('Ann'), called('Anna'), 'Ann'],
    ['a later rename wins', called('Ann', 5), called('Anna', 6), 'Anna'],
    ['an earlier rename loses', called('Ann', 7), called('Anna', 6), 'Ann'],
  ])('%s', (_rule, current, incoming, expected) => {
    const merged = mergeParticipantMaps({ 1: current }, { 1: incoming })[1]
    expect([merged?.name, merged?.displayName]).toEqual([expected, expected])
  })

  it('takes a missing picture from either and adds people', () => {
    const merged = mergeParticipantMaps(
      { 1: called('Ann') },
      { 1: { ...called('Ann'), avatar: 'a.png' }, 2: called('Bob') },
    )
    expect(merged).toMatchObject({ 1: { avatar: 'a.png' }, 2: { name: 'Bob' } })
  })

  it('takes a fresh record whole, but for a name that turned into a placeholder', () => {
    const fresh = { ...called('Participant 1'), micMuted: true }
    // The fresh placeholder has time 0 against 4, so the old name stays together with its time,
    // while micMuted comes from the fresh record.
    expect(keepRealParticipantName({ ...called('Ann', 4), micMuted: false }, fresh)).toEqual({
      ...called('Ann', 4),
      micMuted: true,
    })
    // At time 5 the placeholder is newer than the name stamped 4, so it counts as a real change.
    expect(keepRealParticipantName(called('Ann', 4), { ...fresh, nameUpdatedAt: 5 }).name).toBe(
      'Participant 1',
    )
  })
})

describe('the full list of people', () => {
  const current = { 1: { ...called('Me'), participantId: 'me' }, 2: called('Bob') }
  const local = { agoraUid: 1, participantId: 'me', keepUntil: 100 }

  // A list without the own person is taken as incomplete, and nobody is removed on its word. Under
  // uid 9 the own person is still recognized by participantId, so the old entries 1 and 2 both go.
  it.each<[string, Record<string, MeetingParticipant>, number, string[]]>([
    ['drops who has left', { 1: called('Me') }, 200, ['1']],
    ['knows the own person under a new uid', { 9: { ...called('Me'), participantId: 'me' } }, 200, ['9']],
    ['drops nobody when it lacks the own person', { 3: called('Cid') }, 200, ['1', '2', '3']],
    ['drops nobody right after the join either', { 3: called('Cid') }, 50, ['1', '2', '3']],
  ])('%s', (_rule, incoming, now, expected) => {
    expect(Object.keys(mergeParticipantsSync(current, incoming, local, now))).toEqual(expected)
  })
})

// The held name is stamped 4, so a rename at 3 comes too late to count. One at 9 must change both
// the participant and the room's separate hostName.
it.each([
  ['by nobody known', '5', 9, 'Host'],
  ['earlier than the last time', '1', 3, 'Host'],
  ['anew', '1', 9, 'New'],
])('renames the host %s', (_case, uid, at, expected) => {
  const room = { participants: { 1: called('Host', 4) }, hostAgoraUid: '1', hostName: 'Host' }
  const renamed = applyParticipantRename(room, uid, 'New', at)
  expect([renamed.hostName, renamed.participants[1].name]).toEqual([expected, expected])
})

describe('who is who', () => {
  // Whole-number keys are visited first, so 7 and 8 are indexed before "share-7". That record
  // joins uid 7 to account "u-ann", which lets the last one add the name and the host flag to the
  // same person. The null entry must be skipped.
  const people = {
    7: { agoraUid: '7', participantId: 'p-ann', displayName: 'Participant 7' },
    'share-7': { ownerUid: 7, accountUserId: 'u-ann' },
    'u-ann': { id: 'u-ann', name: 'Ann', isHost: true },
    8: { participantId: 'p-bob', participantName: 'Bob' },
    broken: null as unknown as MeetingParticipant,
  }

  it('finds a person by every id that any record ties to them', () => {
    const index = buildParticipantIdentityIndex(people)
    const ann = index.get('p-ann')
    expect(ann).toMatchObject({ displayName: 'Ann', isHost: true, participantId: 'p-ann' })
    // Identity is checked with toBe, because a merge has to point every earlier key at the new
    // record; a key left behind would still yield the placeholder name.
    for (const id of ['7', 'share-7', 'u-ann']) expect(index.get(id)).toBe(ann)
    // Ids are tried in order and unknown ones passed over; the number 8 matches the text key "8".
    expect(findParticipantByIds(index, null, 'nobody', 8)?.displayName).toBe('Bob')
    expect(findParticipantByIds(people, 'p-bob')?.displayName).toBe('Bob')
    expect(findParticipantByIds(people, undefined, '')).toBeNull()
  })

  // Both records share the id "x" and "a" is read first, so the second is the incoming one. The
  // avatar shows which record was spread last and therefore leads. Authority is compared before
  // names and host role, and on a full tie the record already held stays.
  it.each<[string, MeetingParticipant, MeetingParticipant, string]>([
    ['higher authority', { avatar: 'old' }, { identityAuthority: 2, avatar: 'new' }, 'new'],
    [
      'lower authority',
      { identityAuthority: 3, avatar: 'old' },
      { identityAuthority: 2, avatar: 'new' },
      'old',
    ],
    [
      'host record',
      { ...called('Ann'), avatar: 'old' },
      { ...called('A'), role: 'Owner', avatar: 'new' },
      'new',
    ],
    ['equal record', { ...called('Ann'), avatar: 'old' }, { ...called('A'), avatar: 'new' }, 'old'],
  ])('decides by %s', (_rule, first, second, expected) => {
    const index = buildParticipantIdentityIndex({ a: { ...first, id: 'x' }, b: { ...second, id: 'x' } })
    expect(index.get('x')?.avatar).toBe(expected)
  })
})
