/*
 * Sorts failures of opening a PDF by cause and gives each cause a sentence for the user. A caught
 * value of unknown type is first read as a loose record of name, message, details and status. The
 * connection test comes first, and a status or a name chooses among the other sentences.
 */
import { text } from '../language/translate'

const CONNECTION_TEXT = text("This PDF couldn't open because the connection dropped. Try again.")

/** The connection or the engine's worker failed; trying again can help. */
export class PdfConnectionError extends Error {
  constructor() {
    super(CONNECTION_TEXT)
    this.name = 'PdfConnectionError'
  }
}

const LOST_CONNECTION =
  /failed to fetch|network ?error|error in body stream|load failed|network connection was lost|internet connection appears to be offline/i

interface EngineError {
  name?: unknown
  message?: string
  details?: string
  status?: unknown
}

function toEngineError(error: unknown): EngineError {
  return typeof error === 'object' && error !== null ? error : {}
}

/**
 * A missing or unreadable status becomes NaN and then 0, so 0 stands for "no status known"; the
 * text "404" becomes 404.
 */
function statusOf({ status }: EngineError): number {
  return Number(status) || 0
}

/** Whether a failure comes from the connection rather than from the file. */
export function isPdfConnectionFailure(error: unknown): boolean {
  if (error instanceof PdfConnectionError) return true
  const failure = toEngineError(error)
  const { name, message, details } = failure
  // A status means that a server answered: a failure with status 503 is no connection failure,
  // even if its message says "Failed to fetch".
  if (statusOf(failure) !== 0 || (name !== 'UnknownErrorException' && name !== 'TypeError')) return false
  // Being offline is enough whatever the message says; without a navigator the wording alone
  // decides.
  const isOffline = typeof navigator !== 'undefined' && navigator.onLine === false
  return isOffline || LOST_CONNECTION.test(`${message ?? ''} ${details ?? ''}`)
}

/** The sentence that tells a user why a PDF did not open, for the translator. */
export function describePdfLoadError(error: unknown): string {
  if (isPdfConnectionFailure(error)) return CONNECTION_TEXT
  const failure = toEngineError(error)
  const status = statusOf(failure)
  if (failure.name === 'MissingPDFException' || status === 404 || status === 410) {
    return text('This PDF is no longer available. It may have been deleted.')
  }
  if (failure.name === 'InvalidPDFException') return text("This file isn't a PDF that can be opened.")
  if (failure.name === 'PasswordException') {
    return text("This PDF is password-protected, so it can't be shown.")
  }
  if (status === 401 || status === 403) {
    return text("This PDF couldn't open because access to it has expired. Try again.")
  }
  // Other codes, such as 400, fall through to the general sentence.
  if (status === 429 || status >= 500) {
    return text("This PDF couldn't open because the server is busy. Try again in a moment.")
  }
  return text("This PDF couldn't open. Try again.")
}
