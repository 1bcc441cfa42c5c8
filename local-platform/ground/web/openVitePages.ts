import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { OpenPageSource } from './pageSource'

/**
 * When the server restarts, Vite's client waits in a shared worker that it creates from text. Our
 * content policy refuses this. Without shared workers, the page itself waits and reloads.
 */
const WAIT_IN_PAGE = '<script>delete window.SharedWorker</script>'

interface ViteOptions {
  cacheFolder: string
  /** If false, a page shows changed files when it is next loaded. */
  hasHotReload: boolean
}

/** Pages straight from the source, on the platform's own server. */
export const openVitePages =
  (projectFolder: string, { cacheFolder, hasHotReload }: ViteOptions): OpenPageSource =>
  async (server) => {
    // Imported only here, so that a platform with a finished build starts without Vite.
    const { createServer } = await import('vite')
    const vite = await createServer({
      root: projectFolder,
      appType: 'custom',
      // Servers that run side by side would otherwise rewrite each other's prepared libraries.
      cacheDir: cacheFolder,
      server: {
        middlewareMode: true,
        ws: { server },
        hmr: hasHotReload,
        watch: { ignored: ['**/.tmp/**', '**/.local-platform*/**'] },
      },
    })
    return {
      indexPage: async (url) => {
        const template = await readFile(join(projectFolder, 'index.html'), 'utf8').catch(() => null)
        if (template === null) return null
        return (await vite.transformIndexHtml(url, template)).replace(
          /<head[^>]*>/,
          (head) => head + WAIT_IN_PAGE,
        )
      },
      middleware: (request, response, next) => vite.middlewares(request, response, next),
      close: () => vite.close(),
    }
  }
