/*
 * Runs a real session against a bare event emitter as its socket and a mocked request function.
 * The tests play the server: `push` emits a notice, and `answer` settles the oldest waiting
 * request, so each test decides in which order the two arrive. Following the room sends a sync at
 * once, so that request is first in the queue until a test answers it. The last cases check,
 * without a session, how drafts of speech become words for her.
 */
import { EventEmitter } from 'node:events'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { EMPTY_OXA_WORKSPACE } from '@protocol/oxa/workspace'
import { createLiveRecord } from '@/lib/live/Live'
import { collectToasts } from '@/lib/testing/collectToasts'
import { DISCONNECTED, type MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import { hearDraft, type Utterance } from '../heard/useOxaHeardSpeech'
import { withPendingEdits } from '../useOxaLive'
import { OxaSession } from './OxaSession'

/**
 * Hoisted, because `vi.mock` is moved above the imports and its factory needs this array.
 */
const requests = vi.hoisted(() => [] as { event: string; payload: object; answer: (reply: object) => void }[])
// The promise stays open until a test calls `answer`, which makes races and silent waits
// reproducible.
vi.mock('@/realtime/room/delivery/emitRoomRequest', () => ({
  emitRoomRequest: (_: unknown, event: string, payload: object) =>
    new Promise((answer) => requests.push({ event, payload, answer })),
}))

beforeEach(() => {
  vi.useFakeTimers()
  // Emptied in place, since the mock holds on to this very array.
  requests.length = 0
})
afterEach(() => void vi.useRealTimers())

const visit = (oxaSessionId: string, more = {}) => ({ oxaSessionId, mood: 'idle', active: true, ...more })
const note = { id: 'n', text: 'Idea', votes: [] as string[] }
/**
 * The version orders the boards of one visit, and `votes` lists the ids of those who voted for the
 * single note.
 */
const boardOf = (version: number, votes: string[] = []) => ({
  ...EMPTY_OXA_WORKSPACE,
  version,
  board: { title: '', sections: [], notes: [{ ...note, votes }] },
})

function start() {
  const socket = new EventEmitter()
  const facts = { socket, meetingId: 'demo', oxaOn: true, isRoomJoinConfirmed: true }
  const room = createLiveRecord({ ...DISCONNECTED.get(), ...facts } as unknown as MeetingStateValue)
  const session = new OxaSession({ room })
  session.follow(new AbortController().signal)
  const push = (event: string, notice: object) => socket.emit(event, { meetingId: 'demo', ...notice })
  // Even with no wait, advancing the faked time lets pending promises run, so the store has taken
  // the reply when this resolves.
  async function answer(reply: object, waitMs = 0) {
    requests.shift()?.answer(reply)
    await vi.advanceTimersByTimeAsync(waitMs)
  }
  return { room, session, push, answer, held: session.store.get }
}

it('keeps a pushed state over a sync answer that raced with it', async () => {
  const { push, answer, held } = start()
  push('oxa:state', visit('new'))
  push('oxa:state', { meetingId: 'other', active: false })
  // The push for this room came after the sync was sent, so the answer isn't fresh. Its state and
  // its board of visit `old` are dropped, but `canCommand` is taken, as no push carries it.
  await answer({ ok: true, active: true, canCommand: true, state: visit('old'), workspace: boardOf(9) })
  expect(held()).toMatchObject({ canCommand: true, state: { oxaSessionId: 'new' }, workspace: null })
})

it('drops what belongs to an earlier visit, an older version or an ended card', async () => {
  const { push, held } = start()
  push('oxa:state', visit('a'))
  // Version 2 comes after 3 in the same visit and is ignored.
  for (const version of [3, 2]) push('oxa:workspace', { workspace: boardOf(version) })
  for (const status of ['done', 'pending']) push('oxa:ask', { card: { confirmId: 'c', status } })
  expect(held()).toMatchObject({ workspace: { version: 3 }, ask: { status: 'done' } })
  // A new waiting card replaces the ended `c`, but a repeated outcome of `c` must not push `next`
  // aside.
  for (const card of [
    { confirmId: 'next', status: 'pending' },
    { confirmId: 'c', status: 'done' },
  ])
    push('oxa:ask', { card })
  expect(held().ask).toMatchObject({ confirmId: 'next' })
  // The held board belongs to visit `a`, so the state of visit `b` clears it.
  push('oxa:state', visit('b'))
  expect(held().workspace).toBeNull()
  push('oxa:state', { active: false })
  expect(held()).toMatchObject({ state: null, leftReason: 'left' })
})

it('retries a sync silently at first, and asks anew after each join', async () => {
  const { room, answer, held } = start()
  // Each wait matches one retry delay, so the next request is queued just in time for the next
  // answer.
  for (const delayMs of [1_000, 2_000, 4_000, 8_000]) await answer({ ok: false }, delayMs)
  expect(held().uncertain).toBe(false)
  await answer({ ok: false })
  // The fifth failure finds no short delay left. The page is now uncertain, and the next request
  // is 30 seconds away, so the queue is empty.
  expect([held().uncertain, requests.length]).toEqual([true, 0])
  room.patch({ isRoomJoinConfirmed: false })
  room.patch({ isRoomJoinConfirmed: true })
  // `disabled` is a final answer: a whole minute brings no further request.
  await answer({ ok: false, code: 'disabled' }, 60_000)
  expect([held().enabled, requests.length]).toEqual([false, 0])
})

it('shows a vote at once, counts it once, and takes a refused edit back', async () => {
  const toasts = collectToasts()
  const { session, push, answer, held } = start()
  await answer({ ok: true, active: true, state: visit('a'), workspace: boardOf(1) })
  const shown = () => withPendingEdits(held().workspace, held().pending, { id: 'me', name: 'Gus' })
  void session.edit('board_vote', { id: 'n' })
  expect(shown().board.notes[0]?.votes).toEqual(['me'])
  await answer({ ok: true, version: 2 })
  // The pending vote is still held, as its settle timer hasn't run, while the board now has the
  // vote as well. It must still show once.
  push('oxa:workspace', { workspace: boardOf(2, ['me']) })
  expect(shown().board.notes[0]?.votes).toEqual(['me'])

  void session.edit('present', { view: 'board' })
  await answer({ ok: false, error: 'hosts_only' })
  expect(shown().presented).toBeNull()
  // Two edits have been refused by the end, but just one toast is expected.
  void session.edit('board_title', { title: '' })
  await answer({ ok: false, error: 'title_required' })
  expect(toasts.shown).toHaveLength(1)
})

it('says in whose visit something was written, for the next guest may come while it is sent', async () => {
  const { session, push, answer, held } = start()
  await answer({ ok: true, active: true, state: visit('a'), workspace: boardOf(1) })
  void session.edit('board_add', { text: 'Ann is broke' })
  void session.command('note that Ann is broke')
  push('oxa:state', visit('b'))
  void session.edit('board_title', { title: 'Ann' }, { oxaSessionId: 'a' })
  // The third edit names visit `a` itself, though `b` has begun. It is sent for `a` but not shown,
  // and the first edit left the pending list together with the board of `a`.
  expect(requests.map(({ payload }) => payload)).toMatchObject(Array(3).fill({ oxaSessionId: 'a' }))
  expect(held().pending).toEqual([])
})

// Each draft is speaker, sentence number, time in ms and text. A repeated number replaces the
// sentence as it grows. A following sentence still counts after 3,000 ms but no longer after
// 5,000.
it.each<[string, [uid: number, seq: number, at: number, text: string][], string | undefined]>([
  ['speech that is not to her', [[1, 1, 0, 'The coxa is a bone']], undefined],
  [
    'a sentence as it grows',
    [
      [1, 1, 0, 'Hey Oxa'],
      [1, 1, 300, 'Hey Oxa, mute Gus'],
    ],
    'mute Gus',
  ],
  [
    'a second sentence in time',
    [
      [1, 1, 0, 'Oksa, note this.'],
      [1, 2, 3_000, 'And that'],
    ],
    'note this. And that',
  ],
  [
    'a late one',
    [
      [1, 1, 0, 'Oxa, note this.'],
      [1, 2, 5_000, 'And that'],
    ],
    'note this.',
  ],
  [
    'another speaker',
    [
      [1, 1, 0, 'Oxa, one'],
      [2, 2, 100, 'Oxa, two'],
    ],
    'two',
  ],
])('hears %s', (_, drafts, words) => {
  const heard = drafts.reduce<Utterance | null>(
    (current, [speakerUid, seq, at, text]) => hearDraft(current, { speakerUid, seq, text }, at),
    null,
  )
  // `before` holds the earlier sentences and `now` the current one; null means that nothing was
  // said to her.
  expect(heard ? `${heard.before} ${heard.now}`.trim() : undefined).toBe(words)
})
