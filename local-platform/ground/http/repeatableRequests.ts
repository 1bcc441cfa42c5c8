import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { firstField, recordOf, textOf } from '@protocol/fields'
import type { Platform } from '../../platform'

/**
 * Runs a request with a key only once. A repeated one gets the first answer, before any other
 * check.
 */
export function repeatableRequests(app: FastifyInstance, platform: Pick<Platform, 'repeats' | 'callers'>) {
  // A route may send its reply itself. If the connection breaks first, that reply never settles.
  const onBroken = new WeakMap<FastifyRequest, () => void>()
  app.addHook('onSend', async (request, { raw }) => {
    const end = onBroken.get(request)
    if (raw.closed) end?.()
    else if (end) raw.once('close', end)
  })

  app.addHook('onRoute', (route) => {
    if ([route.method].flat().some((method) => method === 'GET' || method === 'HEAD')) return
    const handle = route.handler
    route.handler = async function (request, reply) {
      const key = keyOf(request)
      if (!key) return handle.call(this, request, reply)
      const caller = platform.callers.find(request)?.user.id ?? guestOf(request)
      const { status, body } = await platform.repeats.once(
        JSON.stringify([caller, request.method, request.url, key]),
        () => {
          const answer: unknown = handle.call(this, request, reply)
          // A reply that is being sent counts as asynchronous, too.
          if (!(answer instanceof Promise) && answer !== reply) return answerOf(answer, reply)
          const broken = new Promise<void>((end) => onBroken.set(request, end))
          return Promise.race([Promise.resolve(answer), broken]).then((late) => answerOf(late, reply))
        },
      )
      return reply.sent || reply.raw.closed ? reply : reply.code(status).send(body)
    }
  })
}

const answerOf = (body: unknown, reply: FastifyReply) => ({
  status: reply.statusCode,
  body: reply.sent ? null : body,
  // These answers contain a session or another secret, so they aren't stored.
  isSecret: reply.hasHeader('Set-Cookie') || reply.getHeader('Cache-Control') === 'no-store',
})

/**
 * A guest is identified by everything they send. Somebody who can repeat all of it could have made
 * the first request, too.
 */
function guestOf({ ip, headers, body }: FastifyRequest): unknown[] {
  const proofs = Object.entries(headers).filter(([name]) =>
    /^(authorization$|x-halvo-|halvo-token$)/.test(name),
  )
  return [ip, proofs, body]
}

const keyOf = ({ headers, body }: FastifyRequest): string =>
  textOf(headers['idempotency-key']) || textOf(firstField(recordOf(body), 'requestKey', 'request_key'))
