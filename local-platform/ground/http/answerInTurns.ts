import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Callers } from '../../accounts/users/callers'
import { Effort, networkOf } from '../effort'
import { digestOf } from '../oneTimeSecrets'
import { openTurns } from '../openTurns'
import { queryOf } from './fields'

/** Somebody who sends requests: an account, a participant of a room, or an attendee with a seat. */
interface Asker {
  effort: Effort
  take: ReturnType<typeof openTurns>
  lastMs: number
}

/** How long the cost of earlier requests counts. */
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

/**
 * Reads the body of a request in its sender's turn. It may have arrived together with a hundred
 * others.
 */
export async function readInTurn<T>(request: FastifyRequest, read: () => T): Promise<T> {
  await waitForTurn(request)
  return countFor(request, read)
}

/**
 * Requests that one person sends at the same time begin one after another, with other people's in
 * between. Otherwise two hundred large answers would be made before anybody else gets one.
 * A request waits for each of its keys, so adding an invented key doesn't help. Strangers could
 * invent all keys, so people behind one address who request the same thing wait for each other.
 */
export function answerInTurns(app: FastifyInstance, { callers }: { callers: Pick<Callers, 'find'> }) {
  const askers = new Map<string, Asker>()

  const listKeys = (request: FastifyRequest): string[] => {
    const { url, method } = request.routeOptions
    const places = [request.headers['x-halvo-admission'], queryOf(request).text('viewerSessionId')].flat()
    // One person may sign in a hundred times.
    const userId = callers.find(request)?.user.id
    const person = userId ? `user ${userId}` : `guest ${String(method)} ${url} ${networkOf(request.ip)}`
    // Strangers write the places themselves, so these must never be equal to somebody else's key.
    return [person, ...places.flatMap((place) => (place ? `place ${place}` : []))]
  }

  /**
   * Strangers can send any number of keys of any length. So only digests are stored, and only for a
   * short time.
   */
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
    // Nobody can read this answer any more. Requests that change something are still carried out.
    if (request.method === 'GET' && request.raw.socket.destroyed) return reply.hijack()
  })

  app.addHook('onRoute', (route) => {
    const handle = route.handler
    route.handler = function (request, reply) {
      return countFor(request, (): unknown => handle.call(this, request, reply))
    }
  })
}
