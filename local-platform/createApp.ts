import type { RequestListener, Server } from 'node:http'
import fastifyMultipart from '@fastify/multipart'
import fastifyStatic from '@fastify/static'
import fastify, { type FastifyInstance } from 'fastify'
import { FAMILIES } from './families'
import { listRoutes } from './ground/controls/listRoutes'
import { allowOrigins } from './ground/http/allowOrigins'
import { answerErrors } from './ground/http/answerErrors'
import { answerInTurns } from './ground/http/answerInTurns'
import { limitBodies, USUAL_BODY_BYTES } from './ground/http/bodyLimits'
import { leaveSpace } from './ground/http/leaveSpace'
import { logRequests } from './ground/http/logRequests'
import { playFaults } from './ground/http/playFaults'
import { readJson } from './ground/http/readJson'
import { repeatableRequests } from './ground/http/repeatableRequests'
import { storeTogether } from './ground/http/storeTogether'
import { notFound } from './ground/refusal'
import type { PageSource } from './ground/web/pageSource'
import type { Platform } from './platform'

const LARGEST_FILE = 8 * 2 ** 30
const MAX_FILES = 20
const MAX_FIELDS = 100
/** The texts of a form stay in memory until its last file has arrived. */
const LARGEST_FIELD = USUAL_BODY_BYTES / MAX_FIELDS
/** Addresses of the platform itself; all others are pages. */
const OWN_ADDRESS = /^\/(api|local|health)(\/|\?|$)/

interface AppParts {
  server: Server
  platform: Platform
  pages: PageSource
  /** Requests that come earlier wait for it. */
  isPrepared: Promise<void>
}

/**
 * Creates the web server, with the rules for every request and the routes of all families below
 * `/api`.
 */
export async function createApp({ server, platform, pages, isPrepared }: AppParts): Promise<FastifyInstance> {
  const app = fastify({
    bodyLimit: USUAL_BODY_BYTES,
    forceCloseConnections: true,
    // Registrants are named in paths by their email address: up to 320 characters, three times that when encoded.
    routerOptions: { maxParamLength: 1_000 },
    rewriteUrl: ({ url = '/' }) => (isReadable(url) || OWN_ADDRESS.test(url) ? url : '/'),
    serverFactory: (answer) => {
      const answerAll = answerRequests(pages, answer)
      return server.on('request', (request, response) => {
        void isPrepared.then(() => {
          if (!request.socket.destroyed) answerAll(request, response)
        })
      })
    },
  })
  await app.register(fastifyStatic, { root: platform.files.folder, serve: false })
  await app.register(fastifyMultipart, {
    limits: { fileSize: LARGEST_FILE, files: MAX_FILES, fieldSize: LARGEST_FIELD, fields: MAX_FIELDS },
  })
  listRoutes(app)
  readJson(app)
  answerErrors(app)
  logRequests(app, platform)
  allowOrigins(app)
  answerInTurns(app, platform)
  limitBodies(app, platform)
  playFaults(app, platform)
  storeTogether(app, platform)
  repeatableRequests(app, platform)
  leaveSpace(app, platform)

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

/**
 * Whether an address can be decoded. One that can't, such as `/100%`, gets the page that says so.
 */
function isReadable(address: string): boolean {
  try {
    decodeURIComponent(address)
    return true
  } catch {
    return false
  }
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
