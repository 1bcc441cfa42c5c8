/*
 * Drives the conversation store against a fake API and checks what the user would see, what was
 * sent, and when the page is told to refresh. Answers are built as event streams, so a question
 * runs through the same steps as in the app: ask, wait until no answer is live, then read the
 * thread. The last test calls the step reducer directly, without a store.
 */
import { expect, it, vi } from 'vitest'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { applyOxaStep, OxaConversationStore, type OxaChatProgress } from './OxaConversationStore'

const stream = (...events: object[]) =>
  new Response(events.map((event) => `data: ${JSON.stringify(event)}\n\n`).join(''))
const done = (more: object = {}) =>
  stream({ type: 'done', reply: { role: 'oxa', text: 'Here' }, conversation: { id: 'c1' }, ...more })

/**
 * Wires a store to the given routes. ask sets live before it returns, so settled cannot pass
 * before the answer has ended.
 */
function talk(routes: Parameters<typeof fakeApi>[0]) {
  const sent = fakeApi(routes)
  const onActed = vi.fn()
  const store = new OxaConversationStore(onActed)
  const settled = () => vi.waitFor(() => expect(store.get().live).toBeNull())
  return { store, sent, onActed, settled, said: () => store.get().thread.messages.map(({ text }) => text) }
}

it('offers a second try only where it can help, and never shows the question twice', async () => {
  const answers = [
    stream({ type: 'error', message: 'Oops' }),
    done(),
    refusal(429, { message: 'Enough', code: 'limit' }),
  ]
  const { store, sent, settled, said } = talk({ 'POST /oxa/chat': () => answers.shift() ?? null })
  // Blank text is refused, the first question starts an answer, and the third call is refused
  // because that answer is still running.
  expect([store.ask('  '), store.ask('Leads?'), store.ask('And?')]).toEqual([false, true, false])
  await settled()
  store.retry(store.get().thread.messages.at(-1)?.retry ?? '')
  await settled()
  store.ask('More?')
  await settled()
  // The server may have answered the first try, so the second one says that it is the same question.
  const [first, second, third] = sent.map(({ body }) => (body as { questionId: string }).questionId)
  expect([second === first, third === first]).toEqual([true, false])
  // The failed "Oops" turn is gone and "Leads?" stands once, because retry cuts both turns before
  // asking again.
  expect(said()).toEqual(['Leads?', 'Here', 'More?', 'Enough'])
  expect(store.get().thread.messages.at(-1)?.retry).toBeNull()
  expect(sent.at(-1)?.body).toMatchObject({ conversationId: 'c1' })
})

it('hangs up at a stop and at a new thread, and takes nothing of what still arrives', async () => {
  const { store, sent, said } = talk({
    'POST /oxa/chat': () => done(),
    'GET /oxa/conversations/gone': () => refusal(404),
  })
  store.ask('One')
  store.stop()
  expect(said()).toEqual(['One', 'Stopped.'])
  store.ask('Two')
  await store.resume('gone')
  // stop aborts the first request, and resume aborts the second by starting its own work.
  expect(sent.slice(0, 2).map(({ signal }) => signal?.aborted)).toEqual([true, true])
  const [first, second] = sent.map(({ body }) => body as Record<string, string>)
  // The stop came before any conversation id was known, so the earlier question's id is the link
  // between the two.
  expect(second?.earlierQuestionId, 'both are one chat').toBe(first?.questionId)
  expect([store.get().thread.id, said()]).toEqual([null, ["I can't find that chat."]])
})

it.each([
  [{ ok: true, reply: { role: 'oxa', text: 'Created.' } }, 'Created.', 1],
  [{ ok: false }, 'That request has expired.', 0],
])('ends a go-ahead with what the server says of it (%#)', async (data, last, refreshes) => {
  const { store, onActed, settled, said } = talk({
    'POST /oxa/chat': () => done({ pendingAction: { id: 'a1' } }),
    'POST /oxa/conversations/c1/confirm': () => ({ data }),
  })
  store.ask('Create a room')
  await settled()
  await store.decide('a1', 'confirm')
  expect([store.get().thread.pending, said().at(-1)]).toEqual([null, last])
  // The chat reply itself lists no steps and causes no refresh, so the count comes from the
  // decision alone.
  expect(onActed).toHaveBeenCalledTimes(refreshes)
})

it('keeps the six latest steps, all but the newest done', () => {
  const start: OxaChatProgress = { steps: [], thinking: true }
  const { steps } = ['1', '2', '3', '4', '5', '6', '7'].reduce(
    (all, text) => applyOxaStep(all, { type: 'step', text }),
    start,
  )
  // The ellipsis marks the step that is still open: of seven steps the first drops out and 7 stays
  // unfinished.
  expect(steps.map(({ text, done: isDone }) => (isDone ? text : `${text}…`)).join(' ')).toBe('2 3 4 5 6 7…')
})
