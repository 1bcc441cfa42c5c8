import type { ContractHostSignView } from '@protocol/contracts/records'
import { trimmedTextOf } from '@protocol/fields'
import { getBrowserTimeZone } from '@/lib/time/timeZones'
import { contractErrorCode, refuseUnless } from '../core/client/errors'
import { hasSamePages } from '../core/operations/templateOperations'
import { inspectContractPdf } from '../core/pdf/inspectContractPdf'
import type { HostSignAttempt, HostSignCopy, HostSignForm } from './hostSignAttempt'
import { buildHostSigningPrefill, emptyHostForm, normalizeDrawnSignature, withRemembered } from './prefill'
import type { HostSignApi } from './signCopies'

const FATAL_CODES = new Set([
  'revision_changed',
  'copy_changed',
  'copy_locked',
  'copy_deleted',
  'copy_not_found',
  'link_expired',
  'already_signed',
  'not_authorized',
  'recipient_not_authorized',
  'signer_has_left',
])

/** Whether this dialog can never sign the copy after such a failure. */
export const isFatalCode = (code: string): boolean => FATAL_CODES.has(code)

/** A copy whose document has been proved to be the announced one. */
export interface HostCopy {
  view: ContractHostSignView
  bytes: Uint8Array
  /** The drawn signatures of those who signed before, by digest. */
  images: Map<string, Blob>
  /** The signer's address; empty when the account's details could not be read. */
  owner: string
}

async function readPrefill(api: HostSignApi, view: ContractHostSignView, signal: AbortSignal) {
  const defaults = await api.getHostSigningDefaults(view.id, view.revision, { signal })
  const profile = await api.getSignatureProfile(signal).catch(() => defaults.profile)
  const form = buildHostSigningPrefill({ ...defaults, profile }, view, getBrowserTimeZone())
  const marks = {
    signature: await normalizeDrawnSignature(form.marks.signature),
    initials: await normalizeDrawnSignature(form.marks.initials),
  }
  const owner = trimmedTextOf(defaults.user.email).toLowerCase()
  return { owner, form: withRemembered(owner, view, { ...form, marks }) }
}

/** An image that cannot be read is left out: its field says so. */
async function readImages(api: HostSignApi, { id, signatures }: ContractHostSignView, signal: AbortSignal) {
  const digests = signatures
    .flatMap(({ values }) => Object.values(values))
    .flatMap((value) => (typeof value === 'object' && value?.method === 'drawn' ? value.sha256 : []))
  const images = new Map<string, Blob>()
  const read = async (sha256: string) =>
    images.set(sha256, await api.readHostSignatureImage(id, sha256, { signal }))
  await Promise.allSettled(Array.from(new Set(digests), read))
  return images
}

/** The other copies of a launch. One that cannot be read now stays as it was shown before, if it was. */
export async function readOthers(
  api: HostSignApi,
  copies: readonly HostSignCopy[],
  signal: AbortSignal,
  before: readonly ContractHostSignView[] = [],
): Promise<ContractHostSignView[]> {
  const read = ({ id }: HostSignCopy) =>
    api.getHostSignView(id, { signal }).catch(() => before.find((view) => view.id === id) ?? [])
  return (await Promise.all(copies.map(read))).flat()
}

/** Reads all that the dialog shows of its first copy, and fills the form. */
export async function loadHostSigning(
  api: HostSignApi,
  copy: HostSignCopy,
  attempt: HostSignAttempt,
  signal: AbortSignal,
): Promise<{ loaded: HostCopy; form: HostSignForm }> {
  const view = await api.getHostSignView(copy.id, { signal })
  refuseUnless(view.revision === copy.revision, 'revision_changed')
  // The copy may already have the host's signature from this attempt: its answer was lost, or other
  // copies of the launch are still unsigned.
  const resumes =
    attempt.command !== undefined && view.signatures.some(({ roleId }) => roleId === view.recipientRoleId)
  refuseUnless(view.canSign || resumes, view.reason || 'copy_locked')

  const { sha256, pages } = view.document
  const pdf = await inspectContractPdf(
    await api.readHostSignDocument(copy.id, copy.revision, { sha256, signal }),
    signal,
  )
  refuseUnless(pdf.sha256 === sha256 && hasSamePages(pdf.pages, pages), 'load_failed')

  const [{ owner, form }, images] = await Promise.all([
    readPrefill(api, view, signal).catch((error: unknown) => {
      if (isFatalCode(contractErrorCode(error)) && !resumes) throw error
      return { owner: '', form: emptyHostForm(getBrowserTimeZone()) }
    }),
    readImages(api, view, signal),
  ])
  return { loaded: { view, bytes: pdf.bytes, images, owner }, form: attempt.input ?? form }
}
