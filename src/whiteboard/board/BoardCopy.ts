import type { BoardChange, Mark, Postmark } from '@protocol/whiteboard'
import { createLive } from '@/lib/live/Live'
import { newMarkId } from './marks'
import { meetOthers, type Unconfirmed } from './meetOthers'

const PAGE = newMarkId()

function apply(marks: Map<string, Mark>, change: BoardChange): void {
  if ('put' in change) marks.set(change.put.id, change.put)
  else for (const id of change.remove) marks.delete(id)
}

/**
 * What this page knows of a board, and what it has done there that nobody has confirmed. It
 * outlives every connection.
 */
export class BoardCopy {
  /** The stored marks with the unconfirmed changes laid over them. */
  readonly marks = createLive<readonly Mark[]>([])
  /** The connections that can still send the changes. */
  readonly connections = new Set<object>()
  #unconfirmed: readonly Unconfirmed[] = []
  #stored = new Map<string, Mark>()
  #lastOrder = 0

  get next(): Unconfirmed | undefined {
    return this.#unconfirmed[0]
  }

  add(change: BoardChange): void {
    this.#lastOrder += 1
    this.#unconfirmed = [...this.#unconfirmed, { change, order: this.#lastOrder, madeAt: Date.now() }]
    this.#publish()
  }

  /** A change of others, or an own one that the service has taken. */
  take(change: BoardChange): void {
    apply(this.#stored, change)
    this.#publish()
  }

  /** The service has answered this one. */
  settle(done: Unconfirmed): void {
    this.#unconfirmed = this.#unconfirmed.filter((one) => one !== done)
    this.#publish()
  }

  /** Drops all unconfirmed changes, because the service will not store them any more. */
  forgetUnconfirmed(): void {
    this.#unconfirmed = []
    this.#publish()
  }

  /** The board as the service has it now, which others may have changed meanwhile. */
  renew(marks: readonly Mark[]): void {
    const seen = this.#stored
    this.#stored = new Map(marks.map((mark) => [mark.id, mark]))
    this.#unconfirmed = meetOthers(this.#unconfirmed, seen, this.#stored)
    this.#publish()
  }

  #publish(): void {
    const marks = new Map(this.#stored)
    for (const { change } of this.#unconfirmed) apply(marks, change)
    this.marks.set([...marks.values()])
  }
}

export const postmarkOf = ({ order, madeAt }: Unconfirmed): Postmark => ({
  page: PAGE,
  order,
  agoMs: Math.max(0, Date.now() - madeAt),
})

const copies = new Map<string, BoardCopy>()

export function boardCopyOf(boardId: string): BoardCopy {
  const copy = copies.get(boardId) ?? new BoardCopy()
  copies.set(boardId, copy)
  return copy
}

/** Whether unsent changes would be lost if the page closed. */
export const hasUnsentWork = (): boolean => [...copies.values()].some(({ next }) => next !== undefined)
