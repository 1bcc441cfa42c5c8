/*
 * Builds the readers that check lists of templates and of sent copies, and the progress of a
 * single copy. A reader tests members one by one through `shape`, and `suchThat` then compares
 * members with each other, such as a count with the length of its list. `libraryPage` wraps a row
 * reader into a page reader, which also ties the cursor to the last row. Templates and copies
 * share the members in `ROW`, and copies and progress share the rules for recipients.
 */
import { CONTRACT_MAX_ROLES } from '@protocol/contracts/formats'
import * as read from '@protocol/contracts/readers'
import {
  ARTIFACT_STATUSES,
  type ContractCopy,
  type ContractCopyRecipient,
  type ContractPage,
  type ContractRoleKind,
  type ContractTemplateRow,
  LISTED_COPY_STATUSES,
  type ListedCopyStatus,
  RECIPIENT_STATUSES,
} from '@protocol/contracts/records'
import { CONTRACT_MAX_OBSERVERS } from '@protocol/contracts/sending'
import { recordOf } from '@protocol/fields'

/** Asks for rows that say where their document came from. */
export const LIBRARY_REQUEST = { headers: { Accept: 'application/json; contract-library-source=1' } }

/** The members of a query that say which page is wanted. */
export const PAGE_QUERY = {
  cursor: read.optional(read.orNull(read.recordId)),
  limit: read.optional(read.wholeNumber(1, 50)),
}

/** Whether a page ends the list, or names its last item as the cursor of the next. */
export const leadsOn = (items: readonly { id: string }[], nextCursor: string | null) =>
  nextCursor === null || nextCursor === items.at(-1)?.id

/** A page of at most `limit` rows with different ids. */
export const libraryPage = <Row extends { id: string }>(row: read.Reader<Row>, limit = 20) =>
  read.suchThat<ContractPage<Row>>(
    read.shape({
      items: read.list(row, { most: limit, unique: 'id' }),
      nextCursor: read.orNull(read.anyText()),
    }),
    ({ items, nextCursor }) => leadsOn(items, nextCursor),
  )

const count = read.wholeNumber(0)
const email = read.orNull(read.anyText(254))
const roleKind = read.passedOn<ContractRoleKind | undefined>()
const uncheckedFlag = read.passedOn<boolean | undefined>()
/**
 * A missing revision and a null one both come out as null, so users of a row have one case to
 * handle.
 */
const revisionOrNull = read.absentAs(null, read.orNull(read.revisionNumber))

/**
 * The members that both kinds of row carry. `copies` must be an empty list here: a row with even
 * one nested copy is refused.
 */
const ROW = {
  id: read.recordId,
  title: read.filledText(200),
  source: read.orNull(read.exactly('Uploaded PDF')),
  updatedAt: read.time,
  totalSigners: count,
  copies: read.list(read.passedOn<never>(), { most: 0 }),
}

/**
 * A template is a draft that nobody has signed, so `signedCount` must be 0. `totalSigners` must
 * match the list: two recipients with a total of 3 are refused.
 */
export const templateRow = read.suchThat<ContractTemplateRow>(
  read.shape({
    ...ROW,
    folderId: read.recordId,
    templateRevision: revisionOrNull,
    status: read.exactly('Draft'),
    recipients: read.list(read.shape({ name: read.filledText(100), email, roleKind }), {
      most: CONTRACT_MAX_ROLES,
    }),
    signedCount: read.exactly(0),
    isTemplate: uncheckedFlag,
    emailDraft: uncheckedFlag,
    activeInSession: uncheckedFlag,
  }),
  (row) => row.totalSigners === row.recipients.length,
)

/**
 * Recipients must arrive in signing order, counted from 1: the third entry has to carry `order` 3,
 * so a gap or a swap refuses the whole list. `signed` must say the same as `status`. The reader
 * for the proposal id is a parameter because `copyRow` and `signerProgress` accept different texts
 * there.
 */
const copyRecipients = (proposalId: read.Reader<string>) =>
  read.suchThat<ContractCopyRecipient[]>(
    read.list(
      read.shape({
        name: read.filledText(200),
        email,
        emailEditable: uncheckedFlag,
        roleId: read.roleId,
        roleName: read.optional(read.filledText(200)),
        roleKind,
        order: count,
        status: read.choice(RECIPIENT_STATUSES),
        signed: read.flag,
        signedAt: read.orNull(read.time),
        proposal: read.orNull(
          read.shape({ id: proposalId, status: read.exactly('open'), createdAt: read.time }),
        ),
      }),
      { least: 1, most: CONTRACT_MAX_ROLES, unique: 'roleId' },
    ),
    (recipients) =>
      recipients.every(
        ({ order, signed, status }, index) => order === index + 1 && signed === (status === 'signed'),
      ),
  )

/**
 * Only `completed` is compared with `total`; the other counts just have to be whole numbers from
 * 0.
 */
const groupSummary = read.suchThat(
  read.shape({
    total: read.wholeNumber(1),
    completed: count,
    changesRequested: count,
    partiallySigned: count,
    expired: count,
    signersSigned: read.optional(count),
    newLinkRequested: read.optional(count),
  }),
  ({ completed, total }) => completed <= total,
)

function sourceContext(value: unknown) {
  // The keys are counted before the two ids are read, so a third member refuses the object even
  // when both ids are good.
  read.demand(Object.keys(recordOf(value)).length === 2)
  return read.shape({ roomId: read.filledText(128), sessionId: read.filledText(128) })(value)
}

/**
 * Beyond the rules for recipients, a copy needs a signing time for those who signed and null for
 * the others. `signedCount` is held to at most `totalSigners`, while `signerProgress` compares it
 * with the flags themselves. A `participantRoleId` may be missing, but one that is given must
 * belong to a recipient.
 */
export const copyRow = read.suchThat<ContractCopy>(
  read.shape({
    ...ROW,
    templateId: read.recordId,
    status: read.choice(LISTED_COPY_STATUSES),
    artifactStatus: read.optional(read.choice(ARTIFACT_STATUSES)),
    sourceName: read.passedOn<string | undefined>(),
    groupId: read.filledText(200),
    groupSummary: read.optional(groupSummary),
    sentAt: read.passedOn<string | undefined>(),
    linkGeneration: read.passedOn<number | undefined>(),
    linkRequestedAt: read.passedOn<string | null | undefined>(),
    lostSigner: read.optional(read.anyText(200)),
    expiresAt: read.expiry,
    editable: read.optional(read.flag),
    sequential: read.optional(read.flag),
    participantRoleId: read.optional(read.roleId),
    sourceContext: read.optional(sourceContext),
    revision: revisionOrNull,
    recipients: copyRecipients(read.filledText(128)),
    observers: read.absentAs(
      [],
      read.list(read.shape({ name: read.filledText(200), email: read.filledText(254) }), {
        most: CONTRACT_MAX_OBSERVERS,
      }),
    ),
    signedCount: count,
  }),
  ({ recipients, totalSigners, signedCount, participantRoleId }) =>
    totalSigners === recipients.length &&
    signedCount <= totalSigners &&
    recipients.every(({ signed, signedAt }) => signed === (signedAt !== null)) &&
    (participantRoleId === undefined || recipients.some(({ roleId }) => roleId === participantRoleId)),
)

/** How far the signers of one copy are. */
export const signerProgress = read.suchThat(
  read.shape({
    id: read.recordId,
    revision: read.revisionNumber,
    status: read.passedOn<ListedCopyStatus>(),
    recipients: copyRecipients(read.anyText(120)),
    signedCount: count,
    totalSigners: count,
  }),
  ({ recipients, totalSigners, signedCount }) =>
    totalSigners === recipients.length && signedCount === recipients.filter(({ signed }) => signed).length,
)

/**
 * Taken from the reader, so the type follows when a member is added to or removed from the shape.
 */
export type SignerProgress = ReturnType<typeof signerProgress>
