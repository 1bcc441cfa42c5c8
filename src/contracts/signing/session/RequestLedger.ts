import { isCommandKey } from '@protocol/contracts/formats'
import type { DrawnMark } from '@protocol/contracts/records'
import { insist } from './signingApi'

const MAX_REQUESTS = 64

/** The drawings that one request has uploaded, by digest. */
export type Uploads = Map<string, DrawnMark & { storageKey: string }>

/**
 * What each request key stands for. A key never changes its content and keeps its uploads, so a retry sends the very
 * same command.
 */
export class RequestLedger {
  readonly #entries = new Map<string, { fingerprint: string; uploads: Uploads }>()

  knows(requestKey: string): boolean {
    return this.#entries.has(requestKey)
  }

  /** Binds a key to its content, or finds it bound to the same. */
  claim(requestKey: string, content: object): Uploads {
    insist(isCommandKey(requestKey), 'invalid_request_key')
    const fingerprint = JSON.stringify(content)
    const known = this.#entries.get(requestKey)
    insist(!known || known.fingerprint === fingerprint, 'request_key_conflict')
    insist(known || this.#entries.size < MAX_REQUESTS, 'copy_capacity_reached')
    const entry = known ?? { fingerprint, uploads: new Map() }
    this.#entries.set(requestKey, entry)
    return entry.uploads
  }

  clear(): void {
    this.#entries.clear()
  }
}
