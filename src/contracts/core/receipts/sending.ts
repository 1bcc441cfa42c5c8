/*
 * Checks the answers to sending contracts, and turns answers about rooms and live sessions into
 * the few members that the app needs. Receipts are strict: one bad member refuses the answer with
 * a fixed code. The room readers are milder, for they leave out single entries with unusable ids
 * and keep the rest.
 */
import { isAttachmentId, isContractId, isRoomId } from '@protocol/contracts/formats'
import * as read from '@protocol/contracts/readers'
import type { ContractAttachment, SendItem, SendResult, SentCopyReceipt } from '@protocol/contracts/sending'
import { firstField, idText, isRecord, recordOf, textOf } from '@protocol/fields'
import { readReceipt } from '../client/errors'

const SENT_COPY = {
  copyId: read.recordId,
  revision: read.revisionNumber,
  // A status that isn't text becomes null instead of refusing the receipt.
  status: (status: unknown) => (typeof status === 'string' ? status : null),
}

/**
 * Only a literal `true` picks the success shape. Everything else must be exactly `false` with a
 * code, so an item with a missing `ok` is refused.
 */
const sendItem = (item: unknown): SendItem =>
  recordOf(item).ok === true
    ? read.shape({ index: read.wholeNumber(), ok: read.exactly(true), ...SENT_COPY })(item)
    : read.shape({ index: read.wholeNumber(), ok: read.exactly(false), code: read.anyText() })(item)

/**
 * The counts must agree with each other and with the list: 2 created and 1 failed need a total of
 * 3 and three items.
 */
const SEND_GROUP = read.suchThat(
  read.shape({
    groupId: read.anyText(),
    total: read.wholeNumber(),
    created: read.wholeNumber(),
    failed: read.wholeNumber(),
    items: read.list(sendItem),
  }),
  ({ total, created, failed, items }) => created + failed === total && items.length === total,
)

export const readServiceReceipt = (answer: unknown): SentCopyReceipt =>
  readReceipt(read.shape(SENT_COPY), answer, 'invalid_service_receipt')

export const readSendGroupReceipt = (answer: unknown): SendResult =>
  readReceipt(SEND_GROUP, answer, 'invalid_service_receipt')

export const attachment: read.Reader<ContractAttachment> = read.shape({
  id: read.passing(isAttachmentId),
  name: read.filledText(105),
  size: read.wholeNumber(1),
})

/**
 * The first name that yields text wins, so callers put their fallback last.
 */
const nameOf = (...names: unknown[]) => (names.map(textOf).find(Boolean) ?? '').slice(0, 200)

/** One page of the rooms that belong to the account. */
export const roomsPage = (accountId: string, page: number) => (answer: unknown) => {
  const { data, pagination } = read.shape({
    success: read.exactly(true),
    data: read.list(recordOf),
    pagination: recordOf,
  })(answer)
  // A room without an `account_id` counts as this account's, because `accountId` itself is then
  // compared. Rooms with an unusable id drop out silently.
  const rooms = data
    .filter((room) => idText(firstField(room, 'account_id') ?? accountId) === accountId)
    .flatMap(({ roomId, roomName, title }) =>
      isRoomId(roomId) ? [{ roomId, name: nameOf(roomName, title, 'Room') }] : [],
    )
  // With 3 total pages, page 2 has more and page 3 has not. A total that is no safe integer, such
  // as the text "3", ends the paging.
  return {
    rooms,
    hasMore: Number.isSafeInteger(pagination.totalPages) && Number(pagination.totalPages) > page,
  }
}

/** Somebody in a live room; the binding ties a signer to them. */
export interface LiveAttendee {
  name: string
  guest: boolean
  binding: { source: 'attendee'; roomId: string; sessionId: string; participantId: string }
}

/** Who is in the room's running session. An id that two people carry names nobody. */
export const liveAttendees =
  (roomId: string) =>
  (answer: unknown): { sessionId: string | null; participants: LiveAttendee[] } => {
    const { exists, snapshot } = recordOf(answer)
    if (exists === false) return { sessionId: null, participants: [] }
    const { meetingId, ended, sessionId, participants } = recordOf(snapshot)
    // A session of another room or one that has ended is refused, whereas a room without a session
    // returned above as an empty result.
    read.demand(exists === true && meetingId === roomId && ended !== true)
    read.demand(isRoomId(sessionId) && isRecord(participants))
    const people = Object.values(participants).map(recordOf)
    const ids = people.map(({ participantId }) => participantId)
    return {
      sessionId,
      participants: people.flatMap(({ participantId, displayName, name, accountUserId }) => {
        // For the ids a, b, a the first and last positions of a differ, so both its holders are
        // left out and b stays.
        if (!isRoomId(participantId) || ids.indexOf(participantId) !== ids.lastIndexOf(participantId))
          return []
        const binding = { source: 'attendee', roomId, sessionId, participantId } as const
        return [{ name: nameOf(displayName, name, 'Attendee'), guest: !isContractId(accountUserId), binding }]
      }),
    }
  }
