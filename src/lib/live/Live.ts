/** A value that lives outside React and says when it changed. Components read it with `useLive`. */
export interface Live<Value> {
  readonly get: () => Value
  readonly subscribe: (onChange: () => void) => () => void
}

/** A live value as its owner holds it. Hand it to others as `Live`. */
export interface WritableLive<Value> extends Live<Value> {
  /** Tells the subscribers, unless the value is the same as before. */
  readonly set: (value: Value) => void
  readonly update: (change: (value: Value) => Value) => void
}

/** A live record whose members are changed a few at a time. */
export interface LiveRecord<State extends object> extends WritableLive<State> {
  /** Lays members over the record; tells nobody when none of them differs. */
  readonly patch: (members: Partial<State>) => void
}

/** Something that happens and keeps no value. */
export interface Signal<Details extends unknown[] = []> {
  readonly subscribe: (listener: (...details: Details) => void) => () => void
  readonly emit: (...details: Details) => void
  readonly hasListeners: () => boolean
}

/** The one list of listeners. One that is added during an `emit` hears the next; one that is removed hears no more. */
export function createSignal<Details extends unknown[] = []>(): Signal<Details> {
  const listeners = new Set<(...details: Details) => void>()
  return {
    subscribe(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    emit(...details) {
      for (const listener of Array.from(listeners)) if (listeners.has(listener)) listener(...details)
    },
    hasListeners: () => listeners.size > 0,
  }
}

export function createLive<Value>(initial: Value): WritableLive<Value> {
  const changed = createSignal()
  let current = initial
  const set = (value: Value) => {
    if (Object.is(value, current)) return
    current = value
    changed.emit()
  }
  return { get: () => current, subscribe: changed.subscribe, set, update: (change) => set(change(current)) }
}

/** Makes a live record: the store of an object that has several facts to show. */
export function createLiveRecord<State extends object>(initial: State): LiveRecord<State> {
  const live = createLive(initial)
  const patch = (members: Partial<State>) => {
    const state = live.get()
    const names = Object.keys(members) as (keyof State)[]
    if (names.some((name) => !Object.is(state[name], members[name]))) live.set({ ...state, ...members })
  }
  return { ...live, patch }
}
