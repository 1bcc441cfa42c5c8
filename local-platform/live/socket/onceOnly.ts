import type { ActionDelivery } from '@protocol/room/events'
import { findExcess } from '../../ground/findExcess'
import { Receipts } from '../rooms/receipts'
import { Denied, refusalOf } from './denied'

interface Answer {
  ok?: boolean
  [field: string]: unknown
}

const KEPT = 5_000
const LONGEST_ID = 500
/**
 * In characters. A press is answered in a few words. Only questions have longer answers, and storing
 * thousands of whole stages would fill the disk.
 */
const LONGEST_ANSWER = 1_000
const CLOSED: Answer = { ok: false, reason: 'closed' }

/** Presses arrive again until their answer gets through. Each one runs once, and a repeat gets the first answer. */
export class OnceOnly {
  /** Stored with the session, so that a press does not run again after a restart. */
  readonly answers = new Receipts<Answer>(KEPT)
  readonly #running = new Map<string, Promise<Answer>>()
  readonly #onChange: () => void

  constructor(onChange: () => void) {
    this.#onChange = onChange
  }

  async run(
    participantId: string,
    { id, sessionId }: ActionDelivery,
    currentSessionId: string,
    work: () => unknown,
  ): Promise<Answer> {
    const key = keyOf(participantId, id)
    const known = this.answers.get(key) ?? this.#running.get(key)
    if (known) return known
    if (sessionId && sessionId !== currentSessionId) {
      throw sessionChanged()
    }
    try {
      const result = work()
      // Without a wait in between, the change and its answer are stored in one transaction.
      if (!(result instanceof Promise)) return this.#finish(key, result)
      const running = result.then((late) => this.#finish(key, late), refusalAnswer)
      this.#running.set(key, running)
      return await running.finally(() => this.#running.delete(key))
    } catch (error) {
      return refusalAnswer(error)
    }
  }

  /** Whether a press has happened. If it has not, it never will, even if it is still on its way. */
  async close(participantId: string, id: string): Promise<Answer> {
    const key = keyOf(participantId, id)
    // Waits only while the press runs. During any other wait, it could arrive before it is closed.
    if (this.#running.has(key)) await this.#running.get(key)
    return this.answers.get(key) ?? this.#keep(key, CLOSED)
  }

  /** A refused press has not happened. The same one may still succeed. */
  #finish(key: string, result: unknown): Answer {
    const answer = { ok: true, ...(result as object | undefined) }
    const isShort = findExcess(answer, LONGEST_ANSWER) === null
    return answer.ok && isShort ? this.#keep(key, answer) : answer
  }

  #keep(key: string, answer: Answer): Answer {
    this.answers.set(key, answer)
    this.#onChange()
    return answer
  }
}

export const sessionChanged = () =>
  new Denied('session_changed', 'Your room or access changed. The action was not retried.')

const refusalAnswer = (error: unknown): Answer => refusalOf(error).answer()

function keyOf(participantId: string, id: string): string {
  if (id.length > LONGEST_ID) throw new Denied('invalid')
  return `${participantId} ${id}`
}
