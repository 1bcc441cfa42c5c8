import { type AnyRecord, firstField, idText, listOf, recordOf, textOf } from '@protocol/fields'
import type { BadgeProps } from '@/components/ui/Badge'
import { text } from '@/lib/language/translate'
import { matchesSearch } from '@/lib/matchesSearch'
import { isValidContractEmail } from '../../core/document/isValidContractEmail'

const LARGEST_FILE_BYTES = 25 * 1024 * 1024
export const DOCUMENT_EXTENSIONS = ['.pdf', '.jpg', '.jpeg', '.png']

export const UPLOADED_STATUSES = new Map<
  string,
  { label: string; variant: BadgeProps['variant']; note?: string }
>([
  [
    'draft',
    { label: text('Draft'), variant: 'outline', note: text('Mark this contract as Sent to enable signing.') },
  ],
  ['sent', { label: text('Sent'), variant: 'warning' }],
  [
    'signed',
    {
      label: text('Signed'),
      variant: 'success',
      note: text('Signed and locked — fields can no longer be edited.'),
    },
  ],
  [
    'expired',
    {
      label: text('Expired'),
      variant: 'destructive',
      note: text('This contract has expired and can no longer be signed or edited.'),
    },
  ],
])

export const EMPTY_CONTRACT_FORM = {
  name: '',
  type: '',
  status: 'draft',
  fileUrl: '',
  fileName: '',
  signerName: '',
  signerEmail: '',
  notes: '',
}

export type ContractForm = typeof EMPTY_CONTRACT_FORM

/** An uploaded contract: what its form shows, and what the platform added. */
export interface UploadedContract extends ContractForm {
  id: string
  signedAt: string
  /** The first is the contract's signer, with the evidence of the signature. */
  signers: AnyRecord[]
}

export function readUploadedContract(record: AnyRecord): UploadedContract {
  const signers = listOf(record.signers).map(recordOf)
  return {
    id: idText(firstField(record, 'id', '_id')),
    name: textOf(record.name),
    type: record.type === 'general' ? '' : textOf(record.type),
    status: textOf(record.status) || 'draft',
    fileUrl: textOf(firstField(record, 'fileUrl', 'file_url')),
    fileName: textOf(record.fileName),
    signerName: textOf(signers[0]?.name),
    signerEmail: textOf(signers[0]?.email),
    notes: textOf(record.notes),
    signedAt: textOf(record.signedAt),
    signers,
  }
}

/** What was put onto the document, or typed; empty while nobody has signed here. */
export const uploadedSignatureOf = ({ signers: [signer = {}] }: UploadedContract): string =>
  textOf(firstField(signer, 'signature_data', 'signatureData'))

export const MARKED_BY_HAND = text('Marked as signed by hand. Nobody has signed it here.')

/** Whether only the host says that it is signed. */
export const isMarkedByHand = (contract: UploadedContract): boolean =>
  contract.status === 'signed' && !uploadedSignatureOf(contract)

export const isLocked = ({ status }: ContractForm): boolean => status === 'signed' || status === 'expired'

/** The record that a form is saved as. A field that was emptied is sent, or its old value would stay. */
export function buildContractRecord(form: ContractForm, existing?: UploadedContract) {
  const [name, email, notes] = [form.signerName.trim(), form.signerEmail.trim(), form.notes.trim()]
  const [signer, ...others] = existing?.signers ?? []
  return {
    name: form.name.trim(),
    type: form.type.trim() || 'general',
    status: form.status,
    fileUrl: form.fileUrl,
    ...(form.fileName && { fileName: form.fileName }),
    ...((name || email || signer) && { signers: [{ ...signer, name, email }, ...others] }),
    ...((notes || existing?.notes) && { notes }),
  }
}

export const lacksSignerEmail = ({ status, signerEmail }: ContractForm): boolean =>
  status === 'sent' && !isValidContractEmail(signerEmail.trim())

/** Why a form cannot be saved; null when it can. */
export function contractFormFault(form: ContractForm): string | null {
  if (!form.name.trim()) return text('Give the contract a name.')
  if (lacksSignerEmail(form)) return text('Add a valid signer email before marking this contract as Sent.')
  return form.fileUrl.trim() ? null : text('Attach a PDF or image before saving this contract.')
}

/** Why a file cannot be a contract's document; null when it can. */
export function documentFault({ name, size }: Pick<File, 'name' | 'size'>): string | null {
  if (size === 0) return text('That file is empty.')
  if (size > LARGEST_FILE_BYTES) return text('Files must be 25MB or smaller.')
  if (DOCUMENT_EXTENSIONS.some((extension) => name.toLowerCase().endsWith(extension))) return null
  return text("Use a PDF, JPG, or PNG. Word documents can't be signed in-app. Convert to PDF first.")
}

export const isContractFound = (
  { name, type, signerName, signerEmail }: ContractForm,
  search: string,
): boolean => matchesSearch(search, [name, type, signerName, signerEmail].join(' '))
