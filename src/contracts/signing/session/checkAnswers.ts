/** What a signing session checks in every answer, whatever its client has checked before. */
import {
  CONTRACT_MAX_FIELDS,
  CONTRACT_MAX_PAGES,
  CONTRACT_MAX_ROLES,
  isDigest,
} from '@protocol/contracts/formats'
import * as read from '@protocol/contracts/readers'
import {
  ARTIFACT_STATUSES,
  CONTRACT_FIELD_KINDS,
  type ContractCommand,
  type ContractRecipientView,
  LISTED_COPY_STATUSES,
  SIGNATURE_METHODS,
} from '@protocol/contracts/records'
import { isRecord } from '@protocol/fields'
import { ContractsApiError } from '../../core/client/errors'
import { liesOnPage } from '../../core/document/fields'
import type { InspectedPdf } from '../../core/pdf/inspectContractPdf'
import { insist } from './signingApi'

/**
 * An absolute difference in the unit of the page sizes: 612 measured against 612.0000015 announced
 * is off by 0.0000015 and refused.
 */
const PAGE_SIZE_TOLERANCE = 1e-6

/**
 * Ties a failed reading to the error code that the caller names, so the same readers can report a
 * bad view, command receipt or upload receipt differently.
 */
const check = <T>(reader: read.Reader<T>, answer: unknown, code: string): T =>
  read.readWhole(reader, answer, () => new ContractsApiError(code))

const length = read.suchThat(read.finiteNumber, (value) => value > 0)
const ONE_FOR_EACH_ROLE = { most: CONTRACT_MAX_ROLES, unique: 'roleId' } as const

/**
 * Checks the fields one by one. Relations between them are left to `fitsTogether`, and `id`,
 * `recipientRoleId` and `artifact`, which are not listed here, are examined in
 * `validateRecipientView`.
 */
const VIEW = read.shape({
  revision: read.revisionNumber,
  status: read.choice([...LISTED_COPY_STATUSES, 'deleted']),
  allowProposals: read.flag,
  sequential: read.flag,
  signatureMethod: read.choice(SIGNATURE_METHODS),
  expiresAt: read.expiry,
  name: read.anyText(),
  amendments: read.anyText(),
  document: read.shape({
    sha256: read.digest,
    pages: read.list(read.shape({ width: length, height: length }), { least: 1, most: CONTRACT_MAX_PAGES }),
  }),
  recipients: read.list(read.shape({ roleId: read.roleId, name: read.anyText() }), ONE_FOR_EACH_ROLE),
  fields: read.list(
    read.shape({ id: read.roleId, type: read.choice(CONTRACT_FIELD_KINDS), required: read.flag }),
    {
      most: CONTRACT_MAX_FIELDS,
      unique: 'id',
    },
  ),
  signatures: read.list(
    read.shape({
      roleId: read.roleId,
      legalName: read.anyText(),
      signedAt: read.time,
      values: read.passing(isRecord),
    }),
    ONE_FOR_EACH_ROLE,
  ),
})

/**
 * A role named by the signer, a field or a signature must belong to one of the recipients, so a
 * view with `recipientRoleId: 'nobody'` fails even though each part has a sound shape.
 */
function fitsTogether(view: ContractRecipientView): boolean {
  const named = [view.recipientRoleId, ...[...view.fields, ...view.signatures].map(({ roleId }) => roleId)]
  return (
    named.every((roleId) => view.recipients.some((recipient) => recipient.roleId === roleId)) &&
    view.fields.every((field) => liesOnPage(field, view.document.pages.length))
  )
}

/**
 * An artifact may be called "ready" only on a completed copy, with the same revision and a proper
 * digest. With another known status, those three are not examined.
 */
function hasSoundArtifact({ artifact, status, revision }: ContractRecipientView): boolean {
  if (!isRecord(artifact) || !ARTIFACT_STATUSES.includes(artifact.status)) return false
  const fitsCopy = status === 'completed' && artifact.revision === revision && isDigest(artifact.sha256)
  return artifact.status !== 'ready' || fitsCopy
}

/** An independent copy of a signer's view, once all of it has been checked. */
export function validateRecipientView(answer: unknown, copyId: string): ContractRecipientView {
  // This reading has to come first: the checks below call `map` and `some` on lists that `VIEW`
  // has established.
  const view = check(read.asReceived<ContractRecipientView>(VIEW), answer, 'invalid_view_receipt')
  insist(view.id === copyId && fitsTogether(view), 'invalid_view_receipt')
  insist(hasSoundArtifact(view), 'invalid_artifact_receipt')
  return structuredClone(view)
}

/** Proves that a PDF is the one on which the view's fields were placed. */
export function checkSourceDocument(pdf: InspectedPdf, { document }: ContractRecipientView): void {
  // A missing size becomes NaN, and a comparison with NaN is false, so an absent page counts as a
  // mismatch instead of slipping through.
  const isClose = (measured: number, announced = NaN) => Math.abs(measured - announced) <= PAGE_SIZE_TOLERANCE
  const hasSamePages =
    pdf.pages.length === document.pages.length &&
    pdf.pages.every(
      ({ width, height }, index) =>
        isClose(width, document.pages[index]?.width) && isClose(height, document.pages[index]?.height),
    )
  // A different digest or missing bytes end in the same code as a different page size.
  insist(pdf.bytes && pdf.sha256 === document.sha256 && hasSamePages, 'page_geometry_mismatch')
}

/** Proves that a receipt answers this very command. */
export function checkCommandReceipt(answer: unknown, { type, requestKey, revision }: ContractCommand): void {
  // Signing can leave the copy partly signed, sent back for changes or completed. Another command
  // can only have led to requested changes, so "completed" is refused there.
  const outcomes =
    type === 'sign' ? ['partially_signed', 'changes_requested', 'completed'] : ['changes_requested']
  // These expectations are built for each command, because key, type and revision must equal the
  // ones that were sent.
  const receipt = read.shape({
    id: read.filledText(),
    requestKey: read.exactly(requestKey),
    type: read.exactly(type),
    revision: read.exactly(revision),
    status: read.choice(outcomes),
    at: read.time,
  })
  check(receipt, answer, 'invalid_command_receipt')
}

/** The value that names an uploaded drawing in a command, once its receipt fits the drawing. */
export function readUploadReceipt(answer: unknown, sha256: string) {
  // The digest must be the one computed from the drawing, which keeps the receipt of another
  // upload from being put into the command.
  const receipt = read.shape({
    storageKey: read.filledText(),
    sha256: read.exactly(sha256),
    mimeType: read.exactly('image/png'),
  })
  return { method: 'drawn' as const, ...check(receipt, answer, 'invalid_signature_receipt') }
}
