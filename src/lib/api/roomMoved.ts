const listeners = new Set<() => void>()

/** Calls the listener whenever the API says that a room lies elsewhere now, so that its data has to be read again. */
export function subscribeRoomMoved(listener: () => void): () => void {
  listeners.add(listener)
  return () => {
    listeners.delete(listener)
  }
}

export function handleRoomMoved(): void {
  for (const listener of listeners) listener()
}
