/*
 * Runs the live contracts client against a stubbed fetch, so that its checks on status, content
 * type, size and session are exercised together. Each case supplies a responder, builds its own
 * client around it, and then looks at the code of the rejection or at the headers that the stub
 * recorded.
 */
import { expect, it, vi } from 'vitest'
import { createLiveContractsClient } from './createLiveContractsClient'
import type { LiveClientOptions } from './liveRequest'

/**
 * COPY passes the identifier check that '../launch' fails further down. DIGEST has the 64 hex
 * digits of a SHA-256, but is not the hash of the bodies served here.
 */
const COPY = 'a'.repeat(24)
const DIGEST = 'b'.repeat(64)

/**
 * The charset suffix belongs to the test: the client compares the start of the header, so
 * parameters after the media type must not matter.
 */
const answer = (body: string, status = 200, type = 'application/json; charset=utf-8') =>
  new Response(body, { status, headers: { 'Content-Type': type } })

/**
 * The responder runs once per request, because the body of a Response can be read only once. The
 * options are spread last, so a case can replace isCurrent or add a stage.
 */
function clientAnswering(respond: () => Response, options: LiveClientOptions = {}) {
  const fetchImpl = vi.fn(async (_address: string, _init: RequestInit) => respond())
  const session = { roomId: 'demo', sessionId: 's1', token: 'secret', admissionGrant: () => 'grant' }
  return {
    fetchImpl,
    client: createLiveContractsClient({
      ...session,
      apiBase: '/api/',
      isCurrent: () => true,
      fetchImpl,
      ...options,
    }),
  }
}

// The padded bodies stay valid JSON, since trailing blanks are allowed; 1025 bytes is one more
// than the 1024 that a refusal may have, so length alone decides.
it.each([
  [
    'a 403, whatever it says',
    () => answer('{"code":"already_signed"}', 403),
    'live_recipient_not_authorized',
  ],
  [
    'a 403 that a new host can put right',
    () => answer('{"code":"sender_address_unproved"}', 403),
    'sender_address_unproved',
  ],
  ['a known refusal', () => answer('{"code":"already_signed"}', 409), 'already_signed'],
  ['an unknown refusal', () => answer('{"code":"whatever"}', 409), 'contracts_unavailable'],
  ['a page of a proxy', () => answer('<html>', 502, 'text/html'), 'invalid_response'],
  ['an overlong refusal', () => answer('{"code":"already_signed"}'.padEnd(1025), 409), 'invalid_response'],
  ['an overlong answer', () => answer('{"copies":[],"nextCursor":null}'.padEnd(262_145)), 'invalid_response'],
  ['a list without its end', () => answer('{"copies":[]}'), 'invalid_response'],
])('reads %s', async (_, respond, code) => {
  await expect(clientAnswering(respond).client.listOwnCopies()).rejects.toMatchObject({ code })
})

it('sends the token with the launch alone, and nothing for a made-up id', async () => {
  const { client, fetchImpl } = clientAnswering(() => answer('{}'), { stageScope: () => '' })
  // This must fail before fetch: the first recorded call is taken below to be the view of COPY.
  await expect(client.getRecipientView('../launch')).rejects.toMatchObject({ code: 'invalid_identifier' })
  await client.getRecipientView(COPY)
  await client.launch({} as never, { requestKey: 'launch:1' })
  const [view, launch] = fetchImpl.mock.calls.map(([, { headers }]) => headers)
  // An exact comparison, so an Authorization header slipping into this request would fail it.
  expect(view).toEqual({
    'X-Halvo-Admission': 'grant',
    'X-Contract-Room': 'demo',
    'X-Contract-Live-Session': 's1',
  })
  expect(launch).toMatchObject({ Authorization: 'Bearer secret', 'X-Contract-Stage': 'main' })
  expect(launch).not.toHaveProperty('X-Halvo-Admission')
})

it('drops an answer that outlives its session, and files that are not the announced ones', async () => {
  let isCurrent = true
  // The session ends while the request is under way: the check before sending passes, a later one
  // does not.
  const leave = () => {
    isCurrent = false
    return answer('{}')
  }
  const late = clientAnswering(leave, { isCurrent: () => isCurrent }).client
  await expect(late.getRecipientView(COPY)).rejects.toMatchObject({ code: 'contracts_unavailable' })

  const artifact = { status: 'ready', revision: 1, sha256: DIGEST } as const
  // Type and size are acceptable here, which leaves the hash to cause the rejection.
  const pdf = clientAnswering(() => answer('%PDF-', 200, 'application/pdf')).client
  await expect(pdf.readFinalPdf(COPY, { revision: 1, artifact })).rejects.toMatchObject({
    code: 'checksum_mismatch',
  })
  const png = clientAnswering(() => answer('png', 200, 'image/png')).client
  await expect(png.readSignatureImage(COPY, DIGEST)).rejects.toMatchObject({ code: 'invalid_signature_hash' })
})
