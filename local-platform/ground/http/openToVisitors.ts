import type { RouteShorthandOptions } from 'fastify'

declare module 'fastify' {
  interface FastifyContextConfig {
    isOpenToVisitors?: boolean
  }
}

/**
 * The options of a route that lets people from outside an account add to its records, or lets
 * signed-in strangers read them: a registration, a counter, a room's pictures. For all other
 * routes, a test checks that this is impossible.
 */
export const OPEN_TO_VISITORS = { config: { isOpenToVisitors: true } } satisfies RouteShorthandOptions
