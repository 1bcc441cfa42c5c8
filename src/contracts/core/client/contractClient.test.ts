/*
 * Runs the full contract client against a fake transport to pin down how a raw response becomes a
 * result or an error code, which calls are refused before sending, and which answers are discarded
 * as a whole. `answering` supplies the client and its transport, and `outcomeOf` turns what
 * happened into text that a table row can hold. The sample records are sound as they stand; each
 * fault replaces one top-level member of an answer, so the error can be traced to it.
 */
import { describe, expect, it, vi } from 'vitest'
import { sha256Hex } from './bytes'
import { type ContractClient, createContractClient } from './createContractClient'

const ID = 'a'.repeat(24)
const DIGEST = 'b'.repeat(64)
const LINK = { token: `${ID}.${DIGEST}` }
const KEY = { idempotencyKey: 'key:12345678' }
const AT = '2030-05-01T12:00:00Z'
const PDF = { 'Content-Type': 'application/pdf; x=1' }

/**
 * Takes a function, since the body of a Response can be read only once and each request needs a
 * fresh one.
 */
function answering(answer: () => Response) {
  const transport = vi.fn(async () => answer())
  return { transport, client: createContractClient({ enabled: true, transport }) }
}

type Call = (client: ContractClient) => Promise<unknown>
/**
 * Folds success and failure into one string, such as "passed" or "copy_locked 409".
 */
const outcomeOf = (asked: Promise<unknown>) =>
  asked.then(
    () => 'passed',
    ({ code, status }) => `${code} ${status}`,
  )

describe('the request routine', () => {
  // Spaces after the brackets keep the JSON valid at an exact size: 262,144 bytes pass, and one
  // more does not.
  const padded = (bytes: number) => '[]'.padEnd(bytes)

  // A code is taken over only if it has the form of one: "copy_locked" stays, "COPY-LOCKED" gives
  // way to the general code, and both keep their 409. A status of 300 is no error status, so its
  // code is reported with 503.
  it.each<[string, string, ResponseInit?]>([
    ['passed', padded(262_144)],
    ['invalid_response 503', padded(262_145)],
    ['invalid_response 503', '[]', { headers: { 'Content-Length': '12a' } }],
    ['invalid_response 503', ''],
    ['invalid_response 503', '<html>', { status: 502 }],
    ['copy_locked 409', '{"code":"copy_locked"}', { status: 409 }],
    ['contracts_unavailable 409', '{"code":"COPY-LOCKED"}', { status: 409 }],
    ['moved 503', '{"code":"moved"}', { status: 300 }],
  ])('reads an answer as %s (%#)', async (outcome, body, init) => {
    expect(await outcomeOf(answering(() => new Response(body, init)).client.listFolders())).toBe(outcome)
  })

  // The type and the beginning are tested before the digest: "<html>" does not match the digest
  // either, yet it gives "invalid_response".
  it('hands out a final PDF only with the type, beginning and digest that it must have', async () => {
    const sha256 = await sha256Hex(new TextEncoder().encode('%PDF-1'))
    const download = (body: string, headers: object) =>
      answering(
        () => new Response(body, { headers: { ...PDF, 'X-Content-Sha256': sha256, ...headers } }),
      ).client.downloadFinalCopyPdf(ID)
    // Page counts that cannot be used are left out of the result and do not spoil the download.
    expect(
      await download('%PDF-1', { 'X-Contract-Source-Pages': '3', 'X-Contract-Document-Pages': '0' }),
    ).not.toHaveProperty('sourcePages')
    expect(await outcomeOf(download('%PDF-2', {}))).toBe('checksum_mismatch 400')
    // The digest is compared as text, so the same value in capitals does not match.
    expect(await outcomeOf(download('%PDF-1', { 'X-Content-Sha256': sha256.toUpperCase() }))).toBe(
      'checksum_mismatch 400',
    )
    expect(await outcomeOf(download('%PDF-1', { 'Content-Type': 'text/html' }))).toBe('invalid_response 503')
    expect(await outcomeOf(download('<html>', {}))).toBe('invalid_response 503')
  })

  it('tells an abort from a broken stream, and cancels the stream', async () => {
    const controller = new AbortController()
    const cancel = vi.fn()
    // With a high-water mark of 0, `pull` waits for the first read, so the abort falls in the
    // middle of reading and not while the stream is being built.
    const stalled = answering(
      () =>
        new Response(new ReadableStream({ pull: () => controller.abort(), cancel }, { highWaterMark: 0 })),
    )
    // The controller itself can stand for the call options, because it has a `signal` member.
    await expect(stalled.client.listFolders(controller)).rejects.toMatchObject({
      name: 'AbortError',
      code: 'request_aborted',
      status: 499,
    })
    expect(cancel).toHaveBeenCalled()
    const broken = answering(
      () => new Response(new ReadableStream({ pull: (stream) => stream.error(new Error('cut')) })),
    )
    expect(await outcomeOf(broken.client.listFolders())).toBe('request_unconfirmed 503')
  })

  // Each read has a deadline of its own, so the limit counts anew after a chunk. This stream sends
  // five bytes, stays open, and is given up 60,000 ms later.
  it('gives up on a document of which nothing more arrives', async () => {
    // Set before the call, so that its deadline runs on the fake clock.
    vi.useFakeTimers()
    const cancel = vi.fn()
    const start = (stream: ReadableStreamDefaultController) =>
      stream.enqueue(new TextEncoder().encode('%PDF-'))
    const silent = answering(() => new Response(new ReadableStream({ start, cancel }), { headers: PDF }))
    // The rejection handler is attached before the clock moves; otherwise the call would fail with
    // nobody listening.
    const outcome = outcomeOf(silent.client.readPdf(ID))
    await vi.advanceTimersByTimeAsync(60_000)
    expect(await outcome).toBe('request_unconfirmed 503')
    expect(cancel).toHaveBeenCalled()
    vi.useRealTimers()
  })
})

// The final PDF is refused because its artifact is of revision 1 while revision 2 is asked for,
// and the upload because its bytes do not have the digest given. The last row shows that size is
// counted in bytes: 33,000 letters "é" take 66,000 bytes in UTF-8.
it.each<[string, Call]>([
  ['invalid_signer_token 400', (client) => client.getRecipientView(ID, { token: LINK.token.toUpperCase() })],
  [
    'invalid_signer_session 400',
    (client) => client.getRecipientView(ID, { ...LINK, session: DIGEST.slice(1) }),
  ],
  ['invalid_identifier 503', (client) => client.getRecipientStatus('../x', LINK)],
  ['invalid_code_format 400', (client) => client.verifyCode(ID, '12345a', {})],
  [
    'invalid_artifact_receipt 503',
    (client) =>
      client.readFinalPdf(ID, {
        ...LINK,
        revision: 2,
        artifact: { status: 'ready', revision: 1, sha256: DIGEST },
      }),
  ],
  [
    'invalid_signature_png 400',
    (client) =>
      client.uploadHostSignatureImage(ID, 1, {
        requestKey: 'sig_12345',
        blob: new Blob(['x'], { type: 'image/jpeg' }),
      }),
  ],
  [
    'checksum_mismatch 400',
    (client) =>
      client.uploadPdf(new Blob(['%PDF-1']), { ...KEY, sha256: DIGEST, pages: [{ width: 1, height: 1 }] }),
  ],
  ['invalid_library_query 400', (client) => client.listCopies({ roomId: 'room' })],
  ['invalid_library_query 400', (client) => client.getCopyActivity(ID, 1, { cursor: 50 })],
  ['invalid_host_sign_request 400', (client) => client.getHostSignEligibilities([ID, ID])],
  ['invalid_template_revision 400', (client) => client.deleteTemplate(ID, Number.MAX_SAFE_INTEGER, KEY)],
  ['invalid_request_key 400', (client) => client.deleteCopy(ID, 1, { idempotencyKey: 'short' })],
  [
    'invalid_contact_request 400',
    (client) => client.addRecipientEmail(ID, { roleId: 'r', revision: 1, email: 'a@b.example,c' }, KEY),
  ],
  [
    'body_too_large 413',
    (client) =>
      client.submitCommand(
        ID,
        { type: 'propose', requestKey: 'key:12345', revision: 1, value: { text: 'é'.repeat(33_000) } },
        LINK,
      ),
  ],
])('refuses with %s before it sends (%#)', async (outcome, call) => {
  const { client, transport } = answering(() => Response.json({}))
  expect(await outcomeOf(call(client))).toBe(outcome)
  // The code alone could also come from a bad answer; this proves that nothing was sent.
  expect(transport).not.toHaveBeenCalled()
})

const RECIPIENT = {
  name: 'Ada',
  email: null,
  roleId: 'r',
  order: 1,
  status: 'ready',
  signed: false,
  signedAt: null,
  proposal: null,
}
/**
 * Counts and recipients agree: one signer, in place 1, unsigned and so without a date. Faults
 * further down break these ties, with order 2 for a lone recipient or a date on an unsigned one.
 */
const COPY = {
  id: ID,
  templateId: ID,
  title: 'Lease',
  status: 'sent',
  source: null,
  groupId: 'g',
  updatedAt: AT,
  expiresAt: null,
  recipients: [RECIPIENT],
  signedCount: 0,
  totalSigners: 1,
  copies: [],
}
/**
 * The right edge lies at 0.7 + 0.3 = 1 and is accepted; the fault that moves x to 0.8 puts it at
 * 1.1 and is refused.
 */
const FIELD = {
  id: 'f',
  type: 'signature',
  roleId: 'r',
  required: true,
  page: 0,
  x: 0.7,
  y: 0,
  width: 0.3,
  height: 0.1,
}
/**
 * Serves both the recipient's and the host's view. Page 0 is its only page, so a field on page 1
 * is a fault, and `recipientRoleId` must name one of the recipients.
 */
const VIEW = {
  id: ID,
  revision: 1,
  name: 'Lease',
  status: 'sent',
  document: { sha256: DIGEST, pages: [{ width: 1, height: 1 }] },
  sequential: false,
  allowProposals: false,
  canSign: true,
  signatureMethod: 'either',
  expiresAt: null,
  amendments: '',
  recipientRoleId: 'r',
  recipients: [{ roleId: 'r', name: 'Ada' }],
  fields: [FIELD],
  signatures: [],
}
/**
 * JSON drops undefined members, so a row with `source: undefined` arrives without the member and
 * is refused, while null is sound.
 */
const rowWith = (changes: object) => ({ items: [{ ...COPY, ...changes }] })
/**
 * Sound in a history asked for at revision 2, because it closes revision 1; the same entry with
 * revision 2 is refused.
 */
const CLOSED = {
  revision: 1,
  closedAt: AT,
  change: 'edited',
  order: ['Ada'],
  amendments: '',
  amendmentsSha256: null,
  signed: [],
}

/** The error for a bad answer, an operation, a good answer, and changes that each spoil it. */
const RECEIPTS: [string, Call, object, object[]][] = [
  [
    'invalid_library_receipt',
    (client) => client.listCopies(),
    { items: [COPY], nextCursor: ID },
    [
      { nextCursor: 'c'.repeat(24) },
      { items: [COPY, COPY] },
      rowWith({ source: undefined }),
      rowWith({ participantRoleId: 'other' }),
      rowWith({ sourceContext: { roomId: 'a', sessionId: 'b', more: 1 } }),
      rowWith({ recipients: [{ ...RECIPIENT, order: 2 }] }),
      rowWith({ recipients: [{ ...RECIPIENT, signedAt: AT }] }),
    ],
  ],
  [
    'invalid_library_receipt',
    (client) => client.readSignerProgress([DIGEST.slice(0, 24)]),
    { items: [COPY], nextCursor: null },
    [{ nextCursor: ID }],
  ],
  [
    'invalid_view_receipt',
    (client) => client.getRecipientView(ID, LINK),
    VIEW,
    [
      { id: 'c'.repeat(24) },
      { recipientRoleId: 'other' },
      { fields: [{ ...FIELD, x: 0.8 }] },
      { fields: [{ ...FIELD, page: 1 }] },
      { document: { sha256: DIGEST, pages: [] } },
      { signatures: [{ roleId: 'r', values: { f: { method: 'typed', text: 'Ada', font: 'comic' } } }] },
    ],
  ],
  [
    'invalid_host_sign_receipt',
    (client) => client.getHostSignView(ID),
    VIEW,
    [{ fields: [{ ...FIELD, required: false }] }],
  ],
  [
    'invalid_history_receipt',
    (client) => client.getCopyHistory(ID, 2),
    { id: ID, revision: 2, items: [CLOSED], nextCursor: null },
    [{ items: [] }, { nextCursor: 1 }, { items: [{ ...CLOSED, revision: 2 }] }],
  ],
  [
    'invalid_response',
    (client) => client.copySignerLink(ID, { revision: 1, roleId: 'r' }),
    { copyId: ID, revision: 1, roleId: 'r', expiresAt: null, url: `https://a.example/${ID}#${LINK.token}` },
    [
      { url: `http://a.example/${ID}#${LINK.token}` },
      { url: `https://a.example/${ID}?a#${LINK.token}` },
      { roleId: 'other' },
    ],
  ],
  [
    'invalid_amendment_receipt',
    (client) => client.amendHostCopy(ID, 4, 'More', [], KEY),
    { copyId: ID, revision: 5, amendments: 'More', status: 'sent' },
    [{ revision: 4 }, { amendments: 'more' }],
  ],
]

// Answers are also held against the request and against themselves. An amendment of revision 4
// must bring revision 5 and repeat the text letter for letter; a library page that ends with one
// copy accepts that copy's id as its cursor, but not another id.
it.each(RECEIPTS)(
  'discards a whole answer for one wrong member, as %s (%#)',
  async (code, call, sound, faults) => {
    const ask = (answer: object) => call(answering(() => Response.json(answer)).client)
    // A member that the client does not know is no fault; it is left out of the result.
    expect(JSON.stringify(await ask({ ...sound, unknownMember: 1 }))).not.toContain('unknownMember')
    // The fault is part of the comparison, so a failure shows which change got through.
    for (const fault of faults)
      expect([fault, await outcomeOf(ask({ ...sound, ...fault }))]).toEqual([fault, `${code} 503`])
  },
)

// The tolerance lies between these two rows: a page sent as 612 wide may come back 0.000001 wider,
// but not 0.00001.
it.each([
  [612.000001, 'passed'],
  [612.00001, 'page_geometry_mismatch 503'],
])('takes an upload that the server measures as %d wide as %s', async (width, outcome) => {
  // The true digest is needed here, or the upload would be refused before the page sizes are
  // compared.
  const sha256 = await sha256Hex(new TextEncoder().encode('%PDF-1'))
  const { client } = answering(() =>
    Response.json({ documentId: ID, storageKey: 'k', sha256, pages: [{ width, height: 792 }] }),
  )
  expect(
    await outcomeOf(
      client.uploadPdf(new Blob(['%PDF-1']), { ...KEY, sha256, pages: [{ width: 612, height: 792 }] }),
    ),
  ).toBe(outcome)
})
