import type { RouteShorthandOptions } from 'fastify'

declare module 'fastify' {
  interface FastifyContextConfig {
    isOpenToVisitors?: boolean
  }
}

/**
 * The options of a route by which people from outside an account are meant to add to its records, or to read them
 * after signing in: a registration, a counter, a room's pictures. The test of all routes forbids that to every other.
 */
export const OPEN_TO_VISITORS = { config: { isOpenToVisitors: true } } satisfies RouteShorthandOptions
