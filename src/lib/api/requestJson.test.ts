/*
 * Runs `requestJson` against faked API answers to pin down what counts as a failure and what the
 * thrown error carries. A test sets the answer with `fakeApiAnswer` before it sends, and a later
 * call sets the answer for the requests after it. One case sends the same refusal through
 * `apiRequest` too, so that both word it alike.
 */
import { describe, expect, it } from 'vitest'
import { apiRequest } from '@/lib/api/apiRequest'
import { requestJson, type FailsOn } from '@/lib/api/requestJson'
import { enterLocaleScope } from '@/lib/language/activeLocale'
import { loadCatalog } from '@/lib/language/catalogs'
import { fakeApiAnswer, refusal } from '@/lib/testing/fakeApi'

describe('requestJson', () => {
  // `{ id: 1 }` has no `success` field: "refusal" accepts it because nothing was refused,
  // "unconfirmed" rejects it because nothing was confirmed.
  it.each<[FailsOn, object, boolean]>([
    ['status', { success: false }, true],
    ['refusal', { success: false }, false],
    ['refusal', { id: 1 }, true],
    ['unconfirmed', { id: 1 }, false],
    ['unconfirmed', { success: true }, true],
  ])('with "%s" takes %j as done: %s', async (failsOn, answer, isDone) => {
    fakeApiAnswer(answer)
    const outcome = await requestJson('/x', { failsOn }).then(
      () => true,
      () => false,
    )
    expect(outcome).toBe(isDone)
  })

  it('tells a refusal with everything the server said', async () => {
    fakeApiAnswer(refusal(409, { message: 'Too late', code: 'CLOSED', until: 5 }))
    await expect(requestJson('/x', { method: 'POST', body: { a: 1 } })).rejects.toMatchObject({
      message: 'Too late',
      status: 409,
      code: 'CLOSED',
      method: 'POST',
      path: '/x',
      payload: { until: 5 },
    })
  })

  it('says a refusal that names something in the language of the page, as apiRequest does', async () => {
    // This first answer is the Spanish catalog for `loadCatalog`; the refusal replaces it below.
    fakeApiAnswer({ 'Answer “{question}”.': 'Responde «{question}».' })
    await loadCatalog('es')
    const leave = enterLocaleScope({ depth: 1, locale: 'es' })
    // The template and its variables travel apart from the finished message, so the sentence can
    // be looked up in the catalog and filled in afterwards.
    const details = { text: 'Answer “{question}”.', vars: { question: 'Team size' } }
    fakeApiAnswer(() => refusal(400, { message: 'Answer “Team size”.', details }))
    const expected = { message: 'Responde «Team size».' }
    await expect(requestJson('/x')).rejects.toMatchObject(expected)
    await expect(apiRequest('GET', '/x')).rejects.toMatchObject(expected)
    leave()
  })

  it('reads an empty answer as an empty record, and a web page as a failure', async () => {
    fakeApiAnswer(new Response(null, { status: 204 }))
    await expect(requestJson('/x')).resolves.toEqual({})
    // A `Response` has status 200 unless told otherwise, so it is the HTML content type that makes
    // this a failure, and the fallback text shows that status.
    fakeApiAnswer(new Response('<html>', { headers: { 'Content-Type': 'text/html' } }))
    await expect(requestJson('/x')).rejects.toMatchObject({ message: 'Request failed (200)' })
  })

  it('gives up on a silent server with the outcome open, but passes an abort of the caller on', async () => {
    // Settles only when its signal aborts, and then rejects with the signal's reason, as `fetch`
    // does.
    const neverAnswers = ({ signal }: { signal: AbortSignal | null }) =>
      new Promise<Response>((_resolve, reject) => {
        signal?.addEventListener('abort', () => reject(signal.reason as Error))
      })
    fakeApiAnswer(neverAnswers)
    // Status 0 means that no answer came within the 5 ms, so whether the server did the work is
    // unknown.
    await expect(requestJson('/x', { timeoutMs: 5 })).rejects.toMatchObject({ status: 0 })
    const controller = new AbortController()
    const request = requestJson('/x', { signal: controller.signal })
    // Without a reason of its own, `abort()` gives an `AbortError`, which must arrive unchanged
    // and not as an `ApiError`.
    controller.abort()
    await expect(request).rejects.toMatchObject({ name: 'AbortError' })
  })
})
