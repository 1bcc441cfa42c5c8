import type { Clock } from './clock'
import { recordKind, type RecordKind, type Records, type RecordsOf, type Stored } from './storage/records'

/** One kind of work that follows a stored fact, such as a receipt, and what each piece of it is about. */
export interface DueKind<Subject> {
  readonly name: string
  /** Never set: it only carries the type. */
  readonly subject?: Subject
}

/** Names a kind of work for good: stored work finds whoever does it by this name. The subject must be plain data. */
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
const MINUTE_MS = 60_000
const USUAL_WAITS_MS = [MINUTE_MS, 10 * MINUTE_MS, 60 * MINUTE_MS, 6 * 60 * MINUTE_MS]

/**
 * What must follow a stored fact, whatever happens in between. It is stored with the fact, in one transaction:
 *
 *     records.together(() => {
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
   * Says how work of this kind is done. What it stores is stored in one transaction with the note that it is done, so
   * it happens once. Work that answers a promise is noted as done when that resolves: a crash before lets it run
   * again, and it must bear that. If it resolves to a function, that stores the result, together with the note.
   *
   * Work that fails is tried again, at last every six hours; with `waitsMs`, as often as there are waits.
   */
  handle<Subject extends object>(
    { name }: DueKind<Subject>,
    run: (subject: Subject, attempt: number) => unknown,
    { waitsMs }: { waitsMs?: readonly number[] } = {},
  ) {
    if (this.#workers.has(name)) throw new Error(`Somebody does "${name}" already.`)
    this.#workers.set(name, { run, waitsMs })
  }

  /** Call it in the transaction that stores the fact. Whoever wants it later names the delay. */
  add<Subject extends object>({ name }: DueKind<Subject>, subject: Subject, { afterMs = 0 } = {}) {
    const task = this.#tasks.create({ work: name, subject, dueMs: this.#clock.now() + afterMs, failures: 0 })
    this.#records.afterwards(() => this.#arrange(task))
  }

  /** What work of this kind is about that is still to be done, less what has failed and waits to be tried again. */
  listUnderWay<Subject extends object>({ name }: DueKind<Subject>): Subject[] {
    const tasks = this.#tasks.list({ work: name }).filter(({ failures }) => failures === 0)
    return tasks.map(({ subject }) => subject as Subject)
  }

  /** Takes over what earlier versions kept waiting in records of another kind. Call it before `resume`. */
  adopt<Former extends { dueAt: number }, Subject extends object>(
    formerKind: RecordKind<Former>,
    { name }: DueKind<Subject>,
    subjectOf: (former: Stored<Former>) => Subject,
  ) {
    const waiting = this.#records.of(formerKind)
    this.#records.together(() => {
      for (const former of waiting.list()) {
        this.#tasks.create({ work: name, subject: subjectOf(former), dueMs: former.dueAt, failures: 0 })
        waiting.remove(former.id)
      }
    })
  }

  /** Takes up what an earlier run of the platform has left. */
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
      this.#records.together(() => {
        work.done = worker.run(task.subject as never, task.failures + 1)
        if (!(work.done instanceof Promise)) this.#tasks.remove(id)
      })
      // A full disk may refuse the transaction around it, which also notes that it is done.
      this.#records.ifTakenBack(() => this.#clock.after(MINUTE_MS, () => this.#run(id)))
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
    this.#records.together(() => {
      // Gone with all other records, perhaps.
      if (this.#tasks.remove(id) && typeof store === 'function') store()
    })
  }

  /** On a full disk not even the failure can be stored. */
  #retryUnnoted({ id, work }: Stored<DueTask>, error: unknown) {
    console.error(`"${work}" could not be put off, and is tried again:`, error)
    this.#clock.after(MINUTE_MS, () => this.#run(id))
  }

  #retry({ id, work, failures }: Stored<DueTask>, { waitsMs }: Worker, error: unknown) {
    // After the end of the platform nothing can be stored: the next start finds the work as it was.
    if (this.#isClosed || !this.#tasks.get(id)) return
    const waitMs = waitsMs ? waitsMs[failures] : (USUAL_WAITS_MS[failures] ?? USUAL_WAITS_MS.at(-1))
    console.error(`"${work}" failed${waitMs === undefined ? '' : ', and is tried again'}:`, error)
    if (waitMs === undefined) this.#tasks.remove(id)
    else this.#arrange(this.#tasks.update(id, { failures: failures + 1, dueMs: this.#clock.now() + waitMs }))
  }
}
