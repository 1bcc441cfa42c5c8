import { APART_FROM_STUDIO, isIn, isTestCode } from './importRules'
import { readImports, withoutComments } from './readImports'

/** The text of each source file, by its path in the project. */
type Sources = ReadonlyMap<string, string>

const PAGE_LIBRARIES = /^(react|@tanstack\/)/
const PAGE_GLOBALS = /(?<![\w.])(?:(?:window|document|navigator|localStorage|sessionStorage)\.\w|fetch\()/

/** The files that are loaded together with a file. */
const loadedBy = (file: string, sources: Sources) =>
  readImports(file, sources.get(file) ?? '').filter(({ isLazy, isTypeOnly }) => !isLazy && !isTypeOnly)

function needsPage(file: string, sources: Sources): boolean {
  if (!isIn(file, 'src')) return false
  if (file.endsWith('.tsx') || PAGE_GLOBALS.test(withoutComments(sources.get(file) ?? ''))) return true
  return loadedBy(file, sources).some(({ to, isLibrary }) => isLibrary && PAGE_LIBRARIES.test(to))
}

/** Modules that some folders must not load, not even indirectly. */
const RULES = [
  {
    folders: ['local-platform'],
    isForbidden: needsPage,
    fault: 'the local platform loads nothing that needs React, a page or a request',
  },
  {
    folders: APART_FROM_STUDIO,
    isForbidden: (file: string) => isIn(file, 'src/studio'),
    fault: 'this is mounted without the Studio',
  },
]

/** Each chain of imports that ends where it must not, as a sentence that names all its steps. */
export function findFaultyChains(sources: Sources): string[] {
  const fileOf = (module: string) =>
    ['', '.ts', '.tsx', '/index.ts'].map((ending) => module + ending).find((file) => sources.has(file))
  return RULES.flatMap(({ folders, isForbidden, fault }) => {
    const starts = [...sources.keys()].filter((file) => isIn(file, ...folders) && !isTestCode(file))
    const chains = new Map(starts.map((file) => [file, file]))
    const faults: string[] = []
    // The loop also visits what is added on its way.
    for (const [file, chain] of chains) {
      if (isForbidden(file, sources)) {
        faults.push(`${chain}: ${fault}`)
        continue
      }
      for (const { to } of loadedBy(file, sources)) {
        const next = fileOf(to)
        if (next && !chains.has(next)) chains.set(next, `${chain} → ${next}`)
      }
    }
    return faults
  })
}
