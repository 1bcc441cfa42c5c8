/*
 * Checks how the library's requests behave when answers are lost, refused or damaged: changes to
 * copies, renewal of links, and downloads. Most tests put mocks in place of single API methods and
 * read the idempotency keys and arguments from their calls. The digest test runs the real API
 * client over a fake fetch, because the check happens in that client.
 */
import { unzipSync } from 'fflate'
import { describe, expect, it, vi } from 'vitest'
import type { ContractCopy } from '@protocol/contracts/records'
import { createLinkRenewal, deadlineOf, renewalRowsOf } from '../../copies/renewal/linkRenewal'
import { createContractManagerApi } from '../../core/api/createContractManagerApi'
import { contractsError } from '../../core/client/errors'
import { sampleCopy, sampleSigner } from '../testing/sampleCopy'
import { createCopyChanges, type Refreshable } from './copyChanges'
import { createDownloads, openEarlierContract } from './downloads'

const { signal } = new AbortController()
/**
 * Each test supplies only the methods it expects to be called; the cast hides the rest, so an
 * unexpected call fails with a TypeError.
 */
const libraryOn = (api: object) => {
  const refresh = vi.fn()
  return { refresh, library: { api, refresh } as Refreshable }
}
/**
 * Stands for a request that the server may or may not have carried out.
 */
const lostAnswer = () => contractsError('request_unconfirmed')
/**
 * The options with the key are the last argument of each API method, whatever comes before them.
 */
const keysOf = (send: { mock: { calls: unknown[][] } }) =>
  send.mock.calls.map((values) => (values.at(-1) as { idempotencyKey: string }).idempotencyKey)

describe('a change', () => {
  it('is retried under its key, and is a new request once it was confirmed', async () => {
    const sendSignedCopy = vi.fn().mockRejectedValueOnce(lostAnswer()).mockResolvedValue({ queued: 2 })
    const { library, refresh } = libraryOn({ sendSignedCopy })
    // `changes` is declared below, which works because this closure first runs after that line.
    const send = (...emails: string[]) => changes.sendSignedCopy(sampleCopy('a'), emails, signal)
    const changes = createCopyChanges(library)
    await expect(send('a@x.io', 'b@x.io')).rejects.toThrow('request_unconfirmed')
    // A lost answer does not end the flow, so the list is left alone and the key is kept.
    expect(refresh).not.toHaveBeenCalled()
    // The other order of addresses is deliberate: they are sorted before the key is looked up, so
    // this is still the same request.
    await send('b@x.io', 'a@x.io')
    await send('a@x.io', 'b@x.io')
    const [first, retry, next] = keysOf(sendSignedCopy)
    expect(retry).toBe(first)
    // The second call was confirmed and its key forgotten, so the same addresses now make a new
    // request.
    expect(next).not.toBe(first)
  })

  it('to a copy whose link has ended is not sent, and has the list read again', async () => {
    // The empty API has no method to call: had the change been sent, the error would not be
    // 'copy_locked'.
    const { library, refresh } = libraryOn({})
    const ended = sampleCopy('a', { expiresAt: '2001-01-01T00:00:00Z' })
    await expect(
      createCopyChanges(library).saveSignerEmail(ended, 'client', 'a@x.io', signal),
    ).rejects.toThrow('copy_locked')
    expect(refresh).toHaveBeenCalledOnce()
  })
})

it('renews a group: a shared witness once, changed copies left out, the rest after a failure', async () => {
  const witness = sampleSigner('Wit', { roleId: 'witness' })
  const copies = ['a', 'b', 'c'].map((id) => sampleCopy(id, { recipients: [sampleSigner('Ada'), witness] }))
  const rows = renewalRowsOf(copies).map((row) =>
    row.name === 'Wit' ? { ...row, email: ' new@x.io ' } : row,
  )
  // The witness shared by all three copies gets one row carrying all their ids, placed where it
  // first appears; Ada has a row for each copy.
  expect(rows.map(({ name, copyIds }) => `${name} ${copyIds.join('')}`)).toEqual([
    'Ada a',
    'Wit abc',
    'Ada b',
    'Ada c',
  ])
  // The answers in order: copy a has changed, b succeeds, c gets no answer, and everything later
  // succeeds.
  const renewCopyLink = vi.fn().mockRejectedValueOnce(contractsError('revision_changed'))
  renewCopyLink.mockResolvedValueOnce({}).mockRejectedValueOnce(lostAnswer()).mockResolvedValue({})
  const renew = createLinkRenewal({ renewCopyLink }, copies)
  await expect(renew(rows, null)).rejects.toThrow('request_unconfirmed')
  // The second run sends only c again and still counts a, skipped in the first run. That makes the
  // calls a, b, c, c with three different keys, c reusing its own.
  expect(await renew(rows, null)).toEqual({ skipped: 1 })
  expect(renewCopyLink.mock.calls.map(([id]) => id as string)).toEqual(['a', 'b', 'c', 'c'])
  expect(new Set(keysOf(renewCopyLink)).size).toBe(3)
  expect(renewCopyLink.mock.lastCall?.[1].recipients).toContainEqual({ roleId: 'witness', email: 'new@x.io' })
})

it('reminds those of a group who have an address, and leaves the others their link', async () => {
  const guest = sampleSigner('Gus', { email: null })
  const copies = [sampleCopy('a', { recipients: [guest] }), sampleCopy('b')]
  const renewCopyLink = vi.fn().mockResolvedValue({})
  const renew = createLinkRenewal({ renewCopyLink }, copies)
  // Copy a has no signer with an address, so it is not sent, yet it does not count as skipped
  // either.
  expect(await renew(renewalRowsOf(copies), null)).toEqual({ skipped: 0 })
  expect(renewCopyLink.mock.calls.map(([id]) => id as string)).toEqual(['b'])
})

it('keeps the deadline of copies whose links are renewed, unless it has passed', () => {
  const copiesUntil = (...times: (string | null)[]) =>
    times.map((expiresAt, index) => sampleCopy(String(index), { expiresAt }))
  const [open, passed] = ['2100-01-01T00:00:00Z', '2001-01-01T00:00:00Z']
  // The passed date is ignored and the later of the two open ones wins, 2100 over 2099.
  expect(deadlineOf(copiesUntil(passed, open, '2099-01-01T00:00:00Z'))).toBe(open)
  // One copy without a deadline is enough to leave the whole renewal without one.
  expect(deadlineOf(copiesUntil(open, null))).toBeNull()
  expect(deadlineOf(copiesUntil(passed))).toBeNull()
})

describe('downloads', () => {
  it.each(['completed', 'partially_signed'] as const)(
    'discard a %s PDF that does not match its digest',
    async (status) => {
      const headers = { 'content-type': 'application/pdf', 'x-content-sha256': '0'.repeat(64) }
      const fetchImpl = async () => new Response('%PDF-1.7 changed on the way', { headers })
      const api = createContractManagerApi({
        token: 't',
        isCurrent: () => true,
        apiBase: 'https://api.test/api',
        fetchImpl,
      })
      const save = vi.fn()
      const downloads = createDownloads(libraryOn(api).library, save)
      // A failed single download does not reject; the failure is found in `outcome`.
      await downloads.downloadContractPdf(sampleCopy('a'.repeat(24), { status }))
      expect(save).not.toHaveBeenCalled()
      expect(downloads.outcome.get()).toMatchObject({
        sentence: expect.stringContaining('did not arrive intact'),
      })
    },
  )

  const signed = (id: string, artifactStatus: ContractCopy['artifactStatus']) =>
    sampleCopy(id, {
      groupId: 'g',
      status: 'completed',
      artifactStatus,
      recipients: [sampleSigner('../Zoë/')],
    })
  // Lists all copies on one page, as `nextCursor` is null. By default each PDF holds just its
  // copy's id. `done` is the running download, for the test to await.
  function zipOf(items: ContractCopy[], downloadFinalCopyPdf = async (id: string) => new Blob([id])) {
    const save = vi.fn<(zip: Blob, name: string) => void>()
    const api = { listCopies: async () => ({ items, nextCursor: null }), downloadFinalCopyPdf }
    const { downloadGroupSignedPdfs, outcome } = createDownloads(libraryOn(api).library, save)
    return { save, outcome, done: downloadGroupSignedPdfs('g') }
  }

  it('pack the ready PDFs of a group, namesakes apart, and say what is missing', async () => {
    const { save, outcome, done } = zipOf([
      signed('1', 'ready'),
      signed('2', 'ready'),
      signed('3', 'pending'),
    ])
    await done
    const files = unzipSync(new Uint8Array(await save.mock.lastCall![0].arrayBuffer()))
    // Slashes are dropped from '../Zoë/' while dots and letters stay, giving '..Zoë', a plain
    // folder name. The end of each id then separates the two namesakes.
    expect(Object.keys(files)).toEqual(['..Zoë-1/Lease SIGNED.pdf', '..Zoë-2/Lease SIGNED.pdf'])
    // Three copies are completed, two ready and none failed; 2 + 0 is less than 3, so the pending
    // note is added.
    expect(outcome.get()).toMatchObject({ notes: [expect.stringContaining('still being prepared')] })
  })

  it('save no archive when one of its files fails', async () => {
    const { save, done } = zipOf([signed('1', 'ready')], () => Promise.reject(lostAnswer()))
    // Unlike a single download, a group download rejects, so its caller has to handle the error.
    await expect(done).rejects.toThrow('request_unconfirmed')
    expect(save).not.toHaveBeenCalled()
  })

  it('never open a script address', () => {
    // The address parses as a URL, so it reaches `safeLink` unchanged and is refused there. The
    // throw is synchronous, hence the wrapping function.
    expect(() => openEarlierContract('javascript:alert(1)')).toThrow('invalid_document')
  })
})
