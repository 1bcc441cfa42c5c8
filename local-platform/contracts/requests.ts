import type { FastifyRequest } from 'fastify'
import { CONTRACT_JSON_MAX_BYTES, isIdempotencyKey } from '@protocol/contracts/formats'
import * as read from '@protocol/contracts/readers'
import type { ContractPage } from '@protocol/contracts/records'
import { numberOf, recordOf, textOf } from '@protocol/fields'
import { type Caller, managesWorkspace } from '../accounts/users/callers'
import { KB, upTo } from '../ground/http/bodyLimits'
import { digestOf } from '../ground/oneTimeSecrets'
import { within } from '../ground/storage/conditions'
import { recordKind } from '../ground/storage/records'
import type { Platform } from '../platform'
import { readSent, refuseUnless } from './refusals'

/** The options of a route that takes a template or a whole form. */
export const LARGE_JSON = upTo(CONTRACT_JSON_MAX_BYTES)

export const paramOf = (request: FastifyRequest, name: string) => textOf(recordOf(request.params)[name])
export const headerOf = (request: FastifyRequest, name: string) => textOf(request.headers[name])

/** A number in the query; NaN when there is none. */
export const numberInQuery = (request: FastifyRequest, name: string) =>
  numberOf(recordOf(request.query)[name], NaN)

/** The body of an upload; no bytes when something else was sent. */
export const bytesOf = ({ body }: FastifyRequest): Buffer => (Buffer.isBuffer(body) ? body : Buffer.alloc(0))

/** Contracts belong to the whole workspace. */
export const managesContracts = managesWorkspace

export function needContractManager({ callers }: Platform, request: FastifyRequest): Caller {
  const caller = callers.need(request)
  refuseUnless(managesContracts(caller), 'not_authorized')
  return caller
}

const RECEIPTS = recordKind<{ key: string; asked: string; answer: unknown }>('contract-receipt', ['key'])

interface KeyedRequest {
  ownerId: string
  /** Whose key it is: nobody's key can answer for somebody else. */
  scope: string
  key: unknown
  /** What a repeat must ask again. */
  asked: unknown
}

function receiptOf({ ownerId, scope, key, asked }: KeyedRequest) {
  refuseUnless(isIdempotencyKey(key), 'invalid_request_key')
  return { ownerId, key: digestOf(`${scope} ${key}`), asked: digestOf(JSON.stringify(asked)) }
}

/** What the first request with this key was answered; another request under that key is refused. */
export function findAnswer<Answer>({ records }: Platform, request: KeyedRequest): Answer | undefined {
  const { key, asked } = receiptOf(request)
  const receipt = records.of(RECEIPTS).find({ key })
  refuseUnless(!receipt || receipt.asked === asked, 'request_key_conflict')
  return receipt?.answer as Answer | undefined
}

/**
 * Does the work once for each key; a repeat gets the first answer. Change and answer are stored in one transaction, so
 * not even a crash lets a retry sign or send twice.
 */
export function once<Answer extends object | string>(
  platform: Platform,
  request: KeyedRequest,
  work: () => Answer,
): Answer {
  return platform.records.transaction(() => {
    const earlier = findAnswer<Answer>(platform, request)
    if (earlier) return earlier
    const answer = work()
    platform.records.of(RECEIPTS).create({ ...receiptOf(request), answer })
    return answer
  })
}

/** A manager's request for `once`. Its key stands in its header, unless one is given. */
export const keyedByManager = (
  request: FastifyRequest,
  { accountId, user }: Caller,
  key: unknown = headerOf(request, 'x-contract-request-key'),
): KeyedRequest => ({ ownerId: accountId, scope: user.id, key, asked: [request.url, request.body] })

/** Pages refuse an answer of more than 256 KiB, so a page of large rows ends early, with room for what goes with it. */
export const PAGE_BYTES = 190 * KB

/** The first `limit` rows, or fewer when they weigh too much; `candidates` must hold one more when the list goes on. */
export function pageOf<Candidate, Row extends { id: string }>(
  candidates: readonly Candidate[],
  limit: number,
  show: (candidate: Candidate) => Row,
): ContractPage<Row> {
  const items: Row[] = []
  let bytes = 0
  for (const candidate of candidates.slice(0, limit)) {
    const row = show(candidate)
    bytes += Buffer.byteLength(JSON.stringify(row))
    if (bytes > PAGE_BYTES && items.length > 0) break
    items.push(row)
  }
  return { items, nextCursor: items.length < candidates.length ? (items.at(-1)?.id ?? null) : null }
}

const LIST_QUERY = read.shape({
  cursor: read.optional(read.recordId),
  limit: (limit) => read.wholeNumber(1, 50)(numberOf(limit ?? 20, 0)),
})

/** Which page of a list is asked for, newest first: `match` and `listing` find its candidates. */
export function readPageQuery(request: FastifyRequest) {
  const { cursor, limit } = readSent(LIST_QUERY, request.query, 'invalid_library_query')
  return {
    limit,
    match: cursor ? { id: within({ before: cursor }) } : {},
    listing: { descending: true, limit: limit + 1 },
  }
}
