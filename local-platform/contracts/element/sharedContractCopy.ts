/*
 * Finds or makes the element that goes on stage when a host opens a contract from the library. A
 * contract within the caller's own reach is returned as it is. One shared by another account
 * becomes a draft copy for this room and stage, which is used again until it is signed or leaves
 * the draft status.
 */
import type { FastifyRequest } from 'fastify'
import { cutText, recordOf } from '@protocol/fields'
import { toSnakeCase } from '@protocol/recordKeys'
import { contractSignatureList, contractStatusOf } from '@/elements/records/contract'
import { bodyOf } from '../../ground/http/fields'
import { forbidden, Refusal } from '../../ground/refusal'
import { findRoomRecord, standingOf } from '../../live/rooms/roomRecords'
import type { Platform } from '../../platform'
import { ELEMENTS, sharedWith } from '../../workspace/elements/libraryRecords'
import { withoutPatients } from '../../workspace/elements/withoutPatients'
import { reachOf } from '../../workspace/entities/entityReach'
import { LIBRARY } from '../../workspace/entities/entityRules'
import { withOwnFile } from './storedContracts'

/** What a copy takes from its template: nothing of who signed that, or whom it was sent to. */
const TERMS = ['content', 'file_url', 'file_name', 'mode', 'display_mode', 'allow_proposals', 'signatures']

/**
 * Keys are compared in snake case, so `fileUrl` passes as well as `file_url`. Arrays are dropped
 * whatever their key, which keeps a list of given signatures out of the copy.
 */
function termsOf(data: unknown) {
  const terms = Object.entries(recordOf(data)).filter(
    ([key, value]) => TERMS.includes(toSnakeCase(key)) && !Array.isArray(value),
  )
  return Object.fromEntries(terms)
}

/** The element that goes on stage for a contract which another account has shared: each signing gets a copy. */
export async function copySharedContract(platform: Platform, request: FastifyRequest) {
  const caller = platform.callers.need(request)
  const body = bodyOf(request)
  const room = findRoomRecord(platform, body.text('roomDocId') || body.text('roomId'))
  // An unknown room and one of another account get the same refusal.
  if (!room || room.ownerId !== caller.accountId || !standingOf(caller, room))
    throw forbidden('This room is not available')
  const elements = platform.records.of(ELEMENTS)
  const { accountId: ownerId } = caller
  const sourceId = body.text('sourceElementId')

  const own = elements.find({ ...reachOf(platform, LIBRARY, caller, 'view'), id: sourceId, type: 'contract' })
  if (own) {
    const original = !own.sharedSourceElementId
    // A copy made for room A opens in room B only as a read-only preview, and so does a completed
    // one in its own room. An original never does.
    const isForReview = !original && (own.roomId !== room.id || own.data?.status === 'completed')
    return {
      original,
      element: withoutPatients(platform, caller, own),
      preview: isForReview,
      readOnly: isForReview,
    }
  }

  const source = sharedWith(platform, ownerId)
    .flatMap((folder) => folder.elements)
    .find(({ id, type }) => id === sourceId && type === 'contract')
  if (!source) throw new Refusal(409, 'The contract changed while you were opening it. Try again.')
  // The cut stage name is both stored and compared, so an overlong one still finds its copy.
  const place = {
    ownerId,
    roomId: room.id,
    sharedSourceElementId: sourceId,
    stageScope: cutText(body.text('stage'), 128),
  }
  const findUnused = () =>
    elements
      .list({ ownerId, roomId: room.id, sharedSourceElementId: sourceId })
      .find(
        ({ stageScope, data = {} }) =>
          stageScope === place.stageScope &&
          contractStatusOf(data) === 'draft' &&
          contractSignatureList(data).length === 0,
      )
  // Reads `terms`, which is declared below, so it must not be called before that line. With the
  // label "Room 2", a source named "Consent" gives "Consent · Room 2"; without a label the name
  // stays "Consent".
  const copy = () => {
    const made = elements.create({
      ...place,
      createdBy: caller.user.id,
      type: 'contract',
      name: [source.name, cutText(body.text('label'), 60)].filter(Boolean).join(' · '),
      data: { ...terms, sharedSourceElementId: sourceId },
    })
    platform.events.announce('record.created', ownerId, { kind: 'element', id: made.id })
    return made
  }
  // With a copy at hand, the file work is skipped.
  const terms = findUnused() ? {} : await withOwnFile(platform, ownerId, termsOf(source.data))
  // Looks again, because another request may have made the copy during the wait above. Nothing is
  // awaited between this look and the creation, so two quick clicks share one element.
  const element = findUnused() ?? copy()
  return { original: false, element, preview: false, readOnly: false }
}
