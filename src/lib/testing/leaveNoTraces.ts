import { afterAll, vi } from 'vitest'

interface ModuleStore {
  idToModuleMap: Map<string, { meta?: object }>
  invalidateModule: (module: object) => void
}

/** A busy machine is no fault of the code: what is waited for may take its time, here as on a screen. */
const PATIENCE_MS = 10_000
const { waitFor } = vi
vi.waitFor = (callback, options = PATIENCE_MS) => waitFor(callback, options)

/** Test files of one process follow each other: a file's stand-ins and the state of its modules end with it. */
afterAll(async () => {
  vi.waitFor = waitFor
  vi.useRealTimers()
  // An import that is broken off here would be missing in the next file.
  await vi.dynamicImportSettled()
  vi.unstubAllGlobals()
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
  vi.resetModules()
  forgetMockedModules()
})

/** Vitest remembers what first stood in for a module, and would give it to the next file that mocks the same one. */
function forgetMockedModules() {
  const { __vitest_mocker__: mocker } = globalThis as unknown as {
    __vitest_mocker__: { evaluatedModules: ModuleStore }
  }
  for (const module of mocker.evaluatedModules.idToModuleMap.values())
    if (module.meta && 'mockedModule' in module.meta) mocker.evaluatedModules.invalidateModule(module)
}
