import type { ActionDelivery } from '@protocol/room/events'
import { Denied } from './denied'

interface Answer {
  ok?: boolean
  retryable?: boolean
  [field: string]: unknown
}

const KEPT = 5_000

/** Presses arrive again until their answer gets through. Each one runs once, and a repeat gets the first answer. */
export class OnceOnly {
  readonly #answers = new Map<string, Promise<Answer>>()

  async run(
    participantId: string,
    { id, sessionId }: ActionDelivery,
    currentSessionId: string,
    work: () => unknown,
  ): Promise<Answer> {
    if (sessionId && sessionId !== currentSessionId) {
      throw new Denied('session_changed', 'Your room or access changed. The action was not retried.')
    }
    const key = `${participantId} ${id}`
    const known = this.#answers.get(key)
    if (known) return known
    const running = settle(work)
    this.#keep(key, running)
    const answer = await running
    if (answer.retryable) this.#answers.delete(key)
    return answer
  }

  /** Whether a press has happened. One that has not will not happen any more, should it still be on its way. */
  close(participantId: string, id: string): Promise<Answer> {
    const key = `${participantId} ${id}`
    const known = this.#answers.get(key)
    if (known) return known
    const closed = Promise.resolve({ ok: false, reason: 'closed' })
    this.#keep(key, closed)
    return closed
  }

  #keep(key: string, answer: Promise<Answer>) {
    this.#answers.set(key, answer)
    const [oldest] = this.#answers.keys()
    if (this.#answers.size > KEPT && oldest !== undefined) this.#answers.delete(oldest)
  }
}

async function settle(work: () => unknown): Promise<Answer> {
  try {
    return { ok: true, ...((await work()) as object | undefined) }
  } catch (error) {
    if (error instanceof Denied) return error.answer()
    throw error
  }
}
