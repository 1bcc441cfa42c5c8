import { createServer } from 'node:http'
import { resolve } from 'node:path'
import fastifyStatic from '@fastify/static'
import fastify from 'fastify'
import { settingsForDeployment } from '@protocol/buildSettings'
import { openBuiltPages } from './web/builtPages'
import type { OpenPageSource } from './web/pageSource'
import { serveWebPages } from './web/routes'

export interface LocalPlatformOptions {
  port?: number
  dataFolder: string
  distFolder?: string
  pages?: OpenPageSource
}

export async function startLocalPlatform(options: LocalPlatformOptions) {
  let handle: Parameters<typeof createServer>[1] = () => undefined
  const server = createServer((request, response) => handle?.(request, response))
  const pages = await (options.pages ?? openBuiltPages(resolve(options.distFolder ?? 'dist')))(server)
  const app = fastify({
    forceCloseConnections: true,
    serverFactory: (answer) => {
      handle = (request, response) =>
        pages.middleware && !/^\/(api|local|socket\.io|health)\b/.test(request.url ?? '')
          ? pages.middleware(request, response, () => answer(request, response))
          : answer(request, response)
      return server
    },
  })
  await app.register(fastifyStatic, { root: resolve('.'), serve: false })
  app.get('/health', () => ({ status: 'OK' }))
  app.all('/api/*', (_, reply) => reply.code(404).send({ message: 'There is no such address.' }))
  const port = options.port ?? 3000
  serveWebPages(app, {
    pages,
    settings: {
      ...settingsForDeployment(`http://127.0.0.1:${port}`, '/api'),
      STUDIO_SIGNUP_DISABLED: '',
    },
  })
  const origin = await app.listen({ port, host: '127.0.0.1' })
  return {
    origin,
    close: async () => {
      await pages.close?.()
      await app.close()
    },
  }
}
