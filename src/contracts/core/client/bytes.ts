import { CONTRACT_JSON_MAX_BYTES } from '@protocol/contracts/formats'
import { TIMED_OUT, withDeadline } from '@/lib/async/withDeadline'
import { digestSha256 } from '@/lib/safety/sha256'
import { contractsError, refuseUnless, throwIfAborted } from './errors'

type Bytes = Uint8Array<ArrayBuffer>

/** A connection that brings nothing for so long is dead. A signer would wait for their document for ever. */
const SILENCE_LIMIT_MS = 60_000

interface StreamLimits {
  cap: number
  signal?: AbortSignal
  /** Runs around every chunk, and throws when the rest is no longer wanted. */
  check: () => void
}

/** Joins a stream of at most `cap` bytes. A longer one is cancelled as soon as that shows, and is "invalid_response". */
export async function readCappedStream(
  stream: ReadableStream<Uint8Array>,
  { cap, signal, check }: StreamLimits,
): Promise<Bytes> {
  const reader = stream.getReader()
  const cancel = () => void reader.cancel().catch(() => {})
  signal?.addEventListener('abort', cancel)
  const chunks: Uint8Array[] = []
  let total = 0
  try {
    check()
    for (;;) {
      const chunk = await withDeadline(reader.read(), SILENCE_LIMIT_MS)
      check()
      if (chunk === TIMED_OUT) throw contractsError('request_unconfirmed')
      const { done, value } = chunk
      if (done) return joinChunks(chunks, total)
      total += value.length
      if (total > cap) throw contractsError('invalid_response')
      chunks.push(value)
    }
  } catch (error) {
    cancel()
    throw error
  } finally {
    signal?.removeEventListener('abort', cancel)
    reader.releaseLock()
  }
}

function joinChunks(chunks: readonly Uint8Array[], total: number): Bytes {
  const bytes = new Uint8Array(total)
  let offset = 0
  for (const chunk of chunks) {
    bytes.set(chunk, offset)
    offset += chunk.length
  }
  return bytes
}

/** The body of an answer, of at most `cap` bytes. One that announces more is refused unread. */
export async function readCappedBody(response: Response, cap: number, signal?: AbortSignal): Promise<Bytes> {
  const length = response.headers.get('content-length')
  if (length !== null && !(/^\d+$/.test(length) && Number(length) <= cap)) {
    discardBody(response)
    throw contractsError('invalid_response')
  }
  if (!response.body) return new Uint8Array()
  return readCappedStream(response.body, { cap, signal, check: () => throwIfAborted(signal) })
}

/** Frees the connection of an answer that nobody will read. */
export const discardBody = (response: Response) => void response.body?.cancel().catch(() => {})

/** The content type of an answer without its parameters. */
export const mediaTypeOf = (response: Response) => response.headers.get('content-type')?.split(';', 1)[0]

/** The JSON value in the bytes, or "invalid_response". */
export function parseJsonBytes(bytes: Uint8Array): unknown {
  try {
    return JSON.parse(new TextDecoder().decode(bytes))
  } catch {
    throw contractsError('invalid_response')
  }
}

/** The JSON text of a request, or "body_too_large". */
export function jsonBody(value: unknown, cap = CONTRACT_JSON_MAX_BYTES): string {
  const body = JSON.stringify(value)
  if (new TextEncoder().encode(body).length > cap) throw contractsError('body_too_large', 413)
  return body
}

/** The SHA-256 of the bytes, as 64 lowercase hexadecimal characters. */
export async function sha256Hex(bytes: BufferSource, signal?: AbortSignal): Promise<string> {
  throwIfAborted(signal)
  const digest = await digestSha256(bytes)
  throwIfAborted(signal)
  return digest
}

/** Returns the file when it has this digest, else "checksum_mismatch". */
export async function verifyDigest<File extends Blob>(file: File, sha256: unknown, signal?: AbortSignal) {
  refuseUnless((await sha256Hex(await file.arrayBuffer(), signal)) === sha256, 'checksum_mismatch')
  return file
}
