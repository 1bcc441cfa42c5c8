import {
  CONTRACT_JSON_MAX_BYTES,
  CONTRACT_PDF_MAX_BYTES,
  CONTRACT_SIGNATURE_PNG_MAX_BYTES,
  isIdempotencyKey,
  isPdfBytes,
} from '@protocol/contracts/formats'
import { noteServerTime } from '@/lib/time/serverNow'
import { jsonBody, mediaTypeOf, parseJsonBytes, readCappedBody, sha256Hex } from './bytes'
import { contractErrorCode, contractsError, refuseUnless, throwIfAborted } from './errors'

/** A request as a transport gets it. */
export type ContractRequestInit = Omit<RequestInit, 'headers' | 'signal'> & {
  headers?: Record<string, string>
  signal?: AbortSignal
}

/** Decides which paths may be called, and with which credentials. */
export type ContractTransport = (path: string, init: ContractRequestInit) => Promise<Response>

export interface CallOptions {
  signal?: AbortSignal
}

/** For a change: every attempt of it carries the same key. */
export interface KeyedOptions extends CallOptions {
  idempotencyKey: string
}

/** A PDF of a copy may say how many pages the upload had, and how many the contract has with its added ones. */
type ContractFile = Blob & { sourcePages?: number; documentPages?: number }

interface FileRead {
  cap?: number
  type?: 'application/pdf' | 'image/png'
  /** The answer must name the digest of its bytes. With "perhaps" it may leave the digest out. */
  announcesDigest?: boolean | 'perhaps'
}

export const SIGNATURE_PNG: FileRead = { cap: CONTRACT_SIGNATURE_PNG_MAX_BYTES, type: 'image/png' }

/** No cookies, no cache, no referrer, no redirect: for every request of the contracts clients. */
export const PRIVATE_REQUEST = {
  credentials: 'omit',
  cache: 'no-store',
  referrerPolicy: 'no-referrer',
  redirect: 'error',
} as const satisfies RequestInit

export const REQUEST_KEY_HEADER = 'X-Contract-Request-Key'

export function requireIdempotencyKey({ idempotencyKey }: KeyedOptions): string {
  refuseUnless(isIdempotencyKey(idempotencyKey), 'invalid_request_key')
  return idempotencyKey
}

/** The description of a POST with a JSON body of at most `cap` bytes. */
export const jsonPost = (value: unknown, { key, cap }: { key?: string; cap?: number } = {}) => ({
  method: 'POST',
  headers: { 'Content-Type': 'application/json', ...(key && { [REQUEST_KEY_HEADER]: key }) },
  body: jsonBody(value, cap),
})

/** The path with those of the parameters that are given, in their order. */
export function withQuery(path: string, query: Record<string, string | number | null | undefined>): string {
  const given = Object.entries(query).filter(([, value]) => value !== null && value !== undefined)
  const search = new URLSearchParams(given.map(([name, value]) => [name, String(value)])).toString()
  return search ? `${path}?${search}` : path
}

interface RequestGround {
  transport?: ContractTransport
  isAvailable: () => boolean
  basePath: string
}

/** The one routine that all operations go through: it bounds every body, and gives every failure a code. */
export function createContractRequest({ transport, isAvailable, basePath }: RequestGround) {
  function ensureReady({ signal }: CallOptions) {
    if (!isAvailable()) throw contractsError('contracts_unavailable')
    throwIfAborted(signal)
  }

  async function exchange(
    path: string,
    init: ContractRequestInit,
    signal: AbortSignal | undefined,
    cap: number,
  ) {
    ensureReady({ signal })
    const askedAtMs = Date.now()
    let response: Response | undefined
    try {
      response = await transport?.(basePath + path, { method: 'GET', ...init, signal })
    } catch {
      throwIfAborted(signal)
      throw contractsError('request_unconfirmed')
    }
    throwIfAborted(signal)
    if (!isResponse(response)) throw contractsError('invalid_response')
    noteServerTime(response, askedAtMs)
    const bytes = await readBody(response, response.ok ? cap : CONTRACT_JSON_MAX_BYTES, signal)
    if (!response.ok) throw refusalOf(response.status, parseJsonBytes(bytes))
    return { response, bytes }
  }

  return {
    /** For operations that say "unavailable" before they look at their arguments. */
    ensureReady,

    async json(path: string, { signal }: CallOptions, init: ContractRequestInit = {}): Promise<unknown> {
      return parseJsonBytes((await exchange(path, init, signal, CONTRACT_JSON_MAX_BYTES)).bytes)
    },

    async file(
      path: string,
      { signal }: CallOptions,
      { cap = CONTRACT_PDF_MAX_BYTES, type = 'application/pdf', announcesDigest }: FileRead = {},
      init: ContractRequestInit = {},
    ): Promise<ContractFile> {
      const { response, bytes } = await exchange(path, init, signal, cap)
      const hasContent = type === 'application/pdf' ? isPdfBytes(bytes) : bytes.length > 0
      if (mediaTypeOf(response) !== type || !hasContent) throw contractsError('invalid_response')
      const announced = response.headers.get('x-content-sha256')
      if (announcesDigest === true || (announcesDigest && announced !== null)) {
        refuseUnless(announced === (await sha256Hex(bytes, signal)), 'checksum_mismatch')
      }
      return Object.assign(new Blob([bytes], { type }), pageCountsOf(response))
    },
  }
}

export type ContractRequest = ReturnType<typeof createContractRequest>

const isResponse = (value: Response | undefined): value is Response =>
  typeof value?.ok === 'boolean' && Number.isInteger(value.status) && typeof value.headers?.get === 'function'

async function readBody(response: Response, cap: number, signal: AbortSignal | undefined) {
  try {
    return await readCappedBody(response, cap, signal)
  } catch (error) {
    throwIfAborted(signal)
    throw contractErrorCode(error) === 'invalid_response' ? error : contractsError('request_unconfirmed')
  }
}

/** Of a server's refusal only a well-formed code is used: none of its words reach a person. */
function refusalOf(status: number, answer: unknown) {
  const code = status === 507 ? 'disk_full' : contractErrorCode(answer)
  return contractsError(
    /^[a-z][a-z0-9_]{0,79}$/.test(code) ? code : 'contracts_unavailable',
    status >= 400 && status <= 599 ? status : 503,
  )
}

function pageCountsOf({ headers }: Response) {
  const sourcePages = Number(headers.get('x-contract-source-pages'))
  const documentPages = Number(headers.get('x-contract-document-pages'))
  return [sourcePages, documentPages].every((count) => Number.isInteger(count) && count > 0)
    ? { sourcePages, documentPages }
    : {}
}
