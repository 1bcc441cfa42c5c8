/*
 * Reads sent copies without changing them: the library list, signing progress, activity, closed
 * revisions and PDFs. Queries are checked before they are sent, and the cursor of a request is
 * used again to check its answer, so that a history or activity page which does not follow on is
 * refused. Most lists come back one page at a time and leave the next call to the caller;
 * readSignerProgress walks the pages itself. The PDFs are fetched through request.file under one
 * shared size cap.
 */
import {
  CONTRACT_AMENDMENTS_MAX_LENGTH,
  CONTRACT_FINAL_PDF_MAX_BYTES,
  CONTRACT_MAX_ROLES,
  isContractId,
  isRevision,
  isRoomId,
} from '@protocol/contracts/formats'
import * as read from '@protocol/contracts/readers'
import type { ContractHistoryItem } from '@protocol/contracts/records'
import { type AnyRecord, isRecord, listOf, recordOf } from '@protocol/fields'
import { type CallOptions, type ContractRequest, withQuery } from '../client/contractRequest'
import { readArgument, readReceipt, refuseUnless } from '../client/errors'
import {
  copyRow,
  LIBRARY_REQUEST,
  libraryPage,
  PAGE_QUERY,
  type SignerProgress,
  signerProgress,
} from '../receipts/libraryRows'

/**
 * The partial and history PDFs use these options as they stand. The final PDF keeps the cap but
 * sets `announcesDigest` to true.
 */
const SIGNED_PDF = { cap: CONTRACT_FINAL_PDF_MAX_BYTES, announcesDigest: 'perhaps' } as const

/** One to fifty different copies. */
export const COPY_IDS = read.suchThat(read.list(read.recordId, { least: 1, most: 50 }), read.areDistinct)

/** Page options: a record that holds nothing but, perhaps, a cursor. */
export const cursorOnly =
  <T>(cursor: read.Reader<T>): read.Reader<T | undefined> =>
  (value) => {
    // An unknown name is refused, since a misspelt cursor would otherwise quietly bring the first
    // page again. An empty record passes and gives undefined.
    read.demand(isRecord(value) && Object.keys(value).every((name) => name === 'cursor'))
    return read.optional(cursor)(value.cursor)
  }

const liveId = read.optional(read.passing(isRoomId))
/**
 * A room and a session count only as a pair. One without the other is refused rather than widened
 * to the whole library.
 */
const COPY_QUERY = read.suchThat(
  read.shape({ roomId: liveId, sessionId: liveId, ...PAGE_QUERY }),
  ({ roomId, sessionId }) => Boolean(roomId) === Boolean(sessionId),
)

/** The progress of the wanted copies on one page; the other rows are not looked at. */
const progressPage = (wanted: readonly string[], cursor: string | null) => (answer: unknown) => {
  const { items, nextCursor } = read.shape({
    items: read.list(recordOf, { most: 50 }),
    nextCursor: read.orNull(read.recordId),
  })(answer)
  // A further page must start from the last row of this one, and an empty page cannot lead on. The
  // cursor must also differ from the one just used, or the loop in readSignerProgress would ask
  // for the same page without end.
  read.demand(nextCursor === null || (nextCursor === items.at(-1)?.id && nextCursor !== cursor))
  // A row may stand for several copies. One that lists copies a and b yields those two and not
  // itself; one without any is the copy.
  const rowsOf = (item: AnyRecord) =>
    listOf(item.copies).length > 0 ? listOf(item.copies).map(recordOf) : [item]
  // Filtering comes before signerProgress, so a row that nobody asked about cannot fail the page.
  const rows = items.flatMap(rowsOf).filter(({ id }) => wanted.includes(id as string))
  return { progress: rows.map(signerProgress), nextCursor }
}

const HISTORY_ITEM = read.suchThat<ContractHistoryItem>(
  read.shape({
    revision: read.revisionNumber,
    closedAt: read.time,
    change: read.filledText(100),
    order: read.list(read.filledText(200), { least: 1, most: CONTRACT_MAX_ROLES }),
    amendments: read.anyText(CONTRACT_AMENDMENTS_MAX_LENGTH),
    amendmentsSha256: read.orNull(read.digest),
    signed: read.list(
      read.shape({
        roleId: read.filledText(100),
        name: read.filledText(200),
        legalName: read.filledText(200),
        signedAt: read.time,
      }),
      { unique: 'roleId' },
    ),
  }),
  ({ signed, order }) => signed.length <= order.length,
)

/** The revisions after `cursor` without a gap; the last page ends just before the current one. */
const historyPage = (copyId: string, revision: number, cursor: number) =>
  read.suchThat(
    read.shape({
      id: read.exactly(copyId),
      revision: read.exactly(revision),
      items: read.list(HISTORY_ITEM, { most: 10 }),
      nextCursor: read.orNull(read.revisionNumber),
    }),
    ({ items, nextCursor }) => {
      // `last` is the revision on which this page ends. For a copy at revision 15, ten items from
      // cursor 0 end on 10, so `nextCursor` must be 10; four more end on 14, and it must be null.
      // At revision 1 nothing is closed yet, and an empty page with null fits.
      const last = cursor + items.length
      const endsRight =
        nextCursor === null
          ? last === revision - 1
          : items.length > 0 && nextCursor === last && last < revision - 1
      // The first item is the revision right after the cursor, and each one that follows is one
      // higher. A gap, a repeat or a wrong order fails the whole page.
      return endsRight && items.every((item, index) => item.revision === cursor + index + 1)
    },
  )

/**
 * The cursor counts entries from 0, which also stands for an absent one. Beyond 0 the version is
 * required, so that pages of two states of the log are not joined together.
 */
const ACTIVITY_QUERY = read.suchThat(
  read.shape({ cursor: read.absentAs(0, read.wholeNumber(0)), version: read.optional(read.wholeNumber(0)) }),
  ({ cursor, version }) => cursor === 0 || version !== undefined,
)

/**
 * The first page accepts any version, later ones only the version named. With cursor 50 and 50
 * entries, `nextCursor` is 100 or null.
 */
const activityPage = (
  copyId: string,
  revision: number,
  { cursor, version }: ReturnType<typeof ACTIVITY_QUERY>,
) =>
  read.suchThat(
    read.shape({
      id: read.exactly(copyId),
      revision: read.exactly(revision),
      version: version === undefined ? read.wholeNumber(0) : read.exactly(version),
      items: read.list(read.shape({ at: read.time, text: read.filledText(400) }), { most: 50 }),
      nextCursor: read.orNull(read.wholeNumber(1)),
    }),
    ({ items, nextCursor }) =>
      nextCursor === null || (items.length > 0 && nextCursor === cursor + items.length),
  )

/** Reading sent copies: the list, their logs and their PDFs. */
export const copyReadOperations = (request: ContractRequest) => ({
  /** With a room and a session: only the copies that were sent from there. */
  async listCopies(query: ReturnType<typeof COPY_QUERY> = {}, options: CallOptions = {}) {
    request.ensureReady(options)
    const checked = readArgument(COPY_QUERY, query, 'invalid_library_query')
    const answer = await request.json(withQuery('/copies', checked), options, LIBRARY_REQUEST)
    return readReceipt(libraryPage(copyRow, checked.limit), answer, 'invalid_library_receipt')
  },

  /** The progress of each copy in the order asked; null for one that the library does not list. */
  async readSignerProgress(
    copyIds: readonly string[],
    options: CallOptions & { roomId?: string; sessionId?: string; cursor?: string | null } = {},
  ): Promise<(SignerProgress | null)[]> {
    // The ids must differ, because the loop below compares the number found with the number
    // wanted. With an id given twice that number could not be reached, and every page would be
    // read.
    const wanted = readArgument(COPY_IDS, copyIds, 'invalid_library_query')
    let cursor = readArgument(PAGE_QUERY.cursor, options.cursor, 'invalid_library_query') ?? null
    const { roomId, sessionId } = options
    const found: SignerProgress[] = []
    do {
      // A room without a session, or the reverse, is left out here, whereas listCopies refuses it.
      const path = withQuery('/copies', {
        limit: 50,
        ...(roomId && sessionId && { roomId, sessionId }),
        cursor,
      })
      // A copy that turns up twice, on one page or across pages, fails the answer. That keeps
      // `found.length` a count of different copies.
      const isNew = ({ progress }: { progress: SignerProgress[] }) =>
        read.areDistinct([...found, ...progress].map(({ id }) => id))
      const answer = await request.json(path, options, LIBRARY_REQUEST)
      const page = readReceipt(
        read.suchThat(progressPage(wanted, cursor), isNew),
        answer,
        'invalid_library_receipt',
      )
      found.push(...page.progress)
      cursor = page.nextCursor
    } while (cursor !== null && found.length < wanted.length)
    // The pages come in the library's order, so the result is put back into the order of the
    // request.
    return wanted.map((id) => found.find((progress) => progress.id === id) ?? null)
  },

  /** The first page tells the log's version, and later pages must name it. */
  async getCopyActivity(
    copyId: string,
    revision: number,
    options: CallOptions & { cursor?: number; version?: number } = {},
  ) {
    refuseUnless(isContractId(copyId) && isRevision(revision), 'invalid_library_query')
    const query = readArgument(ACTIVITY_QUERY, options, 'invalid_library_query')
    const answer = await request.json(
      withQuery(`/copies/${copyId}/activity`, { revision, ...query }),
      options,
    )
    const page = readReceipt(activityPage(copyId, revision, query), answer, 'invalid_response')
    // The id and revision served only to check the answer, and the caller knows them already.
    return read.pickFields(page, ['items', 'version', 'nextCursor'])
  },

  /** The closed revisions, oldest first. */
  async getCopyHistory(
    copyId: string,
    revision: number,
    page: { cursor?: number } = {},
    options: CallOptions = {},
  ) {
    request.ensureReady(options)
    refuseUnless(isContractId(copyId) && isRevision(revision), 'invalid_revision')
    // The revision is checked first because it sets the upper bound. At revision 5 a cursor may be
    // 1 to 4; at revision 1 none is valid, and only a call without a cursor goes through.
    const cursor = readArgument(cursorOnly(read.wholeNumber(1, revision - 1)), page, 'invalid_revision')
    const answer = await request.json(withQuery(`/copies/${copyId}/history`, { revision, cursor }), options)
    return readReceipt(historyPage(copyId, revision, cursor ?? 0), answer, 'invalid_history_receipt')
  },

  async downloadFinalCopyPdf(copyId: string, options: CallOptions = {}) {
    request.ensureReady(options)
    refuseUnless(isContractId(copyId), 'invalid_identifier')
    return request.file(`/copies/${copyId}/final-pdf`, options, { ...SIGNED_PDF, announcesDigest: true })
  },

  async downloadPartialCopyPdf(copyId: string, revision: number, options: CallOptions = {}) {
    request.ensureReady(options)
    refuseUnless(isContractId(copyId), 'invalid_identifier')
    refuseUnless(isRevision(revision), 'invalid_revision')
    return request.file(withQuery(`/copies/${copyId}/partial-pdf`, { revision }), options, SIGNED_PDF)
  },

  async downloadHistoryCopyPdf(
    copyId: string,
    revision: number,
    historyRevision: number,
    options: CallOptions = {},
  ) {
    request.ensureReady(options)
    // Only a revision before the current one is closed: at revision 5, 4 is allowed and 5 is not.
    // The current one is fetched by downloadPartialCopyPdf, from the same path without
    // `historyRevision`.
    const isClosed = isRevision(revision) && isRevision(historyRevision) && historyRevision < revision
    refuseUnless(isContractId(copyId) && isClosed, 'invalid_revision')
    return request.file(
      withQuery(`/copies/${copyId}/partial-pdf`, { revision, historyRevision }),
      options,
      SIGNED_PDF,
    )
  },
})
