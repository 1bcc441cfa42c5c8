import { afterAll, vi } from 'vitest'

/** Test files of one process follow each other: a file's stand-ins and the state of its modules end with it. */
afterAll(() => {
  vi.unstubAllGlobals()
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
  vi.useRealTimers()
  vi.resetModules()
})
