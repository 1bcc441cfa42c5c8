/*
 * Holds what a manager does with a copy that is already out: checking and carrying out its
 * deletion, renewing and fetching links, sending invitations again, adding an address and mailing
 * the signed PDF. The methods check the ids, post JSON and, apart from renewCopyLink, compare the
 * answer with a receipt that names the same copy. Calls that change or mail something carry the
 * caller's idempotency key; asking whether a copy can be deleted and fetching a link do not.
 * `about` is shared with the edit operations.
 */
import {
  CONTRACT_MAX_ROLES,
  isContractId,
  isRevision,
  isRoleId,
  isSignerToken,
} from '@protocol/contracts/formats'
import * as read from '@protocol/contracts/readers'
import type { ContractExpiry } from '@protocol/contracts/records'
import { isRecord, recordOf } from '@protocol/fields'
import { isOwnLoopbackUrl } from '@/lib/safety/ownLoopback'
import {
  type CallOptions,
  type ContractRequest,
  jsonPost,
  type KeyedOptions,
  requireIdempotencyKey,
} from '../client/contractRequest'
import { readArgument, readReceipt, refuseUnless } from '../client/errors'

/**
 * What renewCopyLink takes. The type admits a missing `tokenGeneration`, but RENEWAL does not read
 * it as optional, so a renewal without one fails with 'invalid_link_renewal' before it is sent.
 */
export interface LinkRenewal {
  revision: number
  /** The row's `linkGeneration`. */
  tokenGeneration: number | undefined
  expiresAt: ContractExpiry
  /** New addresses, for signers whose address may still change. */
  recipients?: { roleId: string; email: string }[]
}

/** The members by which a receipt says which copy and revision it is about. */
export const about = (copyId: string, revision: number) => ({
  copyId: read.exactly(copyId),
  revision: read.exactly(revision),
})

/**
 * The failure table files this code under `changed`, so a malformed id or revision ends the flow
 * instead of offering a retry.
 */
const checkAction = (copyId: string, revision: number) =>
  refuseUnless(isContractId(copyId) && isRevision(revision), 'invalid_manager_action')

const RENEWAL = read.shape({
  revision: read.revisionNumber,
  tokenGeneration: read.wholeNumber(),
  expiresAt: read.expiry,
  recipients: read.passedOn<LinkRenewal['recipients']>(),
})

/** A link to this copy whose secret stands in the fragment alone, where no server sees it. */
const signerLink = (copyId: string) => (value: unknown) => {
  // The URL constructor throws a TypeError of its own on bad input. Asking canParse first lets
  // such a value fail through read.demand like the other conditions.
  read.demand(typeof value === 'string' && URL.canParse(value))
  const url = new URL(value)
  read.demand(url.protocol === 'https:' || isOwnLoopbackUrl(url))
  // A query would be sent to the server along with the path, so a link that has one is refused, as
  // is one with a user name or password.
  read.demand(!url.username && !url.password && !url.search)
  // For copy 'abc' the path must end in '/abc'; the slash keeps '/xabc' from matching. `hash`
  // begins with '#', which slice(1) removes before the token is checked.
  read.demand(url.pathname.endsWith(`/${copyId}`) && isSignerToken(url.hash.slice(1)))
  return url.href
}

function contactRequest(value: unknown) {
  // Three members in all, together with the three that the shape reads, leave no room for an extra
  // one.
  read.demand(Object.keys(recordOf(value)).length === 3)
  const contact = read.shape({
    roleId: read.roleId,
    revision: read.revisionNumber,
    email: read.anyText(254),
  })(value)
  const email = contact.email.trim()
  read.demand(!/[\p{Cc},;"]/u.test(contact.email) && /^[^\s@<>]+@[^\s@<>]+\.[^\s@<>]+$/.test(email))
  return { ...contact, email }
}

function signedCopyRequest(value: unknown) {
  // An absent `recipients` means all parties. A misspelt name must therefore be refused: if it
  // were dropped, a mail meant for one person would go to everybody. For the same reason an empty
  // list is not accepted below.
  read.demand(isRecord(value) && Object.keys(value).every((name) => name === 'recipients'))
  return read.shape({ recipients: read.optional(read.list(read.filledText(254), { least: 1, most: 40 })) })(
    value,
  )
}

/** What a manager does with a sent copy: links, invitations, addresses and deletion. */
export const copyManagerOperations = (request: ContractRequest) => ({
  async readCopyDeleteEligibility(copyId: string, revision: number, options: CallOptions = {}) {
    checkAction(copyId, revision)
    const answer = await request.json(`/copies/${copyId}/delete-eligibility`, options, jsonPost({ revision }))
    return readReceipt(
      read.shape({ ...about(copyId, revision), deletable: read.flag }),
      answer,
      'invalid_response',
    )
  },

  async deleteCopy(copyId: string, revision: number, options: KeyedOptions) {
    checkAction(copyId, revision)
    const post = jsonPost({ revision }, { key: requireIdempotencyKey(options) })
    // The receipt names the revision that was asked for, not the next one; deletion shows in the
    // status alone.
    const receipt = read.shape({ ...about(copyId, revision), status: read.exactly('deleted') })
    return readReceipt(
      receipt,
      await request.json(`/copies/${copyId}/delete`, options, post),
      'invalid_response',
    )
  },

  /** The answer is unchecked. */
  async renewCopyLink(copyId: string, renewal: LinkRenewal, options: KeyedOptions): Promise<unknown> {
    // Only the id is checked here, as RENEWAL covers the revision. Both give the same code.
    refuseUnless(isContractId(copyId), 'invalid_link_renewal')
    const body = readArgument(RENEWAL, renewal, 'invalid_link_renewal')
    return request.json(
      `/copies/${copyId}/renew`,
      options,
      jsonPost(body, { key: requireIdempotencyKey(options) }),
    )
  },

  async resendCopy(copyId: string, revision: number, options: KeyedOptions) {
    checkAction(copyId, revision)
    const post = jsonPost({ revision }, { key: requireIdempotencyKey(options) })
    // At least one mail must be queued, and queued and skipped together cannot exceed the number
    // of roles a contract may have. Two queued and one skipped is a valid answer; none queued and
    // three skipped is refused.
    const receipt = read.suchThat(
      read.shape({ ...about(copyId, revision), queued: read.wholeNumber(1), skipped: read.wholeNumber(0) }),
      ({ queued, skipped }) => queued + skipped <= CONTRACT_MAX_ROLES,
    )
    return readReceipt(
      receipt,
      await request.json(`/copies/${copyId}/resend`, options, post),
      'invalid_response',
    )
  },

  async copySignerLink(
    copyId: string,
    { revision, roleId }: { revision: number; roleId: string },
    options: CallOptions = {},
  ) {
    checkAction(copyId, revision)
    refuseUnless(isRoleId(roleId), 'invalid_manager_action')
    // The role must come back as asked, so that one signer's link is not handed out as another's.
    const receipt = read.shape({
      ...about(copyId, revision),
      roleId: read.exactly(roleId),
      url: signerLink(copyId),
      expiresAt: read.expiry,
    })
    const answer = await request.json(
      `/copies/${copyId}/signer-link`,
      options,
      jsonPost({ revision, roleId }),
    )
    return readReceipt(receipt, answer, 'invalid_response')
  },

  async addRecipientEmail(
    copyId: string,
    contact: { roleId: string; revision: number; email: string },
    options: KeyedOptions,
  ) {
    request.ensureReady(options)
    const key = options.idempotencyKey
    // The key has to fit the role id format and have at least 8 characters, a rule of this call
    // alone; the other keyed methods here use requireIdempotencyKey. A bad key gives the same code
    // as a bad copy id.
    refuseUnless(isContractId(copyId) && isRoleId(key) && key.length >= 8, 'invalid_contact_request')
    const body = readArgument(contactRequest, contact, 'invalid_contact_request')
    // Addresses are compared without regard to case, against the trimmed one that was sent. The
    // caller gets the spelling of the answer, which may differ from what was typed.
    const receipt = read.shape({
      ...about(copyId, body.revision),
      roleId: read.exactly(body.roleId),
      contactId: read.roleId,
      email: read.suchThat(read.anyText(), (email) => email.toLowerCase() === body.email.toLowerCase()),
      at: read.time,
      delivery: read.choice(['invitation_queued', 'waiting_for_turn']),
    })
    const answer = await request.json(
      `/copies/${copyId}/recipient-email`,
      options,
      jsonPost(body, { key, cap: 4096 }),
    )
    return readReceipt(receipt, answer, 'invalid_contact_receipt')
  },

  /** Mails the final PDF to the named parties of the copy, or to all of them. */
  async sendSignedCopy(copyId: string, wish: { recipients?: string[] }, options: KeyedOptions) {
    request.ensureReady(options)
    refuseUnless(isContractId(copyId), 'invalid_identifier')
    const key = requireIdempotencyKey(options)
    const post = jsonPost(readArgument(signedCopyRequest, wish, 'invalid_signed_copy'), { key })
    // The caller names no revision, so any valid one is accepted, and the result tells which it
    // was.
    const receipt = read.shape({
      copyId: read.exactly(copyId),
      revision: read.revisionNumber,
      queued: read.wholeNumber(1),
    })
    const answer = await request.json(`/copies/${copyId}/signed-copy`, options, post)
    return readReceipt(receipt, answer, 'invalid_signed_copy_receipt')
  },
})
