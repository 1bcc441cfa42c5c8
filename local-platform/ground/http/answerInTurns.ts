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

/** Who has sent a request, by each of their keys. */
const asking = new WeakMap<FastifyRequest, Asker[]>()

async function waitForTurn(request: FastifyRequest): Promise<void> {
  for (const { effort, take } of asking.get(request) ?? [])
    await new Promise<void>((begin) => take(() => effort.begin(begin)))
}

const countFor = <T>(request: FastifyRequest, work: () => T): T =>
  (asking.get(request) ?? []).reduce<() => T>(
    (counted, { effort }) =>
      () =>
        effort.count(counted),
    work,
  )()

/** Reads what has arrived with a request. It may have taken a while, and a hundred others of the same sender come at once. */
export async function readInTurn<T>(request: FastifyRequest, read: () => T): Promise<T> {
  await waitForTurn(request)
  return countFor(request, read)
}

/**
 * Requests of one person that come at once begin one after the other, with everybody else's in between: two hundred large
 * answers would else be made before anybody is heard again. Each key has its turns, or a made-up one beside it would do.
 * Strangers have no key that they could not make up: all who ask for the same from one address wait for each other.
 */
export function answerInTurns(app: FastifyInstance, { callers }: { callers: Pick<Callers, 'find'> }) {
  const askers = new Map<string, Asker>()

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
    asking.set(request, listKeys(request).map(askerOf))
    await waitForTurn(request)
    // Nobody is there any more to read the answer. What was to be changed still is.
    if (request.method === 'GET' && request.raw.socket.destroyed) return reply.hijack()
  })

  app.addHook('onRoute', (route) => {
    const handle = route.handler
    route.handler = function (request, reply) {
      return countFor(request, (): unknown => handle.call(this, request, reply))
    }
  })
}
