import type { FastifyInstance } from 'fastify'
import type { Platform } from '../../platform'

/**
 * What a request stores before it first waits for something is one transaction, with all that is announced meanwhile.
 * A handler that has waited begins one by itself: `records.together`. What somebody is told to be signed, paid or saved is
 * on the disk by then.
 */
export function storeTogether(app: FastifyInstance, { records }: Pick<Platform, 'records'>) {
  app.addHook('onRoute', (route) => {
    const handle = route.handler
    route.handler = function (request, reply) {
      return records.answering((): unknown => handle.call(this, request, reply))
    }
  })
  app.addHook('onSend', async ({ method }) => {
    if (method !== 'GET' && method !== 'HEAD') await records.flush()
  })
}
