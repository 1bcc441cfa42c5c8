/*
 * Answers read requests for sent copies, from the library's list down to a single PDF. The
 * handlers resolve the caller and what they may see before they read more, and the log, history
 * and partial PDF also want the revision that the client has seen. Records then pass through a
 * show function and go out in pages, whose cursors the client sends back. Reading has an effect,
 * too: listing copies or asking for a final PDF starts the writing of one that is still pending.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { pickFields } from '@protocol/contracts/readers'
import type { ContractGroupSummary, ContractHistoryItem } from '@protocol/contracts/records'
import { recordOf, textOf } from '@protocol/fields'
import { digestOf } from '../../ground/oneTimeSecrets'
import { within } from '../../ground/storage/conditions'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { type RefusalCode, refuseUnless } from '../refusals'
import {
  managesContracts,
  needContractManager,
  numberInQuery,
  PAGE_BYTES,
  pageOf,
  paramOf,
  readPageQuery,
} from '../requests'
import { copiesInReach, needCopy } from './changeCopy'
import { isCompleted } from './copyLife'
import {
  ACTIVITY,
  CLOSED_REVISIONS,
  type ClosedRevision,
  COPIES,
  REVISION_MEMBERS,
  type StoredCopy,
} from './copyRecord'
import { showCopyRow, summarizeGroup } from './showCopy'
import { ensureFinalPdf, sendFinalPdf, sendUnfinishedPdf } from './signedPdfs'

const ACTIVITY_PAGE = 50
const HISTORY_PAGE = 10

/** The manager's copy, at the revision that the query names. */
export function needCopyAtRevision(platform: Platform, request: FastifyRequest): StoredCopy {
  const copy = needCopy(platform, needContractManager(platform, request), paramOf(request, 'id'))
  // A revision that comes out as NaN is refused too, since NaN equals nothing.
  refuseUnless(numberInQuery(request, 'revision') === copy.revision, 'revision_changed')
  return copy
}

/** PDFs are for the account's managers, and for the team members who sign the copy. */
function needReadableCopy(platform: Platform, request: FastifyRequest, refused: RefusalCode): StoredCopy {
  const caller = platform.callers.need(request)
  const copy = needCopy(platform, caller, paramOf(request, 'id'))
  refuseUnless(
    managesContracts(caller) || copy.parties.some(({ userId }) => userId === caller.user.id),
    refused,
  )
  return copy
}

function listCopies(platform: Platform, request: FastifyRequest) {
  const reach = copiesInReach(platform, needContractManager(platform, request))
  const { ownerId } = reach
  const copies = platform.records.of(COPIES)
  const now = platform.clock.now()
  const { limit, match, listing } = readPageQuery(request)
  const { roomId, sessionId } = recordOf(request.query)
  const isOfAny = roomId === undefined && sessionId === undefined
  const ofSession = isOfAny ? {} : { roomId: textOf(roomId), sessionId: textOf(sessionId) }
  // Groups already counted for this page, so that fifty copies of one group need a single count.
  const summaries = new Map<string, ContractGroupSummary>()
  // Later spreads win: the caller's reach comes after the filters of the query, so these can't
  // widen it, and deleted copies stay out.
  return pageOf(
    copies.list({ ...match, ...ofSession, ...reach, isDeleted: false }, listing),
    limit,
    (copy) => {
      const { groupId } = copy
      // Counts the owner's whole group, whatever the query filters, so a row's totals can exceed
      // the copies that the list shows.
      const summary =
        summaries.get(groupId) ?? summarizeGroup(copies.list({ groupId, ownerId, isDeleted: false }), now)
      summaries.set(groupId, summary)
      ensureFinalPdf(platform, copy)
      return showCopyRow(platform, copy, summary)
    },
  )
}

/**
 * Takes names from the closed parties, not the present ones, since an edit may have changed them.
 * A signature whose role is missing there falls back to its legal name.
 */
const showClosedRevision = (closed: Stored<ClosedRevision>): ContractHistoryItem => ({
  revision: closed.revision,
  closedAt: closed.createdAt,
  change: closed.change,
  order: closed.parties.map(({ name }) => name),
  amendments: closed.amendments,
  amendmentsSha256: closed.amendments ? digestOf(closed.amendments) : null,
  signed: closed.signatures.map(({ roleId, legalName, signedAt }) => ({
    roleId,
    name: closed.parties.find((party) => party.roleId === roleId)?.name ?? legalName,
    legalName,
    signedAt,
  })),
})

/** Reading sent copies: the list, each one's log and history, and its PDFs. */
export function copyReadRoutes(api: FastifyInstance, platform: Platform) {
  const { records } = platform

  api.get('/copies', (request) => listCopies(platform, request))

  // The log only grows: its version is its length at the first page, and later pages stop there.
  api.get('/copies/:id/activity', (request) => {
    const { id, revision } = needCopyAtRevision(platform, request)
    const cursor = numberInQuery(request, 'cursor') || 0
    const version = numberInQuery(request, 'version') || records.of(ACTIVITY).count({ copyId: id })
    refuseUnless([cursor, version].every(Number.isSafeInteger) && cursor >= 0, 'invalid_library_query')
    // With version 120 the limits are 50, 50 and 20, and the next cursors 50, 100 and null. A
    // cursor beyond the version gives 0, not a negative limit.
    const limit = Math.max(0, Math.min(ACTIVITY_PAGE, version - cursor))
    const lines = records.of(ACTIVITY).list({ copyId: id }, { skip: cursor, limit })
    const items = lines.map(({ createdAt, text }) => ({ at: createdAt, text }))
    const next = cursor + items.length
    // An empty page ends the paging, or a client would ask for the same cursor again.
    return { id, revision, version, items, nextCursor: items.length > 0 && next < version ? next : null }
  })

  api.get('/copies/:id/history', (request) => {
    const { id, revision } = needCopyAtRevision(platform, request)
    const after = within({ from: (numberInQuery(request, 'cursor') || 0) + 1 })
    const closed = records.of(CLOSED_REVISIONS).list({ copyId: id, revision: after }, { limit: HISTORY_PAGE })
    const items = closed.map(showClosedRevision)
    // At least one item stays, however large, so that the cursor can move on.
    while (items.length > 1 && Buffer.byteLength(JSON.stringify(items)) > PAGE_BYTES) items.pop()
    const last = items.at(-1)?.revision ?? revision
    // At revision 14, a page that ends at 10 gives cursor 10, and one that ends at 13 gives null.
    // An empty page counts as ending at 14, so it gives null as well.
    return { id, revision, items, nextCursor: last < revision - 1 ? last : null }
  })

  api.get('/copies/:id/final-pdf', (request, reply) =>
    sendFinalPdf(platform, reply, needReadableCopy(platform, request, 'not_authorized')),
  )

  api.get('/copies/:id/partial-pdf', (request, reply) => {
    const copy = needReadableCopy(platform, request, 'partial_not_authorized')
    refuseUnless(numberInQuery(request, 'revision') === copy.revision, 'partial_revision_changed')
    const revision = numberInQuery(request, 'historyRevision')
    // NaN means that the query names no closed revision: the present one is written, unless the
    // copy is completed.
    if (Number.isNaN(revision)) {
      refuseUnless(!isCompleted(copy), 'copy_completed_use_final')
      return sendUnfinishedPdf(platform, reply, copy, 'partial')
    }
    const closed = records.of(CLOSED_REVISIONS).find({ copyId: copy.id, revision })
    refuseUnless(closed, 'partial_revision_changed')
    // Lays the closed revision over the present copy: parties, fields and signatures are the old
    // ones, while the id, owner and document stay the copy's. Picking the members keeps the closed
    // record's own id out.
    return sendUnfinishedPdf(
      platform,
      reply,
      { ...copy, ...pickFields(closed, REVISION_MEMBERS) },
      'superseded',
    )
  })
}
