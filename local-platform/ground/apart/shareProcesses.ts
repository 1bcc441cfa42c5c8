interface Work<Result> {
  done: Promise<Result>
  /** Ends its process. `done` then rejects. */
  end: () => void
}

type Pace =
  | 'short'
  /** It runs for longer than short jobs do. */
  | 'slow'
  /** Its process is being ended for another job. It will begin again as a long one. */
  | 'gives-way'
  | 'long'

interface Job {
  readonly account: string
  pace: Pace
  begin: () => void
  end: () => void
}

/** How many short jobs run at a time. An account without a running job may start one more. */
const MAX_SHORT = 2
/** How many long ones run beside them. */
const MAX_LONG = 2
/** Each may need gigabytes. */
const MAX_TOGETHER = 4

/**
 * Returns a function that runs jobs in their turn. A small file can take many minutes, and anybody
 * can upload some. So a job that takes longer than `shortMs` gives way to others.
 */
export function shareProcesses(shortMs: number) {
  const running = new Set<Job>()
  const waiting = new Set<Job>()
  /** How long the jobs of each account have run, since all was idle. */
  const spentMs = new Map<string, number>()

  const countOf = (account: string) => [...running].filter((job) => job.account === account).length
  const countLong = () => [...running].filter(({ pace }) => pace === 'long').length

  const spentBy = ({ account }: Job) => spentMs.get(account) ?? 0

  /** The account with the fewest running jobs is next; of several, the one that has kept others waiting least. */
  const findNext = (pace: Pace): Job | undefined =>
    [...waiting]
      .filter((job) => job.pace === pace)
      .toSorted(
        (one, other) => countOf(one.account) - countOf(other.account) || spentBy(one) - spentBy(other),
      )[0]

  function begin(job: Job) {
    waiting.delete(job)
    running.add(job)
    job.begin()
    beginNext()
  }

  function beginNext() {
    const isFull = running.size >= MAX_TOGETHER
    const long = findNext('long')
    if (long && !isFull && countLong() < MAX_LONG) return begin(long)
    const short = findNext('short')
    if (!short) return
    const places = countOf(short.account) === 0 ? MAX_SHORT + 1 : MAX_SHORT
    if (!isFull && running.size - countLong() < places) return begin(short)
    const slow = [...running].find(({ pace }) => pace === 'slow')
    if (!slow || [...running].some(({ pace }) => pace === 'gives-way')) return
    if (countLong() < MAX_LONG) {
      slow.pace = 'long'
      return beginNext()
    }
    slow.pace = 'gives-way'
    slow.end()
  }

  return async <Result>(account: string, start: () => Work<Result>): Promise<Result> => {
    const job: Job = { account, pace: 'short', begin: () => {}, end: () => {} }
    for (;;) {
      await new Promise<void>((begin) => {
        job.begin = begin
        waiting.add(job)
        beginNext()
      })
      const startedAt = performance.now()
      const timer = setTimeout(() => {
        if (job.pace === 'short') job.pace = 'slow'
        beginNext()
      }, shortMs)
      try {
        const { done, end } = start()
        job.end = end
        return await done
      } catch (error) {
        if (job.pace !== 'gives-way') throw error
        job.pace = 'long'
      } finally {
        clearTimeout(timer)
        running.delete(job)
        spentMs.set(account, spentBy(job) + performance.now() - startedAt)
        if (running.size + waiting.size === 0) spentMs.clear()
        beginNext()
      }
    }
  }
}
