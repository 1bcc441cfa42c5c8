import { watchForFlood } from './sockets/watchForFlood'

/** In ten seconds. Who needs more, as on a stage before a thousand people, gets it in turns. */
const LITTLE_MS = 50
/** Half a minute of drawing without a pause. */
const MOST_WAITING = 2_000

/** Who waits for the next turn: all who keep the platform busy, one after the other. */
const line = new Set<Effort>()
let worker: Effort | null = null

/**
 * What somebody makes the platform do. Few notice that it is counted: whoever keeps it busy shares their turns with all
 * others who do, one piece of work in each, and everybody else is heard in between. However many people flood it with
 * whatever costs the most, the rest wait for one piece at a time.
 */
export class Effort {
  readonly #isMuch = watchForFlood(LITTLE_MS)
  readonly #waiting: (() => void)[] = []

  /** Does it now or in turn; false when so much waits that it is not taken any more. */
  begin(work: () => void): boolean {
    if (this.#waiting.length === 0 && !this.#isMuch(0)) {
      work()
      return true
    }
    if (this.#waiting.length === MOST_WAITING) return false
    this.#waiting.push(work)
    line.add(this)
    goOn()
    return true
  }

  /** Counts work as theirs, and whatever `sharedWork` it leads to. */
  count<T>(work: () => T): T {
    const before = worker
    const startedAt = performance.now()
    worker = this
    try {
      return work()
    } finally {
      worker = before
      this.#isMuch(performance.now() - startedAt)
    }
  }

  /** Whose turn it was goes to the end of the line. */
  takeTurn() {
    const work = this.#waiting.shift()
    line.delete(this)
    if (this.#waiting.length > 0) line.add(this)
    work?.()
  }
}

let isGoingOn = false

/** One turn in each round of the event loop, so that everybody else comes first. */
function goOn() {
  if (isGoingOn || line.size === 0) return
  isGoingOn = true
  setImmediate(() => {
    isGoingOn = false
    const [next] = line
    try {
      next?.takeTurn()
    } finally {
      goOn()
    }
  })
}

/** Work that is put off until the running one is done, and counts as a part of it. */
export function laterPart(work: () => void): () => void {
  const whose = worker
  return whose ? () => whose.count(work) : work
}
