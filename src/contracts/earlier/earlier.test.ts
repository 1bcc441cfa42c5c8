/*
 * Checks the plain functions of the earlier contracts: which document addresses a signer's page
 * accepts, which files may be uploaded, and how an edited form is merged into its stored record.
 */
import { expect, it } from 'vitest'
import {
  buildContractRecord,
  documentFault,
  EMPTY_CONTRACT_FORM,
  readUploadedContract,
} from './library/uploadedContract'
import { readPublicSignContract } from './signer/publicSignContract'

const MB = 1024 * 1024

it.each([
  ['javascript:alert(1)', { fileUrl: null }],
  ['data:text/html,<script>', { fileUrl: null }],
  ['https://example.com/a.PNG?v=1.2', { isImage: true }],
  ['https://example.com/a.pdf', { fileUrl: 'https://example.com/a.pdf', isImage: false }],
])('reads the document at %s', (fileUrl, expected) =>
  expect(readPublicSignContract({ fileUrl })).toMatchObject(expected),
)

// The limit is inclusive: exactly 25 MB passes and one byte more fails. The extension is matched
// in either case, and a bare "pdf" without a dot is no extension.
it.each([
  ['a.PDF', 25 * MB, true],
  ['a.pdf', 25 * MB + 1, false],
  ['a.pdf', 0, false],
  ['pdf', 1, false],
  ['a.docx', 1, false],
])('whether %s of %i bytes is taken', (name, size, isTaken) =>
  expect(documentFault({ name, size }) === null).toBe(isTaken),
)

it('keeps evidence and further signers through an edit, and empties what was emptied', () => {
  const existing = readUploadedContract({
    notes: 'Old',
    signers: [{ name: 'A', ip_address: '1.2.3.4' }, { name: 'B' }],
  })
  // The edit touches just the first signer's name, trimmed, so the stored IP address and signer B
  // have to survive.
  expect(buildContractRecord({ ...existing, signerName: ' C ', notes: '' }, existing)).toMatchObject({
    type: 'general',
    notes: '',
    signers: [{ name: 'C', ip_address: '1.2.3.4' }, { name: 'B' }],
  })
  expect(buildContractRecord(EMPTY_CONTRACT_FORM)).not.toHaveProperty('signers')
})
