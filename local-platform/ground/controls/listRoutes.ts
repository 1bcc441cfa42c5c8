import type { FastifyInstance } from 'fastify'

export interface ListedRoute {
  method: string
  url: string
  isOpenToVisitors: boolean
}

declare module 'fastify' {
  interface FastifyInstance {
    /** Every route of the server, for the tests that must reach them all. */
    allRoutes: ListedRoute[]
  }
}

/** Notes each route that is added from now on. */
export function listRoutes(app: FastifyInstance) {
  app.decorate('allRoutes', [])
  app.addHook('onRoute', ({ method, url, config }) => {
    const isOpenToVisitors = config?.isOpenToVisitors === true
    for (const one of [method].flat()) app.allRoutes.push({ method: one, url, isOpenToVisitors })
  })
}
