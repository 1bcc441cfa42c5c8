import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { OpenPageSource } from './pageSource'

/** Pages straight from the source, with hot reload, on the platform's own server. */
export const openVitePages =
  (projectFolder: string, cacheFolder: string): OpenPageSource =>
  async (server) => {
    // Vite is loaded here alone: a platform that serves a finished build starts without it.
    const { createServer } = await import('vite')
    const vite = await createServer({
      root: projectFolder,
      appType: 'custom',
      // Servers that run side by side would else rewrite each other's prepared libraries.
      cacheDir: cacheFolder,
      server: { middlewareMode: true, hmr: { server } },
    })
    return {
      indexPage: async (url) => {
        const template = await readFile(join(projectFolder, 'index.html'), 'utf8').catch(() => null)
        return template === null ? null : vite.transformIndexHtml(url, template)
      },
      middleware: (request, response, next) => vite.middlewares(request, response, next),
      close: () => vite.close(),
    }
  }
