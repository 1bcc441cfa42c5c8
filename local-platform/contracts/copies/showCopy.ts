/*
 * Turns a stored copy into the forms in which its readers see it: the library's row, the list of a
 * live launch, the signing pages and the editor's template. Two forms are the base of others: the
 * row spreads the team copy and then puts the addresses back, and both signing pages extend one
 * view that leaves out other people's addresses. Status is derived from the time passed in and
 * nothing is stored here, so the same copy can look different a moment later.
 */
import type {
  ContractCopy,
  ContractCopyRecipient,
  ContractGroupSummary,
  ContractHostSignView,
  ContractRecipientView,
  ContractTeamCopy,
  ContractTemplate,
  ListedCopyStatus,
} from '@protocol/contracts/records'
import type { Platform } from '../../platform'
import { hasSigned, isCompleted, partiesInTurn, copyStatusOf } from './copyLife'
import type { Copy, Party, StoredCopy } from './copyRecord'
import { findLeaver, findLostSigner, whyCannotSignNow } from './lostSigner'

/** A deleted copy is shown to nobody. */
const listedStatusOf = (copy: Copy, now: number) => copyStatusOf(copy, now) as ListedCopyStatus

/**
 * An empty inTurn marks everyone who hasn't signed as waiting. Left out or undefined, the turn
 * comes from partiesInTurn.
 */
function showRecipients(copy: Copy, inTurn = partiesInTurn(copy)): ContractCopyRecipient[] {
  return copy.parties.map((party, index) => {
    const signature = copy.signatures.find(({ roleId }) => roleId === party.roleId)
    const proposal = copy.proposals.findLast(({ roleId }) => roleId === party.roleId)
    const whenInTurn = copy.settings.sequential ? 'next' : 'ready'
    // The test is by identity, so inTurn has to hold the copy's own party objects. In a sequential
    // copy where the first of three has signed and the second is in turn, the states are signed,
    // next and waiting.
    const unsigned = inTurn.includes(party) ? whenInTurn : 'waiting'
    return {
      name: party.name,
      email: party.email,
      emailEditable: party.isEmailEditable && !signature,
      roleId: party.roleId,
      roleName: party.roleName,
      roleKind: party.kind,
      order: index + 1,
      status: signature ? 'signed' : unsigned,
      signed: Boolean(signature),
      signedAt: signature?.signedAt ?? null,
      proposal: proposal ? { id: proposal.id, status: 'open', createdAt: proposal.createdAt } : null,
    }
  })
}

/** The role that a copy was sent for, unless an edit has taken it out. */
const participantRoleOf = ({ parties, participantRoleId }: Copy) =>
  parties.find(({ roleId }) => roleId === participantRoleId)?.roleId

export function summarizeGroup(copies: readonly Copy[], now: number): ContractGroupSummary {
  const count = (test: (copy: Copy) => unknown) => copies.filter(test).length
  // A copy has one status at a time, so it adds to at most one of these counts. Other statuses
  // show in the total alone.
  const having = (status: ListedCopyStatus) => count((copy) => copyStatusOf(copy, now) === status)
  // signersSigned counts copies, not signatures. Of three copies, one completed, one signed by its
  // participant but not yet by the host, and one untouched, total is 3, completed 1 and
  // signersSigned 2.
  return {
    total: copies.length,
    completed: having('completed'),
    changesRequested: having('changes_requested'),
    partiallySigned: having('partially_signed'),
    expired: having('expired'),
    signersSigned: count((copy) => isCompleted(copy) || hasSigned(copy, copy.participantRoleId ?? '')),
    newLinkRequested: count((copy) => copy.linkRequestedAt),
  }
}

/** A copy in the list of somebody who follows a live launch and does not manage it: without addresses. */
export const showTeamCopy = (copy: StoredCopy, now: number): ContractTeamCopy => ({
  id: copy.id,
  groupId: copy.groupId,
  revision: copy.revision,
  title: copy.title,
  status: listedStatusOf(copy, now),
  participantRoleId: participantRoleOf(copy),
  recipients: showRecipients(copy).map((recipient) => ({ ...recipient, email: null, emailEditable: false })),
})

/** A copy as the library lists it. */
export function showCopyRow(
  platform: Platform,
  copy: StoredCopy,
  groupSummary: ContractGroupSummary,
): ContractCopy {
  const { roomId, sessionId } = copy
  // Unlike findLostSigner, this doesn't ask first whether the signers are done. With a leaver,
  // showRecipients gets an empty turn below, so nobody is shown as next or ready; without one it
  // gets undefined, and its default applies.
  const lostSigner = findLeaver(platform, copy)
  // The spread has to come first: it brings recipients without addresses, which the next member
  // replaces.
  return {
    ...showTeamCopy(copy, platform.clock.now()),
    recipients: showRecipients(copy, lostSigner && []),
    lostSigner: lostSigner?.name,
    templateId: copy.templateId,
    artifactStatus: copy.artifact.status,
    source: 'Uploaded PDF',
    sourceName: copy.sourceName,
    ...(roomId && sessionId && { sourceContext: { roomId, sessionId } }),
    groupSummary,
    sentAt: copy.createdAt,
    updatedAt: copy.updatedAt,
    linkGeneration: copy.linkGeneration,
    linkRequestedAt: copy.linkRequestedAt,
    expiresAt: copy.expiresAt,
    editable: copy.signatures.length === 0,
    sequential: copy.settings.sequential,
    observers: copy.observers,
    signedCount: copy.signatures.length,
    totalSigners: copy.parties.length,
    copies: [],
  }
}

/** The document with its fields and signatures. Of the addresses it holds only the reader's own. */
export function showView(copy: StoredCopy, readerRoleId: string, now: number) {
  const { sequential, signatureMethod, consentText } = copy.settings
  // Each reader gets all fields and signed values, but email and signerEmail only under their own
  // role. Names are cut to 100 characters.
  return {
    id: copy.id,
    revision: copy.revision,
    name: copy.title,
    status: listedStatusOf(copy, now),
    document: { sha256: copy.document.sha256, pages: copy.document.pages },
    sequential,
    signatureMethod,
    consentText,
    expiresAt: copy.expiresAt,
    amendments: copy.amendments,
    recipientRoleId: readerRoleId,
    recipients: copy.parties.map(({ roleId, name, email, kind }) => ({
      roleId,
      name: name.slice(0, 100),
      roleKind: kind,
      ...(roleId === readerRoleId && { email }),
    })),
    fields: copy.fields,
    signatures: copy.signatures.map(({ roleId, legalName, signerEmail, signedAt, values }) => ({
      roleId,
      legalName,
      signedAt,
      values,
      ...(roleId === readerRoleId && { signerEmail }),
    })),
  }
}

/** The signed PDF is mailed in the transaction that stores it, so its mail follows from its own state. */
const FINAL_MAIL = { pending: 'preparing', ready: 'accepted', failed: 'failed' } as const

export function showRecipientView(platform: Platform, copy: StoredCopy, party: Party): ContractRecipientView {
  const { status, sha256 } = copy.artifact
  // The digest goes out only once the artifact is ready. The mail's state is left out for status
  // none, which FINAL_MAIL has no entry for. A pending PDF gives preparing, or unavailable if the
  // party has no address.
  return {
    ...showView(copy, party.roleId, platform.clock.now()),
    ...(findLostSigner(platform, copy) && { hasLostSigner: true }),
    allowProposals: copy.settings.allowProposals,
    artifact: status === 'ready' ? { status, revision: copy.revision, sha256 } : { status },
    redirect: copy.redirect,
    ...(status !== 'none' && {
      finalCopyEmail: { status: party.email ? FINAL_MAIL[status] : 'unavailable' },
    }),
  }
}

export function showHostSignView(platform: Platform, copy: StoredCopy, party: Party): ContractHostSignView {
  // canSign and reason both come from this one answer, so they can't disagree. A colleague who has
  // left turns even a free turn into signer_has_left.
  const reason = whyCannotSignNow(platform, copy, party.roleId)
  return { ...showView(copy, party.roleId, platform.clock.now()), canSign: reason === null, reason }
}

/** A sent copy in the form that the editor takes. */
export const showAsTemplate = (copy: Copy): ContractTemplate => ({
  name: copy.title,
  isTemplate: false,
  folderId: '',
  expiresAt: copy.expiresAt,
  document: { storageKey: '', sha256: copy.document.sha256, pages: copy.document.pages },
  recipients: copy.parties.map(({ roleId, name, email, kind, color, userId }) => ({
    roleId,
    identityKey: userId ? `user:${userId}` : `role:${roleId}`,
    name,
    email: email ?? '',
    kind,
    color,
    ...(kind === 'team' && { memberUserId: userId }),
  })),
  fields: copy.fields,
  fieldMetadata: Object.fromEntries(
    copy.fields.flatMap(({ id, placeholder }) => {
      // Only fields that the copy still has are looked up, and one with neither detail yields no
      // entry instead of an empty one.
      const hostDetail = copy.fieldMetadata[id]?.hostDetail
      return placeholder || hostDetail ? [[id, { placeholder, hostDetail }]] : []
    }),
  ),
  settings: copy.settings,
})
