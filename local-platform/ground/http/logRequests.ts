import type { FastifyInstance } from 'fastify'
import type { Platform } from '../../platform'
import { nameOf } from './playFaults'

export function logRequests(app: FastifyInstance, { log, clock }: Pick<Platform, 'log' | 'clock'>) {
  app.addHook('onResponse', async (request, reply) => {
    if (!request.url.startsWith('/api/')) return
    log.add({
      at: clock.isoNow(),
      on: nameOf(request),
      status: reply.statusCode,
      tookMs: Math.round(reply.elapsedTime),
      query: request.query,
      content: request.isMultipart() ? 'a form with files' : request.body,
    })
  })
}
