/*
 * Adds one log entry for each request under /api/, after its answer has gone out, so the status
 * and the duration are final.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Platform } from '../../platform'
import { requestName } from './playFaults'

function contentOf(request: FastifyRequest): unknown {
  // A raw upload would otherwise put all its bytes into the log.
  if (Buffer.isBuffer(request.body)) return 'a file'
  return request.isMultipart() ? 'a form with files' : request.body
}

export function logRequests(app: FastifyInstance, { log, clock }: Pick<Platform, 'log' | 'clock'>) {
  app.addHook('onResponse', async (request, reply) => {
    if (!request.url.startsWith('/api/')) return
    log.add({
      at: clock.isoNow(),
      on: requestName(request),
      status: reply.statusCode,
      tookMs: Math.round(reply.elapsedTime),
      query: request.query,
      content: contentOf(request),
    })
  })
}
