import { Refusal } from '../refusal'
import type { Connection } from './database'

type Work = () => void

/** What has happened and could not be stored: its changes, and what follows them. */
interface Late {
  changes: readonly Work[]
  following: readonly Work[]
}

/** The transactions of the platform's one connection. Whatever begins inside another one is a part of it. */
export class Transactions {
  readonly #database: Connection
  readonly #savers: Work[] = []
  readonly #atLast: Work[] = []
  readonly #afterwards: Work[] = []
  readonly #ifTakenBack: Work[] = []
  readonly #changes: Work[] = []
  #late: readonly Late[] = []
  /** What has ended the running transaction before its time. */
  #loss: unknown

  constructor(database: Connection) {
    this.#database = database
  }

  /** A failure inside takes all changes of this work back. The work cannot wait for anything. */
  together<T>(work: () => T): T {
    return this.#isInside() ? this.#carryOut(work, PART) : this.#begin(work, () => {})
  }

  /**
   * The same for what also happens in memory, as in a live room, and cannot be undone there: when only the disk is full,
   * it is stored before anything else as soon as there is room.
   */
  lasting<T>(work: () => T): T {
    return this.#isInside()
      ? this.#carryOut(work, PART)
      : this.#begin(work, (late) => (this.#late = [...this.#late, late]))
  }

  /** The same for what is no record and is never repeated: it must not pass for somebody who only reads. */
  needStored<T>(work: () => T): T {
    return this.#isInside() ? this.#carryOut(work, PART) : this.#begin(work, () => {}, { mustStore: true })
  }

  /** Whether something that has happened is not stored yet. */
  get isLate(): boolean {
    return this.#late.length > 0
  }

  #begin<T>(work: () => T, keep: (own: Late) => void, { mustStore = false } = {}): T {
    this.#catchUp()
    const late = this.#late
    let own: (Late & { result: T }) | undefined
    let result: T
    try {
      result = this.#carryOut(() => {
        // Whoever reads or changes records now must find what has happened before.
        repeatChanges(late)
        const done = work()
        for (let next = this.#atLast.shift(); next; next = this.#atLast.shift()) next()
        for (const save of this.#savers) save()
        own = { changes: [...this.#changes], following: [...this.#afterwards], result: done }
        return done
      }, WHOLE)
    } catch (error) {
      if (own && own.changes.length > 0) keep(own)
      // Whoever only reads need not wait for space.
      else if (own && late.length > 0 && !mustStore) return own.result
      throw error
    }
    this.#late = []
    this.#ifTakenBack.splice(0)
    this.#changes.splice(0)
    for (const run of [...late.flatMap(({ following }) => following), ...this.#afterwards.splice(0)])
      this.afterwards(run)
    return result
  }

  #catchUp() {
    const late = this.#late
    if (late.length === 0) return
    try {
      this.#carryOut(() => repeatChanges(late), WHOLE)
    } catch {
      return
    }
    this.#late = []
    for (const run of late.flatMap(({ following }) => following)) this.afterwards(run)
  }

  /** Every change of a record goes through here. */
  protected change<T>(run: () => T): T {
    if (!this.#isInside()) return this.isLate ? this.together(() => this.change(run)) : run()
    this.#changes.push(run)
    return run()
  }

  /** The same for a request: what was stored before a refusal stays, such as a counted try. */
  answering<T>(work: () => T): T {
    const outcome = this.together((): { answer: T } | { refusal: Refusal } => {
      try {
        return { answer: work() }
      } catch (error) {
        if (error instanceof Refusal) return { refusal: error }
        throw error
      }
    })
    if ('refusal' in outcome) throw outcome.refusal
    return outcome.answer
  }

  /** Runs at the end of this transaction and belongs to it; outside of one it is one by itself. */
  atLast(run: Work) {
    if (this.#isInside()) this.#atLast.push(run)
    else this.together(run)
  }

  /** Runs once the changes of this transaction are stored, and never if they are taken back; at once outside of one. */
  afterwards(run: Work) {
    if (this.#isInside()) {
      this.#afterwards.push(run)
      return
    }
    try {
      this.together(run)
    } catch (error) {
      console.error('Something that followed a stored change failed:', error)
    }
  }

  /** Puts right what memory says of changes that were taken back. */
  ifTakenBack(run: Work) {
    if (this.#isInside()) this.#ifTakenBack.push(run)
  }

  /** Stores at the end of every transaction what has changed in memory, and so with the records that belong to it. */
  withEach(save: Work) {
    this.#savers.push(save)
  }

  #isInside(): boolean {
    // The driver would go on, or end the process.
    if (!this.#database.open) throw new Error('The database is closed.')
    return this.#database.inTransaction
  }

  #carryOut<T>(work: () => T, { begin, end, takeBack }: typeof WHOLE): T {
    if (this.#loss) throw this.#loss
    const lists = [this.#atLast, this.#afterwards, this.#changes]
    const lengths = lists.map(({ length }) => length)
    const undoing = this.#ifTakenBack.length
    this.#database.exec(begin)
    try {
      const result = work()
      if (this.#loss) throw this.#loss
      this.#database.exec(end)
      return result
    } catch (error) {
      this.#takeBack(begin === WHOLE.begin, takeBack, error)
      lists.forEach((list, index) => list.splice(lengths[index] ?? 0))
      for (const undo of this.#ifTakenBack.splice(undoing).reverse()) undo()
      throw error
    }
  }

  #takeBack(isWhole: boolean, takeBack: string, error: unknown) {
    const { inTransaction } = this.#database
    if (isWhole) {
      this.#loss = undefined
      if (inTransaction) this.#database.exec(takeBack)
    } else if (!inTransaction) {
      // A full disk can end the whole transaction at any change. What still follows must not be stored without the rest.
      this.#loss = error
      this.#database.exec(WHOLE.begin)
    } else if (!this.#loss) this.#database.exec(takeBack)
  }
}

const repeatChanges = (late: readonly Late[]) =>
  late.forEach(({ changes }) => changes.forEach((run) => run()))

const WHOLE = { begin: 'BEGIN', end: 'COMMIT', takeBack: 'ROLLBACK' }
const PART = { begin: 'SAVEPOINT part', end: 'RELEASE part', takeBack: 'ROLLBACK TO part; RELEASE part' }
