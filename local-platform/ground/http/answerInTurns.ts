import type { FastifyInstance, FastifyRequest } from 'fastify'
import { type Callers, tokenOf } from '../../accounts/users/callers'
import { Effort, placeOf } from '../effort'
import { digestOf } from '../oneTimeSecrets'
import { openTurns } from '../openTurns'
import { queryOf } from './fields'

/** Whoever asks for something: an account, a place in a room, a seat in an audience. */
interface Asker {
  effort: Effort
  take: ReturnType<typeof openTurns>
  lastMs: number
}

/** What an asker has cost counts for so long. */
const REMEMBERED_MS = 10_000

/**
 * Requests of one person that come at once begin one after the other, with everybody else's in between: two hundred large
 * answers would else be made before anybody is heard again. Each key has its turns, or a made-up one beside it would do.
 * Strangers have no key that they could not make up: all who ask for the same from one address wait for each other.
 */
export function answerInTurns(app: FastifyInstance, { callers }: { callers: Pick<Callers, 'find'> }) {
  const askers = new Map<string, Asker>()
  const asking = new WeakMap<FastifyRequest, Asker[]>()

  const listKeys = (request: FastifyRequest): string[] => {
    const { url, method } = request.routeOptions
    const place = [request.headers['x-halvo-admission'], queryOf(request).text('viewerSessionId')].flat()
    const stranger = `${String(method)} ${url} ${placeOf(request.ip)}`
    return [callers.find(request) ? tokenOf(request) : stranger, ...place].flatMap((key) => key || [])
  }

  /** Keys are what strangers send, as long and as many as they like: it holds a digest of each, and not for long. */
  const askerOf = (key: string): Asker => {
    const id = digestOf(key)
    const asker = askers.get(id) ?? { effort: new Effort(), take: openTurns(1), lastMs: 0 }
    asker.lastMs = performance.now()
    askers.delete(id)
    askers.set(id, asker)
    for (const [old, { lastMs, effort }] of askers) {
      if (lastMs > asker.lastMs - REMEMBERED_MS || effort.behind > 0) break
      askers.delete(old)
    }
    return asker
  }

  app.addHook('onRequest', async (request, reply) => {
    const own = listKeys(request).map(askerOf)
    asking.set(request, own)
    for (const { effort, take } of own) await new Promise<void>((begin) => take(() => effort.begin(begin)))
    // Nobody is there any more to read the answer. What was to be changed still is.
    if (request.method === 'GET' && request.raw.socket.destroyed) return reply.hijack()
  })

  app.addHook('onRoute', (route) => {
    const handle = route.handler
    route.handler = function (request, reply) {
      const answer = (): unknown => handle.call(this, request, reply)
      const own = asking.get(request) ?? []
      return own.reduce(
        (work, { effort }) =>
          () =>
            effort.count(work),
        answer,
      )()
    }
  })
}
