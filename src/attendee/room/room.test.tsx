/*
 * Checks the attendee's side of the room without a server: the viewer state fetcher against a fake
 * API, the mirror with hand-made pushes, polls and joins, and the reactions and chat with stub
 * senders. Fake timers run in all tests, so spacing, retry periods and the age of a poll are set
 * by advancing the clock. Afterwards real timers and stubbed globals are restored.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { ViewerJoinAck } from '@protocol/room/viewers'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { createViewerStateFetcher } from './state/fetchViewerState'
import { ViewerMirror } from './state/ViewerMirror'
import { ViewerChat } from './ViewerChat'
import { ViewerReactions } from './ViewerReactions'
import type { ViewerSocket } from './ViewerSocket'

const COMBINED = 'GET /agora/meeting-state/show/viewer-state'
const query = (text = '') => new URLSearchParams(`viewerSessionId=rita${text}`)

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

describe('the viewer state', () => {
  it('is asked for once by all polls of a moment', async () => {
    const sent = fakeApi({ [COMBINED]: () => ({ polls: [1], elements: [2] }) })
    const fetchState = createViewerStateFetcher()
    const answers = await Promise.all([
      fetchState('live-polls', 'show', query()),
      fetchState('active-elements', 'show', query('&types=cta')),
    ])
    // One combined request serves both callers, and each gets only the part it asked for.
    expect(answers.map(({ body }) => body)).toEqual([{ polls: [1] }, { elements: [2] }])
    expect(sent).toHaveLength(1)
    // Three seconds later the shared answer is no longer reused, so a second request goes out.
    vi.advanceTimersByTime(3_000)
    await fetchState('live-polls', 'show', query())
    expect(sent).toHaveLength(2)
  })

  it.each([
    ['Meeting not found', 'viewer-state?viewerSessionId=rita'],
    ['No such route', 'active-elements?viewerSessionId=rita&types=cta'],
  ])('after a 404 "%s" was last asked at %s', async (error, path) => {
    // The error text decides: "Meeting not found" ends with the combined request, while the other
    // 404 leads on to the path of the single part, which the '*' entry answers.
    const sent = fakeApi({ [COMBINED]: () => refusal(404, { error }), '*': () => ({}) })
    await createViewerStateFetcher()('active-elements', 'show', query('&types=cta'))
    expect(sent.at(-1)?.path).toBe(`/agora/meeting-state/show/${path}`)
  })

  it('is not asked for at all while the server is busy', async () => {
    const sent = fakeApi({ [COMBINED]: () => refusal(503, {}, { 'Retry-After': '10' }) })
    const fetchState = createViewerStateFetcher()
    await expect(fetchState('spotlight', 'show', query())).rejects.toThrow('busy')
    // Seven seconds is still within the ten of Retry-After, so the second call must fail without a
    // request of its own.
    vi.advanceTimersByTime(7_000)
    await expect(fetchState('live-polls', 'show', query())).rejects.toThrow('busy')
    expect(sent).toHaveLength(1)
  })

  it('is not set back by a poll that a push has overtaken, and a vote leaves the video alone', () => {
    const mirror = new ViewerMirror()
    const shown = () => mirror.store.get().stages['']?.elements ?? []
    const poll = (votes: number) => ({ id: 'p', type: 'poll', data: { votes } })
    mirror.takePush({ elements: [{ id: 'v', type: 'video', data: {} }], polls: [poll(0)] })
    const [video] = shown()
    const askedAt = performance.now()
    // The clock has to move on, so that the push is 10 ms younger than the poll. The poll's old
    // count of 0 must then lose to the pushed 1.
    vi.advanceTimersByTime(10)
    mirror.takePush({ polls: [poll(1)] })
    mirror.takePolled('polls', [poll(0)], askedAt)
    // Uses toBe because identity is the point: an equal copy of the video would not do.
    expect(shown()[0]).toBe(video)
    expect(shown()[1]).toEqual(poll(1))
  })

  it('keeps the order in which polls and other cards came on stage', () => {
    const mirror = new ViewerMirror()
    const card = (id: string, type: string, _shownAt: number) => ({ id, type, data: {}, _shownAt })
    mirror.takePush({
      elements: [card('offer', 'checkout', 1), card('question', 'qa_question', 3)],
      polls: [card('poll', 'poll', 2)],
    })
    // The poll, shown at 2, lands between the cards shown at 1 and 3, though it came in a separate
    // list.
    expect(mirror.store.get().stages['']?.elements.map(({ id }) => id)).toEqual(['offer', 'poll', 'question'])
  })

  it('takes the layout of the next session, though that has been changed less often', () => {
    const mirror = new ViewerMirror()
    const join = (sessionId: string, layoutId: string, version: number) => {
      mirror.takeJoin({ ok: true, sessionId, stageLayout: { layoutId, version } } as ViewerJoinAck)
      return mirror.store.get().stageLayout.layoutId
    }
    // Within session a, version 2 loses to the held 3, so focus stays. Session b starts afresh, so
    // its version 1 is taken.
    expect([join('a', 'focus', 3), join('a', 'gallery', 2), join('b', 'gallery', 1)]).toEqual([
      'focus',
      'focus',
      'gallery',
    ])
  })
})

describe('reactions', () => {
  it('leave one by one, and no more than three wait', async () => {
    const send = vi.fn<() => Promise<{ ok: boolean }>>(() => Promise.resolve({ ok: true }))
    const reactions = new ViewerReactions(send)
    // The first call leaves the queue at once, the next three wait, and the fifth finds the queue
    // full.
    const outcomes = Array.from({ length: 5 }, () => reactions.send('👍'))
    // Sends happen at 0 and 550 ms so far. The next two follow at 1,100 and 1,650, within the
    // 1,800 ms reached below.
    await vi.advanceTimersByTimeAsync(600)
    expect(send).toHaveBeenCalledTimes(2)
    await vi.advanceTimersByTimeAsync(1_200)
    expect((await Promise.all(outcomes)).map(({ ok }) => ok)).toEqual([true, true, true, true, false])
    // All four are still there, because each burst lasts 3,000 ms.
    expect(reactions.bursts.get()).toHaveLength(4)
  })

  it('fail together when the room does not answer, and none floats', async () => {
    // A null answer fails the first reaction and also settles the waiting one, which is never
    // sent.
    const reactions = new ViewerReactions(() => Promise.resolve(null))
    expect(await Promise.all([reactions.send('👍'), reactions.send('✨')])).toMatchObject([
      { reason: 'no_answer' },
      { reason: 'merged' },
    ])
    expect(reactions.bursts.get()).toEqual([])
  })
})

it('sends what is written to the host to nobody else, until the attendee writes to everyone again', () => {
  // Not connected, yet the messages are listed, since send() adds them before delivery.
  const socket = { on: vi.fn(), off: vi.fn(), emit: vi.fn(), connected: false } as unknown as ViewerSocket
  const chat = new ViewerChat(socket, {
    meetingId: 'show',
    name: 'Rita',
    participantId: () => 'rita',
    sessionId: () => 'evening',
  })
  chat.addressee.set({ id: 'hana', name: 'Hana' })
  chat.send('Size M, please')
  chat.addressee.set(null)
  chat.send('Bravo!')
  expect(chat.messages.get()).toMatchObject([
    { message: 'Size M, please', recipientId: 'hana', channel: 'dm:hana' },
    { message: 'Bravo!', channel: 'Everyone' },
  ])
  // Needs a check of its own, because toMatchObject passes over additional properties.
  expect(chat.messages.get()[1]).not.toHaveProperty('recipientId')
})
