/*
 * Tests the chat object without a screen, from the question sent to the conversation that results.
 * The fake API answers with a stream, either held open so that a test can act before the answer
 * ends, or given whole. What is checked is the state after send has settled, and in the last test
 * the body of the request.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { fakeApi } from '@/lib/testing/fakeApi'
import { PellixChat } from './pellixChat'

afterEach(() => vi.unstubAllGlobals())

/**
 * One event as the stream carries it. The newline at the end is what completes it.
 */
const line = (event: object) => `data: ${JSON.stringify(event)}\n`

/** A chat whose next answer is written by the test, byte by byte if it likes. */
function askAndHold() {
  // What goes into the writable side comes out of the response body, so the question is asked
  // first and answered when the test chooses.
  const { readable, writable } = new TransformStream<Uint8Array, Uint8Array>()
  const writer = writable.getWriter()
  fakeApi({ 'POST /admin/platform/chat': () => new Response(readable) })
  const chat = new PellixChat()
  const answered = chat.send('How are we?')
  async function finishWith(lines: string) {
    // Single bytes split "è" and the emoji in the middle of a character. The writes are not
    // awaited, as nothing may be reading yet, and their rejections are ignored because a failed
    // answer can end the reading early.
    for (const byte of new TextEncoder().encode(lines)) writer.write(Uint8Array.of(byte)).catch(() => {})
    writer.close().catch(() => {})
    await answered
  }
  return { chat, finishWith }
}

// Comments, empty data and [DONE] are passed over, and text after [DONE] still counts. The line
// without a space after "data:" is no event either, or its error would reject. " lost" has no
// newline, so it is dropped.
it('puts an answer together however it is cut, and drops a last line without its end', async () => {
  const { chat, finishWith } = askAndHold()
  await finishWith(
    [
      line({ type: 'conversation_id', id: 'c1' }),
      line({ type: 'tool_call', id: 's1', name: 'costs' }),
      line({ type: 'tool_result', id: 's1', isError: true }),
      ': a comment\n\ndata: \ndata:{"type":"error"}\n',
      line({ type: 'content', content: 'Très ' }),
      'data: [DONE]\n',
      line({ type: 'content', content: 'bien 🎉' }),
      line({ type: 'content', content: ' lost' }).trimEnd(),
    ].join(''),
  )
  expect(chat.conversation.get()).toMatchObject({
    id: 'c1',
    isBusy: false,
    messages: [
      { role: 'user' },
      { content: 'Très bien 🎉', toolCalls: [{ name: 'costs', status: 'error' }] },
    ],
  })
})

it('puts a failure in the place of the text that came before it', async () => {
  const { chat, finishWith } = askAndHold()
  const lines = line({ type: 'content', content: 'So far' }) + line({ type: 'error', error: 'Overloaded' })
  await expect(finishWith(lines)).rejects.toThrow('Overloaded')
  // The empty object matches the question. "So far" is gone from the answer, not joined to the
  // failure.
  expect(chat.conversation.get()).toMatchObject({ isBusy: false, messages: [{}, { content: 'Overloaded' }] })
})

// The late events must change nothing, neither the id nor the messages, and the end of the old
// answer must not touch the new conversation's busy state.
it('keeps a running answer out of the conversation that was started meanwhile', async () => {
  const { chat, finishWith } = askAndHold()
  chat.startNew()
  await finishWith(line({ type: 'conversation_id', id: 'old' }) + line({ type: 'content', content: 'Late' }))
  expect(chat.conversation.get()).toEqual({ id: null, messages: [], isBusy: false })
})

it('sends what was said before with each question', async () => {
  const answer = line({ type: 'conversation_id', id: 'c1' }) + line({ type: 'content', content: 'Maria.' })
  const sent = fakeApi({ 'POST /admin/platform/chat': () => new Response(answer) })
  const chat = new PellixChat()
  await chat.send('Who is new?')
  await chat.send('And her rooms?')
  // The local ids of messages are left out of the request, and the conversation id is the one the
  // first answer brought.
  expect(sent[1]?.body).toEqual({
    conversationId: 'c1',
    messages: [
      { role: 'user', content: 'Who is new?' },
      { role: 'assistant', content: 'Maria.' },
      { role: 'user', content: 'And her rooms?' },
    ],
  })
})
