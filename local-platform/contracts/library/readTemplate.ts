/*
 * Checks what a page sends when it saves a template or edits a copy. Two schemas, built on the
 * same field and settings readers, turn unknown input into typed values; a separate judgement then
 * runs the editor's own validation on the whole contract. `saveTemplate` reads with the first
 * schema, puts in the document with its pages from the stored upload, and only then asks for the
 * judgement.
 */
import { CONTRACT_MAX_FIELDS, CONTRACT_MAX_ROLES, isContractId } from '@protocol/contracts/formats'
import * as read from '@protocol/contracts/readers'
import {
  CONTRACT_FIELD_KINDS,
  CONTRACT_ROLE_KINDS,
  type ContractCopyEdit,
  type ContractTemplate,
  HOST_DETAILS,
  SIGNATURE_METHODS,
} from '@protocol/contracts/records'
import {
  CONSENT_TEXT_MAX_LENGTH,
  CONTRACT_ROLE_COLORS,
  createContractDraft,
} from '@/contracts/core/document/contractDraft'
import { validateContract } from '@/contracts/core/document/validateContract'

const shortText = read.optional(read.anyText(200))
/** A copy's history takes no longer ids. */
const roleId = read.suchThat(read.roleId, ({ length }) => length <= 100)

/**
 * Shared by templates and copy edits, so that both take the same fields. Positions and sizes need
 * only be finite here; no reader compares them with the page. The `id` lacks the limit of 100
 * characters that `roleId` has.
 */
const FIELD = {
  id: read.roleId,
  type: read.choice(CONTRACT_FIELD_KINDS),
  roleId,
  required: read.flag,
  page: read.wholeNumber(0),
  x: read.finiteNumber,
  y: read.finiteNumber,
  width: read.finiteNumber,
  height: read.finiteNumber,
  label: shortText,
}

const SETTINGS = {
  sequential: read.flag,
  allowProposals: read.flag,
  signatureMethod: read.choice(SIGNATURE_METHODS),
  displaySize: read.choice(['modal', 'fullscreen']),
}

/** A template as a page sends it. The sizes of its pages are not taken from there: the upload knows them. */
export const SENT_TEMPLATE = read.shape({
  name: read.filledText(200),
  isTemplate: read.absentAs(true, read.flag),
  folderId: read.recordId,
  templateId: read.optional(read.recordId),
  templateRevision: read.optional(read.revisionNumber),
  expiresAt: read.absentAs(null, read.expiry),
  expiresInDays: read.optional(read.wholeNumber(1, 365)),
  document: read.shape({ storageKey: read.filledText(500), sha256: read.digest }),
  recipients: read.list(
    read.shape({
      roleId,
      identityKey: read.anyText(200),
      name: read.anyText(200),
      email: read.absentAs('', read.anyText(254)),
      kind: read.choice(CONTRACT_ROLE_KINDS),
      color: read.choice(CONTRACT_ROLE_COLORS),
      // Empty while nobody has been chosen.
      memberUserId: read.optional(read.passing<string>((id) => id === '' || isContractId(id))),
    }),
    { most: CONTRACT_MAX_ROLES },
  ),
  fields: read.list(read.shape(FIELD), { most: CONTRACT_MAX_FIELDS }),
  fieldMetadata: read.absentAs(
    {},
    read.table(
      read.roleId,
      read.shape({ placeholder: shortText, hostDetail: read.optional(read.choice(HOST_DETAILS)) }),
      CONTRACT_MAX_FIELDS,
    ),
  ),
  settings: read.shape({ ...SETTINGS, consentText: read.optional(read.filledText(CONSENT_TEXT_MAX_LENGTH)) }),
})

/**
 * An edit carries the placeholder on the field itself, and only a `text` field may have one: any
 * other type with a placeholder fails, and without it passes. `expiresAt` has no default here,
 * whereas a template that leaves it out is read as null.
 */
export const COPY_EDIT: read.Reader<ContractCopyEdit> = read.shape({
  fields: read.list(
    read.suchThat(
      read.shape({ ...FIELD, placeholder: shortText }),
      ({ type, placeholder }) => type === 'text' || placeholder === undefined,
    ),
    { most: CONTRACT_MAX_FIELDS },
  ),
  roleIds: read.list(roleId, { least: 1, most: CONTRACT_MAX_ROLES }),
  settings: read.shape(SETTINGS),
  expiresAt: read.expiry,
  openedExpiresAt: read.optional(read.expiry),
})

/**
 * Whether the editor would have saved it. Expiries are judged elsewhere, by the platform's clock.
 * A draft may still lack signers and their signature fields.
 */
export const isSoundContract = (contract: ContractTemplate, as: 'draft' | 'template' | 'copy') =>
  validateContract(createContractDraft({ ...contract, expiresAt: null }), { sentCopy: as === 'copy' }).every(
    ({ step }) => as === 'draft' && (step === 1 || step === 2),
  )
