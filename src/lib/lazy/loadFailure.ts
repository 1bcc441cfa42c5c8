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

const running = { needed: 0, spare: 0 }

async function countWhileRunning<Module>(
  kind: keyof typeof running,
  importModule: () => Promise<Module>,
): Promise<Module> {
  running[kind] += 1
  try {
    return await importModule()
  } finally {
    running[kind] -= 1
  }
}

/** Imports a module that somebody waits for. If its file is gone, the page may be reloaded. */
export const importNeeded = <Module>(importModule: () => Promise<Module>): Promise<Module> =>
  countWhileRunning('needed', importModule)

/**
 * Imports a module that the page can do without, or may need later. If that fails, the page stays:
 * a reload would lose what somebody has typed, or even the page itself if the server is down.
 */
export const importSpare = <Module>(importModule: () => Promise<Module>): Promise<Module> =>
  countWhileRunning('spare', importModule)

/** Whether everything that loads now is spare, so that nobody waits for it. */
export const isOnlySpareLoading = (): boolean => running.spare > 0 && running.needed === 0

export const isCutOffScript = (error: unknown): error is SyntaxError =>
  error instanceof SyntaxError && /^Unexpected end of script\.?$/i.test(error.message)

/** Raises the module loader's own event, so that one guard judges all failures. */
export function reportLoadFailure(error: Error, detail: LoadFailureDetail = {}): void {
  const event: LoadFailureEvent = new Event(LOAD_FAILURE_EVENT, { cancelable: true })
  window.dispatchEvent(Object.assign(event, { payload: error, detail }))
}
