const listeners = new Set<() => void>()
let revision = 0

/** Rises whenever texts on screen may read differently: a catalog arrived or failed, a scope changed. */
export const getTextsRevision = (): number => revision

export function raiseTextsRevision(): void {
  revision += 1
  for (const listener of listeners) listener()
}

export function subscribeTextsRevision(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}
