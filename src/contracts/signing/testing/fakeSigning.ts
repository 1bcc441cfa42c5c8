/*
 * Builds the records and the fake client on which tests of contract signing run. `fakeSigning`
 * keeps one view in a `service` object that can be changed; view and status reads answer with what
 * it holds at that moment, and `submitCommand` replaces it, so a later read shows an earlier
 * command. The PDF blobs hold their digest as text, and `inspectDocument` returns that text as the
 * hash, so a document fits its view without a real PDF.
 */
import { vi } from 'vitest'
import type { ContractCommand, ContractRecipientView, ContractViewField } from '@protocol/contracts/records'
import type { inspectContractPdf } from '../../core/pdf/inspectContractPdf'
import type { SigningDetails } from '../session/readSigningDetails'
import type { SigningApi } from '../session/signingApi'

export const COPY_ID = 'c'.repeat(24)
export const SOURCE_DIGEST = 'a'.repeat(64)
const FINAL_DIGEST = 'f'.repeat(64)
const LETTER = { width: 612, height: 792 }

/**
 * The default role is the reader of `viewOf`, so `ownFieldsOf` finds the field. All fields share
 * one box on page 0 and so overlap.
 */
export const field = (id: string, type: ContractViewField['type'], required = false, roleId = 'ada') =>
  ({
    id,
    type,
    required,
    roleId,
    page: 0,
    x: 0.1,
    y: 0.1,
    width: 0.2,
    height: 0.1,
  }) satisfies ContractViewField

export const signatureBy = (roleId: string) => ({
  roleId,
  legalName: roleId,
  signedAt: '2026-01-02T10:00:00Z',
  values: {},
})

/**
 * `isFinalReady` needs both the status and the ready artifact. The artifact's digest is the text
 * that `readFinalPdf` serves.
 */
export const COMPLETED = {
  status: 'completed',
  signatures: [signatureBy('ada'), signatureBy('host')],
  artifact: { status: 'ready', revision: 1, sha256: FINAL_DIGEST },
} satisfies Partial<ContractRecipientView>

/**
 * `changes` replaces whole top-level values, so a new `fields` drops all five defaults. The order
 * of recipients counts: with `sequential: true` the unsigned host comes first, and
 * `canRecipientSign` refuses `ada`.
 */
export const viewOf = (changes: Partial<ContractRecipientView> = {}): ContractRecipientView => ({
  id: COPY_ID,
  revision: 1,
  name: 'Lease',
  status: 'sent',
  document: { sha256: SOURCE_DIGEST, pages: [LETTER] },
  sequential: false,
  allowProposals: true,
  signatureMethod: 'either',
  expiresAt: null,
  amendments: '',
  recipientRoleId: 'ada',
  recipients: [
    { roleId: 'host', name: 'Hana', roleKind: 'host' },
    { roleId: 'ada', name: 'Ada', email: 'ada@example.com' },
  ],
  fields: [
    field('sign', 'signature', true),
    field('again', 'signature'),
    field('day', 'date', true),
    field('mail', 'email'),
    field('theirs', 'text', false, 'host'),
  ],
  signatures: [],
  artifact: { status: 'none' },
  ...changes,
})

export const detailsOf = (changes: Partial<SigningDetails> = {}): SigningDetails => ({
  legalName: 'Ada Lovelace',
  signerEmail: 'ada@example.com',
  timeZone: 'Europe/Paris',
  consent: true,
  values: { sign: { method: 'typed', text: 'Ada', font: 'script' } },
  requestKey: 'request-1',
  ...changes,
})

/** A service with one copy, whose `view` a test changes. Its PDFs hold nothing but their digest. */
export function fakeSigning(changes?: Partial<ContractRecipientView>) {
  const service = { view: viewOf(changes) }
  // An upload answers with the digest cut from its request key: `sig_abc` gives `abc`.
  const api = {
    getRecipientView: vi.fn<SigningApi['getRecipientView']>(async () => service.view),
    getRecipientStatus: vi.fn(async () => service.view),
    readDocumentPdf: vi.fn(async () => new Blob([SOURCE_DIGEST])),
    readFinalPdf: vi.fn(async () => new Blob([FINAL_DIGEST])),
    readSignatureImage: vi.fn(async () => new Blob(['png'])),
    uploadSignatureImage: vi.fn(async (_: string, { requestKey }: { requestKey: string }) => ({
      storageKey: crypto.randomUUID(),
      sha256: requestKey.slice('sig_'.length),
      mimeType: 'image/png' as const,
    })),
    submitCommand: vi.fn(async (_: string, { type, requestKey, revision }: ContractCommand) => {
      // Signing leaves `ada` as the sole signer, even if the view began with a host's signature;
      // any other command empties the list. The view's revision stays as it was.
      const status = type === 'sign' ? ('partially_signed' as const) : ('changes_requested' as const)
      service.view = { ...service.view, status, signatures: type === 'sign' ? [signatureBy('ada')] : [] }
      return { id: 'receipt', type, requestKey, revision, status, at: '2026-01-02T10:00:00Z' }
    }),
    requestCode: vi.fn(async () => ({
      to: 'a•••@example.com',
      resendAfterSeconds: 59.1,
      expiresInSeconds: 600,
    })),
    verifyCode: vi.fn(async () => ({ session: 'e'.repeat(64), expiresAt: '2099-01-01T00:00:00Z' })),
  }
  const inspectDocument: typeof inspectContractPdf = async (file) => ({
    bytes: new Uint8Array(1),
    sha256: await file.text(),
    pages: [LETTER],
  })
  // A UUID without its dashes has 32 digits, of which 24 are kept, so the token has 24 + 1 + 64 =
  // 89 characters.
  const token = `${crypto.randomUUID().replaceAll('-', '').slice(0, 24)}.${'d'.repeat(64)}`
  // The other mocks are the same functions as in `api`, so calls through either client are counted
  // together. The upload returns undefined until a test gives it an answer.
  const liveApi = { ...api, uploadSignatureImage: vi.fn() }
  return { service, api, liveApi, setup: { copyId: COPY_ID, token, api, inspectDocument, enabled: true } }
}
