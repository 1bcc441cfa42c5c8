import { afterAll, vi } from 'vitest'

/** Test files of one process follow each other: what a file has put in place of the real thing ends with it. */
afterAll(() => {
  vi.unstubAllGlobals()
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
  vi.useRealTimers()
})
