import type { ActionDelivery } from '@protocol/room/events'
import { recordServerClockSample } from '../../socket/serverClock'
import type { DeliverySocket } from '../DeliverySocket'

/**
 * What the network does to one request: "lost" never arrives, "unanswered" arrives and its answer is lost, "late"
 * arrives after the sender has given up on the answer, "doubled" arrives twice, "busy" is put off by the room.
 */
export type Fate = 'fine' | 'lost' | 'unanswered' | 'late' | 'doubled' | 'busy'

interface Arriving {
  meetingId: string
  id?: string
  actionDelivery?: ActionDelivery
  message?: { id: string }
  delivery?: { sessionId: string | null; issuedAt: number }
}

type Reply = Record<string, unknown>

/** How long the room remembers what it has done. A later repeat is done again. */
const MEMORY_MS = 125_000
const WAY_MS = 40
const LATE_MS = 4_000

/**
 * For tests with fake timers: a room behind a bad network. The room itself works correctly, so
 * whatever happens twice was sent wrongly.
 */
export function createTestRoom({ fates = [] as Fate[], pickFate = (): Fate => 'fine' } = {}) {
  const done: string[] = []
  const remembered = new Map<string, { at: number; reply: Reply }>()
  const closed = new Set<string>()
  const arrived: [event: string, payload: Arriving][] = []
  const room = {
    sessionId: 's1' as string | null,
    /** What was done, by press or message id. */
    done,
    arrived,
    /** Answers instead of doing what is asked. */
    refusal: null as Reply | null,
    /** Whether the room tells its time. */
    hasClock: true,
    pings: 0,
  }

  function carryOut(id: string, reply: Reply): Reply {
    const known = remembered.get(id)
    if (known && Date.now() - known.at < MEMORY_MS) return known.reply
    done.push(id)
    remembered.set(id, { at: Date.now(), reply })
    return reply
  }

  function receive(event: string, payload: Arriving): Reply {
    arrived.push([event, payload])
    if (event === 'meeting-state:press-close') {
      const id = payload.id ?? ''
      if (!remembered.has(id)) closed.add(id)
      return { ok: remembered.has(id) }
    }
    const stamp = payload.actionDelivery ?? payload.delivery
    const id = payload.actionDelivery?.id ?? payload.message?.id ?? event
    if (room.refusal) return room.refusal
    if (closed.has(id)) return { ok: false, reason: 'closed' }
    if (stamp?.sessionId && stamp.sessionId !== room.sessionId)
      return { ok: false, reason: 'session_changed' }
    return carryOut(id, { ok: true, ...(payload.message ? { serverTs: Date.now() } : {}) })
  }

  function send(
    event: string,
    payload: Arriving,
    timeoutMs: number,
    answer: (error: Error | null, reply?: Reply) => void,
  ) {
    const fate = fates.shift() ?? pickFate()
    const copy = structuredClone(payload)
    let isSettled = false
    const settle = (error: Error | null, reply?: Reply) => {
      if (!isSettled) answer(error, reply)
      isSettled = true
    }
    setTimeout(() => settle(new Error('operation has timed out')), timeoutMs)
    if (fate === 'lost') return
    if (fate === 'doubled') setTimeout(() => receive(event, copy), WAY_MS)
    const wayMs = fate === 'late' ? LATE_MS : WAY_MS
    setTimeout(() => {
      const reply = fate === 'busy' ? { ok: false, retryable: true } : receive(event, copy)
      if (fate !== 'unanswered') setTimeout(() => settle(null, reply), wayMs)
    }, wayMs)
  }

  const socket = {
    connected: true,
    roomJoinConfirmed: true,
    emit: () => {
      room.pings += 1
      if (room.hasClock) setTimeout(() => recordServerClockSample(Date.now(), Date.now() - WAY_MS), WAY_MS)
    },
    timeout: (ms: number) => ({
      emit: (event: string, payload: Arriving, answer: Parameters<typeof send>[3]) =>
        send(event, payload, ms, answer),
    }),
  } as { -readonly [Name in keyof DeliverySocket]: DeliverySocket[Name] }
  return Object.assign(room, { socket })
}

/** The same row of chances for the same seed. */
export function seededChance(seed: number): () => number {
  let state = seed * 2_654_435_761
  return () => {
    state = (state * 1_664_525 + 1_013_904_223) % 4_294_967_296
    return state / 4_294_967_296
  }
}
