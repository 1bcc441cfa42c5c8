/*
 * Runs the real chat and session calls against a stubbed global `fetch`. Each test installs its
 * response first, through `answerWith` or through `stream`, which wraps it, and then makes the
 * call. The stub is removed after each test, so no response leaks into the next one.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { getOxaSession, listOxaSessions, streamOxaChat } from './oxaApi'

afterEach(() => vi.unstubAllGlobals())

function answerWith(body: BodyInit, status = 200) {
  const fetched = vi.fn(async (_address: string) => new Response(body, { status }))
  vi.stubGlobal('fetch', fetched)
  return fetched
}

/** The text as a stream, in pieces of `size` bytes. */
function stream(text: string, size: number) {
  const bytes = new TextEncoder().encode(text)
  answerWith(
    new ReadableStream({
      start(controller) {
        // Cuts by bytes, not characters: at size 1 the "á" and the emoji fall apart into several
        // chunks, and the reader must join them before it decodes.
        for (let at = 0; at < bytes.length; at += size) controller.enqueue(bytes.slice(at, at + size))
        controller.close()
      },
    }),
  )
}

const STEP = 'data: {"type":"step",\ndata: "text":"Olá 🎉"}\n\n'
const DONE = 'data: {"type":"done"}\n\n'

test.each([1, 1000])('steps and the answer are read from pieces of %i bytes, past junk', async (size) => {
  stream(`: hello\n\n${STEP}data: [DONE]\n\ndata: null\n\ndata: {\n\n${DONE}`, size)
  const onStep = vi.fn()
  expect(await streamOxaChat({ message: 'Hi', onStep })).toEqual({ type: 'done' })
  expect(onStep.mock.calls).toEqual([[{ type: 'step', text: 'Olá 🎉' }]])
})

// The trimmed "done" lacks the blank line that ends an event, so it never counts. In the last row
// the error wins, although a "done" follows it.
test.each([
  [STEP, 'dropped'],
  [DONE.trim(), 'dropped'],
  [`data: {"type":"error","code":"limit"}\n\n${DONE}`, 'limit'],
])('the stream %j fails as %s', async (text, code) => {
  stream(text, 1000)
  await expect(streamOxaChat({ message: 'Hi' })).rejects.toMatchObject({ code })
})

test('refusals carry status and code, and ids stay one path segment', async () => {
  answerWith('{"message":"Off","code":"OXA_OFF"}', 403)
  await expect(streamOxaChat({ message: 'Hi' })).rejects.toMatchObject({
    message: 'Off',
    code: 'OXA_OFF',
    status: 403,
  })
  const fetched = answerWith('<html>', 500)
  await expect(getOxaSession('a/b?')).rejects.toMatchObject({
    message: 'Oxa request failed (500)',
    code: undefined,
  })
  await expect(listOxaSessions({ meetingId: 'm' })).rejects.toThrow()
  expect(fetched.mock.calls.map(([address]) => address.split('/oxa')[1])).toEqual([
    '/sessions/a%2Fb%3F',
    '/sessions?meetingId=m',
  ])
})
