/*
 * Builds the calls that change a copy after it was sent: opening and saving its editor, listing
 * and dismissing the signers' proposals, and amending the text. The methods check their arguments
 * before anything goes out, and the JSON answers are read against a receipt made from those same
 * arguments, so an answer about another copy or revision is refused. Saving and amending move the
 * copy to the next revision, while reading and dismissing leave it where it is. After a save or an
 * amendment the caller has to go on with the new revision.
 */
import {
  CONTRACT_AMENDMENT_MAX_BYTES,
  CONTRACT_AMENDMENTS_MAX_LENGTH,
  CONTRACT_PROPOSAL_MAX_LENGTH,
  isCommandKey,
  isContractId,
  isProposalId,
  isRevision,
} from '@protocol/contracts/formats'
import * as read from '@protocol/contracts/readers'
import { type ContractCopyEdit, type ContractTemplate, OPEN_COPY_STATUSES } from '@protocol/contracts/records'
import {
  type CallOptions,
  type ContractRequest,
  jsonPost,
  type KeyedOptions,
  requireIdempotencyKey,
  withQuery,
} from '../client/contractRequest'
import { readArgument, readReceipt, refuseUnless } from '../client/errors'
import { leadsOn } from '../receipts/libraryRows'
import { whitelistContractTemplate } from '../receipts/templates'
import { about } from './copyManagerOperations'
import { cursorOnly } from './copyReadOperations'

const proposalId = read.passing(isProposalId)
const amendments = read.anyText(CONTRACT_AMENDMENTS_MAX_LENGTH)
/**
 * Up to 200 different proposals can be answered by one amendment, which is four full pages of
 * getHostProposals at 50 each. Naming a proposal twice is refused before sending.
 */
const PROPOSAL_IDS = read.suchThat(read.list(proposalId, { most: 200 }), read.areDistinct)
const PROPOSAL = read.shape({
  id: proposalId,
  name: read.filledText(200),
  text: read.filledText(CONTRACT_PROPOSAL_MAX_LENGTH),
  createdAt: read.time,
})

/**
 * Both checks share one code, which the failure table files under `input`, so the form stays open.
 * The id is checked before it is put into a path, where it stands unescaped.
 */
const checkEdit = (copyId: string, revision: number) =>
  refuseUnless(isContractId(copyId) && isRevision(revision), 'invalid_copy_edit')

/**
 * Unlike checkEdit, this tells a bad id from a bad revision by its code. The proposal and
 * amendment calls use it.
 */
function checkCopy(copyId: string, revision: number) {
  refuseUnless(isContractId(copyId), 'invalid_identifier')
  refuseUnless(isRevision(revision), 'invalid_revision')
}

/** Names, addresses, host details and the agreement text of a sent copy stay as they are. */
function editOf({
  fields,
  fieldMetadata,
  recipients,
  settings,
  expiresAt,
}: ContractTemplate): ContractCopyEdit {
  return {
    fields: fields.map((field) => {
      // The template keeps placeholders apart from the fields, in `fieldMetadata` under the
      // field's id, while an edit carries them on the field itself. A text field 'f1' whose
      // metadata says 'City' is sent with placeholder 'City'. Other field types, and text fields
      // without a placeholder string, go out unchanged; an empty string still counts as one.
      const placeholder = field.type === 'text' ? fieldMetadata[field.id]?.placeholder : undefined
      return typeof placeholder === 'string' ? { ...field, placeholder } : field
    }),
    roleIds: recipients.map(({ roleId }) => roleId),
    settings: read.pickFields(settings, ['sequential', 'allowProposals', 'signatureMethod', 'displaySize']),
    expiresAt,
  }
}

/** Changing a sent copy: edits, the signers' proposals, amendments. Each names the revision that it was made on. */
export const copyEditOperations = (request: ContractRequest) => ({
  async getCopyEditor(copyId: string, revision: number, options: CallOptions = {}) {
    checkEdit(copyId, revision)
    const answer = await request.json(withQuery(`/copies/${copyId}/editor`, { revision }), options)
    const receipt = read.shape({ ...about(copyId, revision), template: whitelistContractTemplate })
    return readReceipt(receipt, answer, 'invalid_copy_edit_receipt')
  },

  async readCopyEditPdf(copyId: string, revision: number, options: CallOptions = {}) {
    checkEdit(copyId, revision)
    return request.file(withQuery(`/copies/${copyId}/editor-pdf`, { revision }), options)
  },

  async saveCopyEdit(
    copyId: string,
    revision: number,
    template: ContractTemplate,
    options: KeyedOptions & Pick<ContractCopyEdit, 'openedExpiresAt'>,
  ) {
    checkEdit(copyId, revision)
    const { openedExpiresAt } = options
    // The template is whitelisted first, and editOf then takes only what may change in a sent
    // copy. `openedExpiresAt` comes from the options, because the template holds just the expiry
    // as it is now.
    const value = { ...editOf(whitelistContractTemplate(template)), openedExpiresAt }
    const post = jsonPost({ revision, value }, { key: requireIdempotencyKey(options) })
    // A save made on revision 4 must be answered with revision 5. An answer that still names 4 is
    // refused, even if its status fits.
    const receipt = read.shape({
      ...about(copyId, revision + 1),
      status: read.choice(['sent', 'changes_requested']),
    })
    const answer = await request.json(`/copies/${copyId}/editor`, options, post)
    return readReceipt(receipt, answer, 'invalid_copy_edit_receipt')
  },

  async getHostProposals(
    copyId: string,
    revision: number,
    page: { cursor?: string } = {},
    options: CallOptions = {},
  ) {
    request.ensureReady(options)
    checkCopy(copyId, revision)
    // The cursor is itself a proposal id. A page option with any other name is refused rather than
    // ignored.
    const cursor = readArgument(cursorOnly(proposalId), page, 'invalid_proposal_cursor')
    const receipt = read.suchThat(
      read.shape({
        id: read.exactly(copyId),
        revision: read.exactly(revision),
        amendments,
        proposals: read.list(PROPOSAL, { most: 50, unique: 'id' }),
        nextCursor: read.orNull(proposalId),
      }),
      ({ proposals, nextCursor }) => leadsOn(proposals, nextCursor),
    )
    const answer = await request.json(withQuery(`/copies/${copyId}/proposals`, { revision, cursor }), options)
    return readReceipt(receipt, answer, 'invalid_proposal_receipt')
  },

  async dismissHostProposal(copyId: string, id: string, revision: number, options: KeyedOptions) {
    request.ensureReady(options)
    refuseUnless(isProposalId(id), 'invalid_identifier')
    checkCopy(copyId, revision)
    const post = jsonPost({ revision }, { key: requireIdempotencyKey(options), cap: 2048 })
    // The revision stays the same, as dismissing a proposal does not change the copy's content.
    // 'expired' is accepted beside the open statuses, so a copy whose time has run out can still
    // confirm the dismissal.
    const receipt = read.shape({
      ...about(copyId, revision),
      proposalId: read.exactly(id),
      status: read.choice([...OPEN_COPY_STATUSES, 'expired']),
    })
    const answer = await request.json(`/copies/${copyId}/proposals/${id}/dismiss`, options, post)
    return readReceipt(receipt, answer, 'invalid_proposal_receipt')
  },

  /** `text` is the whole of the amendments afterwards; `proposalIds` are the proposals that it answers. */
  async amendHostCopy(
    copyId: string,
    revision: number,
    text: string,
    proposalIds: readonly string[],
    options: KeyedOptions,
  ) {
    request.ensureReady(options)
    checkCopy(copyId, revision)
    // The receipt below demands `revision + 1`, so a revision without a valid successor is refused
    // here, before the server could act on it.
    refuseUnless(isRevision(revision + 1), 'invalid_revision')
    const body = {
      revision,
      text: readArgument(amendments, text, 'invalid_amendment'),
      proposalIds: readArgument(PROPOSAL_IDS, proposalIds, 'invalid_proposals'),
    }
    refuseUnless(isCommandKey(options.idempotencyKey), 'invalid_request_key')
    const post = jsonPost(body, { key: options.idempotencyKey, cap: CONTRACT_AMENDMENT_MAX_BYTES })
    // The answer must repeat the checked text exactly, since it replaces the amendments as a
    // whole. Only 'sent' will do as status, whereas a saved edit may also come back as
    // 'changes_requested'.
    const receipt = read.shape({
      ...about(copyId, revision + 1),
      amendments: read.exactly(body.text),
      status: read.exactly('sent'),
    })
    const answer = await request.json(`/copies/${copyId}/amendments`, options, post)
    return readReceipt(receipt, answer, 'invalid_amendment_receipt')
  },
})
