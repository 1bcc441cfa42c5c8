import { isRecord } from '@protocol/fields'
import type { FastifyInstance, FastifyReply, FastifyRequest, RouteHandlerMethod } from 'fastify'
import type { Platform } from '../../platform'

/** Requests with a key run once: a repeat gets the first answer, before anything else is looked at. */
export function repeatableRequests(app: FastifyInstance, platform: Pick<Platform, 'repeats' | 'callers'>) {
  app.addHook('onRoute', (route) => {
    if ([route.method].flat().some((method) => method === 'GET' || method === 'HEAD')) return
    const handle = route.handler
    route.handler = async function (request, reply) {
      const key = keyOf(request)
      if (!key) return handle.call(this, request, reply)
      const caller = platform.callers.find(request)?.user.id ?? 'guest'
      const { status, body } = await platform.repeats.once(
        `${caller} ${request.method} ${request.url} ${key}`,
        async () => run(handle.bind(this), request, reply),
      )
      return reply.sent ? reply : reply.code(status).send(body)
    }
  })
}

async function run(handle: RouteHandlerMethod, request: FastifyRequest, reply: FastifyReply) {
  const body: unknown = await (handle as (request: FastifyRequest, reply: FastifyReply) => unknown)(
    request,
    reply,
  )
  return { status: reply.statusCode, body: reply.sent ? null : body }
}

function keyOf(request: FastifyRequest): string | null {
  const header = request.headers['idempotency-key']
  if (typeof header === 'string' && header) return header
  const key = isRecord(request.body) ? (request.body.requestKey ?? request.body.request_key) : undefined
  return typeof key === 'string' && key ? key : null
}
