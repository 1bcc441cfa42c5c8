import type { FastifyInstance, FastifyRequest } from 'fastify'
import { tokenOf } from '../../accounts/users/callers'
import { openTurns } from '../openTurns'
import { queryOf } from './fields'

/** Whatever opens somebody something: an account, a place in a room, a seat in an audience. */
const listKeys = (request: FastifyRequest): string[] =>
  [tokenOf(request), request.headers['x-halvo-admission'], queryOf(request).text('viewerSessionId')].flatMap(
    (key) => key || [],
  )

/**
 * Requests of one person that come at once begin one after the other, with everybody else's in between: two hundred large
 * answers would else be made before anybody is heard again. Each key has its turns, or a made-up one beside it would do.
 */
export function answerInTurns(app: FastifyInstance) {
  const turns = new Map<string, ReturnType<typeof openTurns>>()
  const turnOf = (key: string) =>
    new Promise<void>((begin) => {
      const take = turns.get(key) ?? openTurns(1, () => turns.delete(key))
      turns.set(key, take)
      take(begin)
    })
  app.addHook('onRequest', async (request, reply) => {
    for (const key of listKeys(request)) await turnOf(key)
    // Nobody is there any more to read the answer. What was to be changed still is.
    if (request.method === 'GET' && request.raw.socket.destroyed) return reply.hijack()
  })
}
