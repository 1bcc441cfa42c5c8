import { createSignal } from '../live/Live'

const changed = createSignal()
let revision = 0

/** Rises whenever texts on screen may read differently: a catalog arrived or failed, a scope changed. */
export const getTextsRevision = (): number => revision

export function raiseTextsRevision(): void {
  revision += 1
  changed.emit()
}

export const subscribeTextsRevision = changed.subscribe
