import type { Plugin, Rolldown } from 'vite'
import { withImports } from './withImports'

/**
 * Shortens the lists of files that a page stores for each of its lazy parts, to load them together
 * with the part.
 * Most of these files are already loaded, because the page and the application need them. The part
 * itself imports the others. Only the application's list of pages keeps these, because people wait
 * for pages.
 */
export function shortFileLists(): Plugin {
  let bundle: Rolldown.OutputBundle = {}
  const listsOfPages = new Map<string, Set<string>>()

  /** The files that are loaded once the page runs. */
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

  /**
   * The files that the browser finds by itself. If a part has styles, its list stays complete,
   * because the part waits for them.
   */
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
