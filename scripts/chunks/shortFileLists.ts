import type { Plugin } from 'vite'
import { withImports } from './withImports'

/**
 * A page holds a list for each of its lazy parts: the files to ask for beside it. Most of those are there already,
 * since page and application run on them too. Without them the lists are short.
 */
export function shortFileLists(): Plugin {
  let filesBeside = (_page: string) => new Set<string>()
  return {
    name: 'halvo-short-file-lists',
    apply: 'build',
    config: () => ({
      build: {
        modulePreload: {
          // A browser that cannot preload loads the same files a little later.
          polyfill: false,
          resolveDependencies(_part, files, { hostId, hostType }) {
            if (hostType === 'html') return files
            const beside = filesBeside(hostId)
            return files.filter((file) => !beside.has(file))
          },
        },
      },
    }),
    generateBundle(_options, bundle) {
      const chunks = Object.values(bundle).filter((file) => file.type === 'chunk')
      const known = new Map<string, Set<string>>()
      filesBeside = (page) => {
        let files = known.get(page)
        if (!files) {
          const starts = chunks.filter(({ isEntry, fileName }) => isEntry || fileName === page)
          files = new Set([...withImports(bundle, starts)].map(({ fileName }) => fileName))
          known.set(page, files)
        }
        return files
      }
    },
  }
}
