import { readFile, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { OpenPageSource } from './pageSource'

/** Pages of a finished build. The index page is read again when a new build replaced it. */
export const openBuiltPages =
  (folder: string): OpenPageSource =>
  () => {
    const indexFile = join(folder, 'index.html')
    let cached: { builtAtMs: number; html: string } | null = null
    return Promise.resolve({
      folder,
      indexPage: async () => {
        const builtAtMs = await stat(indexFile).then(
          (file) => file.mtimeMs,
          () => null,
        )
        if (builtAtMs === null) return null
        if (cached?.builtAtMs !== builtAtMs) cached = { builtAtMs, html: await readFile(indexFile, 'utf8') }
        return cached.html
      },
    })
  }
