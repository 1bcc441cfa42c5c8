/*
 * Exercises the signing session without any page, against a fake service whose view a test can
 * swap in mid-course. Most session tests start from `displayed`, which loads the copy and reports
 * it as shown, since signing is refused before that. They then change an answer, delay it or let
 * it fail, and look at the error code and at the requests that went out. The first tests need no
 * session: they ask `canRecipientSign` directly.
 */
import { describe, expect, it, vi } from 'vitest'
import type { ContractRecipientView } from '@protocol/contracts/records'
import { createContractRecipientApi } from '../../core/api/createContractRecipientApi'
import { contractsError } from '../../core/client/errors'
import {
  COMPLETED,
  COPY_ID,
  detailsOf,
  fakeSigning,
  field,
  signatureBy,
  SOURCE_DIGEST,
  viewOf,
} from '../testing/fakeSigning'
import { createContractSigningSession, createLiveSigningSession } from './createSigningSession'
import type { SigningDetails } from './readSigningDetails'
import { canRecipientSign } from './viewRules'

// Waiting ends at once, so that repeated requests take no real time.
vi.mock('@/lib/async/wait', () => ({ wait: async () => true }))

type ViewChanges = Partial<ContractRecipientView>

/**
 * The bytes are zeros and no real picture. `readMark` looks at the type and the size, so the type
 * must be the PNG one, while the content matters only for the digest.
 */
const drawn = (bytes = 9) => ({
  method: 'drawn' as const,
  blob: new Blob([new Uint8Array(bytes)], { type: 'image/png' }),
})

/**
 * The order counts: `markDisplayed` is compared with the loaded copy, so it has to follow `load`
 * and name that copy's revision and digest.
 */
async function displayed(changes?: ViewChanges) {
  const fake = fakeSigning(changes)
  const session = createContractSigningSession(fake.setup)
  await session.load()
  session.markDisplayed({ revision: 1, sha256: SOURCE_DIGEST })
  return { ...fake, session }
}

// In the sequential rows the host comes before this signer: without the host's signature the
// answer is no, with it yes.
it.each<[ViewChanges, boolean]>([
  [{}, true],
  [{ status: 'deleted' }, false],
  [{ expiresAt: '2020-01-01T00:00:00Z' }, false],
  [{ signatures: [signatureBy('ada')] }, false],
  [{ sequential: true }, false],
  [{ sequential: true, signatures: [signatureBy('host')] }, true],
])('the second recipient of %j can sign: %s', (changes, can) => {
  expect(canRecipientSign(viewOf(changes))).toBe(can)
})

// The contract expired an hour ago by the device. If the server says it is three hours earlier,
// two hours are left and signing is allowed; if the server agrees with the device, it is not.
it('goes by the server’s time on a device whose clock is fast', async () => {
  const hour = 3_600_000
  const answering = (time: number) => async () =>
    Response.json({}, { headers: { Date: new Date(time).toUTCString() } })
  const canSignAfter = async (time: number) => {
    const api = createContractRecipientApi({ fetchImpl: answering(time), apiBase: 'https://a.example/api' })
    // The answer's body is empty because its `Date` header is what counts. `canRecipientSign` is
    // not handed this API, so the server's time reaches it through shared state.
    await api.getRecipientStatus(COPY_ID, { token: fakeSigning().setup.token })
    return canRecipientSign(viewOf({ expiresAt: new Date(Date.now() - hour).toISOString() }))
  }
  // The order is deliberate: the second answer sets the shared time right again, which later tests
  // in this file rely on.
  expect([await canSignAfter(Date.now() - 3 * hour), await canSignAfter(Date.now())]).toEqual([true, false])
})

describe('loading', () => {
  // With 0.0000015 the announced width differs by more than the tolerance of 0.000001, while the
  // digest still fits, so the geometry alone causes the refusal.
  const wider = (points: number) => ({
    document: { sha256: SOURCE_DIGEST, pages: [{ width: 612 + points, height: 792 }] },
  })
  // The rows run from the view to the PDF. A digest of 64 zeros has a valid form and passes the
  // view's checks, so it fails only once it is compared with the PDF that was read. The completed
  // artifact is refused on a copy that is not completed itself.
  it.each<[ViewChanges, string]>([
    [{ id: 'b'.repeat(24) }, 'invalid_view_receipt'],
    [{ recipientRoleId: 'nobody' }, 'invalid_view_receipt'],
    [{ fields: [{ ...field('a', 'text'), x: 0.9 }] }, 'invalid_view_receipt'],
    [{ signatures: [signatureBy('ada'), signatureBy('ada')] }, 'invalid_view_receipt'],
    [{ artifact: undefined }, 'invalid_artifact_receipt'],
    [{ artifact: COMPLETED.artifact }, 'invalid_artifact_receipt'],
    [{ ...COMPLETED, artifact: { ...COMPLETED.artifact, sha256: '0'.repeat(64) } }, 'checksum_mismatch'],
    [wider(0.0000015), 'page_geometry_mismatch'],
  ])('refuses %j as %s', async (changes, code) => {
    await expect(createContractSigningSession(fakeSigning(changes).setup).load()).rejects.toMatchObject({
      code,
    })
  })

  // The same missing PDF has two outcomes: by link there are no bytes at all, while a meeting
  // falls back to the source and says with `final: false` that it is not the signed one.
  it('without the signed PDF shows nothing by link, and the source in a meeting', async () => {
    const { api, liveApi, setup } = fakeSigning(COMPLETED)
    api.readFinalPdf.mockRejectedValue(contractsError('final_artifact_not_ready', 409))
    expect(await createContractSigningSession(setup).load()).toMatchObject({ final: true, bytes: null })
    const live = await createLiveSigningSession({ ...setup, api: liveApi }).load()
    expect(live).toMatchObject({ final: false, bytes: expect.any(Uint8Array) })
  })

  it('hands out no signed PDF of a copy that changed on the way', async () => {
    const { api, session, service } = await displayed(COMPLETED)
    // The download meets the view twice: first the completed copy, then revision 2. The second
    // answer is what makes the PDF stale.
    api.getRecipientView.mockResolvedValueOnce(service.view).mockResolvedValueOnce(viewOf({ revision: 2 }))
    await expect(session.downloadFinal()).rejects.toThrow('stale_artifact')
  })
})

describe('signing', () => {
  it('needs this very document on the screen', async () => {
    const { session, service } = await displayed()
    // Loading a new revision voids the earlier report that revision 1 was displayed, so signing is
    // refused until the new one is shown.
    service.view = viewOf({ revision: 2 })
    await session.load()
    await expect(session.sign(detailsOf())).rejects.toThrow('invalid_signing_details')
    expect(() => session.markDisplayed({ revision: 1, sha256: SOURCE_DIGEST })).toThrow('stale_document')
    // After a failed display, even the right revision and digest are no longer accepted for this
    // load.
    session.markDisplayFailed()
    expect(() => session.markDisplayed({ revision: 2, sha256: SOURCE_DIGEST })).toThrow('stale_document')
  })

  // Adds to the valid values or replaces one of them, so that a row fails for that single entry.
  const plus = (values: SigningDetails['values']) => ({ values: { ...detailsOf().values, ...values } })
  // The date `day` and another signer's `theirs` are refused for the same reason: neither id is
  // among the signer's own fields without dates. The optional third item changes the view, here to
  // one that allows no drawing.
  it.each<[Partial<SigningDetails>, string, ViewChanges?]>([
    [{ consent: false }, 'invalid_signing_details'],
    [{ timeZone: '+02:00' }, 'invalid_signing_details'],
    [{ timeZone: 'Mars/Olympus' }, 'invalid_signing_details'],
    [{ values: {} }, 'required_field_missing'],
    [plus({ day: 'yesterday' }), 'invalid_field_value'],
    [plus({ theirs: 'forged' }), 'invalid_field_value'],
    [plus({ mail: 'no address' }), 'invalid_field_value'],
    [plus({ sign: drawn(1024 * 1024 + 1) }), 'invalid_signature'],
    [plus({ sign: drawn() }), 'invalid_signature', { signatureMethod: 'typed' }],
    [{ requestKey: 'short' }, 'invalid_request_key'],
  ])('sends nothing for %j: %s', async (changes, code, view) => {
    const { session, api } = await displayed(view)
    await expect(session.sign(detailsOf(changes))).rejects.toThrow(code)
    // Neither an upload nor a command may have gone out, so the whole check has to come before the
    // first request.
    expect([...api.submitCommand.mock.calls, ...api.uploadSignatureImage.mock.calls]).toEqual([])
  })

  it('repeats an unconfirmed request unchanged, and never signs twice', async () => {
    const { session, api } = await displayed()
    const mark = drawn()
    // One drawing stands in two fields. Both have the same digest, and `drawings` is keyed by
    // digest, so one upload serves both.
    const details = detailsOf({ values: { sign: mark, again: mark } })
    for (let lost = 0; lost < 3; lost++)
      api.submitCommand.mockRejectedValueOnce(contractsError('request_unconfirmed'))
    await expect(session.sign(details)).rejects.toThrow('request_unconfirmed')
    // A request key belongs to the details it was first used with. Another name under the same key
    // is a conflict, even though the first request was never confirmed.
    await expect(session.sign({ ...details, legalName: 'Eve' })).rejects.toThrow('request_key_conflict')
    await session.sign(details)
    await expect(session.sign({ ...details, requestKey: 'request-2' })).rejects.toThrow('already_signed')

    expect(api.uploadSignatureImage).toHaveBeenCalledOnce()
    // Three lost answers and the one that arrived make four. The conflicting attempt and the one
    // after signing add none.
    expect(api.submitCommand).toHaveBeenCalledTimes(4)
    // The repeated commands must be the same down to their JSON, so that the service can recognise
    // them as one request.
    expect(new Set(api.submitCommand.mock.calls.map(([, command]) => JSON.stringify(command))).size).toBe(1)
  })

  it('does not believe the receipt of another command', async () => {
    const { session, api } = await displayed()
    const at = '2026-01-02T10:00:00Z'
    // All but `requestKey` fits the command, so the refusal can come from nothing else.
    api.submitCommand.mockResolvedValue({
      id: 'r',
      type: 'sign',
      requestKey: 'other',
      revision: 1,
      status: 'partially_signed',
      at,
    })
    await expect(session.sign(detailsOf())).rejects.toThrow('invalid_command_receipt')
  })
})

describe('requests side by side', () => {
  it('throws away a poll that a signature has overtaken', async () => {
    const { session, api } = await displayed()
    let answer: (view: ContractRecipientView) => void = () => {}
    // Keeps the poll open until `answer` is called, which lets the signature start and finish
    // before the poll's result arrives.
    api.getRecipientStatus.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
    const poll = session.sync()
    const signing = session.sign(detailsOf())
    // While the signature is on its way, a load is refused outright and a question about changes
    // is answered with no.
    await expect(session.load()).rejects.toThrow('request_in_progress')
    expect(await session.hasChanged()).toBe(false)
    await signing
    // The late answer does hold a new signature, yet the poll yields null, because applying it
    // could put back a state from before signing.
    answer(viewOf({ signatures: [signatureBy('host')] }))
    expect(await poll).toBeNull()
  })

  it('gives up a view that hangs, so that its signer can ask again', async () => {
    const { session, api } = await displayed()
    const limit = new AbortController()
    // Never answers by itself and ends only through the signal, so the test fails if the session
    // passes none on.
    const hang = (_: string, { signal }: { signal?: AbortSignal }) =>
      new Promise<never>((_resolve, reject) => signal?.addEventListener('abort', () => reject(signal.reason)))
    api.getRecipientView.mockImplementationOnce(hang)
    // Puts the time limit into the test's hands: `limit.abort()` acts as the time running out. The
    // spy must be in place before `load` asks for its signal.
    vi.spyOn(AbortSignal, 'timeout').mockReturnValueOnce(limit.signal)
    const loading = session.load()
    limit.abort()
    await expect(loading).rejects.toThrow('request_unconfirmed')
    expect(await session.load()).toMatchObject({ final: false })
  })

  it('reads only the drawings that the page lacks, and asks for a reload at a new revision', async () => {
    const { session, api, service } = await displayed()
    const mark = { method: 'drawn', sha256: '1'.repeat(64), mimeType: 'image/png' } as const
    // Two fields share one digest, so a single read has to be enough for both.
    service.view = viewOf({ signatures: [{ ...signatureBy('host'), values: { a: mark, b: mark } }] })
    expect(await session.sync()).toEqual({ view: service.view, images: { [mark.sha256]: expect.any(Blob) } })
    // The page now knows the drawing and the view is the same, so there is nothing to report and
    // no second read.
    expect(await session.sync({ knownImages: [mark.sha256] })).toBeNull()
    expect(api.readSignatureImage).toHaveBeenCalledOnce()
    service.view = viewOf({ revision: 2 })
    expect(await session.sync()).toEqual({ reload: true })
  })

  it('carries the session that a code has won, until it is disposed', async () => {
    const { session, api, setup } = await displayed()
    await session.verifyCode('123456')
    const loading = session.load()
    // Disposing must also end a request that has already started. The signal seen by the API is
    // therefore checked for being aborted, along with the token and the session it carried.
    session.dispose()
    await expect(loading).rejects.toThrow('contracts_unavailable')
    const sent = api.getRecipientView.mock.lastCall?.[1]
    expect([sent?.token, sent?.session, sent?.signal?.aborted]).toEqual([setup.token, 'e'.repeat(64), true])
  })
})
