import { watchForFlood } from './sockets/watchForFlood'

/** In ten seconds. Who needs more, as on a stage before a thousand people, gets it in turns. */
const LITTLE_MS = 50
/** How long all others wait at most, if no single piece of work takes longer. */
const ROUND_MS = 50

/** Who waits for the next turn: all who keep the platform busy, one after the other. */
const line = new Set<Effort>()
/** Counts as the running work's. */
let countAlong: ((work: () => void) => void) | null = null

/**
 * What somebody makes the platform do. Few notice that it is counted: whoever keeps it busy takes turns with all others who
 * do, one piece of work in each, and everybody else is heard in between. However many people flood it with whatever costs
 * the most, the rest hardly wait.
 */
export class Effort {
  readonly #isMuch = watchForFlood(LITTLE_MS)
  readonly #waiting: (() => void)[] = []

  /** Does it now or in turn. */
  begin(work: () => void) {
    if (this.#waiting.length === 0 && !this.#isMuch(0)) return work()
    this.#waiting.push(work)
    line.add(this)
    goOn()
  }

  /** How many pieces of work wait for their turns. */
  get behind(): number {
    return this.#waiting.length
  }

  /** Counts work as theirs, and each `laterPart` of it. */
  count<T>(work: () => T): T {
    const before = countAlong
    const startedAt = performance.now()
    countAlong = (part) => this.count(part)
    try {
      return work()
    } finally {
      countAlong = before
      this.#isMuch(performance.now() - startedAt)
    }
  }

  /** Whose turn it was goes to the end of the line. */
  takeTurn() {
    const work = this.#waiting.shift()
    line.delete(this)
    if (this.#waiting.length > 0) line.add(this)
    try {
      work?.()
    } catch (error) {
      console.error('Something that waited for its turn failed:', error)
    }
  }
}

let isGoingOn = false

/** Some turns in each round of the event loop, with everybody else's work in between. */
function goOn() {
  if (isGoingOn || line.size === 0) return
  isGoingOn = true
  setImmediate(takeTurns)
}

function takeTurns() {
  const endsAt = performance.now() + ROUND_MS
  const takeNext = () => {
    const [next] = line
    if (!next || performance.now() > endsAt) {
      isGoingOn = false
      return goOn()
    }
    // Behind all that follows at once from this piece of work: only then it has cost what it costs.
    process.nextTick(queueMicrotask, () => process.nextTick(takeNext))
    next.takeTurn()
  }
  takeNext()
}

/** Work that is put off until the running one is done, and counts as a part of it. */
export function laterPart(work: () => void): () => void {
  const count = countAlong
  return count ? () => count(work) : work
}
