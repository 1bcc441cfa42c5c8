import { MINUTE_MS } from '@protocol/durations'
import type { Clock } from './clock'
import { recordKind, type RecordKind, type Records, type RecordsOf, type Stored } from './storage/records'

/**
 * One kind of work that follows a stored fact, such as sending a receipt. `Subject` is the data of
 * each piece of work.
 */
export interface DueKind<Subject> {
  readonly name: string
  /** Never set: it only carries the type. */
  readonly subject?: Subject
}

/**
 * Names a kind of work. The name must never change, because stored work is found by it. The subject
 * must be plain data.
 */
export const dueKind = <Subject extends object>(name: string): DueKind<Subject> => ({ name })

interface DueTask {
  work: string
  subject: object
  dueMs: number
  /** How often it has failed. */
  failures: number
}

interface Worker {
  run: (subject: never, attempt: number) => unknown
  waitsMs: readonly number[] | undefined
}

const TASKS = recordKind<DueTask>('due-work', ['work'])
const USUAL_WAITS_MS = [MINUTE_MS, 10 * MINUTE_MS, 60 * MINUTE_MS, 6 * 60 * MINUTE_MS]

/**
 * What must follow a stored fact, whatever happens in between. It is stored with the fact, in one transaction:
 *
 *     records.transaction(() => {
 *       orders.update(id, { status: 'paid' })
 *       due.add(RECEIPT, { orderId: id })
 *     })
 *
 * and done right after it, or at the next start if the platform has ended meanwhile. `due.handle(RECEIPT, …)` in a
 * family's `routes` says how.
 */
export class DueWork {
  readonly #records: Records
  readonly #tasks: RecordsOf<DueTask>
  readonly #clock: Clock
  readonly #workers = new Map<string, Worker>()
  readonly #running = new Set<string>()
  #isClosed = false

  constructor(records: Records, clock: Clock) {
    this.#records = records
    this.#tasks = records.of(TASKS)
    this.#clock = clock
  }

  /**
   * Sets the function for work of this kind. What it stores is in the same transaction as the note
   * that the work is done, so it happens once.
   * If it returns a promise, the work counts as done when that resolves. After a crash it runs
   * again, and must allow that. If the promise resolves to a function, that function stores the
   * result, together with the note.
   * Failed work is tried again, at last every six hours. With `waitsMs` it is tried again once
   * after each of these waits.
   */
  handle<Subject extends object>(
    { name }: DueKind<Subject>,
    run: (subject: Subject, attempt: number) => unknown,
    { waitsMs }: { waitsMs?: readonly number[] } = {},
  ) {
    if (this.#workers.has(name)) throw new Error(`Somebody does "${name}" already.`)
    this.#workers.set(name, { run, waitsMs })
  }

  /** Adds work. Call it in the transaction that stores the fact. `afterMs` delays the work. */
  add<Subject extends object>({ name }: DueKind<Subject>, subject: Subject, { afterMs = 0 } = {}) {
    const task = this.#tasks.create({ work: name, subject, dueMs: this.#clock.now() + afterMs, failures: 0 })
    this.#records.afterCommit(() => this.#arrange(task))
  }

  /**
   * The subjects of unfinished work of this kind, without those that have failed and wait for
   * another try.
   */
  listUnderWay<Subject extends object>({ name }: DueKind<Subject>): Subject[] {
    const tasks = this.#tasks.list({ work: name }).filter(({ failures }) => failures === 0)
    return tasks.map(({ subject }) => subject as Subject)
  }

  /**
   * Takes over waiting work that earlier versions stored as another kind of record. Call this
   * before `resume`.
   */
  adopt<Former extends { dueAt: number }, Subject extends object>(
    formerKind: RecordKind<Former>,
    { name }: DueKind<Subject>,
    subjectOf: (former: Stored<Former>) => Subject,
  ) {
    const waiting = this.#records.of(formerKind)
    this.#records.transaction(() => {
      for (const former of waiting.list()) {
        this.#tasks.create({ work: name, subject: subjectOf(former), dueMs: former.dueAt, failures: 0 })
        waiting.remove(former.id)
      }
    })
  }

  /** Continues the work that was left when the platform ended. */
  resume() {
    for (const task of this.#tasks.list()) this.#arrange(task)
  }

  close() {
    this.#isClosed = true
  }

  #arrange({ id, dueMs }: Stored<DueTask>) {
    const waitMs = dueMs - this.#clock.now()
    if (waitMs <= 0) this.#run(id)
    else this.#clock.after(waitMs, () => this.#run(id))
  }

  #run(id: string) {
    const task = this.#tasks.get(id)
    const worker = this.#workers.get(task?.work ?? '')
    if (!task || !worker || this.#running.has(id)) return
    this.#running.add(id)
    const work = { done: undefined as unknown }
    try {
      this.#records.transaction(() => {
        work.done = worker.run(task.subject as never, task.failures + 1)
        if (!(work.done instanceof Promise)) this.#tasks.remove(id)
      })
      // The surrounding transaction may fail on a full disk. Then the work isn't marked as done,
      // and runs again.
      this.#records.onRollback(() => this.#clock.after(MINUTE_MS, () => this.#run(id)))
    } catch (error) {
      work.done = Promise.reject(error)
    }
    if (!(work.done instanceof Promise)) {
      this.#running.delete(id)
      return
    }
    work.done
      .then((store: unknown) => this.#isClosed || this.#finish(id, store))
      .catch((error: unknown) => this.#retry(task, worker, error))
      .catch((error: unknown) => this.#retryUnnoted(task, error))
      .finally(() => this.#running.delete(id))
  }

  #finish(id: string, store: unknown) {
    this.#records.transaction(() => {
      // The work may have been removed with all other records.
      if (this.#tasks.remove(id) && typeof store === 'function') store()
    })
  }

  /** On a full disk not even the failure can be stored. */
  #retryUnnoted({ id, work }: Stored<DueTask>, error: unknown) {
    console.error(`"${work}" could not be put off, and is tried again:`, error)
    this.#clock.after(MINUTE_MS, () => this.#run(id))
  }

  #retry({ id, work, failures }: Stored<DueTask>, { waitsMs }: Worker, error: unknown) {
    // Nothing can be stored after the platform has stopped. The next start finds the work
    // unchanged.
    if (this.#isClosed || !this.#tasks.get(id)) return
    const waitMs = waitsMs ? waitsMs[failures] : (USUAL_WAITS_MS[failures] ?? USUAL_WAITS_MS.at(-1))
    console.error(`"${work}" failed${waitMs === undefined ? '' : ', and is tried again'}:`, error)
    if (waitMs === undefined) this.#tasks.remove(id)
    else this.#arrange(this.#tasks.update(id, { failures: failures + 1, dueMs: this.#clock.now() + waitMs }))
  }
}
