import type { FastifyInstance, FastifyRequest, RouteShorthandOptions } from 'fastify'
import type { Platform } from '../../platform'
import { limitMemory } from '../limitMemory'
import { notSignedIn } from '../refusal'

declare module 'fastify' {
  interface FastifyContextConfig {
    /** Set by `upTo`: people without a session may send large bodies too. */
    isLargeForGuests?: boolean
  }
}

export const KB = 1024
export const MB = 1024 * KB

/** What the JSON or form body of a route may weigh, unless the route names another limit. Uploads are apart. */
export const USUAL_BODY_BYTES = 100 * KB

/**
 * For all large bodies together, from their first byte until they are answered. The process needs about twice as
 * much: the parts of a body stay in memory for a while after they were joined.
 */
const MAX_OF_ALL = 300 * MB

/** The options of a route that takes larger bodies than usual: from signed-in people, or from `guestsToo`. */
export const upTo = (bytes: number, { guestsToo = false } = {}) =>
  ({ bodyLimit: bytes, config: { isLargeForGuests: guestsToo } }) satisfies RouteShorthandOptions

/**
 * Refuses a large body before it is read, if a guest sends it or the disk has no space for it. The
 * web server itself checks each route's limit. If all large bodies together need too much memory,
 * connections are closed at the address that needs the most.
 */
export function limitBodies(app: FastifyInstance, { callers, files }: Pick<Platform, 'callers' | 'files'>) {
  const memory = limitMemory<FastifyRequest>({
    most: MAX_OF_ALL,
    addressOf: ({ ip }) => ip,
    end: ({ raw }) => raw.destroy(),
  })
  app.addHook('onRequest', async (request, reply) => {
    const { bodyLimit, config } = request.routeOptions
    if (bodyLimit <= USUAL_BODY_BYTES) return
    const { 'content-length': length, 'transfer-encoding': chunked } = request.headers
    const mayBeLarge = chunked !== undefined || Number(length) > USUAL_BODY_BYTES
    if (!mayBeLarge) return
    const size = Number(length) || bodyLimit
    // Signers send their drawings also when the disk is almost full: the last space is for that.
    if (!config.isLargeForGuests) {
      if (!callers.find(request)) throw notSignedIn()
      files.needSpace(size)
    }
    memory.enter(request)
    reply.raw.once('close', () => memory.leave(request))
    memory.add(request, size)
  })
}
