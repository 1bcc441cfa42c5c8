/*
 * Checks which document `loadCopyDocument` picks for a copy, or with which code it rejects,
 * depending on the copy's status, on whether the user signs and on what the API answers. Every
 * case starts from the answers in `API` and replaces single calls.
 */
import { expect, it, vi } from 'vitest'
import type { ContractManagerApi } from '../../core/api/createContractManagerApi'
import { contractsError } from '../../core/client/errors'
import { type LaunchRow, loadCopyDocument } from './loadCopyDocument'

// Passes the `kind` of a stubbed download through as `bytes`, so that a case can name the document
// it expects. It reports four pages each time, more than the cases expect, so [1, 2, 3] and [1, 2]
// show that the list was cut.
vi.mock('../../core/pdf/inspectContractPdf', () => ({
  inspectContractPdf: async ({ kind }: { kind: string }) => ({ bytes: kind, pages: [1, 2, 3, 4] }),
}))

const API = {
  downloadFinalCopyPdf: async () => ({ kind: 'final' }),
  // Its revision matches the default row in `load`.
  getHostSignView: async () => ({
    revision: 1,
    document: { sha256: 'a', pages: [1, 2] },
    signatures: [],
    amendments: '',
  }),
  readHostSignDocument: async () => ({ kind: 'source' }),
  downloadPartialCopyPdf: async () => ({ kind: 'partial', sourcePages: 2, documentPages: 3 }),
  getHostProposals: async () => ({ amendments: 'Net 30' }),
}
/**
 * Returns a function, so that the rejection arises only when the call is made and not while the
 * cases are being set up.
 */
const refusing = (code: string) => () => Promise.reject(contractsError(code))
const NOT_READY = { downloadFinalCopyPdf: refusing('final_artifact_not_ready') }

function load(row: Partial<LaunchRow>, isSigner: boolean, api: object = {}) {
  return loadCopyDocument({
    api: { ...API, ...api } as unknown as ContractManagerApi,
    row: { id: 'c', groupId: 'g', title: 'Lease', revision: 1, status: 'sent', recipients: [], ...row },
    isSigner,
    isManager: true,
    shown: null,
    signal: new AbortController().signal,
  })
}

// `toMatchObject` compares just the fields that a case names.
it.each([
  [
    'the signed PDF of a completed copy',
    { status: 'completed' },
    true,
    {},
    { bytes: 'final', isFinal: true },
  ],
  ["the signer's view until that is written", { status: 'completed' }, true, NOT_READY, { bytes: 'source' }],
  [
    "the signer's view when it has failed",
    { status: 'completed', artifactStatus: 'failed' },
    true,
    {},
    { bytes: 'source' },
  ],
  ['the state so far to others', {}, false, {}, { bytes: 'partial', pages: [1, 2, 3], amendments: 'Net 30' }],
  [
    'only the upload without the amendments',
    {},
    false,
    { getHostProposals: refusing('x') },
    { pages: [1, 2], amendments: '' },
  ],
  [
    'the state so far when it keeps changing',
    {},
    true,
    { getHostSignView: refusing('revision_changed') },
    { bytes: 'partial' },
  ],
] as const)('shows %s', async (_, row, isSigner, api, shown) => {
  expect(await load(row, isSigner, api)).toMatchObject(shown)
})

// Somebody who doesn't sign gets no other document in place of the signed PDF. The 'failed' case
// leaves the download stub working, so its rejection comes from the artifact status.
it.each([
  ['final_artifact_not_ready', 'pending', NOT_READY],
  ['final_artifact_failed', 'failed', {}],
  ['checksum_mismatch', 'ready', { downloadFinalCopyPdf: refusing('checksum_mismatch') }],
] as const)('shows nothing of a completed copy after %s', async (code, artifactStatus, api) => {
  await expect(load({ status: 'completed', artifactStatus }, false, api)).rejects.toMatchObject({ code })
})
