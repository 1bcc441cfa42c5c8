import { Refusal } from '../refusal'
import type { DatabaseConnection } from './database'

type Work = () => void

/** Changes that couldn't be stored yet, and what has to follow them. */
interface Late {
  changes: readonly Work[]
  following: readonly Work[]
}

/**
 * The transactions of the platform's only connection to the database. A transaction inside another
 * one becomes a part of it.
 */
export class Transactions {
  readonly #database: DatabaseConnection
  readonly #beforeEachCommit: Work[] = []
  readonly #beforeCommit: Work[] = []
  readonly #afterCommit: Work[] = []
  readonly #onRollback: Work[] = []
  readonly #changes: Work[] = []
  #late: readonly Late[] = []
  /** The error that has ended the running transaction early. */
  #loss: unknown

  constructor(database: DatabaseConnection) {
    this.#database = database
  }

  /**
   * Runs work as one transaction: if it throws, all of its changes are undone. The work must be
   * synchronous.
   */
  transaction<T>(work: () => T): T {
    return this.#isInside() ? this.#carryOut(work, PART) : this.#begin(work, () => {})
  }

  /**
   * The same for changes that also happen in memory, for example in a live room, and can't be
   * undone there. If the disk is full, they are stored as soon as there is space, before anything
   * else.
   */
  lasting<T>(work: () => T): T {
    return this.#isInside()
      ? this.#carryOut(work, PART)
      : this.#begin(work, (late) => (this.#late = [...this.#late, late]))
  }

  /**
   * The same for data that isn't a record, so that it can't be stored later. It always throws if it
   * isn't stored.
   */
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
        // Changes that couldn't be stored are repeated first, so that this work finds them.
        repeatChanges(late)
        const done = work()
        for (let next = this.#beforeCommit.shift(); next; next = this.#beforeCommit.shift()) next()
        for (const save of this.#beforeEachCommit) save()
        own = { changes: [...this.#changes], following: [...this.#afterCommit], result: done }
        return done
      }, WHOLE)
    } catch (error) {
      // The work has not come to its end.
      if (!own) throw error
      const hasOnlyRead = own.changes.length === 0
      // Work that only reads needn't wait for space on the disk.
      if (hasOnlyRead && late.length > 0 && !mustStore) return own.result
      if (!hasOnlyRead) keep(own)
      throw error
    }
    this.#late = []
    this.#onRollback.splice(0)
    this.#changes.splice(0)
    for (const run of [...late.flatMap(({ following }) => following), ...this.#afterCommit.splice(0)])
      this.afterCommit(run)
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
    for (const run of late.flatMap(({ following }) => following)) this.afterCommit(run)
  }

  /** Every change of a record goes through here. */
  protected change<T>(run: () => T): T {
    if (!this.#isInside()) return this.isLate ? this.transaction(() => this.change(run)) : run()
    this.#changes.push(run)
    return run()
  }

  /**
   * The same for a request. After a refusal, everything that was stored before stays, such as a
   * counted try.
   */
  answering<T>(work: () => T): T {
    const outcome = this.transaction((): { answer: T } | { refusal: Refusal } => {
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

  /**
   * Calls `run` at the end of this transaction, as a part of it. Outside of one, it gets its own
   * transaction.
   */
  beforeCommit(run: Work) {
    if (this.#isInside()) this.#beforeCommit.push(run)
    else this.transaction(run)
  }

  /**
   * Calls `run` after this transaction is stored, and never if it is undone. Outside of one, it is
   * called at once.
   */
  afterCommit(run: Work) {
    if (this.#isInside()) {
      this.#afterCommit.push(run)
      return
    }
    try {
      this.transaction(run)
    } catch (error) {
      console.error('Something that followed a stored change failed:', error)
    }
  }

  /** Calls `run` if this transaction is undone, to correct data in memory. */
  onRollback(run: Work) {
    if (this.#isInside()) this.#onRollback.push(run)
  }

  /**
   * Calls `save` at the end of every transaction. It stores what has changed in memory, together
   * with the records that belong to it.
   */
  beforeEachCommit(save: Work) {
    this.#beforeEachCommit.push(save)
  }

  #isInside(): boolean {
    // With a closed database, the driver would go on or end the process.
    if (!this.#database.open) throw new Error('The database is closed.')
    return this.#database.inTransaction
  }

  #carryOut<T>(work: () => T, { begin, end, rollBack }: typeof WHOLE): T {
    if (this.#loss) throw this.#loss
    const lists = [this.#beforeCommit, this.#afterCommit, this.#changes]
    const lengths = lists.map(({ length }) => length)
    const undoing = this.#onRollback.length
    this.#database.exec(begin)
    try {
      const result = work()
      if (this.#loss) throw this.#loss
      this.#database.exec(end)
      return result
    } catch (error) {
      this.#rollBack(begin === WHOLE.begin, rollBack, error)
      lists.forEach((list, index) => list.splice(lengths[index] ?? 0))
      for (const undo of this.#onRollback.splice(undoing).reverse()) undo()
      throw error
    }
  }

  #rollBack(isWhole: boolean, rollBack: string, error: unknown) {
    const { inTransaction } = this.#database
    if (isWhole) {
      this.#loss = undefined
      if (inTransaction) this.#database.exec(rollBack)
    } else if (!inTransaction) {
      // On a full disk, any change can end the whole transaction. The following changes must not be
      // stored without the earlier ones.
      this.#loss = error
      this.#database.exec(WHOLE.begin)
    } else if (!this.#loss) this.#database.exec(rollBack)
  }
}

const repeatChanges = (late: readonly Late[]) =>
  late.forEach(({ changes }) => changes.forEach((run) => run()))

const WHOLE = { begin: 'BEGIN', end: 'COMMIT', rollBack: 'ROLLBACK' }
const PART = { begin: 'SAVEPOINT part', end: 'RELEASE part', rollBack: 'ROLLBACK TO part; RELEASE part' }
