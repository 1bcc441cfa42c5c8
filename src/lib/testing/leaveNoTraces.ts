import { afterAll, vi } from 'vitest'

interface ModuleStore {
  idToModuleMap: Map<string, { meta?: object }>
  invalidateModule: (module: object) => void
}

/** Tests must not fail because the machine is busy, so `waitFor` waits long. */
const PATIENCE_MS = 10_000
const { waitFor } = vi
vi.waitFor = (callback, options = PATIENCE_MS) => waitFor(callback, options)

/** Test files of one process run after each other: mocks and modules must not stay for the next. */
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
