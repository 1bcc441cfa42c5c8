import type { FastifyInstance } from 'fastify'
import type { Platform } from '../../platform'

/**
 * Everything that a handler stores and announces before its first `await` is one transaction. Later
 * changes need their own: `records.transaction`.
 * When people read that something is signed, paid or saved, it is already on the disk.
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
