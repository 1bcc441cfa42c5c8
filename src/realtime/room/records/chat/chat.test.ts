/*
 * Pins down how chat messages and their reactions are cleaned, merged and kept in a list. The
 * first group covers reactions alone, the second decides between two copies of one message, and
 * the third covers the list with its limit of 500, its privacy rule and its merge with a history.
 * Most cases start from `message`, which builds a plain public message by ann and lets a test
 * override single fields.
 */
import { describe, expect, it } from 'vitest'
import {
  chatHistoryFor,
  mergeChatHistory,
  mergeChatMessage,
  upsertChatMessage,
  type RoomChatMessage,
} from './chatMessages'
import { normalizeChatReactions, toggleChatReaction } from './chatReactions'

const message = (id: string, more: Partial<RoomChatMessage> = {}): RoomChatMessage => ({
  id,
  userId: 'ann',
  channel: 'Everyone',
  message: `text of ${id}`,
  ...more,
})

describe('reactions', () => {
  // User ids become strings, so 1 and '1' are one person, and the empty id is dropped: two users
  // remain and the given count of 1 gives way to 2. Without a user list the count of 5 is kept. An
  // entry without an emoji disappears, and the form that maps an emoji to its users is accepted
  // too.
  it.each([
    [
      [{ emoji: '👍', users: [1, '1', '', 'b'], count: 1 }, { users: ['a'] }, null],
      [{ emoji: '👍', count: 2, users: ['1', 'b'] }],
    ],
    [[{ emoji: '👍', count: 5 }], [{ emoji: '👍', count: 5, users: [] }]],
    [{ '👍': ['a', 'a'], '': ['b'] }, [{ emoji: '👍', count: 1, users: ['a'] }]],
    ['x', []],
  ])('%j', (value, expected) => {
    expect(normalizeChatReactions(value)).toEqual(expected)
  })

  // 'old-ann' stands for ann under an earlier id; the test below passes it as her alias.
  const liked = message('m', { reactions: [{ emoji: '👍', count: 2, users: ['old-ann', 'bob'] }] })

  // The columns are rule, user, action, users afterwards and whether anything changed. No action
  // means toggle. When ann adds again, her alias gives way to 'ann' at the end of the list: the
  // count stays 2, yet the message has changed.
  it.each<[string, string, 'add' | 'remove' | undefined, string[], boolean]>([
    ['takes back what was given under another id', 'ann', undefined, ['bob'], true],
    ['counts a person once', 'ann', 'add', ['bob', 'ann'], true],
    ['has nothing to take back', 'cid', 'remove', ['old-ann', 'bob'], false],
    ['adds somebody new', 'cid', undefined, ['old-ann', 'bob', 'cid'], true],
    ['needs a person', '', undefined, ['old-ann', 'bob'], false],
  ])('%s', (_rule, userId, action, users, changed) => {
    const aliases = userId === 'ann' ? ['old-ann'] : []
    const toggled = toggleChatReaction(liked, '👍', userId, action, aliases)
    expect(toggled.changed).toBe(changed)
    expect(toggled.message.reactions).toEqual([{ emoji: '👍', count: users.length, users }])
  })

  it('leaves no empty reaction behind', () => {
    const last = message('m', { reactions: [{ emoji: '👍', count: 1, users: ['ann'] }] })
    expect(toggleChatReaction(last, '👍', 'ann').message.reactions).toEqual([])
  })
})

describe('two copies of a message', () => {
  // The copy already held, with text at revision 2 and reactions at revision 4. The two numbers
  // are compared separately.
  const edited = message('m', {
    message: 'new',
    edited: true,
    revision: 2,
    reactionRevision: 4,
    reactions: [],
  })

  // The second column is the incoming copy, the third what must hold after the merge. In 'older
  // reactions lose' the text is newer (3 against 2) but the reactions are older (3 against 4), so
  // the empty reactions stay. A delete wins even with revision 1 against 2.
  it.each<[string, Partial<RoomChatMessage>, Partial<RoomChatMessage>]>([
    ['an older text loses', { message: 'old', revision: 1 }, { message: 'new', revision: 2 }],
    [
      'an unedited text of the same revision loses',
      { message: 'old', revision: 2 },
      { message: 'new', edited: true },
    ],
    ['a newer text wins', { message: 'newest', revision: 3 }, { message: 'newest' }],
    [
      'older reactions lose',
      { revision: 3, reactionRevision: 3, reactions: [{ emoji: 'x', count: 1, users: ['a'] }] },
      { reactions: [] },
    ],
    [
      'a delete wins, even a late one',
      { isDeleted: true, revision: 1 },
      { message: '', isDeleted: true, isPinned: false },
    ],
  ])('%s', (_rule, incoming, expected) => {
    expect(mergeChatMessage(edited, message('m', incoming))).toMatchObject(expected)
  })

  // Here the deleted copy is the one held, and even revision 5 does not revive it. The same goes
  // for the quoted message in `replyTo`.
  it('cannot bring a deleted message back, nor a deleted reply', () => {
    const deleted = message('m', { isDeleted: true, message: '', revision: 1, _own: true })
    expect(mergeChatMessage(deleted, message('m', { revision: 5 }))).toMatchObject({
      isDeleted: true,
      message: '',
      _own: true,
    })
    const answer = message('m', { replyTo: { id: 'r', isDeleted: true } })
    expect(mergeChatMessage(answer, message('m', { replyTo: { id: 'r', message: 'gone' } })).replyTo).toEqual(
      { id: 'r', isDeleted: true },
    )
  })

  // `_pending: false` alone proves nothing; only a copy with a `serverTs` clears the failure and
  // its error.
  it('clears the delivery only with the room’s acceptance', () => {
    const failed = message('m', {
      _pending: true,
      _delivery: 'failed',
      _deliveryError: 'x',
      _retryable: true,
    })
    expect(mergeChatMessage(failed, message('m', { _pending: false }))._delivery).toBe('failed')
    expect(mergeChatMessage(failed, message('m', { _pending: false, serverTs: 3 }))).toMatchObject({
      _delivery: null,
      _deliveryError: null,
      _retryable: false,
    })
  })
})

describe('the list', () => {
  // Holds m0 to m499, exactly at the limit, so one more message must push one out.
  const full = Array.from({ length: 500 }, (_, index) => message(`m${index}`))

  // An edit of m0 replaces it in place at index 0. A new message makes 501, so m0 is dropped and
  // m1 comes first.
  it('keeps the newest 500, each once', () => {
    expect(upsertChatMessage(full, message('m0', { message: 'edited', revision: 1 }))[0]?.message).toBe(
      'edited',
    )
    const grown = upsertChatMessage(full, message('next'))
    expect([grown.length, grown[0]?.id, grown.at(-1)?.id]).toEqual([500, 'm1', 'next'])
  })

  // A direct message is seen by its sender and its recipient. Without a participant only the
  // public one is left, and the null entry is skipped.
  it('shows each person only what is theirs to read', () => {
    const messages = {
      a: message('public'),
      b: message('to-ann', { userId: 'bob', recipientId: 'ann', channel: 'dm:bob' }),
      c: message('from-ann', { recipientId: 'bob', channel: 'dm:bob' }),
      d: message('others', { userId: 'bob', recipientId: 'cid', channel: 'dm:bob' }),
      e: null,
    }
    const ids = (participantId: string | null) => chatHistoryFor(messages, participantId).map(({ id }) => id)
    expect(ids('ann')).toEqual(['public', 'to-ann', 'from-ann'])
    expect(ids(null)).toEqual(['public'])
  })

  it('keeps what was not sent through a full history', () => {
    // Three fates: 'gone' is neither pending nor failed and the history lacks it, so it goes;
    // 'failed' is kept at the end; m7 is in the history and takes its confirmed state. With
    // 'failed' included the limit still holds, which leaves room for 499 from the history.
    const shown = [
      message('gone'),
      message('failed', { _delivery: 'failed' }),
      message('m7', { _pending: true }),
    ]
    const history = full.map((entry) => ({ ...entry, serverTs: 1, _pending: false }))
    const merged = mergeChatHistory(shown, history)
    expect(merged).toHaveLength(500)
    expect(merged.at(-1)?.id).toBe('failed')
    expect(merged.find(({ id }) => id === 'm7')?._pending).toBe(false)
    expect(merged.some(({ id }) => id === 'gone')).toBe(false)
  })
})
