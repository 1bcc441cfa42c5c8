/*
 * Drives the stage of a test studio and checks which elements a person sees, and whether they are
 * live for the room or only staged as a private preview. Tests typically call start, act on the
 * stage or patch the room, and compare the result. Patching the room takes the place of news from
 * the server, and the fake emit functions give the server's answers. Library access, library
 * reloads and the shared prompter are covered too.
 */
import { EventEmitter } from 'node:events'
import { render } from '@testing-library/react'
import { expect, it, onTestFinished, vi } from 'vitest'
import type { StageElement } from '@protocol/room/records'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { fakeApi } from '@/lib/testing/fakeApi'
import { EMPTY_SNAPSHOT } from '@/realtime/room/client/state/RoomState'
import type { PressOutcome } from '@/realtime/room/delivery/sendPressWithDelivery'
import { putStageElement } from '@/realtime/room/records/elements/stageElements'
import { readStudioRoom } from '../gate/lookups/lookUpRoom'
import { StudioContext } from '../state/useStudio'
import { createTestStudio } from '../testing/createTestStudio'
import ElementsService from './ElementsService'
import { followSharedPrompter } from './followSharedPrompter'
import { stageElementsOf } from './StageElements'
import { libraryOf } from './studioLibrary'
import { describeStage } from './studioStage'

// Lets a test give the host's answer to a question; without one the mock returns undefined, which
// counts as a no.
vi.mock('@/lib/dialogs/confirmDialog', () => ({ confirmDialog: vi.fn<() => Promise<boolean>>() }))

const video = (id: string, data = {}) => ({ id, type: 'video', data })

/**
 * Sets up a host whose additions succeed, unless a test asks for a guest or for another answer.
 */
function start(as: 'host' | 'guest' = 'host', answer: PressOutcome = { ok: true }) {
  // Plays the server: a successful addition lands in activeElements, a refused one leaves the room
  // as it was. It may use room, declared further down, because it runs only once a test calls it.
  const emitElementAdd = vi.fn(async (element: StageElement) => {
    if (answer.ok) room.patch({ activeElements: putStageElement(room.get().activeElements, element) })
    return answer
  })
  const { studio, room } = createTestStudio({ as, room: { emitElementAdd } })
  const stage = stageElementsOf(studio)
  // Reads the stage anew on each call and shortens every element to its id and state, such as 'a
  // staged'.
  const shown = () =>
    stage.get().map(({ element, isStaged }) => `${element.id} ${isStaged ? 'staged' : 'live'}`)
  return { studio, stage, room, shown, emitElementAdd }
}

it('keeps a preview private until it goes live, and lets none cover a live element', () => {
  const { stage, shown, emitElementAdd } = start()
  stage.activateElement(video('a'), { broadcast: false })
  // The empty list of calls shows that a preview sends nothing to the room.
  expect([shown(), emitElementAdd.mock.calls]).toEqual([['a staged'], []])
  stage.goLive(video('a'))
  // Another video, so it competes with the live one: the preview is refused and the list stays at
  // 'a live'.
  stage.activateElement(video('b'), { broadcast: false })
  expect(shown()).toEqual(['a live'])
})

it('draws prizes also for guests who were made co-host, but not for hosts', () => {
  const { studio, room } = start()
  // Maps participants to accounts: 'me' is the host, 'ada' has an account, 'gus' and 'ida' are
  // guests without one.
  const people = { me: 'hana', ada: 'ada', gus: null, ida: null }
  const participants = Object.entries(people).map(([participantId, accountUserId]) => [
    participantId,
    { participantId, accountUserId, name: participantId, isHost: participantId === 'me' },
  ])
  const snapshot = { ...EMPTY_SNAPSHOT, participants: Object.fromEntries(participants) }
  // Both are co-hosts, yet only 'ada' is missing from the audience below. 'gus' has no account and
  // can still win, like 'ida'.
  room.patch({ snapshot, cohostIds: ['ada', 'gus'] })
  const { actions } = describeStage(studio, { view: 'host', isPlaybackAuthority: true })
  expect(actions.listAudience?.()).toEqual(['gus', 'ida'])
})

it('leaves the prompter open when a scene changes the stage', () => {
  const { stage, shown } = start()
  for (const type of ['prompter', 'poll'])
    stage.activateElement({ id: type, type, data: {} }, { broadcast: false })
  // An empty list asks for an empty stage; the poll goes and the prompter stays.
  stage.showOnly([])
  expect(shown()).toEqual(['prompter staged'])
})

it('leaves the prompter open, and no other preview, when its host goes to another stage', () => {
  const { stage, shown } = start()
  for (const type of ['prompter', 'poll'])
    stage.activateElement({ id: type, type, data: {} }, { broadcast: false })
  // This is what ElementsOnStage runs when the stage scope changes or the component goes away.
  stage.dropPreviews()
  expect(shown()).toEqual(['prompter staged'])
})

it.each([
  ['the next client', 'Ida', false, []],
  ['the next client, when its host says so', 'Ida', true, ['nda live']],
  ['its signer', 'Gus', false, ['nda live']],
])('shows a signed contract to %s', async (_, name, isConfirmed, expected) => {
  // The answer is prepared in each row, also for 'Gus', where it is a no. That the contract goes
  // live all the same shows that its signer is let through without the host's consent.
  vi.mocked(confirmDialog).mockResolvedValueOnce(isConfirmed)
  // Drops an answer that was prepared but not used, which would otherwise reach the next test.
  onTestFinished(() => void vi.mocked(confirmDialog).mockReset())
  const { stage, room, shown } = start()
  const participants = { 7: { participantId: 'p', name } }
  room.patch({ snapshot: { ...EMPTY_SNAPSHOT, participants: participants as never } })
  // The user_id belongs to no participant in the room, so only the name can tell that Gus is the
  // signer.
  const signatures = [{ party: 'participant', user_id: 'earlier', user_name: 'Gus' }]
  await stage.activateAndConfirm({ id: 'nda', type: 'contract', data: { signatures } })
  expect(shown()).toEqual(expected)
})

it.each([
  ['no price', 0, [], []],
  ['no price, when its host says so', 0, ['c live'], [true]],
  ['a price', 9, ['c live'], []],
])('shows a drafted checkout with %s', async (_, price, expected, answers) => {
  // With no price and no answer the mock gives undefined, and the checkout stays hidden. With a
  // price of 9 it goes live without any answer, so no consent is needed.
  for (const answer of answers) vi.mocked(confirmDialog).mockResolvedValueOnce(answer)
  onTestFinished(() => void vi.mocked(confirmDialog).mockReset())
  const { stage, shown } = start()
  const data = { wendro_prompt: 'sell my masterclass', products: [{ name: 'Masterclass', price }] }
  await stage.activateAndConfirm({ id: 'c', type: 'checkout', data })
  expect(shown()).toEqual(expected)
})

it("keeps the host's preview while a co-host shows another element of its kind", async () => {
  const { stage, room, shown } = start()
  stage.activateElement(video('mine'), { broadcast: false })
  // Neither addition shows up in the list: the host's own preview holds the place for videos, and
  // the question is not among the stage's elements.
  room.patch({ activeElements: [video('theirs'), { id: 'q', type: 'qa_question', data: {} }] })
  expect(shown()).toEqual(['mine staged'])
  // Takes away only the preview; the co-host's video is still active in the room and comes into
  // view.
  expect(await stage.deactivateElement(video('mine'))).toBe('removed')
  expect(shown()).toEqual(['theirs live'])
})

// After a plain failure the element stays with the host as a preview. A refusal as
// 'not_presenter', or an answer marked as superseded, removes it altogether.
it.each([
  [{ ok: false }, ['a staged']],
  [{ ok: false, reason: 'not_presenter' }, []],
  [{ ok: false, superseded: true }, []],
] as const)('after the answer %j the stage shows %j', async (answer, expected) => {
  const { stage, shown, emitElementAdd } = start('host', answer)
  stage.activateElement(video('a'))
  // activateElement is not awaited above, so the test waits for the answer of the emit before it
  // looks at the stage.
  await emitElementAdd.mock.results[0]?.value
  expect(shown()).toEqual(expected)
})

it('sends an edit with the start and the runtime of the live copy', () => {
  const { stage, room } = start()
  // Only the live copy knows the start and the runtime; the edit below has neither, as a record
  // from the library would.
  const running = { design: { v: 2, startedAt: 5 }, _timerRuntime: { status: 'running' } }
  room.patch({ activeElements: [{ id: 't', type: 'timer', data: { ...running, label: 'Old' } }] })
  stage.showEdit({ id: 't', type: 'timer', data: { design: { v: 2 }, label: 'New' } })
  // The label comes from the edit, while startedAt 5 and the running state are carried over from
  // the live copy.
  expect(room.get().activeElements[0]?.data).toEqual({ ...running, label: 'New' })
})

it.each([
  ['leaves a moved timer there when another thing changes', { position: 'center', label: 'New' }, 'top_left'],
  ['moves it when the position changes', { position: 'bottom_left' }, null],
])('an edit %s', (_, edit, movedTo) => {
  const { stage, room } = start()
  // The live timer was set to 'center' and then moved to 'top_left'. While the edit keeps
  // 'center', that move survives; with 'bottom_left' it is reset to null. The edit's own
  // 'top_right' is ignored in both rows.
  const shown = { id: 't', type: 'timer', data: { position: 'center', _timerPosition: 'top_left' } }
  room.patch({ activeElements: [shown] })
  // Older library records contain a position that was chosen on stage.
  stage.showEdit({ ...shown, data: { ...edit, _timerPosition: 'top_right' } })
  expect(room.get().activeElements[0]?.data).toEqual({ ...edit, _timerPosition: movedTo })
})

// The edit raises the duration from 300 to 420 seconds, and the 120 extra are added to what is
// left: 300 becomes 420 for a running countdown, 20 becomes 140 for a paused one. An idle one has
// no remaining time to adjust.
it.each([
  [{ status: 'running', serverStartTime: 7, baseRemaining: 300 }, { baseRemaining: 420 }],
  [{ status: 'paused', remaining: 20 }, { remaining: 140 }],
  [{ status: 'idle' }, {}],
])('two more minutes for a countdown that is %o', (run, expected) => {
  const { stage, room } = start()
  const timer = { id: 't', type: 'timer', data: { durationSeconds: 300, _timerRuntime: run } }
  room.patch({ activeElements: [timer] })
  // Carries the new duration and no runtime, so the expected runtime can only stem from the live
  // copy.
  stage.showEdit({ ...timer, data: { durationSeconds: 420 } })
  expect(room.get().activeElements[0]?.data._timerRuntime).toEqual({ ...run, ...expected })
})

it.each([
  ['a colleague', true, 'editor'],
  ['a co-host from another workspace', false, 'reader'],
])('gives %s (of the team: %s) the library as its %s', (_, isOfTeam, access) => {
  // The role is cohost in both rows; isOfTeam alone decides between editor and reader.
  const room = readStudioRoom('demo', { role: 'cohost', isOfTeam })
  const { studio } = createTestStudio({ as: 'host', entry: { room } })
  expect(libraryOf(studio).store.source.access).toBe(access)
})

it('reads the library again, once, when colleagues have changed it', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  let name = 'Old price'
  // The answer reads name at the time of the request, so a later request returns the changed
  // value.
  const sent = fakeApi({
    'GET /element/all-elements': () => ({ folders: [{ system: true, elements: [{ id: 'a', name }] }] }),
  })
  const { studio, room } = start()
  const socket = new EventEmitter()
  room.patch({ socket: socket as never })
  const { store } = libraryOf(studio)
  // A change reported this early costs no additional request: only one has been sent by the time
  // the library is loaded.
  socket.emit('library:changed')
  await store.loaded()
  name = 'New price'
  // Three reports in a row have to end in a single reload, which makes 2 requests in all.
  for (let change = 0; change < 3; change += 1) socket.emit('library:changed')
  // Moves the fake clock far enough for the delayed reload to be sent and answered.
  await vi.advanceTimersByTimeAsync(1_000)
  expect([store.get().elements[0]?.name, sent.length]).toEqual(['New price', 2])
})

it('lets a guest change nothing for the room', async () => {
  const { stage, room, emitElementAdd } = start('guest')
  room.patch({ activeElements: [video('a')] })
  stage.activateElement({ id: 'p', type: 'poll' })
  // The video is live for the room, and a guest may not remove it; the answer is 'failed'.
  expect(await stage.deactivateElement(video('a'))).toBe('failed')
  expect(emitElementAdd).not.toHaveBeenCalled()
})

it("takes a talking point off everybody's stage when its time is up, and leaves a preview to its host", async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { studio, stage, room, shown } = start()
  room.patch({
    // Plays the server's part: it empties the stage and answers 'removed', which the service takes
    // as success.
    emitElementRemove: async () => {
      room.patch({ activeElements: [] })
      return 'removed'
    },
  })
  // Starts the service that watches the stage, so it has to come before the talking point is
  // shown.
  render(<ElementsService />, {
    wrapper: ({ children }) => <StudioContext value={studio}>{children}</StudioContext>,
  })
  const point = { id: 'p', type: 'talking_point', data: { design: { v: 2 }, auto_hide_ms: 5000 } }
  stage.activateElement(point, { broadcast: false })
  // Four times the 5000 ms of auto_hide_ms, and the preview is still there.
  await vi.advanceTimersByTimeAsync(20_000)
  expect(shown()).toEqual(['p staged'])
  stage.goLive(point)
  // The time counts from going live and not from the preview: after 4 seconds the point still
  // shows, after 6 it is gone.
  await vi.advanceTimersByTimeAsync(4000)
  expect(shown()).toEqual(['p live'])
  await vi.advanceTimersByTimeAsync(2000)
  expect(shown()).toEqual([])
})

it.each([
  ['who opened it', 'me', 'everybody'],
  ['a co-host', 'Hana', 'themselves alone'],
  ['a co-host, once the one who opened it has left,', 'gone', 'everybody'],
])('%s (%s) closes a prompter for %s', async (_, openedBy, closedFor) => {
  const emitPrompterSync = vi.fn(async () => ({ ok: true }))
  const { studio, room } = createTestStudio({ as: 'host', room: { emitPrompterSync } })
  // The person under test is 'me' and 'Hana' is the co-host; 'gone' matches nobody here, like
  // somebody who has left.
  const participants = { 1: { participantId: 'me' }, 2: { participantId: 'Hana' } }
  const sharedPrompter = { id: 'p', name: 'Opening', content: 'Welcome', openedBy }
  room.patch({ snapshot: { ...EMPTY_SNAPSHOT, participants: participants as never }, sharedPrompter })
  const stage = stageElementsOf(studio)
  stage.showSharedPrompter(sharedPrompter)
  await stage.deactivateElement({ id: 'p', type: 'prompter' })
  expect(stage.get()).toEqual([])
  // Closing for everybody sends null once. Closing for oneself sends nothing, and the prompter
  // leaves only this person's stage.
  expect(emitPrompterSync.mock.calls).toEqual(closedFor === 'everybody' ? [[null]] : [])
})

it.each([
  ['asks for the shared prompter again', 'demo-1', 2],
  ['keeps a prompter that was opened in an earlier session', 'demo-2', 1],
])('%s when the connection is back', (_, liveSessionId, requests) => {
  const emitPrompterRequest = vi.fn()
  const { studio, room } = createTestStudio({ as: 'host', room: { emitPrompterRequest } })
  // Called directly instead of through the service, with a signal that is never aborted, so it
  // keeps following to the end of the test.
  followSharedPrompter(studio, new AbortController().signal)
  room.patch({ sharedPrompter: { id: 'p' } })
  room.patch({ liveSessionId })
  // The connection drops and comes back; the return to false is the moment at which a further
  // request may go out.
  for (const isReconnecting of [true, false]) room.patch({ isReconnecting })
  // The count includes the first request: 2 means the prompter was asked for again, 1 means it was
  // not.
  expect(emitPrompterRequest).toHaveBeenCalledTimes(requests)
})
