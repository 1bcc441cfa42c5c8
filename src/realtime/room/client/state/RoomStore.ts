import { createSignal } from '@/lib/live/Live'

/** Changes by member, each from the value that is held. */
export type Changes<State> = { readonly [Name in keyof State]?: (held: State[Name]) => State[Name] }

type AnyChange = (held: unknown) => unknown

/** A change that this page shows before the room has confirmed it. */
export interface ShownAhead {
  /** The room did it. */
  confirm: () => void
  /** The room did not do it, or a later press took its place. */
  takeBack: () => void
}

interface Pending<State> {
  readonly changes: readonly (readonly [keyof State, AnyChange])[]
  readonly since: Moment<State>
}

/** What the room had said at some time. */
export interface Moment<State> {
  readonly turn: number
  readonly state: State
}

/** Gives the same result for the same value, so that an unchanged member keeps its identity. */
function remember(change: AnyChange): AnyChange {
  let last: { held: unknown; result: unknown } | null = null
  return (held) => {
    if (!last || last.held !== held) last = { held, result: change(held) }
    return last.result
  }
}

/**
 * Holds what the room said, and on top of it the changes that are on their way there. Taking back
 * one change touches neither the other changes nor what the room said meanwhile, so nothing jumps
 * back.
 */
export class RoomStore<State extends object> {
  #confirmed: State
  #shown: State
  #pending: Pending<State>[] = []
  #turn = 0
  /** When the room last spoke of a member, even if only to repeat it. */
  readonly #spokenOf = new Map<keyof State, number>()
  readonly #changed = createSignal()

  constructor(initial: State) {
    this.#confirmed = initial
    this.#shown = initial
  }

  /** What people see. */
  readonly get = (): State => this.#shown

  /** What the room is known to hold. */
  readonly getConfirmed = (): State => this.#confirmed

  readonly subscribe = this.#changed.subscribe

  /** Takes over what the room, or the connection to it, said. */
  set(values: Partial<State>): void {
    const names = Object.keys(values) as (keyof State)[]
    this.#turn += 1
    for (const name of names) this.#spokenOf.set(name, this.#turn)
    if (names.every((name) => Object.is(values[name], this.#confirmed[name]))) return
    this.#confirmed = { ...this.#confirmed, ...values }
    this.#show()
  }

  readonly now = (): Moment<State> => ({ turn: this.#turn, state: this.#confirmed })

  isUntouched(name: keyof State, since: Moment<State>): boolean {
    return (this.#spokenOf.get(name) ?? 0) <= since.turn
  }

  change<Name extends keyof State>(name: Name, change: (held: State[Name]) => State[Name]): void {
    this.set({ [name]: change(this.#confirmed[name]) } as unknown as Partial<State>)
  }

  showAhead(changes: Changes<State>): ShownAhead {
    const entries = Object.entries(changes) as [keyof State, AnyChange][]
    const entry = {
      changes: entries.map(([name, change]) => [name, remember(change)] as const),
      since: this.now(),
    }
    this.#pending.push(entry)
    this.#show()
    return { confirm: () => this.#settle(entry, true), takeBack: () => this.#settle(entry, false) }
  }

  #settle(entry: Pending<State>, isDone: boolean): void {
    if (!this.#pending.includes(entry)) return
    this.#pending = this.#pending.filter((other) => other !== entry)
    if (isDone) {
      // A value that the room has sent since then wins: somebody else may have changed it later.
      const unheard = entry.changes.filter(([name]) => this.isUntouched(name, entry.since))
      this.#confirmed = this.#apply(this.#confirmed, unheard)
    }
    this.#show()
  }

  #apply(state: State, changes: Pending<State>['changes']): State {
    const values = changes.map(([name, change]) => [name, change(state[name])] as const)
    return values.length > 0 ? { ...state, ...(Object.fromEntries(values) as Partial<State>) } : state
  }

  #show(): void {
    this.#shown = this.#pending.reduce((state, { changes }) => this.#apply(state, changes), this.#confirmed)
    this.#changed.emit()
  }
}
