import { createServer, type RequestListener, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { resolve } from 'node:path'
import fastifyMultipart from '@fastify/multipart'
import fastifyStatic from '@fastify/static'
import fastify, { type FastifyInstance } from 'fastify'
import { type BuildSettings, settingsForDeployment } from '@protocol/buildSettings'
import { controlRoutes } from './controls/controlRoutes'
import { type DemoHost, type DemoHostSettings, prepareDemoHost, seedAgain } from './demoHost'
import { FAMILIES } from './families'
import { forgetData, StartProblem } from './storage/database'
import { lockFolder } from './storage/folderLock'
import { notFound } from './ground/refusal'
import { allowOrigins } from './http/allowOrigins'
import { answerErrors } from './http/answerErrors'
import { logRequests } from './http/logRequests'
import { playFaults } from './http/playFaults'
import { repeatableRequests } from './http/repeatableRequests'
import { openGround } from './openGround'
import type { Platform } from './platform'
import { openBuiltPages } from './web/openBuiltPages'
import type { OpenPageSource, PageSource } from './web/pageSource'
import { serveWebPages } from './web/serveWebPages'

export interface LocalPlatformOptions {
  /** 0 takes any free one. */
  port?: number
  dataFolder: string
  /** The finished build; not needed by whoever only talks to the API. */
  distFolder?: string
  /** Opens `/local/` for tests. */
  controls?: boolean
  seed?: 'demo' | 'checks'
  /** Forgets all data first. */
  fresh?: boolean
  demoHost?: DemoHostSettings
  /** Settings of the pages, on top of those that follow from the address. */
  settings?: BuildSettings
  /** Where pages come from, if not from the build. */
  pages?: OpenPageSource
}

export interface LocalPlatform {
  origin: string
  /** Null when somebody has deleted that account. */
  demoHost: DemoHost | null
  close: () => Promise<void>
}

const LARGEST_JSON = 32 * 2 ** 20
const LARGEST_FILE = 8 * 2 ** 30
/** Addresses of the platform itself; all others are pages. */
const OWN_ADDRESS = /^\/(api|local|health)(\/|\?|$)/

/** Starts API, sockets and pages on one loopback address. */
export async function startLocalPlatform(options: LocalPlatformOptions): Promise<LocalPlatform> {
  const dataFolder = resolve(options.dataFolder)
  const unlock = await lockFolder(dataFolder)
  try {
    return await startIn(dataFolder, options, unlock)
  } catch (error) {
    unlock()
    throw error
  }
}

async function startIn(
  dataFolder: string,
  options: LocalPlatformOptions,
  unlock: () => void,
): Promise<LocalPlatform> {
  if (options.fresh) forgetData(dataFolder)
  // An upload may take as long as it takes.
  const server = createServer({ requestTimeout: 0 })
  const ground = openGround(server, dataFolder)
  const { platform } = ground
  try {
    const pages = await (options.pages ?? openBuiltPages(resolve(options.distFolder ?? 'dist')))(server)
    const app = await createApp(server, platform, pages)
    if (options.controls) controlRoutes(app, platform, () => reset(platform))
    serveWebPages(app, {
      pages,
      origin: () => platform.origin,
      settings: () => ({ ...settingsForDeployment(platform.origin, '/api'), ...options.settings }),
    })
    await app.ready()
    await listen(server, options.port ?? 3000)
    ground.setOrigin(`http://127.0.0.1:${(server.address() as AddressInfo).port}`)
    const demoHost = await prepareDemoHost(platform, options.demoHost ?? {}, options.seed === 'checks')
    return {
      origin: platform.origin,
      demoHost,
      close: async () => {
        await pages.close?.()
        await platform.sockets.close()
        await app.close()
        ground.close()
        unlock()
      },
    }
  } catch (error) {
    server.close()
    ground.close()
    throw error
  }
}

async function createApp(server: Server, platform: Platform, pages: PageSource): Promise<FastifyInstance> {
  const app = fastify({
    bodyLimit: LARGEST_JSON,
    forceCloseConnections: true,
    serverFactory: (answer) => server.on('request', answerRequests(pages, answer)),
  })
  await app.register(fastifyStatic, { root: platform.files.folder, serve: false })
  await app.register(fastifyMultipart, { limits: { fileSize: LARGEST_FILE } })
  answerErrors(app)
  logRequests(app, platform)
  allowOrigins(app)
  playFaults(app, platform)
  repeatableRequests(app, platform)

  app.get('/health', () => ({ status: 'OK' }))
  await app.register(
    async (api) => {
      api.get('/ready', (_, reply) => reply.type('text/plain').send('ready'))
      for (const family of FAMILIES) family.routes?.(api, platform)
    },
    { prefix: '/api' },
  )
  const refuse = () => {
    throw notFound('There is no such address.')
  }
  for (const address of ['/api', '/api/*', '/local/*']) app.all(address, refuse)
  app.setNotFoundHandler(refuse)
  return app
}

/** The socket server answers its own requests; while pages are developed, their files come before everything else. */
function answerRequests({ middleware }: PageSource, answer: RequestListener): RequestListener {
  return (request, response) => {
    const address = request.url ?? ''
    if (address.startsWith('/socket.io/')) return
    if (!middleware || OWN_ADDRESS.test(address)) return answer(request, response)
    middleware(request, response, () => answer(request, response))
  }
}

function listen(server: Server, port: number): Promise<void> {
  return new Promise((resolveListening, reject) => {
    server.once('error', (error: NodeJS.ErrnoException) => {
      const isTaken = error.code === 'EADDRINUSE'
      const advice = `Port ${port} is in use. End the other server, or choose another port: PORT=${port + 1} npm start`
      reject(isTaken ? new StartProblem(advice) : error)
    })
    server.listen(port, '127.0.0.1', resolveListening)
  })
}

async function reset(platform: Platform) {
  platform.clock.reset()
  platform.faults.clear()
  platform.log.clear()
  platform.files.removeAll()
  platform.events.announce('platform.reset', '')
  platform.sockets.disconnectSockets(true)
  await seedAgain(platform)
}
