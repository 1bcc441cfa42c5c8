import { watchForFlood } from './sockets/watchForFlood'

/**
 * How much work a person may cause in ten seconds before it is done in turns. A busy stage with a
 * thousand viewers needs more.
 */
const LITTLE_MS = 50
/** The same limit for everybody behind one address, such as an office that joins a meeting. */
const LITTLE_OF_ALL_MS = 500
/** The longest time that all others have to wait, unless a single piece of work takes longer. */
const ROUND_MS = 50

/**
 * Who waits, in the order of their turns. People who need little only wait while others keep the
 * platform busy.
 */
const lines = { little: new Set<Crowd>(), much: new Set<Crowd>() }
type Line = keyof typeof lines
/** How long the work of this round of the event loop has taken so far. */
let roundMs = 0
/** The person whose work is running. */
let counted: Effort | null = null

/** Returns the person whose work was running before. */
function countFor(effort: Effort | null): Effort | null {
  const before = counted
  counted = effort
  return before
}

/**
 * People behind one address, who share their turns. Nobody can tell whether they are many: one
 * machine can open a thousand connections that need little each.
 */
class Crowd {
  readonly isMuch = watchForFlood(LITTLE_OF_ALL_MS)
  readonly #waiting = { little: new Set<Effort>(), much: new Set<Effort>() }

  wait(effort: Effort, line: Line) {
    this.#waiting[line].add(effort)
    lines[line].add(this)
    goOn()
  }

  /** After their turn, the person and the crowd go to the end of their lines. */
  takeTurn(line: Line) {
    const waiting = this.#waiting[line]
    const [next] = waiting
    lines[line].delete(this)
    if (!next) return
    waiting.delete(next)
    if (waiting.size > 0) lines[line].add(this)
    next.takeTurn()
  }
}

interface Work {
  run: () => void
  isLarge: boolean
}

/**
 * The work that one person causes on the platform. Most people never reach a limit.
 * People who keep the platform busy take turns, with one piece of work in each, and everybody
 * else's requests come in between. So the others hardly wait, however many people flood the
 * platform.
 */
export class Effort {
  readonly #isMuch = watchForFlood(LITTLE_MS)
  readonly #waiting: Work[] = []
  readonly #crowd: Crowd

  constructor(crowd = new Crowd()) {
    this.#crowd = crowd
  }

  /**
   * Starts the work now, or in its turn. A large piece always waits for one: many people may come
   * with their first at the same time.
   */
  begin(run: () => void, isLarge = false) {
    const work = { run, isLarge }
    const isFree = !this.#crowd.isMuch(0) && roundMs < ROUND_MS
    if (isFree && this.#waiting.length === 0 && this.#isLittle(work)) return run()
    this.#waiting.push(work)
    if (this.#waiting.length === 1) this.#wait(work)
  }

  /** How many pieces of work wait for their turns. */
  get behind(): number {
    return this.#waiting.length
  }

  takeTurn() {
    const work = this.#waiting.shift()
    const [next] = this.#waiting
    if (next) this.#wait(next)
    try {
      work?.run()
    } catch (error) {
      console.error('Something that waited for its turn failed:', error)
    }
  }

  #isLittle = ({ isLarge }: Work) => !isLarge && !this.#isMuch(0)

  #wait = (next: Work) => this.#crowd.wait(this, this.#isLittle(next) ? 'little' : 'much')

  /** Counts work as theirs, and each `laterPart` of it. */
  count<T>(work: () => T): T {
    const before = countFor(this)
    const startedAt = performance.now()
    try {
      return work()
    } finally {
      countFor(before)
      const tookMs = performance.now() - startedAt
      if (roundMs === 0) setImmediate(beginRound)
      roundMs += tookMs
      this.#isMuch(tookMs)
      this.#crowd.isMuch(tookMs)
    }
  }
}

const beginRound = () => {
  roundMs = 0
}

let isGoingOn = false

/** Takes some turns in each round of the event loop, so that other work comes in between. */
function goOn() {
  if (isGoingOn || lines.little.size + lines.much.size === 0) return
  isGoingOn = true
  setImmediate(takeTurns)
}

function takeTurns() {
  const endsAt = performance.now() + ROUND_MS
  // The lines take turns, too, so that neither keeps the other waiting.
  let order: readonly Line[] = ['little', 'much']
  const takeNext = () => {
    const line = order.find((one) => lines[one].size > 0)
    const [next] = line ? lines[line] : []
    if (!line || !next || performance.now() > endsAt) {
      isGoingOn = false
      beginRound()
      return goOn()
    }
    order = order.toReversed()
    // Only then the cost of this piece of work is known.
    afterAllStarted(takeNext)
    next.takeTurn(line)
  }
  takeNext()
}

/** Waits until everything has run that the current piece of work starts. */
const afterAllStarted = (next: () => void) => process.nextTick(queueMicrotask, () => process.nextTick(next))

/** Work that is put off until the running one is done, and counts as a part of it. */
export function laterPart(work: () => void): () => void {
  const effort = counted
  return effort ? () => effort.count(work) : work
}

/**
 * Identifies the person whose work is running, for queues that treat people equally. Call it before
 * the first `await`.
 */
export const whoseWork = (): Effort | null => counted

/**
 * Begins work that has waited, as the same person's. That includes what it goes on with before the
 * next round of the event loop. Call it where nothing else is running.
 */
export function continueFor(person: Effort | null, work: () => void) {
  countFor(person)
  afterAllStarted(() => countFor(null))
  work()
}

const crowds = new Map<string, WeakRef<Crowd>>()
const emptied = new FinalizationRegistry<string>((network) => {
  if (!crowds.get(network)?.deref()) crowds.delete(network)
})

/** The eight groups of an IPv6 address. In "2001:db8::5", the "::" stands for the missing zeros. */
function groupsOf(address: string): string[] {
  const [start = [], end] = address.split('::').map((part) => part.split(':').filter(Boolean))
  return end ? [...start, ...Array<string>(8).fill('0')].slice(0, 8 - end.length).concat(end) : start
}

/**
 * The part of an address that all devices of one connection share. With IPv6, a household has 256
 * networks with countless addresses each. So limits for strangers must count by this, not by the
 * whole address.
 */
export function networkOf(address: string): string {
  if (address.includes('.')) return address
  const [first, second, third, fourth = '0'] = groupsOf(address)
  return [first, second, third, Number.parseInt(fourth, 16) >> 8].join(':')
}

/**
 * The largest part of an address that one customer can have: with IPv6, that is 256 times as much as
 * a household. Neighbors may share it, so it only decides whose connections are closed first when
 * there are too many.
 */
export const siteOf = (address: string): string =>
  address.includes('.') ? address : groupsOf(address).slice(0, 3).join(':')

/** All who come from one address. */
export function crowdFrom(address: string): Crowd {
  const network = networkOf(address)
  const known = crowds.get(network)?.deref()
  if (known) return known
  const crowd = new Crowd()
  crowds.set(network, new WeakRef(crowd))
  emptied.register(crowd, network)
  return crowd
}
