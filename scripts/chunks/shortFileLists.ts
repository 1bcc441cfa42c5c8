import type { Plugin, Rolldown } from 'vite'
import { withImports } from './withImports'

/**
 * A page holds a list for each of its lazy parts: the files to ask for beside it. Most of those are there already, since
 * page and application run on them too. Of the others, the part names those that it imports itself as soon as it is
 * there; only the application's list of pages, for which people wait, holds these too.
 */
export function shortFileLists(): Plugin {
  let bundle: Rolldown.OutputBundle = {}
  const listsOfPages = new Map<string, Set<string>>()

  /** What is there once the page runs. */
  function filesBeside(page: string): Set<string> {
    let files = listsOfPages.get(page)
    if (!files) {
      const chunks = Object.values(bundle).filter((file) => file.type === 'chunk')
      const starts = chunks.filter(({ isEntry, fileName }) => isEntry || fileName === page)
      files = new Set([...withImports(bundle, starts)].map(({ fileName }) => fileName))
      listsOfPages.set(page, files)
    }
    return files
  }

  /** What the browser finds by itself. Styles hold a part back until they are there, so those lists stay whole. */
  function filesNamedBy(part: string, page: string, files: readonly string[]): string[] {
    const chunk = bundle[part]
    const host = bundle[page]
    if (chunk?.type !== 'chunk' || files.some((file) => file.endsWith('.css'))) return []
    return host?.type === 'chunk' && host.isEntry ? [part] : [part, ...chunk.imports]
  }

  return {
    name: 'halvo-short-file-lists',
    apply: 'build',
    config: () => ({
      build: {
        modulePreload: {
          // A browser that cannot preload loads the same files a little later.
          polyfill: false,
          resolveDependencies(part, files, { hostId, hostType }) {
            if (hostType === 'html') return files
            const missing = files.filter((file) => !filesBeside(hostId).has(file))
            const named = filesNamedBy(part, hostId, missing)
            return missing.filter((file) => !named.includes(file))
          },
        },
      },
    }),
    generateBundle(_options, output) {
      bundle = output
      listsOfPages.clear()
    },
  }
}
