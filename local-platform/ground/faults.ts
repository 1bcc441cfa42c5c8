import { isRecord } from '@protocol/fields'
import { createSignal } from '@/lib/live/Live'
import { badRequest } from './refusal'

/** A fault that a test asked for: on a request or socket event, or a switch that one family reads. */
export interface Fault {
  /** "POST /auth/login" (a "*" stands for any text), or the name of a socket event. */
  on?: string
  switch?: string
  status?: number
  code?: string
  message?: string
  retryAfter?: number
  delayMs?: number
  /** How often it strikes; for ever when absent. */
  times?: number
  /** Carries the request out, and then never answers or breaks the connection. */
  loseAnswer?: 'hold' | 'cut'
  /** Carries a socket event out at once, and answers that much later. */
  answerLateMs?: number
  [detail: string]: unknown
}

export class Faults {
  #faults: Fault[] = []
  readonly #changed = createSignal()

  list = () => this.#faults

  add(faults: unknown) {
    this.#faults.push(...[faults].flat().map(readFault))
    this.#changed.emit()
  }

  clear() {
    this.#faults = []
    this.#changed.emit()
  }

  /** For families that must react to a switch at once, not at the next request. */
  onChange(listener: () => void) {
    this.#changed.subscribe(listener)
  }

  /** The fault that strikes this request or event now; one with `times` is used up by it. */
  strike(on: string): Fault | null {
    return this.#take((fault) => fault.on !== undefined && matches(fault.on, on))
  }

  /**
   * Returns the switch with this name if a test has turned it on. `isMeant` can limit it to some
   * people.
   */
  switched(name: string, isMeant: (fault: Fault) => boolean = () => true): Fault | null {
    return this.#take((fault) => fault.switch === name && isMeant(fault))
  }

  /** Removes the fault, even if `times` remain. */
  drop(fault: Fault) {
    this.#faults = this.#faults.filter((other) => other !== fault)
  }

  #take(wanted: (fault: Fault) => boolean): Fault | null {
    const fault = this.#faults.find(wanted)
    if (!fault) return null
    if (fault.times !== undefined) {
      fault.times -= 1
      if (fault.times <= 0) this.#faults = this.#faults.filter((other) => other !== fault)
    }
    return fault
  }
}

function readFault(value: unknown): Fault {
  if (!isRecord(value) || (typeof value.on !== 'string' && typeof value.switch !== 'string')) {
    throw badRequest('A fault names a request or socket event in "on", or a switch in "switch".')
  }
  if (value.loseAnswer !== undefined && value.loseAnswer !== 'hold' && value.loseAnswer !== 'cut') {
    throw badRequest('"loseAnswer" is "hold" or "cut".')
  }
  if (value.times !== undefined && !(Number(value.times) >= 1)) throw badRequest('"times" is 1 or more.')
  return { ...value }
}

function matches(pattern: string, on: string): boolean {
  const parts = pattern.split('*').map((part) => part.replace(/[.*+?^${}()|[\]\\]/g, String.raw`\$&`))
  return new RegExp(`^${parts.join('.*')}$`).test(on)
}
