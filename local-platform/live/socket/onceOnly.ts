import type { ActionDelivery } from '@protocol/room/events'
import { Denied, refusalOf } from './denied'

interface Answer {
  ok?: boolean
  [field: string]: unknown
}

const KEPT = 5_000
const LONGEST_ID = 500

/** Presses arrive again until their answer gets through. Each one runs once, and a repeat gets the first answer. */
export class OnceOnly {
  readonly #answers = new Map<string, Promise<Answer>>()

  async run(
    participantId: string,
    { id, sessionId }: ActionDelivery,
    currentSessionId: string,
    work: () => unknown,
  ): Promise<Answer> {
    const key = keyOf(participantId, id)
    const known = this.#answers.get(key)
    if (known) return known
    if (sessionId && sessionId !== currentSessionId) {
      throw new Denied('session_changed', 'Your room or access changed. The action was not retried.')
    }
    const running = settle(work)
    this.#keep(key, running)
    const answer = await running
    // What was refused has not happened: the same press may still succeed.
    if (!answer.ok && this.#answers.get(key) === running) this.#answers.delete(key)
    return answer
  }

  /** Whether a press has happened. One that has not will not happen any more, should it still be on its way. */
  async close(participantId: string, id: string): Promise<Answer> {
    const key = keyOf(participantId, id)
    const known = this.#answers.get(key)
    // At once, for the press may come right behind the question.
    if (!known) this.#keep(key, CLOSED)
    const answer = (await known) ?? (await CLOSED)
    if (!answer.ok) this.#keep(key, CLOSED)
    return answer
  }

  clear() {
    this.#answers.clear()
  }

  #keep(key: string, answer: Promise<Answer>) {
    this.#answers.set(key, answer)
    const [oldest] = this.#answers.keys()
    if (this.#answers.size > KEPT && oldest !== undefined) this.#answers.delete(oldest)
  }
}

const CLOSED = Promise.resolve<Answer>({ ok: false, reason: 'closed' })

function keyOf(participantId: string, id: string): string {
  if (id.length > LONGEST_ID) throw new Denied('invalid')
  return `${participantId} ${id}`
}

async function settle(work: () => unknown): Promise<Answer> {
  try {
    return { ok: true, ...((await work()) as object | undefined) }
  } catch (error) {
    return refusalOf(error).answer()
  }
}
