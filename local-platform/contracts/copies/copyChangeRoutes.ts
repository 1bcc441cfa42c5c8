/*
 * Lets a contract manager change a sent copy, mail its people again, and read what is needed to
 * decide on that. The actions of `keyedActions` become POST routes with a common frame: check the
 * caller, take the request key, then look up the copy within the caller's reach. Actions that
 * alter the copy pass an event with the requested revision to `changeCopy`, which stores, logs and
 * mails in one transaction. Those that just send mail make their own checks first. The other
 * routes answer questions about a copy and use no request key.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import {
  CONTRACT_AMENDMENTS_MAX_LENGTH,
  CONTRACT_MAX_ROLES,
  isMailboxAddress,
} from '@protocol/contracts/formats'
import * as read from '@protocol/contracts/readers'
import { recordOf } from '@protocol/fields'
import { normalizeEmail } from '../../ground/http/fields'
import type { Platform } from '../../platform'
import { COPY_EDIT, isSoundContract } from '../library/readTemplate'
import { readSent, refuseUnless } from '../refusals'
import { keyedByManager, LARGE_JSON, needContractManager, once, pageOf, paramOf } from '../requests'
import { keepSessions } from '../signing/emailCodes'
import { signerLinkOf } from '../signing/signerLinks'
import { changeCopy, inviteParties, logCopyActivity, needCopy } from './changeCopy'
import {
  applyCopyEvent,
  hasSigned,
  needOpen,
  partiesInTurn,
  partiesToRemind,
  copyStatusOf,
  whyCannotDelete,
} from './copyLife'
import { countMails, mailSignedCopy, signedCopyAddresses } from './copyMails'
import { needCopyAtRevision } from './copyReadRoutes'
import type { StoredCopy } from './copyRecord'
import { findLostSigner } from './lostSigner'
import { showAsTemplate } from './showCopy'
import { needFinalPdf, sendDocumentPdf } from './signedPdfs'

const REVISION = { revision: read.revisionNumber }
const ADDRESS = { roleId: read.roleId, email: read.passing(isMailboxAddress) }
/**
 * Without `recipients` the list is empty, so a renewal can leave all addresses as they are.
 */
const RENEWAL = read.shape({
  ...REVISION,
  tokenGeneration: read.wholeNumber(),
  expiresAt: read.expiry,
  recipients: read.absentAs([], read.list(read.shape(ADDRESS), { most: CONTRACT_MAX_ROLES })),
})
const AMENDMENT = read.shape({
  ...REVISION,
  text: read.anyText(CONTRACT_AMENDMENTS_MAX_LENGTH),
  proposalIds: read.list(read.anyText(36), { most: 200 }),
})
/**
 * Leaving out `recipients` means everybody who may get the signed copy, whereas an empty list is
 * not accepted.
 */
const SIGNED_COPY = read.shape({
  recipients: read.optional(read.list(read.filledText(254), { least: 1, most: 40 })),
})

const revisionOf = (request: FastifyRequest) => readSent(read.shape(REVISION), request.body).revision

/**
 * Refuses a request that was made while looking at another revision. It serves the routes that
 * send no event to `changeCopy`.
 */
function checkRevision(copy: StoredCopy, request: FastifyRequest) {
  refuseUnless(revisionOf(request) === copy.revision, 'revision_changed')
}

/** Counts addresses that are new to a contract as invitations by the host, which are limited. */
function countNewSigners(platform: Platform, { ownerId, parties }: StoredCopy, signers: { email: string }[]) {
  // Both sides are normalized, or another spelling of a known address would count as new. A party
  // without an address adds an empty string here.
  const known = parties.map(({ email }) => normalizeEmail(email ?? ''))
  const addresses = signers.map(({ email }) => normalizeEmail(email))
  countMails(
    platform,
    ownerId,
    addresses.filter((address) => !known.includes(address)),
  )
}

/**
 * The returned fields are merged into the answer, next to `copyId`.
 */
type Action = (copy: StoredCopy, request: FastifyRequest) => object

/** Changes that a manager makes, by path. Each runs once for its request key. */
const keyedActions = (platform: Platform): Record<string, Action> => ({
  delete(copy, request) {
    changeCopy(platform, copy.id, { type: 'delete', revision: revisionOf(request) })
    return { revision: copy.revision, status: 'deleted' }
  },

  renew(copy, { body }) {
    const { revision, tokenGeneration, expiresAt, recipients } = readSent(
      RENEWAL,
      body,
      'invalid_link_renewal',
    )
    // Has to come before the change: afterwards the new addresses would belong to the parties and
    // no longer count as new.
    countNewSigners(platform, copy, recipients)
    const renewal = { revision, linkGeneration: tokenGeneration, expiresAt, addresses: recipients }
    const renewed = changeCopy(platform, copy.id, { type: 'renew', ...renewal })
    keepSessions(platform, copy, renewed)
    return { revision, linkGeneration: renewed.linkGeneration, expiresAt }
  },

  resend(copy, request) {
    checkRevision(copy, request)
    needOpen(copy, platform.clock.now())
    // `inviteParties` silently mails nobody if a signer is lost. Without this check the answer
    // would still report queued mails.
    refuseUnless(!findLostSigner(platform, copy), 'signer_has_left')
    const meant = partiesToRemind(copy)
    const reachable = meant.filter(({ email }) => email)
    refuseUnless(reachable.length > 0, 'recipient_not_available')
    const addresses = reachable.map(({ email }) => email)
    countMails(platform, copy.ownerId, addresses, { isNew: false })
    inviteParties(platform, copy, reachable)
    // If three parties are to be reminded and one has no address, this gives `queued` 2 and
    // `skipped` 1.
    return { revision: copy.revision, queued: reachable.length, skipped: meant.length - reachable.length }
  },

  'recipient-email'(copy, { body }) {
    const contact = readSent(read.shape({ ...REVISION, ...ADDRESS }), body, 'invalid_contact_request')
    countNewSigners(platform, copy, [contact])
    const changed = changeCopy(platform, copy.id, { type: 'addEmail', ...contact })
    // Looks at the changed copy. An address for somebody whose turn has not come is stored, but
    // the answer says that they still wait.
    const isInTurn = partiesInTurn(changed).some(({ roleId }) => roleId === contact.roleId)
    const delivery = isInTurn ? 'invitation_queued' : 'waiting_for_turn'
    return { ...contact, contactId: `contact:${platform.records.nextId()}`, at: changed.updatedAt, delivery }
  },

  'signed-copy'(copy, { body }) {
    const known = signedCopyAddresses(copy)
    const { recipients = known } = readSent(SIGNED_COPY, body, 'invalid_signed_copy')
    const addresses = [...new Set(recipients.map(normalizeEmail))]
    needFinalPdf(platform, copy)
    // The length needs its own check, because `every` is true for an empty list. One unknown
    // address refuses the whole request, before any mail is counted or sent.
    refuseUnless(
      addresses.length > 0 && addresses.every((one) => known.includes(one)),
      'recipient_not_available',
    )
    countMails(platform, copy.ownerId, addresses, { isNew: false })
    mailSignedCopy(platform, copy, addresses)
    logCopyActivity(platform, copy, 'signedCopySent', addresses.join(', '))
    return { revision: copy.revision, queued: addresses.length }
  },

  editor(copy, { body }) {
    const { revision, value } = readSent(
      read.shape({ ...REVISION, value: COPY_EDIT }),
      body,
      'invalid_copy_edit',
    )
    const event = { type: 'edit', revision, edit: value } as const
    const now = platform.clock.now()
    // A trial run: the event is applied to the copy without storing the result, and the outcome
    // must be a sound contract. Only then does `changeCopy` apply the same event for good.
    refuseUnless(
      isSoundContract(showAsTemplate(applyCopyEvent(copy, event, now)), 'copy'),
      'invalid_copy_edit',
    )
    const edited = changeCopy(platform, copy.id, event)
    return { revision: edited.revision, status: copyStatusOf(edited, now) }
  },

  amendments(copy, { body }) {
    const amendment = readSent(AMENDMENT, body, 'invalid_amendment')
    const { revision, amendments } = changeCopy(platform, copy.id, { type: 'amend', ...amendment })
    return { revision, amendments, status: 'sent' }
  },

  'proposals/:proposalId/dismiss'(copy, request) {
    const dismissal = { revision: revisionOf(request), proposalId: paramOf(request, 'proposalId') }
    const changed = changeCopy(platform, copy.id, { type: 'dismiss', ...dismissal })
    return { ...dismissal, status: copyStatusOf(changed, platform.clock.now()) }
  },
})

/** What a manager does with a sent copy, and what they read to decide on it. */
export function copyChangeRoutes(api: FastifyInstance, platform: Platform) {
  for (const [path, act] of Object.entries(keyedActions(platform))) {
    api.post(`/copies/:id/${path}`, LARGE_JSON, (request) => {
      const caller = needContractManager(platform, request)
      const copyId = paramOf(request, 'id')
      // The copy is looked up inside the keyed call. Outside it, repeating a successful delete
      // would fail with `copy_deleted`, as `needCopy` refuses deleted copies.
      return once(platform, keyedByManager(request, caller), () => ({
        copyId,
        ...act(needCopy(platform, caller, copyId), request),
      }))
    })
  }

  function needCopyAsSent(request: FastifyRequest) {
    const copy = needCopy(platform, needContractManager(platform, request), paramOf(request, 'id'))
    checkRevision(copy, request)
    return copy
  }

  api.post('/copies/:id/delete-eligibility', (request) => {
    const copy = needCopyAsSent(request)
    // `whyCannotDelete` gives a reason against deleting, so no reason means that the copy can go.
    return {
      copyId: copy.id,
      revision: copy.revision,
      deletable: !whyCannotDelete(copy, platform.clock.now()),
    }
  })

  api.post('/copies/:id/signer-link', (request) => {
    const copy = needCopyAsSent(request)
    needOpen(copy, platform.clock.now())
    refuseUnless(!findLostSigner(platform, copy), 'signer_has_left')
    // The role comes unchecked from the body. One that matches no party leaves `party` undefined,
    // and is refused below just like somebody who has already signed.
    const party = copy.parties.find(({ roleId }) => roleId === recordOf(request.body).roleId)
    refuseUnless(party && !hasSigned(copy, party.roleId), 'recipient_not_available')
    const { id, revision, expiresAt } = copy
    return { copyId: id, revision, roleId: party.roleId, url: signerLinkOf(platform, copy, party), expiresAt }
  })

  api.get('/copies/:id/editor', (request) => {
    const copy = needCopyAtRevision(platform, request)
    // Once there is a signature, the words that it stands for can no longer be opened for editing.
    refuseUnless(copy.signatures.length === 0, 'signed_copy_cannot_edit')
    return { copyId: copy.id, revision: copy.revision, template: showAsTemplate(copy) }
  })

  api.get('/copies/:id/editor-pdf', (request, reply) =>
    sendDocumentPdf(platform, reply, needCopyAtRevision(platform, request)),
  )

  api.get('/copies/:id/proposals', (request) => {
    const { id, revision, amendments, proposals } = needCopyAtRevision(platform, request)
    const { cursor } = recordOf(request.query)
    // The cursor is the id of the last proposal already read. Found at index 49, it makes the next
    // page start at 50. Without a cursor, `findIndex` gives -1 and the start is 0. An unknown
    // cursor also gives 0, which the next line refuses instead of starting over.
    const start = proposals.findIndex((proposal) => proposal.id === cursor) + 1
    refuseUnless(cursor === undefined || start > 0, 'proposal_changed')
    const { items, nextCursor } = pageOf(proposals.slice(start), 50, (proposal) =>
      read.pickFields(proposal, ['id', 'name', 'text', 'createdAt']),
    )
    return { id, revision, amendments, proposals: items, nextCursor }
  })
}
