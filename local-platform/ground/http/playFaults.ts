import { once } from 'node:events'
import { setTimeout as sleep } from 'node:timers/promises'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Platform } from '../../platform'
import type { Fault } from '../faults'

/** Makes requests fail as a test asked for. A lost answer belongs to a request that was carried out. */
export function playFaults(app: FastifyInstance, { faults }: Pick<Platform, 'faults'>) {
  const losing = new WeakMap<FastifyRequest, Fault['loseAnswer']>()

  app.addHook('preValidation', async (request, reply) => {
    const fault = faults.strike(requestName(request))
    if (!fault) return
    losing.set(request, fault.loseAnswer)
    if (fault.delayMs) await sleep(fault.delayMs)
    if (fault.retryAfter !== undefined) void reply.header('Retry-After', fault.retryAfter)
    if (fault.status === undefined) return
    const { status, code, message = 'This fault was asked for.' } = fault
    return reply.code(status).send({ success: false, message, code })
  })

  app.addHook('onSend', async (request) => {
    const loseAnswer = losing.get(request)
    if (!loseAnswer) return
    const { socket } = request.raw
    if (loseAnswer === 'cut') socket.destroy()
    if (!socket.destroyed) await once(socket, 'close')
  })
}

/** "POST /auth/login": as tests and the log name a request. */
export const requestName = (request: FastifyRequest) =>
  `${request.method} ${request.url.split('?', 1)[0]?.replace(/^\/api(?=\/)/, '')}`
