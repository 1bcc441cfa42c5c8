/*
 * Checks `integrationsApi.Core` against a fake API: model answers, mails, uploads and virtual
 * backgrounds, along with the error texts and the rule for retrying an upload. `fakeApiAnswer`
 * sets what the next requests get, and the list it returns shows what was sent. A token is stored
 * before each test, because an upload without a session is refused.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import { isRetryableUploadError, uploadTimeoutMs } from '@/lib/api/integrations/uploads'
import { serverMessage } from '@/lib/api/integrations/virtualBackgrounds'
import { integrationsApi } from '@/lib/api/resources/integrationsApi'
import { clearAuthStore, setAuthToken } from '@/lib/session/tokenStore'
import { fakeApiAnswer, refusal } from '@/lib/testing/fakeApi'

const { Core } = integrationsApi
const file = new File(['slides'], 'slides.pdf')

beforeEach(() => {
  setAuthToken('token')
  // Vitest runs a function returned from `beforeEach` after the test, so no token carries over
  // into the next one.
  return clearAuthStore
})

describe('InvokeLLM', () => {
  // The request names a schema, so the promise resolves to the parsed value itself and not to a
  // record with `text`.
  const ask = (answer: object) => {
    fakeApiAnswer(answer)
    return Core.InvokeLLM({ prompt: 'Plan it', response_json_schema: { type: 'object' } })
  }

  // The row with brackets guards the order of the attempts: the whole response is valid JSON, and
  // looking for brackets first would give [1] instead of the string. In the last row `parsed` wins
  // over a response that cannot be read.
  it.each([
    ['plain JSON', { response: '{"title":"A"}' }, { title: 'A' }],
    [
      'JSON in a code block',
      { response: 'Sure!\n```json\n{"title":"A"}\n```\nAnything else?' },
      { title: 'A' },
    ],
    ['JSON in a sentence', { text: 'Here it is: [1, 2]. Enjoy.' }, [1, 2]],
    ['a text with brackets in it', { response: '"see [1]"' }, 'see [1]'],
    ["the server's own reading", { response: 'oops {', parsed: { title: 'A' } }, { title: 'A' }],
  ])('reads %s', async (_name, answer, expected) => {
    await expect(ask(answer)).resolves.toEqual(expected)
  })

  // The first response is broken JSON too, but `truncated` must decide the message, since a
  // shorter request can help there. In the last row "no" supplies both the length of 2 and the
  // quoted start.
  it.each([
    [
      { response: '{"a":', truncated: true },
      'AI response was too long and got cut off. Try a simpler request.',
    ],
    [{ empty: true }, 'AI returned an empty response. The request may have been blocked. Please try again.'],
    [{ success: true }, 'AI returned an invalid response. Please try again.'],
    [
      { response: 'no', parse_error: true, parse_error_message: 'bad' },
      'AI returned an invalid response (parsing failed, error: bad, response length: 2 chars, starts with: no...). Please try again.',
    ],
  ])('says what went wrong with %j', async (answer, message) => {
    await expect(ask(answer)).rejects.toThrow(message)
  })
})

describe('SendEmail', () => {
  const send = async (email: object) => {
    const sent = fakeApiAnswer({ success: true })
    await Core.SendEmail({ to: 'ada@example.com', subject: 'Hello', ...email })
    return sent[0]?.body as { text: string; html: string }
  }

  // The text form stays exactly as written. In the html form the special characters are escaped,
  // and the line break is kept with a break element before it.
  it("sends a plain body in both forms, and nobody's name as markup", async () => {
    const { text, html } = await send({ body: 'Hi <img src=x onerror="alert(1)">\nBye & thanks' })
    expect(text).toBe('Hi <img src=x onerror="alert(1)">\nBye & thanks')
    expect(html).toBe('Hi &lt;img src=x onerror=&quot;alert(1)&quot;&gt;<br>\nBye &amp; thanks')
  })

  it('leaves a mail alone that has its own text', async () => {
    expect(await send({ body: 'ignored', text: 'Hi', html: '<b>Hi</b>' })).toMatchObject({
      text: 'Hi',
      html: '<b>Hi</b>',
    })
  })
})

describe('UploadFile', () => {
  it('sends the file with the session and finds its address', async () => {
    const sent = fakeApiAnswer({ fileUrl: '/files/1.pdf', converted: true })
    await expect(Core.UploadFile({ file })).resolves.toMatchObject({
      file_url: '/files/1.pdf',
      converted: true,
    })
    expect(sent[0]?.headers.get('Authorization')).toBe('Bearer token')
    // Comparing the whole mapped list also proves that exactly one request went out.
    expect(sent.map(({ body }) => (body as FormData).get('file'))).toEqual([expect.any(File)])
  })

  // The first two rows add 52 seconds for 5 MiB to a base of 210. At that pace 100 MiB would get
  // 1250 seconds, so the 600 of the last row shows that the growth is capped.
  it.each([
    [0, 210],
    [5 * 1024 * 1024, 262],
    [100 * 1024 * 1024, 600],
  ])('gives %i bytes %i seconds', (size, seconds) => {
    expect(uploadTimeoutMs(size)).toBe(seconds * 1000)
  })

  it('tells a cancelled upload from a broken one', async () => {
    const controller = new AbortController()
    // Aborts while the request is under way and fails with the signal's own reason, as a real
    // `fetch` would.
    fakeApiAnswer(async ({ signal }) => {
      controller.abort()
      throw signal?.reason
    })
    await expect(Core.UploadFile({ file, signal: controller.signal })).rejects.toThrow(
      'Upload timed out or was cancelled. Please try again.',
    )
    // Here no signal is aborted, so the same call must report an unreachable server instead of a
    // cancellation.
    fakeApiAnswer(() => Promise.reject(new TypeError('Failed to fetch')))
    await expect(Core.UploadFile({ file })).rejects.toThrow(
      "Couldn't reach the server. Check your connection.",
    )
  })

  it('asks for a sign-in without a session, and sends nothing', async () => {
    // Takes back the token that `beforeEach` stored. The empty list below then proves that the
    // refusal comes before any request.
    clearAuthStore()
    const sent = fakeApiAnswer({})
    await expect(Core.UploadFile({ file })).rejects.toThrow('sign in')
    expect(sent).toEqual([])
  })

  // The 429 and 413 rows must not be retried. A 503, a status of 0 and failures that carry no
  // status, even undefined, may be.
  it.each([
    [{ status: 429 }, false],
    [{ status: 413 }, false],
    [{ status: 503 }, true],
    [{ status: 0 }, true],
    [new Error('lost'), true],
    [undefined, true],
  ])('may try again after %o: %s', (error, isRetryable) => {
    expect(isRetryableUploadError(error)).toBe(isRetryable)
  })
})

describe('virtual backgrounds', () => {
  // The drawn record brings nothing but `_id`. Its `id` is copied from there and its `url` from
  // the `image_url` that stands beside `data`.
  it('fills in what a drawn background lacks', async () => {
    fakeApiAnswer({ data: { _id: 'b1' }, image_url: '/files/b.png' })
    await expect(Core.GenerateBackground({ prompt: 'sea' })).resolves.toMatchObject({
      image_url: '/files/b.png',
      background: { id: 'b1', _id: 'b1', url: '/files/b.png', isCustom: true, isAI: true },
    })
  })

  // The first message is shown, trimmed. The second answer also says `success: false`, but comes
  // with a 500 and no code; the third lacks both fields. For these two the result is empty, so the
  // caller needs words of its own.
  it.each([
    [413, { success: false, message: ' Too large ', code: 'TOO_LARGE' }, 'Too large'],
    [500, { success: false, message: 'stack trace' }, ''],
    [400, { message: 'not ours' }, ''],
  ])('says of a refusal with %i only what may be shown', async (status, body, shown) => {
    fakeApiAnswer(refusal(status, body))
    // Turns the rejection into a value, so that its status and its message can be checked on the
    // same error.
    const error = await Core.UploadVirtualBackground({ file, roomId: 'demo' }).catch(
      (reason: unknown) => reason,
    )
    expect(error).toMatchObject({ status })
    expect(serverMessage(error)).toBe(shown)
  })
})

// Without a schema the answer is not parsed: `response` comes back as `text`, and the other fields
// stay beside it.
it('keeps the words of the model beside its text', async () => {
  fakeApiAnswer({ response: 'Hello', model: 'small' })
  await expect(Core.InvokeLLM({ prompt: 'Hi' })).resolves.toMatchObject({ text: 'Hello', model: 'small' })
})
