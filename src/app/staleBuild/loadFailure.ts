/** The event by which the module loader says that a file of the build could not be loaded. */
export const LOAD_FAILURE_EVENT = 'vite:preloadError'

export interface LoadFailureDetail {
  chunkSignature?: string
  /** A page's own script arrived cut off: loading it again will help. */
  recoverableSyntaxError?: SyntaxError
}

export interface LoadFailureEvent extends Event {
  payload?: unknown
  detail?: LoadFailureDetail
}

export const isCutOffScript = (error: unknown): error is SyntaxError =>
  error instanceof SyntaxError && /^Unexpected end of script\.?$/i.test(error.message)

/** Raises the module loader's own event, so that one guard judges all failures. */
export function reportLoadFailure(error: Error, detail: LoadFailureDetail = {}): void {
  const event: LoadFailureEvent = new Event(LOAD_FAILURE_EVENT, { cancelable: true })
  window.dispatchEvent(Object.assign(event, { payload: error, detail }))
}
