import { type Reader, readWhole } from '@protocol/contracts/readers'
import { recordOf, textOf } from '@protocol/fields'

/** Every failure of the contracts clients. Screens choose their sentence by `code`, never by the message. */
export class ContractsApiError extends Error {
  readonly code: string
  /** An HTTP status, also for errors that arise here. Missing when a transport or guard refused. */
  readonly status: number | undefined

  constructor(code: string, status?: number, message = code) {
    super(message)
    this.code = code
    this.status = status
    if (code === 'request_aborted') this.name = 'AbortError'
  }
}

export const contractsError = (code: string, status = 503) => new ContractsApiError(code, status)

/** The refusal of a transport or of a session guard. */
export const contractsUnavailableError = () =>
  new ContractsApiError('contracts_unavailable', undefined, 'Contracts is unavailable.')

/** The code of whatever was thrown; empty when it has none. */
export const contractErrorCode = (error: unknown): string => textOf(recordOf(error).code)

export function throwIfAborted(signal: AbortSignal | undefined) {
  if (signal?.aborted) throw contractsError('request_aborted', 499)
}

/** Refuses an argument before anything is sent. */
export function refuseUnless(isMet: unknown, code: string): asserts isMet {
  if (!isMet) throw contractsError(code, 400)
}

/** Reads an argument; one that does not fit is refused before anything is sent. */
export const readArgument = <T>(reader: Reader<T>, value: unknown, code: string): T =>
  readWhole(reader, value, () => contractsError(code, 400))

/** Reads an answer; one wrong member discards all of it. */
export const readReceipt = <T>(reader: Reader<T>, answer: unknown, code: string): T =>
  readWhole(reader, answer, () => contractsError(code))
