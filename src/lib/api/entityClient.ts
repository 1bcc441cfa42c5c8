import { isRecord } from '@protocol/fields'
import { findList, queryOf } from '@/lib/api/answers'
import { apiRequest, sanitizeRequestBody, type RequestOptions } from '@/lib/api/apiRequest'
import { fingerprintOf } from '@/lib/api/requestKeys'
import { logger } from '@/lib/logging/logger'

/** A stored record as far as every entity has it in common. */
export interface EntityRecord {
  id: string
  [field: string]: unknown
}

/** Set when the id belongs to no stored record, such as a draft's: nothing was sent then. */
export interface Skippable {
  skipped?: true
}

export interface DeleteAnswer extends Skippable {
  success?: boolean
}

/**
 * What every client of one kind of record offers. `sort` is a field name, with a leading "-" for the newest or
 * highest first. The caller names the record's type.
 */
export interface EntityOperations {
  list: <T = EntityRecord>(
    sort?: string,
    limit?: number,
    skip?: number,
    options?: RequestOptions,
  ) => Promise<T[]>
  filter: <T = EntityRecord>(
    query?: object,
    sort?: string,
    limit?: number,
    skip?: number,
    options?: RequestOptions,
  ) => Promise<T[]>
  get: <T = EntityRecord>(id: string, options?: RequestOptions) => Promise<T | null>
  create: <T = EntityRecord>(data: object, options?: RequestOptions) => Promise<T>
  update: <T = EntityRecord>(id: string, data: object, options?: RequestOptions) => Promise<T & Skippable>
  delete: (id: string, options?: RequestOptions) => Promise<DeleteAnswer>
  /** Does nothing: there are no live updates. */
  subscribe: () => () => void
}

/** Ids of stored records; drafts and items of the page itself have others. */
const RECORD_ID = /^[0-9a-f]{24}$/

const pathSegmentOf = (entityName: string): string =>
  entityName.replace(/(?<=[a-z0-9])(?=[A-Z])/g, '-').toLowerCase()

/** For a page without records, the API may answer only the count. */
const isEmptyPage = (answer: unknown): boolean => isRecord(answer) && answer.total === 0

function describeShape(answer: unknown): string {
  return isRecord(answer) ? `record (${Object.keys(answer).slice(0, 8).join(', ')})` : typeof answer
}

/** Reads and stores the records of one entity. */
export class EntityClient implements EntityOperations {
  readonly entityName: string
  readonly #path: string
  /**
   * The keys of creations that failed, by the data that was to be created. A failed creation may
   * have stored its record all the same. Any later change forgets the keys, because it may have
   * renamed or deleted that record, and the same data then means a new one.
   */
  readonly #unanswered = new Map<string, string>()

  constructor(entityName: string) {
    this.entityName = entityName
    this.#path = `/entities/${pathSegmentOf(entityName)}`
  }

  async list<T = EntityRecord>(sort?: string, limit?: number, skip?: number, options?: RequestOptions) {
    const answer = await apiRequest('GET', this.#path + queryOf({ sort, limit, skip }), null, options)
    return this.#readList<T>(answer)
  }

  async filter<T = EntityRecord>(
    query: object = {},
    sort?: string,
    limit?: number,
    skip?: number,
    options?: RequestOptions,
  ) {
    const conditions = sanitizeRequestBody(query) as object
    const path = this.#path + queryOf({ ...conditions, sort, limit, skip })
    return this.#readList<T>(await apiRequest('GET', path, null, options))
  }

  async get<T = EntityRecord>(id: string, options?: RequestOptions): Promise<T | null> {
    if (!this.#isUsable('get', id)) return null
    return apiRequest<T>('GET', `${this.#path}/${id}`, null, options)
  }

  /**
   * The key tells the server that a request is a repeat: by the browser after a broken connection,
   * or by somebody who got no answer and presses again.
   */
  async create<T = EntityRecord>(data: object, options?: RequestOptions): Promise<T> {
    const fingerprint = fingerprintOf(data)
    const key = this.#unanswered.get(fingerprint) ?? crypto.randomUUID()
    // While this request runs, and after it has succeeded, the same data means another record.
    this.#unanswered.delete(fingerprint)
    const headers = { 'Idempotency-Key': key, ...options?.headers }
    try {
      return await apiRequest<T>('POST', this.#path, data, { ...options, headers })
    } catch (failure) {
      this.#unanswered.set(fingerprint, key)
      throw failure
    }
  }

  async update<T = EntityRecord>(id: string, data: object, options?: RequestOptions): Promise<T & Skippable> {
    if (!this.#isUsable('update', id)) return { ...data, id, skipped: true } as unknown as T & Skippable
    this.#unanswered.clear()
    return apiRequest<T & Skippable>('PUT', `${this.#path}/${id}`, data, options)
  }

  async delete(id: string, options?: RequestOptions): Promise<DeleteAnswer> {
    if (!this.#isUsable('delete', id)) return { success: true, skipped: true }
    this.#unanswered.clear()
    return apiRequest<DeleteAnswer>('DELETE', `${this.#path}/${id}`, null, options)
  }

  async upvote<T = EntityRecord>(id: string, voterId: string): Promise<Partial<T> & DeleteAnswer> {
    if (!this.#isUsable('upvote', id)) return { success: true, skipped: true } as Partial<T> & DeleteAnswer
    return apiRequest<Partial<T> & DeleteAnswer>('POST', `${this.#path}/${id}/upvote`, { voterId })
  }

  subscribe(): () => void {
    return () => {}
  }

  #isUsable(operation: string, id: unknown): boolean {
    const isUsable = typeof id === 'string' && RECORD_ID.test(id)
    if (!isUsable) logger.warn(`[apiClient] ${this.entityName}.${operation}() skipped, unusable id:`, id)
    return isUsable
  }

  #readList<T>(answer: unknown): T[] {
    const list = findList<T>(answer)
    if (list) return list
    if (isEmptyPage(answer)) return []
    logger.warn(`[apiClient] ${this.entityName}.list() received a malformed non-array response.`, {
      shape: describeShape(answer),
      hasRawBody: isRecord(answer) && typeof answer.raw === 'string',
    })
    throw new Error(`${this.entityName}.list() returned a malformed non-array response`)
  }
}
