import type { FastifyInstance } from 'fastify'
import type { Platform } from '../../platform'

/**
 * What a request stores before it first waits for something is one transaction, with all that is announced meanwhile.
 * A handler that has waited begins one by itself: `records.together`.
 */
export function storeTogether(app: FastifyInstance, { records }: Pick<Platform, 'records'>) {
  app.addHook('onRoute', (route) => {
    const handle = route.handler
    route.handler = function (request, reply) {
      return records.answering((): unknown => handle.call(this, request, reply))
    }
  })
}
