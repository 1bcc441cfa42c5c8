import { watchForFlood } from './sockets/watchForFlood'

/** In ten seconds. Who needs more, as on a stage before a thousand people, gets it in turns. */
const LITTLE_MS = 50
/** The same for all who come from one address, such as an office that joins a meeting. */
const LITTLE_OF_ALL_MS = 500
/** How long all others wait at most, if no single piece of work takes longer. */
const ROUND_MS = 50

/** Who waits for the next turn: all who keep the platform busy, one after the other. */
const line = new Set<Crowd>()
/** Whose work is running. */
let counted: Effort | null = null

/** Answers whose work was running before. */
function countFor(effort: Effort | null): Effort | null {
  const before = counted
  counted = effort
  return before
}

/**
 * People who share their turns, because nobody can tell whether they are many: one machine can open a thousand connections,
 * each of which needs little.
 */
export class Crowd {
  readonly isMuch = watchForFlood(LITTLE_OF_ALL_MS)
  readonly #waiting = new Set<Effort>()

  wait(effort: Effort) {
    this.#waiting.add(effort)
    line.add(this)
    goOn()
  }

  /** Whose turn it was goes to the end of the line, here and among all. */
  takeTurn() {
    const [next] = this.#waiting
    line.delete(this)
    if (!next) return
    const work = next.nextWork()
    this.#waiting.delete(next)
    if (next.behind > 0) this.#waiting.add(next)
    if (this.#waiting.size > 0) line.add(this)
    try {
      work?.()
    } catch (error) {
      console.error('Something that waited for its turn failed:', error)
    }
  }
}

/**
 * What somebody makes the platform do. Few notice that it is counted: whoever keeps it busy takes turns with all others who
 * do, one piece of work in each, and everybody else is heard in between. However many people flood it with whatever costs
 * the most, the rest hardly wait.
 */
export class Effort {
  readonly #isMuch = watchForFlood(LITTLE_MS)
  readonly #waiting: (() => void)[] = []
  readonly #crowd: Crowd

  constructor(crowd = new Crowd()) {
    this.#crowd = crowd
  }

  /** Does it now or in turn. */
  begin(work: () => void) {
    if (this.#waiting.length === 0 && !this.#isMuch(0) && !this.#crowd.isMuch(0)) return work()
    this.#waiting.push(work)
    this.#crowd.wait(this)
  }

  /** How many pieces of work wait for their turns. */
  get behind(): number {
    return this.#waiting.length
  }

  nextWork = (): (() => void) | undefined => this.#waiting.shift()

  /** Counts work as theirs, and each `laterPart` of it. */
  count<T>(work: () => T): T {
    const before = countFor(this)
    const startedAt = performance.now()
    try {
      return work()
    } finally {
      countFor(before)
      const tookMs = performance.now() - startedAt
      this.#isMuch(tookMs)
      this.#crowd.isMuch(tookMs)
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
  const effort = counted
  return effort ? () => effort.count(work) : work
}

/** By whom those are told apart who wait for something scarce. Ask before the first wait. */
export const whoseWork = (): object | null => counted

const crowds = new Map<string, WeakRef<Crowd>>()
const emptied = new FinalizationRegistry<string>((place) => {
  if (!crowds.get(place)?.deref()) crowds.delete(place)
})

/**
 * What the addresses of one connection have in common: of the new kind, it has as many as it likes. Whoever counts what
 * strangers do counts it by this, and never by the address alone.
 */
export function placeOf(address: string): string {
  if (address.includes('.')) return address
  // "2001:db8::5" leaves out as many groups of zeros as are missing.
  const [start = [], end] = address.split('::').map((part) => part.split(':').filter(Boolean))
  const groups = end ? [...start, ...Array<string>(8).fill('0')].slice(0, 8 - end.length).concat(end) : start
  return groups.slice(0, 4).join(':')
}

/** All who come from one address. */
export function crowdFrom(address: string): Crowd {
  const place = placeOf(address)
  const known = crowds.get(place)?.deref()
  if (known) return known
  const crowd = new Crowd()
  crowds.set(place, new WeakRef(crowd))
  emptied.register(crowd, place)
  return crowd
}
